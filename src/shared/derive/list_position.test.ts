/*
 * Checks how members of a list get numbers to be sorted by. A new member takes a number between
 * its neighbours, and where there is no room, `moved` holds new numbers for members that have to
 * shift. Single cases pin the arithmetic, and long runs of drops and typed lines check that the
 * order read back is the one that was made.
 */
import { describe, expect, it } from 'vitest';
import {
  calculateListPosition,
  inListOrder,
  LIST_POSITION_INCREMENT as step,
  type ListItem,
  makeListPosition,
  makePlaces,
  partOfTyped,
} from './list_position';

/**
 * The ids are the letters a to f by index, so a list holds at most six members: beyond that
 * `charAt` gives an empty id.
 */
const items = (...positions: (number | null | undefined)[]): ListItem[] =>
  positions.map((listPosition, index) => ({ id: 'abcdef'.charAt(index), listPosition }));

describe('a new position', () => {
  it.each([
    ['in an empty list', items(), {}, 0],
    ['at the end', items(4, 8), {}, 8 + step],
    ['between two, whatever the next one named', items(4, 8, 10), { previousItemId: 'a', nextItemId: 'c' }, 6],
    ['after the last', items(4, 8), { previousItemId: 'b' }, 8 + step],
    ['before the first', items(4, 8), { nextItemId: 'a' }, 4 - step],
    ['of the moved member itself', items(4, 8, 12), { previousItemId: 'b', ignoreItemId: 'c' }, 8 + step],
    ['after one that has none', items(4, null, undefined), { previousItemId: 'b' }, 4 + step],
    ['before one that has none', items(4, null), { nextItemId: 'b' }, 4 + step],
    ['among none that has one', items(null, Number.NaN), { previousItemId: 'a' }, 0],
  ])('%s', (_, list, place, expected) => {
    // With both neighbours named, the previous one decides: a at 4 is followed by b at 8, which
    // gives 6, although c was named as the next.
    expect(calculateListPosition({ items: list, ...place })).toBe(expected);
  });

  it('fails on a neighbour that is not there', () => {
    // a is in the list, but as the ignored member it can't be a neighbour.
    expect(() => calculateListPosition({ items: items(1), previousItemId: 'a', ignoreItemId: 'a' })).toThrow(
      'Could not get previous item by id. previousItemId=a.',
    );
    expect(() => calculateListPosition({ items: items(1), nextItemId: 'x' })).toThrow(
      'Could not get next item by id. nextItemId=x.',
    );
  });
});

it('reads back in the order in which members were dropped, also between members that share a place', () => {
  let list = items(0, 0, 0, 1, 1, 1024);
  let seed = 7;
  for (let count = 0; count < 500; count++) {
    // The same sequence on each run. The products stay below 2^53, so the arithmetic is exact.
    seed = (seed * 48_271) % 2_147_483_647;
    const dragged = list[seed % list.length];
    const others = list.filter((item) => item !== dragged);
    // Always near the same gap, which halves it each time.
    const target = (seed >> 8) % 3;
    // For target 0 the index -1 gives no previous id, which means a drop at the top.
    const [previousItemId, nextItemId] = [others[target - 1]?.id, others[target]?.id];
    const { place, moved } = makeListPosition({ items: list, previousItemId, nextItemId, ignoreItemId: dragged?.id });
    // Members that had to make room take their new numbers before the order is checked.
    const kept = others.map((item) => ({ ...item, listPosition: moved.get(item.id) ?? item.listPosition }));
    const expected = kept.toSpliced(target, 0, { id: dragged?.id ?? '', listPosition: place });
    // The sort is stable, so the order holds as long as no number is lower than the one before it.
    list = expected.toSorted((a, b) => Number(a.listPosition) - Number(b.listPosition));
    expect(list).toEqual(expected);
  }
});

it('lines that several people type at the same time stand as each of them has typed them, and none makes room', () => {
  const lines: (ListItem & { author: number })[] = [];
  for (let turn = 0; turn < 300; turn++) {
    const author = turn % 3;
    // Of the others one hears a little later.
    const seen = lines.filter((line, at) => line.author === author || at < turn - 5);
    const list = inListOrder(seen, (line) => line);
    // A line goes right behind the author's last one. An author without any gets index -1, the sum
    // is 0, and the end of the list is taken instead.
    const { places, moved } = makePlaces(
      list,
      list.findLastIndex((line) => line.author === author) + 1 || list.length,
      1,
      partOfTyped(),
    );
    expect(moved.size).toBe(0);
    // The ids differ for all 300 turns but don't rise with them, so sorting by id can't pass for
    // the order of typing.
    lines.push({ id: String((turn * 7919) % 1000), author, listPosition: places[0] });
  }
  const order = inListOrder(lines, (line) => line);
  for (const author of [0, 1, 2]) {
    const isOwn = (line: (typeof lines)[number]): boolean => line.author === author;
    // Only the order within one author's lines is fixed; how the authors mix is left open.
    expect(order.filter(isOwn)).toEqual(lines.filter(isOwn));
  }
});

it('has room for hundreds that are typed one above the other, below the members of another column', () => {
  let list = items(0, step);
  for (let count = 0; count < 300; count++) {
    // Index 1 holds the member typed last, so each new one has to fit into what is left between it
    // and a at 0.
    const nextItemId = list[1]?.id;
    const { place, moved } = makeListPosition({ items: list, nextItemId, part: partOfTyped() });
    expect(moved.size).toBe(0);
    list = list.toSpliced(1, 0, { id: String(count), listPosition: place });
    expect(inListOrder(list, (item) => item)).toEqual(list);
  }
});

it('puts many members at even distances, whatever the size of the numbers', () => {
  // Three members split the gap of 1024 into four parts of 256.
  expect(makePlaces(items(0, 1024), 1, 3)).toEqual({ places: [256, 512, 768], moved: new Map() });
  expect(makePlaces(items(8), 0, 2).places).toEqual([8 - 2 * step, 8 - step]);
  expect(makePlaces([], 0, 2).places).toEqual([0, step]);
  // One without a place gets the next one first.
  expect(makePlaces(items(4, null), 2)).toEqual({ places: [4 + 2 * step], moved: new Map([['b', 4 + step]]) });
  const late = 1.8e12;
  const { places, moved } = makePlaces(items(late, late, late + 4 * step), 1, 2);
  // b shares the place of a, so it has to make way: the new members stand one and two steps on,
  // and b goes behind them. Rounding allows for the coarser fractions of numbers this large.
  expect(places.map((place) => Math.round(place - late))).toEqual([step, 2 * step]);
  expect(moved.get('b')).toBeGreaterThan(places[1] ?? 0);
});
