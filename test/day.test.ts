/*
 * Plays one long day of two people, Ann and Ben, each in a program of their own against one
 * service. The steps build on each other: boards made early are shared, commented on, edited
 * offline and exported later, so their order matters. Steps that don't need each other run side by
 * side. Along the way, `inspect` gathers the screens seen and their accessibility barriers, and
 * the end compares these with the program's routes. Errors and barriers are reported even if a
 * step fails.
 */
import { parse } from 'papaparse';
import { expect, onTestFinished, test } from 'vitest';
import { findContent, routes } from '../src/page/base/router/routes';
import { findBarriers, findLost } from './day/accessibility';
import { Colleague, type Inspect } from './day/colleague';
import * as rounds from './day/rounds';
import * as work from './day/work';
import { startService } from './service_line';

const { boards, tasks } = rounds;

/**
 * The addresses of a branch and of an element give way to those of their boards. The local service has no imports, and signing in with
 * a code has a test of its own.
 */
const neverShown = [
  'paperItem',
  'project-board-item',
  'tavorell-cloud-import',
  'tavorell-file-import',
  'two-factor-auth',
];

test("a day's work of two people leads through every screen", { timeout: 900_000 }, async () => {
  const seen = new Set<string | undefined>();
  const barriers: string[] = [];
  const inspect: Inspect = async (page, what) => {
    // `slice(1)` takes off the leading slash, as in `/recent`, which is looked up as `recent`. An
    // address without a route gives undefined, which `seen` may hold too.
    const content = findContent(new URL(page.url()).pathname.slice(1))?.contentId;
    const findings = await findBarriers(page);
    // The look with a contrast theme is taken once for each screen, the usual one at every call.
    // The screen is added to `seen` only afterwards, or this would never run.
    if (!seen.has(content)) findings.push(...(await findLost(page)));
    barriers.push(...findings.map((finding) => `${what}: ${finding}`));
    seen.add(content);
  };
  const service = await startService();
  // Registered at once, so that the service ends even if a later step throws.
  onTestFinished(() => service.end());
  const everybody: Colleague[] = [];
  const arrive = async (name: string): Promise<Colleague> => {
    const colleague = await Colleague.arrive(service, name, inspect);
    // Kept in a list because Ann arrives twice, at two desks, and the errors of both count.
    everybody.push(colleague);
    onTestFinished(() => colleague.leave());
    return colleague;
  };
  const [ann, ben] = await Promise.all([arrive('Ann Archer'), arrive('Ben Baker')]);

  try {
    await ann.signUp();
    await ann.see('empty home', ann.find('heading', 'Room for your first plan'));
    await work.recommend(ann, ben);
    // Ben's tour needs nothing of Ann's, so both go on at once. The next step needs both done: her
    // boards and his account.
    await Promise.all([makePlans(ann), lookAround(ben)]);
    await workTogether(ann, ben);
    await work.commentFromEachDoor(ann, ben);
    await Promise.all([seeEverything(ann, ben), seeWhatIsShared(ben)]);
    await work.writeTogether(ann, ben);
    await workOffline(ann, ben);
    await Promise.all([takeAway(ann), getEveryChange(ben, ann)]);
    const atAnotherDesk = await arrive('Ann Archer');
    await atAnotherDesk.signIn();
    await rounds.seeTheSame(ann, atAnotherDesk);
  } finally {
    // Also after a step that failed: they may tell why.
    expect.soft(everybody.flatMap(({ errors }) => errors)).toEqual([]);
    // A soft expectation notes its failure without throwing, so a failed step still shows its own
    // error, next to both lists.
    expect.soft(barriers).toEqual([]);
  }
  // The list keeps the order of `routes`, and so must `neverShown`. A new route that no step
  // visits fails here, and so does a listed one that has come to be shown.
  const unseen = routes.map(([, contentId]) => contentId).filter((contentId) => !seen.has(contentId));
  expect(unseen).toEqual(neverShown);
});

async function makePlans(ann: Colleague): Promise<void> {
  await work.brainstorm(ann);
  await rounds.seeMapStyles(ann);
  await work.setUpTaskBoard(ann);
  await work.sendBranches(ann);
  await work.planOnBoard(ann);
}

async function lookAround(ben: Colleague): Promise<void> {
  await ben.signUp({ isInvited: true });
  // No entry leads to these, only their address; and the window has no bar to type it in.
  const signs = {
    mindmaps: ben.screen.getByRole('button', { name: /Mind Map/ }).first(),
    projects: ben.screen.getByRole('button', { name: /Task Board/ }).first(),
    recent: ben.screen.getByRole('heading', { name: 'Recently Opened' }),
  };
  for (const [address, sign] of Object.entries(signs)) {
    // `pushState` alone fires no event, so a `popstate` is sent after it to make the router look
    // at the address.
    await ben.page.evaluate(`history.pushState(null, '', '/${address}'); dispatchEvent(new PopStateEvent('popstate'))`);
    await ben.see(address, sign);
  }
}

async function workTogether(ann: Colleague, ben: Colleague): Promise<void> {
  await work.invite(ann, ben);
  await work.handOver(ann, ben);

  const answer = async (): Promise<void> => {
    await ben.go('Home');
    await ben.click(/^Shared with me/);
    await ben.see('shared with me', ben.find('heading', /^Newly shared/));
    await ben.click(/^Notifications: /);
    const news = ben.find('dialog', /^Notifications/);
    await news.getByText('Ann Archer added you to Task Board').waitFor();
    await ben.see('notifications', news.getByText('The cloudy kind, please'));
    await ben.find('link', tasks.lemonade, news).first().click();
    await work.comment(ben, 'Cloudy it is');
    await ben.close(ben.details);
    await ben.endGuide('Get organized');
  };
  const goOn = async (): Promise<void> => {
    await work.planTheDay(ann);
    await work.sketch(ann);
    await work.invite(ann, ben);
    await work.makeFolder(ann);
    await work.formTeam(ann, ben);
    await work.postPulse(ann, 'Planning the party today');
  };
  // Ben answers what was handed over to him while Ann goes on working, so changes cross in both
  // directions. His comment is looked for only after both are done.
  await Promise.all([answer(), goOn()]);
  await ann.click(/^Notifications: /);
  await ann
    .find('dialog', /^Notifications/)
    .getByText('Cloudy it is')
    .waitFor();
  await ann.press('Escape');

  await work.startChat(ann, ben, 'Can you bring chairs?');
  await rounds.openChat(ben, ann);
  await ben.endGuide('Direct Message');
  await ben.find('list', 'Messages').getByText('Can you bring chairs?').waitFor();
  await work.say(ben, ann, 'Eight of them');
  await ann.find('list', 'Messages').getByText('Eight of them').waitFor();
  await Promise.all([rounds.closeChat(ann), rounds.closeChat(ben)]);
}

async function seeEverything(ann: Colleague, ben: Colleague): Promise<void> {
  await rounds.seeMap(ann);
  await rounds.goByKeys(ann);
  await work.present(ann);
  await rounds.seePlanner(ann);
  await rounds.seePeople(ann, ben);
  await rounds.seeHome(ann);
}

async function seeWhatIsShared(ben: Colleague): Promise<void> {
  await ben.go('Team Pulse');
  // Also when it was written just before midnight.
  await ben.find('tab', 'All').click();
  await ben.words('Planning the party today').waitFor();
  await rounds.seeWhiteboard(ben);
  await ben.words('2 elements').waitFor();
  await ben.openBoard(boards.plan);
  for (const [view, guide] of [
    ['List', 'Here are your Urgency Lists'],
    ['Canvas', 'Get organized'],
    ['Gantt', 'Add Tasks'],
  ] as const) {
    await rounds.showView(ben, view);
    // The guide that a view brings is ended before the next view is shown.
    await ben.endGuide(guide);
  }
  await rounds.seeTaskBoard(ben);
}

async function workOffline(ann: Colleague, ben: Colleague): Promise<void> {
  await ann.openBoard(boards.map);
  await work.invite(ann, ben);
  await ben.openBoard(boards.map);
  // Ben has the map before him when Ann goes offline. Otherwise the missing branch below could
  // just mean that his map was not there yet.
  await ben.words('Food').waitFor();

  await ann.goOffline();
  await ann.words('Food').click();
  await ann.press('Tab');
  await ann.type('Strawberries', 'Enter');
  await ann.openBoard(boards.sketch);
  await ann.screen.dblclick({ position: { x: 200, y: 200 } });
  await ann.type('Lanterns in the trees', 'Escape');
  await rounds.openChat(ann, ben);
  // Ann writes first but offline, so Ben's message reaches the service before hers.
  // `getEveryChange` later expects them in the order of writing.
  await work.say(ann, ben, 'Written on the train');
  await rounds.closeChat(ann);
  await rounds.openChat(ben, ann);
  await work.say(ben, ann, 'Written after that');
  await rounds.closeChat(ben);
  await ann.openBoard(boards.plan);
  await ann.click('Task');
  await ann.type('Borrow a tent', 'Enter');
  await ann.card('Borrow a tent').waitFor();
  await ann.press('Escape');
  await ann.move(ann.card(tasks.lemonade), 'Doing');
  await ann.card(tasks.cake).click();
  await work.comment(ann, 'With lemon icing');
  await ann.close(ann.details);

  // The program opens where it was left, with all that was done.
  await ann.restart();
  await ann.card('Borrow a tent').waitFor();
  await ann.card(tasks.lemonade, 'Doing').waitFor();
  await ann.see('offline', ann.offlineSign);
  // Counted at once, without waiting: nothing that Ann did offline may have reached Ben.
  expect(await ben.words('Strawberries').count()).toBe(0);

  // This comes last, so that her changes travel while the next steps run, and `getEveryChange`
  // waits for each of them.
  await ann.goOnline();
}

async function getEveryChange(ben: Colleague, ann: Colleague): Promise<void> {
  // Ben hasn't left the map since he opened it, so the branch must appear without loading it
  // again.
  await ben.words('Strawberries').waitFor();
  await ben.openBoard(boards.plan);
  await ben.card('Borrow a tent').waitFor();
  await ben.card(tasks.lemonade, 'Doing').waitFor();
  await ben.card(tasks.cake).click();
  await ben.find('tab', /^Comments/).click();
  await ben.words('With lemon icing', ben.details).waitFor();
  await ben.close(ben.details);

  // The signs are only descriptions of what to look for; they are looked up when waited for, after
  // the search has led there.
  const hits = [
    ['Whiteboards', 'Lanterns', ben.find('group', 'Note: Lanterns in the trees')],
    ['Branches', 'Strawberries', ben.find('treeitem', 'Strawberries')],
  ] as const;
  for (const [kind, word, sign] of hits) {
    const search = ben.find('dialog', 'Search');
    await ben.click('Search');
    await search.getByRole('textbox').fill(word);
    await ben.find('tab', kind, search).click();
    await search.getByRole('listitem').filter({ hasText: word }).click();
    // It is enough that the element is in the page, even if it isn't visible.
    await sign.waitFor({ state: 'attached' });
  }

  // Only Ann's message from the train is unread; Ben's own doesn't count.
  await ben.find('button', 'Chats: 1 unread').waitFor();
  await rounds.openChat(ben, ann);
  const messages = ben.find('list', 'Messages').getByRole('listitem');
  // The last three entries should be the line that marks new messages, Ann's message and Ben's.
  // The `s` flag in the pattern lets `.*` run across line breaks within them.
  const newest = async (): Promise<string> => (await messages.allInnerTexts()).slice(-3).join(' ');
  await expect.poll(newest).toMatch(/1 new message.*Written on the train.*Written after that/s);
}

async function takeAway(ann: Colleague): Promise<void> {
  await ann.choose('Board options', 'Export');
  const dialog = ann.find('dialog', 'Export to CSV');
  await ann.see('export of a task board', dialog);
  const table = await ann.save(() => ann.click('Export', dialog));
  expect(table.name).toMatch(/^Party plan.*\.csv$/);
  const { data, errors } = parse<string[]>(table.content.toString(), { skipEmptyLines: true });
  expect(errors).toEqual([]);
  // The rows are flattened, so a text may stand in any column. The last two show that work done
  // offline is in the table too.
  expect(data.flat()).toEqual(expect.arrayContaining([...Object.values(tasks), 'Borrow a tent', 'Doing']));

  await ann.openBoard(boards.map);
  await ann.choose('Board options', 'Export');
  await ann.click(/^Image PNG/);
  const picture = await ann.save(() => ann.click(/^PNG/));
  await ann.see('finished export', ann.page.getByText(picture.name));
  expect(picture.name).toBe('Garden party.png');
  // A PNG file begins with the byte 0x89 and then these three letters. The end index 4 is
  // exclusive, so bytes 1 to 3 are read.
  expect(picture.content.toString('latin1', 1, 4)).toBe('PNG');
  // The browser can read it, and it holds a drawing: the map's colours on a sheet that is mostly free.
  const colouredShare = await ann.page.evaluate<number>(`(async () => {
    const bytes = Uint8Array.from(atob('${picture.content.toString('base64')}'), (char) => char.charCodeAt(0));
    const image = await createImageBitmap(new Blob([bytes]));
    const context = new OffscreenCanvas(image.width, image.height).getContext('2d');
    context.drawImage(image, 0, 0);
    const { data } = context.getImageData(0, 0, image.width, image.height);
    let coloured = 0;
    for (let at = 0; at < data.length; at += 4) if (Math.abs(data[at] - data[at + 2]) > 40) coloured++;
    return coloured / (image.width * image.height);
  })()`);
  // A pixel counts as coloured if its red and blue differ by more than 40: (250, 200, 100) does
  // with 150, any grey doesn't with 0. In a picture of 100 by 100, more than 50 and fewer than
  // 5000 such pixels are expected, so both an empty sheet and one filled with colour fail.
  expect(colouredShare).toBeGreaterThan(0.005);
  expect(colouredShare).toBeLessThan(0.5);
}
