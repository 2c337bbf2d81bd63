/*
 * Builds plain records of groups and tasks for a board of any size. Everything follows from the
 * index of a record by remainders and products, without chance or clock. Groups are made first,
 * because each task picks its group from them; tasks without any group therefore end in an error.
 */
import { GroupStyles } from '../../../shared/protocol/fields/group';
import type { TaskFields } from '../../../shared/protocol/fields/task';

const places = [
  'Reading corner',
  'Shelves',
  'Permit and money',
  'Volunteers',
  'Opening day',
  'Garden paths',
  'Tool shed',
];
/**
 * Follows the 7 names above, so 15 groups have names of their own, and the group with index 15 is
 * a `Reading corner` again.
 */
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

/**
 * Wraps around at the end of the list. An empty list gives the index NaN, finds nothing and
 * throws.
 */
const pick = <T>(list: readonly [T, ...T[]] | readonly T[], i: number): T => {
  const found = list[i % list.length];
  if (found === undefined) throw new Error('Nothing to pick from');
  return found;
};

/** The records of a board as full as they get, the same in each run. Nobody has placed any of them. */
export function sampleBoard(projectId: string, userId: string, counts: { groups: number; tasks: number }) {
  const stamps = { projectId, version: 1, createdBy: userId, createdAt: '2024-05-01T00:00:00.000Z' };
  const groups = Array.from({ length: counts.groups }, (_, i) => ({
    ...stamps,
    _id: `category-${i}`,
    name: pick([...places, ...more], i),
    style: pick(Object.values(GroupStyles), i * 5 + 8),
  }));
  // The power of 1.6 favours low indexes: of 10 groups the first gets about 24% of the tasks, the
  // last about 6%. Task 1 has 0.618, which becomes 0.46 and so group 4.
  const tasks = Array.from({ length: counts.tasks }, (_, i) => {
    // A false condition spreads nothing. Later entries win: task 49 meets the first two
    // conditions, and ends as `COMPLETED` with 80 percent.
    const marks: Partial<TaskFields> = {
      ...(i % 8 === 1 && { status: 'IN_PROGRESS', percentComplete: 20 + (i % 5) * 15 }),
      ...(i % 9 === 4 && { status: 'COMPLETED' }),
      ...(i % 4 === 0 && { dueAt: { date: `2030-05-1${i % 7}T00:00:00.000Z`, hasTime: false } }),
      ...(i % 3 === 0 && { assigned: [{ userId, byUserId: userId }] }),
      ...(i % 11 === 2 && { tags: ['wood', 'paint'] }),
      ...(i % 13 === 5 && { urgency: 'HIGH' }),
    };
    // Some categories hold much more than others.
    const groupId = pick(groups, Math.floor(((i * 0.618) % 1) ** 1.6 * groups.length))._id;
    const places = { projectListPosition: i * 1024, urgencyListPosition: i * 1024 };
    // Steps of 7 through 17 names reach each name once before any repeats. `marks` comes last, to
    // add to the plain fields.
    return { ...stamps, ...places, _id: `task-${i}`, groupId, name: pick(names, i * 7), ...marks };
  });
  return { groups, tasks };
}
