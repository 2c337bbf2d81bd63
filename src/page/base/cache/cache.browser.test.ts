import { expect, test } from 'vitest';
import type { EntityStore } from '../../collection/entities';
import { Cache } from './cache';

const signedIn = (id: string): EntityStore['user'] => ({ id }) as unknown as EntityStore['user'];

test('a draft waits for the next input of the same field, entity and person', () => {
  const entityManager = { user: signedIn('ann') };
  const cache = new Cache({ entityManager });
  cache.updateTaskAddTagCache('task', 'gard');
  const other = new Cache({ entityManager });
  expect(other.getTaskAddTagCache('task')).toBe('gard');
  expect([other.getTaskAddNoteCache('task'), other.getTaskAddTagCache('else')]).toEqual(['', '']);
  entityManager.user = signedIn('ben');
  expect(other.getTaskAddTagCache('task')).toBe('');
  entityManager.user = signedIn('ann');
  cache.updateTaskAddTagCache('task');
  expect(other.getTaskAddTagCache('task')).toBe('');
});
