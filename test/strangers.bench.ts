/*
 * Measures for how long the window is blocked while it shows texts that are long or awkward. The
 * first test writes the pieces in batches, each at half and at full length, into copies of one
 * prepared folder, and compares the two; the second writes a few of the longest texts into a
 * folder of its own. Both hand `measure` a folder and a list of screens, which it opens one after
 * another in a single seat. The steps are source text for the page, where `tools` has put the
 * helpers they call.
 */
import { randomUUID } from 'node:crypto';
import { cpSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { documentOf } from '../src/service/templates/making';
import { taskDefaults } from '../src/shared/protocol/fields/task';
import type { EntityKind } from '../src/shared/protocol/kinds';
import { report } from '../tools/bench/figure';
import { DataWriter } from './data_writer';
import { createFolder, removeFolder } from './program';
import { Seat } from './seat';
import { startService } from './service_line';
import { fillTexts, letStrangersWrite, type Places, signUpWithoutGuides } from './strangers';

// Whoever knows somebody's address can put texts before their eyes. None may keep the window busy, and what is twice as long may take
// twice the time, not four times.

vi.setConfig({ testTimeout: 3_600_000, hookTimeout: 600_000 });

const limit = 1000;
/** Of each text. With more of them at once the lists would take long for their honest length. */
const [letters, textsAtOnce] = [15_000, 24];
/** Then the window has hung for good. */
const patienceMs = 60_000;

/** Each text repeats one of these: what was slow once, and each sign of the keyboard. */
const pieces: readonly string[] = [
  '<a|&lt;a|<entity ((((|<entity a="|a.com/))))|http://a|a@|a.|:) |:a|&lt;span&gt;|{{|</b>|<b>|<ul><li>|<table><tr><td colspan=1000 rowspan=65534>',
  '\n| \n|e\u0301|\u0628\u064E|\u0E01\u0E34|\u05D0|\u6F22|\u{1F600}|\u{1F600} |\u{1F468}\u200D|1\uFE0F|word |a\u05D0|\u043F\u0440\u0438 ',
]
  .flatMap((some) => some.split('|'))
  .concat(Array.from({ length: 95 }, (_, index) => String.fromCharCode(32 + index)));

const ann = { fullname: 'Ann Archer', email: 'ann@example.org', password: 'correct horse' };
const folder = createFolder();
let places: Places;

// Filled once. Each measurement works on a copy, so this folder stays as it is.
beforeAll(async () => {
  places = await letStrangersWrite(folder, ann, textsAtOnce);
});
afterAll(() => removeFolder(folder));

/** What runs in the page: Playwright would read all its texts at each step. */
const tools = `
  const blocks = [];
  new PerformanceObserver((list) => blocks.push(...list.getEntries().map(({ duration }) => duration)))
    .observe({ type: 'longtask' });
  const rest = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, 300)));
  globalThis.find = async (selector) => {
    for (;;) {
      const found = document.querySelector(selector);
      if (found) return found;
      await rest();
    }
  };
  globalThis.goTo = (address) => {
    history.pushState(null, '', '/' + address);
    dispatchEvent(new PopStateEvent('popstate'));
  };
  globalThis.longestBlock = async () => {
    await rest();
    await rest();
    return Math.max(0, ...blocks.splice(0));
  };
`;
/**
 * Gives source text that runs in the page, not an action. `find` looks again and again without a
 * limit, so a missing element shows up only through the patience of `measure`. `JSON.stringify`
 * quotes the selector, which may hold quotes of its own.
 */
const press = (selector: string): string => `find(${JSON.stringify(selector)}).then((found) => found.click())`;
/** Until the sign stands there that it is open. */
const goTo = (address: string, sign: string): string => `(goTo('${address}'), find('${sign}'))`;

/** What shows texts without being asked, and what one opens. */
const screens = (): Readonly<Record<string, string>> => ({
  'the home': `find('#home-wrapper .board-rows li')`,
  notifications: press('[aria-label^=Notifications]'),
  'boards shared lately': goTo('shared-with-me', '.board-rows li, .board-tile, #home-wrapper h1'),
  chats: press('[aria-label^=Chats]'),
  'a chat': press(`[data-id="${places.chat}"]`),
  'a task board': goTo(`projects/${places.plan}`, '.task-board .pill-task'),
  'its list': press('.project-view-switcher button:nth-child(3)'),
  'its canvas': press('.project-view-switcher button:nth-child(1)'),
  'its chart': press('.project-view-switcher button:nth-child(4)'),
  'comments of a task': goTo(`tasks/${places.task}/comment`, '.task-sidebar .chat-comment'),
  'notes of a task': goTo(`tasks/${places.task}/notes`, '.task-sidebar .notes-editor'),
  'a map': goTo(`mindmaps/${places.map}`, '[data-item-id]'),
  'notes of a branch': press(`[data-item-id="${places.branch}"] [data-mark=note]`),
  'comments of a branch': goTo(`branches/${places.branch}/comment`, '.chat-comment'),
  'a whiteboard': goTo(`whiteboards/${places.whiteboard}`, '.project-board-item'),
  'the planner': goTo('all-tasks/my-planner', '.action-zone'),
  'the calendar': goTo('all-tasks/calendar', '.schedule'),
  teams: goTo('groups', '.user-groups'),
});

/** For how long the window answers nobody while each screen opens. */
async function measure(data: string, opening: Readonly<Record<string, string>>): Promise<Map<string, number>> {
  const service = await startService(['--data', data]);
  const seat = await Seat.take(service);
  const blocks = new Map<string, number>();
  try {
    const { page } = seat;
    await page.setViewportSize({ width: 1440, height: 900 });
    await page.emulateMedia({ reducedMotion: 'reduce' });
    // In place before the sign-in, so that what the sign-in blocks is counted with the first
    // screen. `goTo` changes the address through the history and not by a load, which would wipe
    // these helpers.
    await page.evaluate(tools);
    await seat.signIn(ann);
    // The order matters: `press` needs what an earlier step has opened, as the list needs the task
    // board and the notes of a branch need the map.
    for (const [name, open] of Object.entries(opening)) {
      // `longestBlock` lets the page rest twice, then takes the longest of the long tasks and
      // empties their list, so the next screen begins with none. Browsers report only tasks of
      // more than 50 ms, so 0 means that none was longer.
      const opened = page.evaluate<number>(`Promise.resolve(${open}).then(longestBlock)`);
      // It ends with the program.
      opened.catch(() => undefined);
      // A page that hangs never answers. The timer then gives `patienceMs` itself as the figure.
      const block = await Promise.race([opened, wait(patienceMs, patienceMs)]);
      blocks.set(name, block);
      // The screens after a hang would only wait in vain, so they are left out of the map.
      if (block >= patienceMs) break;
    }
  } finally {
    await seat.leave();
    await service.end();
  }
  return blocks;
}

async function measureTexts(some: readonly string[], length: number): Promise<Map<string, number>> {
  const copy = createFolder();
  cpSync(folder, copy, { recursive: true });
  // Whole pieces, rounded up: 7 letters for a length of 7500 are repeated 1072 times and make
  // 7504.
  const texts = some.map((piece) => piece.repeat(Math.ceil(length / piece.length)));
  await fillTexts(copy, texts);
  return measure(copy, screens()).finally(() => removeFolder(copy));
}

test('texts of strangers', async () => {
  /** Of each screen, the texts whose second half costs most. */
  const worst = new Map<string, { value: number; half: number; signs: string }>();
  for (let at = 0; at < pieces.length; at += textsAtOnce) {
    const some = pieces.slice(at, at + textsAtOnce);
    // The same pieces run at both lengths, so the difference comes from the length and not from
    // the signs.
    const halves = await measureTexts(some, letters / 2);
    for (const [name, value] of await measureTexts(some, letters)) {
      const half = halves.get(name) ?? NaN;
      const held = worst.get(name);
      // The growth decides, not the value. A held 400 with a half of 150 grew by 250 and stays
      // against a new 500 with a half of 300, which grew by 200.
      if (held && held.value - held.half >= value - half) continue;
      // A batch is written together, so the figure points to a range of pieces and not to a single
      // one.
      worst.set(name, { value, half, signs: JSON.stringify(`${some[0]} to ${some.at(-1)}`) });
    }
  }
  // A screen that no batch reached is missing here and fails the test.
  expect([...worst.keys()]).toEqual(Object.keys(screens()));
  for (const [name, { value, half, signs }] of worst) {
    // When twice the length takes twice the time, the half is 0.5 of the value; with the square it
    // is 0.25. The 0.3 lies between them and is asked for only above a third of the limit, about
    // 333 ms.
    const yardstick = { name: 'half as long', value: half };
    // A quarter would be the square. Next to nothing is no measure.
    const minRatio = value > limit / 3 ? 0.3 : 0;
    report({ name: `${name}, with texts of strangers (${signs})`, value, unit: 'ms', limit, yardstick, minRatio });
  }
});

test('the longest texts that one may write', async () => {
  const own = createFolder();
  const data = await DataWriter.open(own);
  const writer = await signUpWithoutGuides(data, ann);
  // Writes one record and gives its id, which the later records and the addresses refer to.
  const make = (kind: EntityKind, record: object): string => data.make(writer, kind, [record])[0] ?? '';
  const book = 'notes of 900,000 letters in 50,000 paragraphs';
  // Each paragraph has 18 letters with its tags, which makes 900,000.
  const richNotes = '<p>Short words</p>'.repeat(50_000);
  const task = make('TASK', { ...taskDefaults(), name: 'Book', richNotes });
  const comment = { _id: randomUUID(), addedBy: writer.userId, notifiedUsers: [], attachments: [] };
  // Each sign is stored as four letters, so the 100,000 signs take 400,000.
  const comments = [{ ...comment, text: '&lt;'.repeat(100_000) }];
  const said = make('TASK', { ...taskDefaults(), name: 'Comment', comments });
  const longLabel = `${' '.repeat(4899)}a`;
  // Writes a map with one main idea and 400 branches below it, and gives the step that opens it.
  // The main idea comes first because the branches need its id.
  const openMapOf = (text: string, given: object = {}): string => {
    const paperId = make('PAPER', { name: 'Map', ...given });
    const idea = { paperId, type: 'mainidea', text: 'Map', parentId: null, importance: 1 };
    const parentId = make('PAPER_ITEM', idea);
    // The rich text is the long label in both maps, while the plain text is what the caller gives.
    // With `a`, a label looks short by its plain text and is still 4,900 letters long.
    const branch = { ...idea, type: 'node', parentId, text, richText: documentOf(longLabel, 'BOLD') };
    data.make(
      writer,
      'PAPER_ITEM',
      Array.from({ length: 400 }, (_, index) => ({ ...branch, relative: { x: 240, y: index }, listPosition: index })),
    );
    return goTo(`mindmaps/${paperId}`, `[data-item-id="${parentId}"]`);
  };
  const openMap = openMapOf(longLabel);
  const openOrganicMap = openMapOf('a', { themeId: 'organic', layoutType: 'PARTIAL' });
  // Both maps are written by now. The writer has to close before `measure` starts a service on
  // this folder.
  data.close();
  const opening = {
    'the home': `find('#home-wrapper .board-rows li')`,
    [book]: goTo(`tasks/${task}/notes`, '.task-sidebar .notes-editor p'),
    'a comment of 100,000 signs': goTo(`tasks/${said}/comment`, '.task-sidebar .chat-comment'),
    'a map with 400 labels of 4,900 letters': openMap,
    'an organic map with 400 of them that pass for short ones': openOrganicMap,
  };
  const blocks = await measure(own, opening).finally(() => removeFolder(own));
  // After a hang the later screens are missing, so the test fails here before anything is
  // reported.
  expect([...blocks.keys()]).toEqual(Object.keys(opening));
  // The book alone may take three times the limit, 3000 ms.
  for (const [name, value] of blocks) report({ name, value, unit: 'ms', limit: name === book ? 3 * limit : limit });
});
