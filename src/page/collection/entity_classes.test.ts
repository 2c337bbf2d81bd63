// oxlint-disable no-restricted-imports -- only the engine itself can tell
import { setFlagsFromString } from 'node:v8';
import { runInThisContext } from 'node:vm';
import { expect, test } from 'vitest';
import { entityKinds } from '../../shared/protocol/kinds';
import { makeEntity } from './entity_classes';

test('no record is a dictionary for the engine: it would be slow to make and to read', () => {
  // The flag must be set before the next line compiles its script: without it, a call that begins
  // with % is a syntax error.
  setFlagsFromString('--allow-natives-syntax');
  const hasForm: unknown = runInThisContext('(record) => %HasFastProperties(record)');
  if (typeof hasForm !== 'function') throw new Error('The engine does not tell');
  const given = { type: 'node', paperId: 'map', projectBoardId: 'board', createdBy: 'somebody' };
  // The kinds that fail are gathered instead of tested one by one, so a failure names them.
  expect(entityKinds.filter((kind) => hasForm(makeEntity(kind, given).attributes) !== true)).toEqual([]);
});
