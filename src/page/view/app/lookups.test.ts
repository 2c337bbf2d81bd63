/*
 * Checks that `Lookups` calls back exactly once and with the right entities, using a memory store
 * that holds one map with a branch and one whiteboard with a note. The callbacks are collected in
 * `answers` and compared without any waiting, so a late answer fails the test too.
 */
import { beforeEach, expect, test } from 'vitest';
import { MemoryStore } from '../../collection/memory_store';
import type { ShellEntityManager } from './contracts';
import { Lookups } from './lookups';

let lookups: Lookups;
let answers: unknown[];

beforeEach(() => {
  answers = [];
  const store = new MemoryStore();
  store.put('PAPER', { _id: 'map' });
  store.put('PAPER_ITEM', { _id: 'branch', type: 'node', paperId: 'map' });
  store.put('PROJECT_BOARD', { _id: 'wall' });
  store.put('PROJECT_BOARD_ITEM', { _id: 'note', type: 'note', projectBoardId: 'wall' });
  // What is not held is answered as the service does for what is gone.
  const retrieve = store.retrieveEntity.bind(store);
  // The original method was bound beforehand because this assignment hides it; calling it through
  // the store would recurse without end.
  store.retrieveEntity = (options) =>
    retrieve({ ...options, error: () => options.error && Reflect.apply(options.error, null, [{ status: 404 }]) });
  lookups = new Lookups(store as unknown as ShellEntityManager);
});

test.each([
  [{ paperId: 'map' }, [false, 'map']],
  [{ paperItemId: 'branch' }, [false, 'map']],
  [{ paperItemId: 'gone' }, [true, undefined]],
  [{}, [false, undefined]],
])('the map of %j is answered once', (ids, answer) => {
  lookups.getPaper(ids, (error, map) => answers.push([error !== undefined, map?.id]));
  expect(answers).toEqual([answer]);
});

// In the third case the board itself is held, yet the missing item makes the whole lookup fail.
test.each([
  [{ projectBoardId: 'wall' }, [false, 'wall', undefined]],
  [{ projectBoardItemId: 'note' }, [false, 'wall', 'note']],
  [{ projectBoardId: 'wall', projectBoardItemId: 'gone' }, [true, undefined, undefined]],
  [{}, [false, undefined, undefined]],
])('the whiteboard of %j is answered once', (ids, answer) => {
  lookups.getProjectBoardAndItem(ids, (error, found) =>
    answers.push([error !== undefined, found?.projectBoard?.id, found?.projectBoardItem?.id]),
  );
  expect(answers).toEqual([answer]);
});
