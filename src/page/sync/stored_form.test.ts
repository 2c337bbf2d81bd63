/*
 * Sends the attributes of a task through their stored form and JSON text, builds a task from the
 * result and expects the same attributes, for empty, unusually empty and filled tasks.
 */
import { expect, test } from 'vitest';
import { keepRecord } from '../base/halvoran/model';
import { Task } from '../model/task';
import { storedForm } from './stored_form';

test.each([
  ['with nothing in it', {}],
  ['whose fields are empty in another way than usual', { richNotes: '', projectListPosition: 0, archivedAt: null }],
  ['with contents', { name: 'Plan', tags: ['a'], milestone: true, zones: { ann: { zone: 'NOW' as const } } }],
])('a task %s comes back from its stored form as it was', (_what, given) => {
  const { attributes } = new Task(given);
  const text = JSON.stringify(storedForm('TASK', { ...attributes }));
  // No case gives comments, so the text must not mention them.
  expect(text).not.toContain('comments');
  expect(keepRecord(() => new Task(JSON.parse(text))).attributes).toStrictEqual(attributes);
});
