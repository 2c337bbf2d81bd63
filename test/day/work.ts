/*
 * Drives one or two Colleagues through making the content of the day: boards, tasks, comments, a
 * chat, a team and a folder. Nothing is handed from step to step in code; what one makes stays in
 * the program, and later ones find it by the names from rounds.ts. So the order matters:
 * brainstorm draws the branches, setUpTaskBoard makes the categories, sendBranches turns the
 * former into cards, and planOnBoard and handOver work on these. Several steps also end guides
 * that come only once, and would wait in vain for them if run again.
 */
import type { Locator } from 'playwright';
import { expect } from 'vitest';
import type { Colleague } from './colleague';
import { boards, showView, tasks } from './rounds';

// What is made in the course of the day. Each step ends by seeing its result.

const { cake, lemonade, music } = tasks;

/** Somebody who has no account yet. */
export async function recommend(ann: Colleague, ben: Colleague): Promise<void> {
  await ann.go('Recommend Zuvo');
  await ann.pick('Invite by email');
  // Enter turns the typed address into an entry. The next button has the number of entries in its
  // name, so it can be found only when exactly one was taken.
  await ann.write(ann.find('combobox', 'Name or email address'), ben.person.email, 'Enter');
  await ann.click('Send 1 Invite');
  await ann.find('heading', 'Invite your teammates').waitFor({ state: 'hidden' });
}

export async function brainstorm(ann: Colleague): Promise<void> {
  await ann.createBoard('Mind Map', /^Speed/, boards.map);
  await ann.endGuide('Your first Mind Map');
  await ann.see('look of the central idea', ann.find('dialog', 'Central Idea'));
  // From here on nothing is clicked. Each type() waits for a focused field, so the keys that
  // finish one branch must also open the field for the next; a changed key would show as a timeout
  // in the following line.
  await ann.press('Tab');
  await ann.type('Food', 'Enter', 'Tab');
  await ann.type(cake, 'Enter', 'Enter');
  await ann.type(lemonade, 'Enter', 'ArrowLeft', 'Enter');
  await ann.type(music, 'Enter');
  for (const branch of ['Food', cake, lemonade, music]) await ann.words(branch).waitFor();
}

/** With the keys of a presenter's remote: "forward", "black screen", "Enter" and "back". None of them edits. */
export async function present(ann: Colleague): Promise<void> {
  await ann.openBoard(boards.map);
  // All of it: what lies outside the window is not drawn.
  const readMap = async (): Promise<string[]> => {
    // Runs on every reading, so both readings show the whole map whatever the view was before. The
    // sorting keeps a mere change in the order of elements from counting as a difference.
    await ann.click('Fit to screen');
    return (await ann.screen.locator('[data-item-id] .header-text-container').allTextContents()).toSorted();
  };
  await ann.click('Present');
  await ann.words('Food').waitFor();
  const written = await readMap();
  expect(written).toContain(cake);
  // The slides follow the order of adding, Food and then the cake. The checks below count on it:
  // the show opens on Food, and PageDown leads to the cake.
  for (const branch of ['Food', cake]) {
    await ann.words(branch).click();
    await ann.click('Add a slide from the selection');
  }
  await ann.click('Start presenting');
  const isOpen = (name: string): Promise<void> =>
    ann
      .find('button', new RegExp(`^${name}`))
      .and(ann.page.locator('[aria-current=true]'))
      .waitFor();
  await isOpen('Food');
  await ann.press('PageDown');
  await isOpen(cake);
  await ann.see('presentation', ann.find('button', 'Finish'));
  // Only the outcome of the four keys is checked: Food must be the current slide again. Whether
  // one of them has edited the map comes out below, where the texts are compared with those read
  // before the show.
  await ann.press('b', 'Enter', 'Backspace', 'Backspace');
  await isOpen('Food');
  await ann.click('End');
  // Polled, since the map may not be fully drawn right after the show has ended.
  await expect.poll(readMap).toEqual(written);
  await ann.click('Present');
}

export async function setUpTaskBoard(ann: Colleague): Promise<void> {
  await ann.createBoard('Task Board', /^Workflow/, boards.plan);
  await ann.endGuide('Start with a category');
  // Later steps look for cards under exactly these two names. The wait for each heading keeps the
  // second category from being begun before the first stands.
  for (const name of ['To do', 'Doing']) {
    await ann.click('Category');
    await ann.type(name, 'Enter');
    await ann.find('heading', name).waitFor();
  }
}

/** To the board that is open. */
export async function invite(ann: Colleague, ben: Colleague): Promise<void> {
  await ann.click('Share');
  await ann.write(ann.find('combobox', 'Name or email address'), ben.person.email, 'Enter');
  await ann.see('invitation', ann.find('list', 'People to add'));
  // The button counts the people, so this also checks that the address was taken once.
  await ann.click(/^Invite 1 person/);
  await ann.find('dialog', /^Add people/).waitFor({ state: 'hidden' });
}

export async function sendBranches(ann: Colleague): Promise<void> {
  await ann.openBoard(boards.map);
  await ann.click('Fit to screen');
  // A plain click begins the selection and the Shift clicks add to it. All three must be in it, or
  // the button will not say "Create 3 tasks".
  await ann.words(cake).click();
  for (const branch of [lemonade, music]) await ann.words(branch).click({ modifiers: ['Shift'] });
  await ann.click('Turn into linked tasks');
  await ann.choose(/^Task Board:/, boards.plan);
  await ann.choose(/^Category:/, 'To do');
  // The button takes on the name of the chosen category, so its new label proves the choice before
  // anything is created.
  await ann.see('sending branches', ann.find('button', 'Category: To do'));
  await ann.click('Create 3 tasks');
  await ann.openBoard(boards.plan);
  for (const name of [cake, lemonade, music]) await ann.card(name, 'To do').waitFor();
}

/**
 * Starts on the board that sendBranches has left open, and takes one card through each of several
 * views. Every change is confirmed by a sign that the program itself draws.
 */
export async function planOnBoard(ann: Colleague): Promise<void> {
  await ann.move(ann.card(cake), 'Doing');
  await ann.card(cake, 'Doing').waitFor();

  await showView(ann, 'List');
  await ann.endGuide('Here are your Urgency Lists');
  await ann.move(ann.card(lemonade), 'High');
  await ann.card(lemonade, 'High').waitFor();

  await showView(ann, 'Canvas');
  await ann.endGuide('Get organized');
  // Dropping the music on the plate of this circle should put it into "Doing". That is confirmed
  // only at the end, when the Workflow view lists the card there.
  const circle = ann.screen.locator('.category-circle', { hasText: 'Doing' }).locator('.plate');
  await ann.drag(ann.screen.locator('.task-circle', { hasText: music }), circle);

  await showView(ann, 'Gantt');
  await ann.endGuide('Add Tasks');
  const lane = ann
    .find('row', new RegExp(`^${cake}`))
    .getByRole('gridcell')
    .last();
  const [area, row] = [await ann.screen.boundingBox(), await lane.boundingBox()];
  if (!area || !row) throw new Error('The chart shows no row');
  // stroke() wants parts of the area, not pixels. With a row at 300, 40 high, in an area at 100,
  // 800 high, this is (300 + 20 - 100) / 800 = 0.275, which stroke() turns back into 320, the
  // middle of the row.
  const y = (row.y + row.height / 2 - area.y) / area.height;
  await ann.stroke(ann.screen, [0.7, y], [0.85, y]);
  await lane.locator('.gantt-bar').waitFor();

  await showView(ann, 'Workflow');
  await ann.card(music, 'Doing').waitFor();
}

export async function handOver(ann: Colleague, ben: Colleague): Promise<void> {
  const { details } = ann;
  await ann.card(lemonade).click();
  await ann.click(/^Due:/, details);
  await ann.see('date picker', ann.find('dialog', 'Choose a date'));
  // Takes the day that the picker marks as current, so no date is written down that would grow
  // old.
  await ann.find('dialog', 'Choose a date').locator('[aria-current]').click();
  await ann.click('Set due date');
  await ann.click('Add Assignee');
  await ann.type(ben.person.fullname);
  await ann.find('option', new RegExp(ben.person.fullname)).click();
  // The count in the group's name tells when the assignment has arrived.
  await ann.find('group', 'Assigned (2)').waitFor();
  await ann.find('tab', 'List').click();
  await ann.write(ann.find('textbox', 'Add Checklist Item'), 'Six bottles', 'Enter');
  await ann.words('Six bottles', details).waitFor();
  await comment(ann, 'The cloudy kind, please');
  await ann.close(details);
}

/** On what the details show. */
export async function comment(who: Colleague, text: string): Promise<void> {
  await who.find('tab', /^Comments/).click();
  await who.write(who.find('textbox', 'Add comment'), text);
  await who.click('Send', who.details);
  // Looks inside list items, because the same words have just stood in the field. The text should
  // be new to the task, as the wait fails if two items match.
  await who.details.getByRole('listitem').getByText(text).waitFor();
}

/** Whoever opens comments goes on typing, wherever they were opened, and the words are a comment. */
export async function commentFromEachDoor(ann: Colleague, ben: Colleague): Promise<void> {
  // Goes through one door: opens the comments, types without clicking the field, and closes them
  // again. As type() needs a focused field, a door that does not place the caret fails here.
  // Waiting for the field to vanish makes sure that the next door does not find it still open.
  // `begin` may write something ahead of the words.
  const say = async (
    who: Colleague,
    door: string,
    open: () => Promise<void>,
    begin = async () => {},
  ): Promise<void> => {
    await open();
    await who.find('textbox', 'Add comment').waitFor();
    await begin();
    await who.type(`Asked from the ${door}`, 'Enter');
    await who.find('log', 'Comments').getByText(`Asked from the ${door}`).waitFor();
    await who.press('Escape');
    await who.find('textbox', 'Add comment').waitFor({ state: 'hidden' });
  };
  await ann.openBoard(boards.map);
  await ann.click('Fit to screen');
  await ann.words('Food').click();
  await say(ann, 'bar', () => ann.click('Comments and notes'));
  // Comes after the bar, so that Food already has a comment when its mark is clicked.
  await say(ann, 'count', () => ann.screen.locator('[data-mark=comment]').click());
  await ann.openBoard(boards.sketch);
  const note = ann.find('group', /^Note:/);
  await note.click();
  await say(ann, 'toolbar', () => ann.click('Comments', ann.find('toolbar', 'Selection')));
  await note.click();
  const mention = async (): Promise<void> => {
    await ann.type(`@${ben.person.fullname}`);
    await ann.find('option', new RegExp(ben.person.fullname)).click();
  };
  const bell = ben.find('button', /^Notifications/);
  // Read before the mention is sent. Taken later, the label might already include it, and the poll
  // below would wait for a change that has passed.
  const before = await bell.getAttribute('aria-label');
  await say(ann, 'keys', () => ann.press('Control+Enter'), mention);

  await ben.go('Home');
  // What comes while the list is open is only announced.
  await expect.poll(() => bell.getAttribute('aria-label')).not.toBe(before);
  await bell.click();
  await say(ben, 'bell', () =>
    ben
      .find('dialog', /^Notifications/)
      .getByText('View comments')
      .click(),
  );
}

/** Both at once, in the same notes: each names the other, and ends with the words of both. */
export async function writeTogether(...people: readonly Colleague[]): Promise<void> {
  const notesOf = (who: Colleague): Locator => who.find('textbox', 'Notes', who.details);
  for (const who of people) {
    await who.openBoard(boards.plan);
    await who.card(cake).click();
    await who.find('tab', 'Notes').click();
    await notesOf(who).click();
  }
  // Typing starts for everybody at once, and the pause of 50 ms after each key makes it overlap: "
  // brings eggs" alone has 12 characters and takes some 600 ms. The carets were placed one after
  // the other above, so this types without looking for a field.
  await Promise.all(people.map((who) => who.page.keyboard.type(`${who.person.fullname} brings eggs`, { delay: 50 })));
  for (const who of people) {
    // Everybody must have everybody's sentence, their own included: with two people that makes
    // four waits. A sentence torn apart by the other's keys would not be found.
    for (const { person } of people) await notesOf(who).getByText(`${person.fullname} brings eggs`).waitFor();
    await who.see('notes that several write', who.details.getByText('is writing'));
  }
  // A loop of its own, so that no panel closes before all have looked.
  for (const who of people) await who.close(who.details);
}

export async function planTheDay(ann: Colleague): Promise<void> {
  await ann.go('My Planner');
  await ann.endGuide('Plan your day');
  await ann.click('Show unscheduled tasks');
  // Leaves the music in "Now", where seePlanner and seeTheSame look for it.
  await ann.move(ann.card(music, 'Unscheduled'), 'Now');
  await ann.card(music, 'Now').waitFor();
}

export async function sketch(ann: Colleague): Promise<void> {
  await ann.createBoard('Whiteboard', /^Blank/, boards.sketch);
  await ann.see('empty whiteboard', ann.find('heading', 'This whiteboard is empty'));
  await ann.click('New Note');
  await ann.type('Tables by the pond', 'Escape');
  await ann.click('Pen');
  // Points are parts of the screen's width and height: down to the middle and up again. Together
  // with the note it makes the "2 elements" that are counted below.
  await ann.stroke(ann.screen, [0.2, 0.7], [0.4, 0.8], [0.6, 0.7]);
  await ann.click('Done');
  await ann.words('2 elements').waitFor();
}

export async function startChat(ann: Colleague, ben: Colleague, text: string): Promise<void> {
  const { people } = ann;
  await ann.go(/^Contacts/);
  await ann.see('new chat', ann.find('heading', 'Contacts', people));
  await ann.click(/^Add:/, people.getByRole('listitem').filter({ hasText: ben.person.fullname }));
  await ann.click('Start chat');
  await ann.endGuide('Direct Message');
  await say(ann, ben, text);
  // Visits the other tab just to end its guide, which would otherwise stand in the way of a later
  // visit, and then returns to the chat.
  await ann.find('tab', /^Tasks Sent/).click();
  await ann.endGuide('Show completed tasks');
  await ann.find('tab', 'Chat').click();
}

/** In the chat that is open. */
export async function say(who: Colleague, to: Colleague, text: string): Promise<void> {
  // The field is named after the other person, so words cannot go into a chat with somebody else.
  // They are then looked for in the list of messages, not in the field they were typed into.
  await who.write(who.find('textbox', `Message ${to.person.fullname}`), text, 'Enter');
  await who.find('list', 'Messages').getByText(text).waitFor();
}

export async function formTeam(ann: Colleague, ben: Colleague): Promise<void> {
  await ann.go('Teams');
  await ann.see('no teams', ann.find('img', 'No groups'));
  await ann.find('button', 'Create a group').first().click();
  await ann.type('Helpers', 'Enter');
  await ann.find('heading', 'Helpers').waitFor();
  await ann.write(ann.find('combobox', 'Name or email address'), ben.person.fullname);
  // Typing the name only brings up suggestions here; the member is added by picking one, not by
  // Enter as with an address.
  await ann.find('option', new RegExp(ben.person.fullname)).click();
  await ann.find('list', 'Members').getByText(ben.person.fullname).waitFor();
}

export async function postPulse(ann: Colleague, text: string): Promise<void> {
  await ann.go('Team Pulse');
  await ann.write(ann.find('textbox', /^Tell us about your plans/), text);
  // Confined to the screen, so that a "Send" in a panel beside it is not meant.
  await ann.click('Send', ann.screen);
  await ann.screen.getByRole('listitem').getByText(text).waitFor();
}

export async function makeFolder(ann: Colleague): Promise<void> {
  await ann.go('Home');
  await ann.choose('New', 'Folder');
  await ann.see('new folder', ann.find('dialog', 'New folder'));
  // seeHome later finds the folder by this name, both in the navigation and as a heading.
  await ann.type(boards.folder, 'Enter');
  await ann.words(boards.folder).waitFor();
}
