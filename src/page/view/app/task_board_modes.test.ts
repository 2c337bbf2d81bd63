/*
 * Checks which source decides the first mode of a board, and which modes are remembered, with a
 * small storage in place of the browser's.
 */
import { expect, test } from 'vitest';
import { Project } from '../../model/project';
import { findFirstMode, rememberMode } from './task_board_modes';

/**
 * Keeps one JSON text and ignores the key, so values are serialised as in a real storage; 'null'
 * stands for nothing stored.
 */
const aStorage = (text = 'null'): { getObj: () => unknown; setObj: (key: string, value: unknown) => void } => {
  let stored = text;
  return {
    getObj: () => JSON.parse(stored),
    setObj: (_key, value) => (stored = JSON.stringify(value)),
  };
};
const aBoard = (defaultView: 'WORKFLOW' | null = null): Project => new Project({ _id: 'b1', defaultView });

// From row to row a stronger source falls away: the request, the board's own default (WORKFLOW
// gives 'column'), the last mode of this board, the person's default, and then 'visual'. In the
// fourth row only b2 has a last mode, which doesn't count for b1. The last row stores something
// that is no object.
test.each([
  [{ projectView: 'list' }, aBoard('WORKFLOW'), '{"b1":"gantt"}', 'list'],
  [{}, aBoard('WORKFLOW'), '{"b1":"gantt"}', 'column'],
  [{ defaultProjectView: 'column' }, aBoard(), '{"b1":"gantt"}', 'gantt'],
  [{ defaultProjectView: 'column' }, aBoard(), '{"b2":"gantt"}', 'column'],
  [{}, aBoard(), 'null', 'visual'],
  [{}, aBoard(), 'false', 'visual'],
])('%j opens a board in its first mode', (wish, board, stored, mode) => {
  expect(findFirstMode({ ...wish, board, storage: aStorage(stored) })).toBe(mode);
});

test('each board comes back in its last mode, but not in one that was only looked at', () => {
  const storage = aStorage('{"b2":"list"}');
  rememberMode(storage, 'b1', 'gantt');
  // Must not replace 'gantt', as 'feed' is a passing mode.
  rememberMode(storage, 'b1', 'feed');
  expect(storage.getObj()).toEqual({ b1: 'gantt', b2: 'list' });
});
