/*
 * Tests task cards in a browser: how clicks on the circle are delayed, reconciled with changes
 * from elsewhere and written, and how a card is laid out, worded and kept up to date. `start`
 * builds a screen, a board with the wanted role and a list that shows one task, and returns the
 * means to act on them. Where timing matters a test holds the clock after that and moves it around
 * tickDelayMs, the time between a click and its write.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Status } from '../../../shared/protocol/fields/task';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import { flushViews } from '../../base/halvoran/view';
import { find, holdClock, setClock } from '../../base/test_page';
import { makeDraggable } from '../../kit/drag/drag';
import { TestMouse } from '../../kit/drag/test_mouse';
import { letRowsMove } from '../../kit/still_rows';
import type { Task } from '../../model/task';
import { type ScreenOptions, startScreen } from '../../test_screen';
import { hides, writingsIn } from '../app/test_legible';
import { cardOf, watchWrites } from '../project/test_board';
import { TaskList } from './task_list';
import { allThemes, type CardOptions } from './task_look';
import { tickDelayMs } from './task_ticks';

interface Given extends ScreenOptions {
  task?: Partial<Task['attributes']>;
  cards?: CardOptions;
  role?: 'ADMIN' | 'READ_ONLY';
}

/**
 * What is not named here goes on to startScreen, such as the settings of the user. The role
 * applies to the board, and through it to the task.
 */
async function start({ task: given, cards, role = 'ADMIN', ...options }: Given = {}) {
  const screen = await startScreen(options);
  const members = ['Ben', 'Cleo', 'Dan'].map((name) => screen.aUser(name));
  const board = screen.aBoard('PROJECT', {}, { role, members });
  const task = screen.aTask({ projectId: board.id, ...given });
  const list = screen.show(new TaskList({ entityManager: screen.entityManager, ...cards })).show([task]);
  const tick = (): void => {
    find('.complete').click();
    // Draws at once, so a test can look at the card right after the click.
    flushViews();
  };
  // Writes are watched from here, when board and task exist, so a test counts what its own clicks
  // cause.
  return { screen, board, task, list, tick, card: cardOf(task), writes: watchWrites(screen) };
}

/**
 * Everybody is assigned by ben, which is why a card below can say "Sent by Ben".
 */
const assigned = (...ids: string[]) =>
  ids.map((userId) => ({ userId, byUserId: 'ben', addedAt: '2024-05-01T00:00:00.000Z' }));

test.each([
  { clicks: 1, status: 'COMPLETED', writes: 1 },
  { clicks: 2, status: 'NOT_STARTED', writes: 0 },
  { clicks: 3, status: 'COMPLETED', writes: 1 },
])('$clicks quick clicks show at once and end as $status', async ({ clicks, status, writes: count }) => {
  const { task, card, tick, writes } = await start();
  holdClock();
  for (let click = 0; click < clicks; click++) {
    tick();
    // One ms short of the delay, and the next click starts it anew. Thus even after three clicks,
    // with 3 × (tickDelayMs − 1) ms gone, nothing has been written.
    vi.advanceTimersByTime(tickDelayMs - 1);
  }
  expect([card.matches('.completed'), writes()]).toEqual([status === 'COMPLETED', []]);
  // The missing ms lets the last click count. After two clicks the task is back where it began, so
  // there is nothing to write; after one or three it is COMPLETED with a single write.
  vi.advanceTimersByTime(1);
  expect([task.get('status'), writes().length]).toEqual([status, count]);
});

// A click asks for done or open and not for an exact status. Done is already met by a foreign
// COMPLETED or ARCHIVED, which therefore stay, whereas IN_PROGRESS is still open and becomes
// COMPLETED. Open is met by IN_PROGRESS, which is not set back to NOT_STARTED.
test.each([
  { from: 'NOT_STARTED', foreign: 'COMPLETED', to: 'COMPLETED' },
  { from: 'NOT_STARTED', foreign: 'ARCHIVED', to: 'ARCHIVED' },
  { from: 'NOT_STARTED', foreign: 'IN_PROGRESS', to: 'COMPLETED' },
  { from: 'COMPLETED', foreign: 'IN_PROGRESS', to: 'IN_PROGRESS' },
] as const)('a click on $from that meets a foreign $foreign ends as $to', async ({ from, foreign, to }) => {
  const { screen, task, tick } = await start({ task: { status: from } });
  holdClock();
  tick();
  // Arrives between the click and its write, so the write has to look at the status anew.
  screen.changeElsewhere(task, { status: foreign });
  vi.advanceTimersByTime(tickDelayMs);
  expect(task.get('status')).toBe(to);
});

// For the first 1000 ms after somebody else's tick a click is taken as the same wish come late,
// and the task stays done. From 1000 ms on it takes the tick back.
test.each([
  { afterMs: 999, status: 'COMPLETED' },
  { afterMs: 1000, status: 'NOT_STARTED' },
])('a click $afterMs ms after a foreign tick ends as $status', async ({ afterMs, status }) => {
  const { screen, task, tick } = await start();
  holdClock();
  screen.changeElsewhere(task, { status: 'COMPLETED' });
  flushViews();
  vi.advanceTimersByTime(afterMs);
  tick();
  vi.advanceTimersByTime(tickDelayMs);
  expect(task.get('status')).toBe(status);
});

test('a tick is written when its list closes, as the archive for those who want that', async () => {
  const { task, list, tick } = await start({ user: { settings: { autoArchiveTasks: true } } });
  tick();
  // No time is let pass: closing the list has to write the waiting tick itself.
  list.remove();
  expect(task.get('status')).toBe('ARCHIVED');
});

// Where ticks archive, ARCHIVED is the ticked state, so a click undoes it. Where they don't, the
// click leads from ARCHIVED to COMPLETED.
test.each([
  { autoArchiveTasks: true, to: 'NOT_STARTED' },
  { autoArchiveTasks: false, to: 'COMPLETED' },
])(
  'a click on an archived task ends as $to where ticks archive: $autoArchiveTasks',
  async ({ autoArchiveTasks, to }) => {
    const { task, list, tick } = await start({
      task: { status: 'ARCHIVED' },
      user: { settings: { autoArchiveTasks } },
    });
    tick();
    list.remove();
    expect(task.get('status')).toBe(to);
  },
);

// The progress decides what open means: 100 falls back to 0 and NOT_STARTED, 40 stays and gives
// IN_PROGRESS, and 0 gives NOT_STARTED.
test.each<[string, Given['task'], [Status, number]]>([
  ['a completed task', { status: 'COMPLETED', percentComplete: 100 }, ['NOT_STARTED', 0]],
  ['one that was done when it was archived', { status: 'ARCHIVED', percentComplete: 100 }, ['NOT_STARTED', 0]],
  ['one that was archived with work to do', { status: 'ARCHIVED', percentComplete: 40 }, ['IN_PROGRESS', 40]],
  ['one that was archived before it began', { status: 'ARCHIVED', percentComplete: 0 }, ['NOT_STARTED', 0]],
])('%s is open again with the progress that it had', async (_, given, expected) => {
  const { task } = await start({ task: given });
  // Unlike the circle this button writes without delay, so the result is read straight away.
  find('.uncomplete-button').click();
  expect([task.get('status'), task.get('percentComplete')]).toEqual(expected);
});

test.each([0, 1, 3])(
  'the tools of a done card with %i people lie on no letter, nor on the next circle',
  async (count) => {
    const ids = ['ann', 'ben', 'cleo'].slice(0, count);
    const name = 'Find out whether the dog may come along to the dining room';
    const given = { name, status: 'COMPLETED', assigned: assigned(...ids) } as const;
    const { screen, board, card, list, task } = await start({ task: given });
    // A second done card right below, whose circle the tools of the first must not cover.
    const next = screen.aTask({ ...given, projectId: board.id });
    list.show([task, next]);
    // Narrow enough to bring the long name and the faces close to the tools.
    list.el.style.width = '260px';
    flushViews();
    await userEvent.hover(card);
    const tools = find('.done-tools', card);
    // Polled, as the tools need not be fully visible right after the pointer arrives.
    await expect.poll(() => getComputedStyle(tools).opacity).toBe('1');
    const seen = writingsIn(list.el, '.title, .initials, .more, .meta').filter((writing) => hides(tools, writing));
    expect(seen.map(({ text }) => text)).toEqual([]);
    // Neither can be pressed where it is not seen.
    const { left, right, bottom } = tools.getBoundingClientRect();
    // Asks what a press would hit at a point 5 px left of the middle of the tools and 3 px above
    // their lower edge. That has to be the tools while their card is hovered, and something else
    // once the pointer is on the next circle.
    const atEdge = (): boolean => tools.contains(document.elementFromPoint((left + right) / 2 - 5, bottom - 3));
    expect(atEdge()).toBe(true);
    await userEvent.hover(find('.complete', cardOf(next)));
    expect(atEdge()).toBe(false);
  },
);

test('a card that is ticked keeps its size, also once its tools are there', async () => {
  const { card, list, tick } = await start({ task: { name: 'Buy enough bread for all of them' } });
  const height = card.offsetHeight;
  // As narrow as its name allows.
  for (let width = 400; card.offsetHeight === height; width -= 2) list.el.style.width = `${width}px`;
  // The loop stops at the first width that changed the height, one step too far. With 2 px more
  // the name just fits again, so tools that took away any of its room would show up as a different
  // height.
  list.el.style.width = `${list.el.offsetWidth + 2}px`;
  tick();
  // The tick has made the rows stand still; this ends the wait, so that the card can be drawn with
  // its tools.
  letRowsMove();
  flushViews();
  await expect.poll(() => card.querySelector('.done-tools')).not.toBeNull();
  expect(card.offsetHeight).toBe(height);
});

test('faces that overlap hide no letter of each other', async () => {
  const { screen, list } = await start();
  // The two wide letters of MO reach close to the edge of the face, where the next one overlaps
  // it.
  const { id } = screen.aUser('Mona Owen', { _id: 'mona' });
  const task = screen.aTask({ assigned: assigned(id, 'ben', 'cleo') });
  list.show([task]);
  flushViews();
  const [mona] = writingsIn(cardOf(task), '.assigned .initials');
  if (!mona) throw new Error('No face is drawn');
  // Without the first face, which is the one that carries the letters.
  const others = [...cardOf(task).querySelectorAll('.assigned > .avatar')].slice(1);
  expect([mona.text, others.filter((face) => hides(face, mona))]).toEqual(['MO', []]);
});

test('a reader is told that the task is read-only', async () => {
  const { card, tick } = await start({ role: 'READ_ONLY' });
  // The click reaches the circle in spite of the missing right; it ends in an explanation and
  // leaves the card as it was.
  tick();
  expect(find('.tooltip')).toHaveTextContent('This task is Read-Only.You cannot complete or uncomplete this task.');
  expect(card).not.toHaveClass('completed');
});

test('Enter opens the details and leads into them; the checkbox opens nothing', async () => {
  const { task, card, tick } = await start();
  const opened = vi.fn<(...told: unknown[]) => void>();
  Events.on('entity/details/view', opened);
  // Events is shared by whatever runs on the page, so the listener must not outlive the test.
  onTestFinished(() => void Events.off('entity/details/view', opened));
  // Comes after the listener is set: if the checkbox opened the details as well, there would be a
  // second call and the test would fail.
  tick();
  card.focus();
  await userEvent.keyboard('{Enter}');
  // Enter is turned into card.click(), whose event has a detail of 0. From that the card knows
  // that the keyboard was used and asks for the focus to move along.
  expect(opened).toHaveBeenCalledExactlyOnceWith(task, { takesFocus: true });
});

// Some rows hold a rule. A name of 86 letters is cut to 84 and an ellipsis. The search for "amp"
// must not break the "&", which is written with these letters in HTML. Four people give two faces
// and "+2". The tag A is there twice but counts once, so A, B and C read "A+2". A milestone shows
// its due date without the start. In the list view the urgency is not repeated on the card, and
// notes without text leave no sign.
test.each<Given & { selector: string; text: string | undefined }>([
  { task: { name: 'x'.repeat(86) }, selector: '.title', text: `${'x'.repeat(84)}…` },
  { task: { name: 'Salt & <b>lamp' }, cards: { searchText: 'amp' }, selector: '.title', text: 'Salt & <b>lamp' },
  { task: { assigned: assigned('ann', 'ben', 'cleo', 'dan') }, selector: '.users-badge', text: '+2' },
  { task: { assigned: assigned('ann') }, cards: { hideAssignmentUserId: 'ann' }, selector: '.avatar', text: undefined },
  {
    task: { assigned: assigned('ann') },
    cards: { showAssignedByAvatar: true },
    selector: '[title="Sent by Ben"]',
    text: 'B',
  },
  { task: { tags: ['A', 'B', 'A', 'C'] }, selector: '.first-tag', text: 'A+2' },
  { task: { dueAt: { date: '2026-05-06T00:00:00.000Z', hasTime: false } }, selector: '.soon', text: 'Due Today' },
  {
    task: {
      milestone: true,
      startAt: { date: '2026-05-01T00:00:00.000Z', hasTime: false },
      dueAt: { date: '2026-05-06T00:00:00.000Z', hasTime: false },
    },
    selector: '.dates',
    text: 'Due Today',
  },
  { task: { urgency: 'VHIGH' }, cards: { viewBy: 'list' }, selector: '.urgency', text: undefined },
  { task: { richNotes: '<p></p>' }, selector: '.notes', text: undefined },
])('$selector reads $text', async ({ selector, text, ...given }) => {
  // Noon on the day that the table uses as due date, so that it reads as today.
  setClock('2026-05-06T12:00');
  const { card } = await start(given);
  // Gives undefined where the element is missing, which is what the rows without a text expect.
  expect(card.querySelector(selector)?.textContent.trim()).toBe(text);
});

test('a card follows the path, colour and theme of its task', async () => {
  const { screen, board, task, card } = await start({ cards: { supportedThemes: allThemes } });
  const top = screen.aGroup(board, { name: 'Shed', style: 'STYLE_3' });
  // The task lies one group further down, yet the name and style that change below are those of
  // the upper group. Both have to reach the card.
  screen.changeElsewhere(task, { groupId: screen.aGroup(board, { parentId: top.id }).id });
  // Draws the first state, so that the changes after it meet a finished card that has to become
  // stale.
  flushViews();
  screen.changeElsewhere(top, { name: 'Barn', style: 'STYLE_5' });
  screen.changeElsewhere(screen.user, { theme: 'NEON' });
  flushViews();
  expect(find('.project-breadcrumb')).toHaveTextContent('Garden / Barn / Shelves');
  // The whole class is compared: STYLE_5 gives hue-5, and there is neither a completed nor a
  // selected class.
  expect(card.className).toBe('pill-task-wrapper hue-5 theme-neon');
});

test('cards ask once for the branches of all their tasks, also on maps that were never opened', async () => {
  const { screen, task, list } = await start({ cards: { showPaperBreadcrumb: true } });
  const other = screen.aTask();
  list.show([task, other]);
  // Not loaded, so the name of the branch can come from the answer to the call alone.
  const paper = Object.assign(screen.aBoard('PAPER', { name: 'Ideas' }), { loaded: false });
  const call = await screen.call('by-tasks');
  // Two cards, one request, with the ids in the order of the cards.
  expect(call.body).toEqual({ taskIds: [task.id, other.id] });
  const linkedEntities = [{ entityId: other.id, entityType: 'TASK' }];
  const branch = { _id: 'wood', version: 1, paperId: paper.id, type: 'node', text: 'Wood', linkedEntities };
  call.answer(200, { paperItems: [branch], sequenceNumber: 1 });
  await expect.poll(() => cardOf(other).querySelector('.paper-breadcrumb')?.textContent).toBe('Ideas / Wood');
  // The answer holds no branch for the first task, and that must not lead to a further call.
  expect(screen.calls).toEqual([]);
});

test.each(['ADMIN', 'READ_ONLY'] as const)('a member dropped on a card asks the right of %s', async (role) => {
  const { screen, task, card } = await start({ role });
  // Replaced so that no dialog opens and the warnings can be counted.
  const warn = vi.spyOn(Alert, 'warn').mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  const face = Object.assign(document.createElement('p'), { className: 'member-draggable', textContent: 'Ben' });
  face.dataset['id'] = 'ben';
  // Fixed at the bottom, outside the flow, so that the face does not shift the card that it is
  // dragged to.
  face.style.cssText = 'position: fixed; bottom: 0';
  screen.el.append(face);
  onTestFinished(makeDraggable(face));
  await new TestMouse().drag(face, card);
  // With the right ben is assigned and nothing is said; without it nobody is assigned and one
  // warning comes.
  expect([task.getAssignedUserIds(), warn.mock.calls.length]).toEqual(role === 'ADMIN' ? [['ben'], 0] : [[], 1]);
});
