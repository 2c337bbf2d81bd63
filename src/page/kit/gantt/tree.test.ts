import { expect, test } from 'vitest';
import { type GanttRow, RowTree } from './tree';

/** Capitals are parents, "+" marks placeholders; the parent stands behind the slash. */
const rowsOf = (text: string): GanttRow[] =>
  text.split(' ').map((word) => {
    const [id = '', parentId = null] = word.split('/');
    const kind = id === 'end' ? 'spacer' : id.startsWith('+') ? 'placeholder' : id < 'a' ? 'parent' : 'task';
    return { id, parentId, kind };
  });

const board = rowsOf('+ A a/A b/A +A/A S/A s/S +S/S B +B/B end');
const zones = rowsOf('N a/N b/N +N/N L +L/L end');

test.each([
  ['a task behind another', board, 'a', 3.9, ['A', 'b', undefined]],
  ['a task before the first', board, 'b', 2.1, ['A', undefined, 'a']],
  ['a task below a placeholder', board, 's', 4.9, ['A', 'b', undefined]],
  ['a task into an empty parent', board, 'a', 8.7, ['B', undefined, undefined]],
  ['a task below all rows', board, 'a', 99, ['B', undefined, undefined]],
  ['a task above all rows', board, 'a', -3, [null, undefined, undefined]],
  ['a task above all rows, where none may stand', zones, 'b', -3, ['N', undefined, 'a']],
  ['a parent before another', board, 'B', 1.2, [null, undefined, 'A']],
  ['a parent into another', board, 'B', 1.7, ['A', 'S', undefined]],
  ['a parent out of its own', board, 'S', 3.5, [null, 'A', 'B']],
  ['a parent to the end', board, 'A', 99, [null, 'B', undefined]],
  ['a parent into what it holds', board, 'A', 5.7, undefined],
])('%s', (_name, rows, id, at, expected) => {
  const tree = new RowTree(rows);
  const node = tree.find(id);
  const landing = node && tree.findLanding(node, at);
  expect(landing && [landing.parentId, landing.previousId, landing.nextId]).toEqual(expected);
});

test('a closed parent hides all below it and still spans it', () => {
  const spans: Record<string, GanttRow['span']> = { a: { start: 3, end: 5 }, s: { start: 9.5, end: 9.5 } };
  const tree = new RowTree(
    board.map((row) => ({ ...row, span: spans[row.id] })),
    new Set(['A']),
  );
  expect(tree.shown.map(({ row }) => row.id)).toEqual(['+', 'A', 'B', '+B', 'end']);
  expect(tree.find('A')?.extent).toEqual({ start: 3, end: 10 });
});

test('parents that two people have moved into each other still show', () => {
  expect(new RowTree(rowsOf('A/B B/A end')).shown.map(({ row }) => row.id)).toEqual(['B', 'A', 'end']);
});
