/*
 * Checks that marks wait for the contents they speak of and then share one write, with a stub
 * store that holds a single value and a contents promise the test settles itself.
 */
import { expect, it, vi } from 'vitest';
import { LoadedMarks } from './loaded_marks';

it('writes once for all boards that are marked in one turn, after their contents, and keeps the order of what is taken back', async () => {
  let ids: unknown;
  const set = vi.fn((_key: string, value: unknown) => Promise.resolve(void (ids = value)));
  let finish = (): void => undefined;
  const contents = new Promise<void>((resolve) => (finish = resolve));
  const marks = new LoadedMarks({ get: () => Promise.resolve(ids as never), set }, () => contents);
  for (let index = 0; index < 100; index++) marks.set('loadedProjectIds', String(index));
  await Promise.resolve();
  expect(set).not.toHaveBeenCalled();
  finish();
  await marks.written();
  expect([set.mock.calls.length, ids]).toEqual([1, Array.from({ length: 100 }, (_, index) => String(index))]);

  // The three changes run one after another: a is appended, then taken out, and b lands behind 99.
  marks.set('loadedProjectIds', 'a');
  marks.clear('loadedProjectIds', 'a');
  marks.set('loadedProjectIds', 'b');
  await marks.written();
  expect(ids).toEqual([...Array.from({ length: 100 }, (_, index) => String(index)), 'b']);
});
