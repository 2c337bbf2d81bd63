import { html } from 'lit-html';
import { afterEach, expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { RowList } from './row_list';

const aList = (keys: string): RowList<string> => {
  const list = new RowList<string>(
    (key) => key,
    (key) => html`<input aria-label=${key} />`,
  );
  document.body.append(list.el);
  list.show(keys.split(''));
  return list;
};
const keysOf = ({ el }: RowList<string>): string =>
  [...el.children].map((row) => row.getAttribute('data-id') ?? '?').join('');
const rowOf = ({ el }: RowList<string>, key: string): Element => {
  const row = el.querySelector(`[data-id="${key}"]`);
  if (!row) throw new Error(`There is no row ${key}`);
  return row;
};
afterEach(() => document.body.replaceChildren());

it('keeps focus, text and caret in a row that changes its place', async () => {
  const list = aList('abcde');
  const input = rowOf(list, 'b').querySelector('input');
  input?.focus();
  await userEvent.keyboard('some text');
  input?.setSelectionRange(4, 4);
  for (const keys of ['bacde', 'acdeb', 'edbca']) {
    list.show(keys.split(''));
    await userEvent.keyboard('-');
    expect([keysOf(list), document.activeElement]).toEqual([keys, input]);
  }
  expect(input?.value).toBe('some--- text');
});

it('ends in the right order however rows were moved by hand, and moves few of them', () => {
  const list = aList('abcdefgh');
  let seed = 1;
  const random = (below: number): number => (seed = (seed * 48_271) % 2_147_483_647) % below;
  const shuffle = (text: string): string[] => {
    const keys = text.split('');
    for (let at = keys.length; at > 1; at--) keys.push(...keys.splice(random(at), 1));
    return keys;
  };
  let mostMoved = 0;
  for (let round = 0; round < 300; round++) {
    const isSmall = round % 2 === 0;
    const keys = isSmall ? keysOf(list).split('') : shuffle('abcdefgh').slice(random(4));
    const row = list.el.children[random(list.el.children.length)];
    if (row) list.el.moveBefore(row, list.el.children[random(list.el.children.length)] ?? null);
    const observer = new MutationObserver(() => undefined);
    observer.observe(list.el, { childList: true });
    list.show(keys);
    const moved = observer.takeRecords().flatMap(({ addedNodes }) => [...addedNodes]).length;
    expect(keysOf(list)).toBe(keys.join(''));
    if (isSmall) mostMoved = Math.max(mostMoved, moved);
  }
  expect(mostMoved).toBeLessThan(3);
});

it('leaves a dragged row to the hand and takes it away with its item', () => {
  const [list, other] = [aList('abcd'), aList('xy')];
  const row = rowOf(list, 'b');
  row.classList.add('dragged');
  list.show('dcba'.split(''));
  expect(keysOf(list).replace('b', '')).toBe('dca');
  other.el.moveBefore(row, other.el.lastChild);
  list.show('abcd'.split(''));
  other.show('yx'.split(''));
  expect([keysOf(list), keysOf(other).replace('b', '')]).toEqual(['acd', 'yx']);
  row.classList.remove('dragged');
  list.show('abcd'.split(''));
  expect([keysOf(list), keysOf(other)]).toEqual(['abcd', 'yx']);
  row.classList.add('dragged');
  other.el.moveBefore(row, null);
  list.show('acd'.split(''));
  expect([keysOf(list), keysOf(other)]).toEqual(['acd', 'yx']);
});
