/** Source texts are the keys of all catalogues, so one with a slip stays as it is. This is how it reads where it isn't translated. */
export const corrections: ReadonlyMap<string, string> = new Map([
  ['This is an Zuvo Template which cannot be archived.', 'This is a Zuvo Template which cannot be archived.'],
  ['Lets schedule some tasks', "Let's schedule some tasks"],
  [
    'You currently have no tasks in your timeline. Lets create one now.',
    "You currently have no tasks in your timeline. Let's create one now.",
  ],
  ['Search for objects in in {{area}}', 'Search for objects in {{area}}'],
  ['Posted succesfully.', 'Posted successfully.'],
  ['No uncategorised branches to add.', 'No uncategorized branches to add.'],
  ['Bring the selected element to centre of the screen', 'Bring the selected element to the center of the screen'],
]);
