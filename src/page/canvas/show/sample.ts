/*
 * Makes up a board of categories and tasks from fixed lists by arithmetic on the index, without
 * chance, so equal counts give equal boards. The categories come first and empty; then each task
 * is put into one of them.
 */
import { GroupStyles } from '../../../shared/protocol/fields/group';
import type { GroupStyle } from '../../../shared/protocol/fields/group';

/** A board as full as they get, the same in each run. */
export interface SampleTask {
  _id: string;
  groupId: string;
  name: string;
  isCompleted: boolean;
  /** 0 for tasks that show none. */
  progress: number;
  date: string;
}

export interface SampleCategory {
  _id: string;
  name: string;
  style: GroupStyle;
  tasks: SampleTask[];
}

const places = [
  'Reading corner',
  'Shelves',
  'Permit and money',
  'Volunteers',
  'Opening day',
  'Garden paths',
  'Tool shed',
];
const more = [
  'Apple trees',
  'Rain barrels',
  'Newsletter',
  'Summer party',
  'Bee hotel',
  'Compost',
  'Neighbours',
  'Winter',
];
const names = [
  'Bench for six, low enough for children',
  'Lamp that turns itself off',
  'Rug or gravel? Let the children vote',
  'Choose weatherproof cushions',
  'Ask Elm School for old picture books',
  'Rain cover for the lowest shelf',
  'Label the shelves by age',
  'Compare larch and oak boards',
  'Build the shelves for the shed',
  'Ask the hardware store for a discount',
  'Send the site plan to the council',
  'Read the small print',
  'Get three offers',
  'Thank-you dinner',
  'Plan the Tuesday crew',
  'Who keeps the key?',
  'Borrow the good saw',
];
const dates = ['Due 2 Jun', '12 May - 23 May', 'Due 28 May', 'Due 30 May'];

/**
 * Starts over at the end of the list. The index has to be whole and not negative, otherwise
 * nothing is found and it throws, as it does for an empty list.
 */
const pick = <T>(list: readonly [T, ...T[]] | readonly T[], i: number): T => {
  const found = list[i % list.length];
  if (found === undefined) throw new Error('Nothing to pick from');
  return found;
};

export function sampleBoard(categories: number, tasks: number): SampleCategory[] {
  const styles = Object.values(GroupStyles);
  const board = Array.from({ length: categories }, (_, i): SampleCategory => {
    const name = pick([...places, ...more], i);
    return { _id: `category-${i}`, name, style: pick(styles, i * 5 + 8), tasks: [] };
  });
  for (let i = 0; i < tasks; i++) {
    // Some categories hold much more than others.
    const category = pick(board, Math.floor(((i * 0.618) % 1) ** 1.6 * categories));
    // Progress goes to odd indexes and a date to multiples of 4, so no task has both. Task 9 has a
    // progress of 0.2 + 4 * 0.15 = 0.8.
    category.tasks.push({
      _id: `task-${i}`,
      groupId: category._id,
      name: pick(names, i * 7),
      isCompleted: i % 9 === 4,
      progress: i % 8 === 1 ? 0.2 + (i % 5) * 0.15 : 0,
      date: i % 4 === 0 ? pick(dates, i / 4) : '',
    });
  }
  return board;
}
