/*
 * Pins down how a user model derives initials, names, achievements, the navigation mode and
 * contacts from its attributes, mostly through tables of edge cases.
 */
import { expect, test } from 'vitest';
import { User } from './user';

// Spaces at either end leave an empty first or last word, which adds no letter; "?" appears only
// when no letter is left. The emoji row fails if characters are cut by UTF-16 unit.
test.each([
  ['ann lee', 'AL'],
  ['Ann', 'A'],
  ['Ann Marie Lee', 'AL'],
  ['', '?'],
  ['   ', '?'],
  ['Ann ', 'A'],
  [' Ann', 'A'],
  ['🚀rocket 🎈', '🚀🎈'],
  ['\nann', 'A'],
  [undefined, '?'],
])('the initials of "%s" are %s', (name, initials) => {
  expect(User.GetInitials(name)).toBe(initials);
});

test('somebody invited by address is named by it', () => {
  const user = new User({ email: 'ann@example.org' });
  expect([user.getDisplayName(), user.getFirstName(), user.getInitials()]).toEqual([
    'ann@example.org',
    'ann@example.org',
    'A',
  ]);
});

// With 27 tasks the highest count reached is 25: due while 5 is dismissed, but not once 25 is.
// Reaching a count exactly is enough, as with 5.
test.each([
  { current: 27, dismissed: 5, due: 25 },
  { current: 27, dismissed: 25, due: undefined },
  { current: 4, dismissed: 0, due: undefined },
  { current: 5, dismissed: 0, due: 5 },
])('after $current tasks, with $dismissed dismissed, $due is celebrated', ({ current, dismissed, due }) => {
  const user = new User({
    completedTasksAchievementCurrentCount: current,
    completedTasksAchievementDismissedCount: dismissed,
  });
  expect(user.getCompletedTaskAchievementCount()).toBe(due);
});

// The setting wins over the stored text even when it is no number: "wheel" gives 0 although "1" is
// stored.
test.each([
  { setting: 1, stored: '0', mode: 1 },
  { setting: undefined, stored: '1', mode: 1 },
  { setting: undefined, stored: null, mode: 0 },
  { setting: 'wheel', stored: '1', mode: 0 },
])(
  'the navigation mode with the setting $setting and $stored on this computer is $mode',
  ({ setting, stored, mode }) => {
    const user = new User(setting === undefined ? {} : { settings: { navigationMode: setting } });
    expect(user.getNavigationMode({ getStorage: () => ({ get: () => stored, remove: () => {} }) })).toBe(mode);
  },
);

test('a listener to a change of contacts can still ask how they were', () => {
  const ben = { userId: 'ben', status: 'CURRENT' } as const;
  const cleo = { userId: 'cleo', status: 'PENDING' } as const;
  const user = new User({ contacts: [ben, cleo] });
  expect([user.isCurrentContact('ben'), user.isCurrentContact('cleo')]).toEqual([true, false]);
  const told: unknown[] = [];
  // The second reading asks for the contacts before the change, which must still be available
  // while listeners run.
  user.on('change:contacts', () => told.push(user.getCurrentContacts(), user.getCurrentContacts(true, true)));
  user.set({ contacts: [{ ...ben, hidden: true }] });
  expect(told).toEqual([[], [ben, cleo]]);
  // Passing false counts the hidden contact too.
  expect(user.getCurrentContacts(false)).toHaveLength(1);
});
