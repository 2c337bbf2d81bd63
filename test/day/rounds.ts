/*
 * Walks a Colleague who is already signed in through the boards, lists and dialogs of the program.
 * A tour opens a place by menu, button or key, then calls see() or glanceAt(), which wait for a
 * sign and run the inspect callback if there is one. goByKeys checks where the focus lies instead,
 * and seeTheSame compares the text that two colleagues have before them. The state is all in the
 * program: the tours count on the boards, tasks, team and chat that the steps of the day have
 * made, under the names kept here.
 */
import type { Locator } from 'playwright';
import { expect } from 'vitest';
import type { Colleague } from './colleague';

// Ways through what the day has made. They add nothing, and can be gone any number of times.

export const boards = { map: 'Garden party', plan: 'Party plan', sketch: 'Garden layout', folder: 'Summer' };
/**
 * The same words name branches of the map and, once sendBranches has run, cards of the plan. Which
 * one a locator finds depends on the board that is open.
 */
export const tasks = { cake: 'Bake a cake', lemonade: 'Buy lemonade', music: 'Music' };

/**
 * Done as soon as the click is, not when the view is drawn, so a caller still has to wait for a
 * sign of the new view.
 */
export const showView = (who: Colleague, view: string): Promise<void> => who.click(view, who.find('group', 'View'));

/**
 * A tab is matched by the beginning of its name, so "Comments" also fits a label that goes on
 * after the word. The panel is found by the same pattern and must therefore bear the name of its
 * tab. The text becomes a pattern unescaped: brackets or dots in it would count as syntax.
 */
async function seeTabs(who: Colleague, what: string, tabs: readonly string[]): Promise<void> {
  for (const tab of tabs) {
    const name = new RegExp(`^${tab}`);
    await who.find('tab', name).click();
    await who.see(`${what}: ${tab}`, who.find('tabpanel', name));
  }
}

/** Of the map that is open. */
export async function seeMapStyles(who: Colleague): Promise<void> {
  // The button that opens the choice is named after the style in use, so the map must be a "Mind
  // Map" at the start and `shown` must follow each change: Mind Map, Organic, Radial, Capture, and
  // Mind Map again. Ending where it began is what lets the tour be repeated.
  let shown = 'Mind Map';
  for (const style of ['Organic', 'Radial', 'Capture', 'Mind Map']) {
    await who.choose(shown, style);
    await who.click('Yes, change');
    await who.find('button', style).waitFor();
    await who.see(`map as ${style}`, who.words('Food'));
    shown = style;
  }
}

export async function seeMap(who: Colleague): Promise<void> {
  await who.openBoard(boards.map);
  await who.click('Fit to screen');
  await who.words('Food').click({ button: 'right' });
  await who.see('menu of a branch', who.find('menu', 'Branch'));
  await who.pick('Edit');
  // Types nothing, but type() first waits for a focused field, which proves that "Edit" has opened
  // one. Escape then leaves the text as it was.
  await who.type('', 'Escape');
  await who.click('Comments and notes');
  await seeTabs(who, 'branch', ['Comments', 'Notes', 'Attach', 'Tasks', 'Style', 'More']);
  // The panel is recognised by a tab that it holds, as no name for it is relied on here.
  await who.close(who.page.getByRole('complementary').filter({ has: who.find('tab', 'Style') }));
  const taskBar = who.find('button', 'Tasks').last();
  await taskBar.click();
  await who.see('task bar', who.find('button', 'Add task'));
  await taskBar.click();
  await who.click('Present');
  await who.see('slides', who.find('button', 'Start presenting'));
  await who.click('Present');
  await who.click('Public Off');
  await who.glanceAt('Public link');
  await who.click('Map options');
  await who.glanceAt('Map options');
  await who.choose('Board options', 'Export');
  await who.glanceAt(/export your Mind Map/);
}

/** With nothing but keys, into what opens beside a screen, and back to where one was. */
export async function goByKeys(who: Colleague): Promise<void> {
  const { page, details } = who;
  // Matches only if the place itself has the focus. If the focus is elsewhere, this waits for it
  // and fails at the page's default timeout.
  const isIn = (place: Locator): Promise<void> => place.and(page.locator(':focus')).waitFor();
  await who.openBoard(boards.map);
  await who.words('Food').click();
  for (const [entry, place] of [
    ['Attachments', who.find('tab', 'Attach')],
    ['Style', who.find('tab', 'Style')],
    ['Comments and notes', who.find('textbox', 'Add comment')],
  ] as const) {
    // Opens the context menu of whatever has the focus. From the second round on that is the tree,
    // to which Escape has just returned, so a focus lost in one round breaks the next.
    await who.press('Shift+F10');
    await who.find('menuitem', entry).press('Enter');
    await isIn(place);
    await who.press('Escape');
    await isIn(who.find('tree', boards.map));
  }
  await who.openBoard(boards.plan);
  await who.card(tasks.cake).press('Enter');
  // In the tab that was open last, or its field.
  await isIn(details.locator('*'));
  // Closing the details must give the focus back to the very card that opened them, not just to
  // somewhere on the board.
  await who.press('Escape');
  await isIn(who.card(tasks.cake));
  await who.openBoard(boards.sketch);
  await who.find('group', /^Note:/).click();
  await who.press('Shift+F10');
  await who.find('menuitem', 'Comments').press('Enter');
  await isIn(who.find('textbox', 'Add comment'));
  await who.press('Escape');
  await isIn(who.find('application', boards.sketch));
}

export async function seeTaskBoard(who: Colleague): Promise<void> {
  await who.openBoard(boards.plan);
  // Locators look nothing up until they are waited for, so the signs of all views can be listed
  // before any view is shown. The views are visited in the order written here. Workflow comes last
  // because the steps after the loop open a card from it.
  const signs = {
    List: who.find('heading', 'Very high'),
    Canvas: who.find('application', 'Canvas').and(who.screen.locator('*')),
    Gantt: who.find('row', new RegExp(`^${tasks.cake}`)),
    Archived: who.find('heading', 'No Archived Tasks'),
    History: who.find('region', 'History').getByRole('heading').first(),
    Workflow: who.card(tasks.cake, 'Doing'),
  };
  for (const [view, sign] of Object.entries(signs)) {
    await showView(who, view);
    await who.see(`task board as ${view}`, sign);
  }
  await who.card(tasks.lemonade).click();
  await seeTabs(who, 'task', ['Comments', 'Notes', 'Attach', '0/1', 'More', 'Info']);
  await who.click(/^Start:/, who.details);
  await who.glanceAt('Choose a date');
  await who.click('Choose an emoji');
  await who.glanceAt(/emoji/i);
  await who.click('Draw a sketch');
  await who.glanceAt(/sketch/i);
  await who.close(who.details);
  await who.click('Assignee');
  await who.glanceAt(/^Assignee/);
  await who.click('Task');
  await who.glanceAt('New task');
  await who.click('Share');
  await who.glanceAt(/^Add people/);
  await who.choose('Board options', 'Settings');
  await who.glanceAt('Task Board settings');
}

export async function seeWhiteboard(who: Colleague): Promise<void> {
  await who.openBoard(boards.sketch);
  // A click on a locator fails if several elements match, so this counts on the sketch holding a
  // single note.
  await who.find('group', /^Note:/).click();
  await who.see('whiteboard', who.find('toolbar', 'Selection'));
  await who.click('Comments');
  await who.see('element of a whiteboard', who.find('textbox', 'Add comment'));
  await who.close(who.page.getByRole('complementary').filter({ has: who.find('textbox', 'Add comment') }));
}

/**
 * Each sign rests on an earlier step: planTheDay put the music under "Now", handOver gave the
 * lemonade a due date, and planOnBoard moved it to "High". The last sign also needs that no task
 * has been archived.
 */
export async function seePlanner(who: Colleague): Promise<void> {
  await who.go('My Planner');
  await who.see('planner', who.card(tasks.music, 'Now'));
  await who.go('Calendar');
  await who.find('radio', 'Due dates').click();
  await who.see('calendar', who.find('group', 'Weeks').getByText(tasks.lemonade));
  await who.go('Urgency lists');
  await who.see('urgency lists', who.card(tasks.lemonade, 'High'));
  await who.go('Archived tasks');
  await who.see('archived tasks', who.find('heading', 'No Archived Tasks'));
}

export async function seePeople(who: Colleague, other: Colleague): Promise<void> {
  await who.go('Team Pulse');
  await who.see('pulse', who.screen.getByRole('listitem').first());
  await who.go('Teams');
  // The number is part of the label, so the team must have exactly two members, as formTeam leaves
  // it.
  await who.click(/^Helpers \(2\)/);
  await who.see('teams', who.find('list', 'Members'));
  await openChat(who, other);
  await who.see('chat', who.find('list', 'Messages').getByRole('listitem').first());
  await who.find('tab', /^Tasks Sent/).click();
  await who.see('tasks between two', who.words(tasks.lemonade, who.people));
  await who.find('tab', 'Chat').click();
  await closeChat(who);
  await who.click(/^Notifications/);
  await who.glanceAt(/^Notifications/);
}

export async function openChat(who: Colleague, other: Colleague): Promise<void> {
  await who.click(/^Chats/);
  await who.click(new RegExp(`^${other.person.fullname}`), who.find('list', 'Chats'));
}

export async function closeChat(who: Colleague): Promise<void> {
  await who.close(who.find('region', 'Chat'));
  await who.click('Hide chats');
}

export async function seeHome(who: Colleague): Promise<void> {
  await who.go('Home');
  await who.see('home', who.find('link', boards.plan));
  await who.choose('New', 'Mind Map');
  await who.glanceAt('New mind map');
  const places = {
    Folders: 'Folders',
    [boards.folder]: boards.folder,
    Templates: 'Templates',
    Archive: 'Archived Boards',
  };
  for (const [place, heading] of Object.entries(places)) {
    await who.find('navigation', 'Home').getByText(place, { exact: true }).click();
    await who.see(`home: ${place}`, who.screen.getByRole('heading', { name: heading, level: 1 }));
  }
  await who.click('Search');
  // Names no field: the search has to put the caret into its own, or type() waits in vain.
  await who.type('cake');
  await who.see('search', who.find('dialog', 'Search').getByRole('listitem').filter({ hasText: tasks.cake }));
  await who.press('Escape', 'Escape');
  const dialogs = [
    ['Browse boards', /^Mind Maps/, 'Mind Maps'],
    ['Settings', 'App settings', 'Settings'],
    ['Help', 'Help & tutorials', 'Help & tutorials'],
  ] as const;
  for (const [menu, entry, dialog] of dialogs) {
    await who.go(menu);
    await who.pick(entry);
    await who.glanceAt(dialog);
  }
  await who.go('Recommend Zuvo');
  await who.pick('Invite by email');
  await who.see('invite', who.find('heading', 'Invite your teammates'));
}

/** A program that has just been signed in shows on every screen what one shows that has opened all boards. */
export async function seeTheSame(held: Colleague, fresh: Colleague): Promise<void> {
  // Opens the same place for both, waits for the sign on the held side only, and then polls until
  // neither side has a line that the other lacks. The fresh side may thus lag behind for up to 20
  // seconds.
  const compare = async (
    sign: string,
    open: (who: Colleague) => Promise<void>,
    placeOf = (who: Colleague): Locator => who.screen,
  ): Promise<void> => {
    await Promise.all([open(held), open(fresh)]);
    await placeOf(held).getByText(sign, { exact: true }).first().waitFor();
    const read = async (who: Colleague): Promise<string[]> => (await placeOf(who).innerText()).split('\n');
    // Compares which lines occur, not their order or number: "a, a, b" against "b, a" gives two
    // empty lists. The first list is what the fresh side lacks, the second what it has in excess.
    const lacks = async (): Promise<string[][]> => {
      const [all, shown] = await Promise.all([read(held), read(fresh)]);
      return [all.filter((line) => !shown.includes(line)), shown.filter((line) => !all.includes(line))];
    };
    await expect.poll(lacks, { timeout: 20_000, message: `the screen with "${sign}"` }).toEqual([[], []]);
  };
  // Opens no screen itself. It needs the planner that the comparison before it has left open, so
  // those two calls must keep their order.
  const detailsOf = async (who: Colleague): Promise<void> => {
    await who.card(tasks.music, 'Now').click();
    await who.find('tab', 'Info').click();
  };
  await compare(tasks.music, (who) => who.go('My Planner'));
  await compare(boards.map, detailsOf, ({ details }) => details);
  await compare(tasks.music, (who) => who.go('Urgency lists'));
  await compare('This Week', (who) => who.go('Calendar'));
  await compare(boards.plan, (who) => who.go('Home'));
  for (const [board, sign] of [
    [boards.map, 'Food'],
    [boards.plan, 'Doing'],
  ] as const)
    await compare(sign, (who) => who.openBoard(board));
}
