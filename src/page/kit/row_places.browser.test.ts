import { expect, test } from 'vitest';
import { tellPlaces } from './row_places';

const placesOf = (list: Element): string[] =>
  [...list.children].map(({ ariaPosInSet, ariaSetSize }) => `${ariaPosInSet} of ${ariaSetSize}`);

test('the rows of a list that goes on tell where they stand in all of it', () => {
  const list = document.createElement('ul');
  list.append(document.createElement('li'), document.createElement('li'));
  tellPlaces(list, 300);
  expect(placesOf(list)).toEqual(['1 of 300', '2 of 300']);
  tellPlaces(list, undefined);
  expect(placesOf(list)).toEqual(['1 of -1', '2 of -1']);
  tellPlaces(list, 2);
  expect(placesOf(list)).toEqual(['null of null', 'null of null']);
});
