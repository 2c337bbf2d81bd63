/*
 * Runs the guard against a fake application whose counts of pending writes and unsafe edits the
 * tests change by hand. The guard's messages, its questions and its calls to rest, go on, close or
 * reload land in one `log`, so their order can be checked as well. Attempts to unload leave
 * completions behind, which `finishWrites` runs, and a question stays open until a test calls
 * `answer`. The guard awaits that answer, so its effects come later and the tests wait for them.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { type GuardedApplication, UnloadGuard } from './unload_guard';

let updates: number;
let unsafeEdits: number;
let answer: (isAccepted: boolean) => void;
let completions: (() => void)[];
let log: string[];
let application: GuardedApplication | undefined;
let guard: UnloadGuard;
let isWindowKept: boolean;
const finishWrites = (): void => {
  updates = 0;
  // `splice(0)` empties the list before anything runs, so each completion runs once, and one that
  // is left during the run waits for the next call.
  for (const run of completions.splice(0)) run();
};

beforeEach(() => {
  updates = 2;
  unsafeEdits = 0;
  completions = [];
  log = [];
  isWindowKept = false;
  vi.spyOn(console, 'log').mockImplementation((line: string) => void log.push(line));
  application = {
    controller: {
      entityManager: {
        getDbUpdatesInProgress: (completion) => {
          completions.push(completion);
          return updates;
        },
        countUnsafeEdits: () => unsafeEdits,
      },
    },
    rest: () => void log.push('rest'),
    goOn: () => void log.push('goes on'),
  };
  guard = new UnloadGuard({
    getApplication: () => application,
    close: () => void log.push('close'),
    reload: () => void log.push('reload'),
    keepWindow: (isKept) => void (isWindowKept = isKept),
    confirmLoss: (edits, hasFiles) => {
      log.push(`loses ${edits}${hasFiles ? ' and files' : ''}?`);
      return new Promise((resolve) => (answer = resolve));
    },
  });
});

it('keeps the page until all is written, and closes once however often that was asked', () => {
  expect([guard.allowUnload(), guard.allowUnload()]).toEqual([false, false]);
  finishWrites();
  // Both completions run, but the first takes the retry away, so the second finds none and `close`
  // is logged once.
  expect(log).toEqual([
    'EXIT: 2 DB updates in progress, waiting.',
    'rest',
    'EXIT: 2 DB updates in progress, waiting.',
    'rest',
    'EXIT: DB updates finished, retrying close.',
    'close',
  ]);
  expect(guard.allowUnload()).toBe(true);
  expect(log.at(-1)).toBe('EXIT: No DB updates in progress, closing.');
});

it('asks before edits are lost that could not be written, goes on with whoever stays, and lets the others go', async () => {
  expect(guard.allowUnload()).toBe(false);
  // Set only after the refusal, so the question comes from the completion here and not from
  // `allowUnload`.
  unsafeEdits = 3;
  finishWrites();
  expect(log.at(-1)).toBe('loses 3?');
  answer(false);
  await vi.waitFor(() => expect(log.at(-1)).toBe('goes on'));

  // Now it is known from the start that they can't be written.
  expect([guard.allowUnload(), guard.allowUnload()]).toEqual([false, false]);
  // The second attempt finds a question already open and adds none.
  expect(log.slice(-2)).toEqual(['goes on', 'loses 3?']);
  answer(true);
  await vi.waitFor(() => expect(log.at(-1)).toBe('close'));
  expect(guard.allowUnload()).toBe(true);
});

it('keeps the window as long as either edits or files would be lost, and asks about both at once', async () => {
  updates = 0;
  unsafeEdits = 1;
  guard.noteLoss('files:on-the-way', true);
  guard.noteLoss('edits:unsafe', true);
  expect(guard.allowUnload()).toBe(false);
  expect(log).toEqual(['loses 1 and files?']);
  answer(false);
  await vi.waitFor(() => expect(log.at(-1)).toBe('goes on'));

  unsafeEdits = 0;
  // The files are still noted as a loss and keep the window by themselves. The number in the
  // question comes from `countUnsafeEdits` and not from this note, hence 0 below.
  guard.noteLoss('edits:unsafe', false);
  expect(isWindowKept).toBe(true);
  expect(guard.allowUnload()).toBe(false);
  expect(log.at(-1)).toBe('loses 0 and files?');
  answer(false);
  await vi.waitFor(() => expect(log.at(-1)).toBe('goes on'));

  guard.noteLoss('files:on-the-way', false);
  expect([isWindowKept, guard.allowUnload()]).toEqual([false, true]);
});

it('asks before a sketch goes that is not saved', async () => {
  updates = 0;
  guard.noteLoss('sketch:unsaved', true);
  // An unsaved sketch is enough to make the guard ask, though the question is given only the edits
  // and the files.
  expect([isWindowKept, guard.allowUnload(), log]).toEqual([true, false, ['loses 0?']]);
  answer(false);
  await vi.waitFor(() => expect(log.at(-1)).toBe('goes on'));
  guard.noteLoss('sketch:unsaved', false);
  expect([isWindowKept, guard.allowUnload()]).toEqual([false, true]);
});

it('writes what there is to write before a page goes whose files are given up, and is not held by others', async () => {
  updates = 0;
  guard.noteLoss('files:on-the-way', true);
  guard.allowUnload();
  answer(true);
  await vi.waitFor(() => expect(log.at(-1)).toBe('close'));
  expect(isWindowKept).toBe(false);
  // They have arrived in the last moment, and what names them is being written.
  updates = 1;
  // Once the loss is accepted, noting one no longer keeps the window. Running writes still refuse
  // the unload: with 1 update the page waits, and then closes without another question.
  guard.noteLoss('files:on-the-way', false);
  guard.noteLoss('files:on-the-way', true);
  expect([isWindowKept, guard.allowUnload()]).toEqual([false, false]);
  finishWrites();
  expect(log.at(-1)).toBe('close');
  expect(guard.allowUnload()).toBe(true);
});

it('reloads again what was refused as a reload, unless a close came after it', () => {
  guard.noteReload();
  guard.allowUnload();
  finishWrites();
  expect(log.at(-1)).toBe('reload');

  updates = 1;
  guard.noteReload();
  guard.allowUnload();
  // The first attempt has used up the reload mark, so this one sets the retry to `close` before
  // any completion runs.
  guard.allowUnload();
  finishWrites();
  expect(log.at(-1)).toBe('close');
});

it('lets the page go at once for another language, but only that time', () => {
  guard.skipOnce();
  // The second attempt is refused because the 2 updates from `beforeEach` are still pending.
  expect([guard.allowUnload(), guard.allowUnload()]).toEqual([true, false]);
});

it('lets a page go that has nothing to write yet', () => {
  application = undefined;
  expect([guard.allowUnload(), log]).toEqual([true, ['EXIT: No entity manager, closing.']]);
});
