import { describe, expect, it } from 'vitest';
import { calculateListPosition, LIST_POSITION_INCREMENT as step, type ListItem } from './list_position';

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
    expect(calculateListPosition({ items: list, ...place })).toBe(expected);
  });

  it('fails on a neighbour that is not there', () => {
    expect(() => calculateListPosition({ items: items(1), previousItemId: 'a', ignoreItemId: 'a' })).toThrow(
      'Could not get previous item by id. previousItemId=a.',
    );
    expect(() => calculateListPosition({ items: items(1), nextItemId: 'x' })).toThrow(
      'Could not get next item by id. nextItemId=x.',
    );
  });
});

it('reads back in the order in which members were dropped', () => {
  let list = items(0, 0.5, 1, 1024);
  let seed = 7;
  for (let count = 0; count < 500; count++) {
    seed = (seed * 48_271) % 2_147_483_647;
    const moved = list[seed % list.length];
    const others = list.filter((item) => item !== moved);
    const target = (seed >> 8) % (others.length + 1);
    const previousItemId = others[target - 1]?.id;
    const nextItemId = others[target]?.id;
    const listPosition = calculateListPosition({ items: list, previousItemId, nextItemId, ignoreItemId: moved?.id });
    const expected = others.toSpliced(target, 0, { id: moved?.id ?? '', listPosition });
    list = expected.toSorted((a, b) => Number(a.listPosition) - Number(b.listPosition));
    expect(list).toEqual(expected);
  }
});
