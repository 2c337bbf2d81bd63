/*
 * Checks what becomes of an edit that reaches the service only after somebody else has changed the
 * same things. A session and a second client, the colleague, work against one running service that
 * is started anew for each test. whileAway holds back what the session sends, lets both sides
 * edit, then sends and waits until all messages are taken in. openBoard and openMap lay out a
 * whiteboard or a map without a view. Places on whiteboards are mostly compared as points on the
 * whole board, since the stored position of a note counts from its section.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { updatePatches } from '../../shared/derive/change';
import type { Point } from '../../shared/protocol/fields/entries';
import type { Patch } from '../../shared/protocol/patch';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { conf } from '../base/conf';
import { Events } from '../base/halvoran/events';
import { calculateTaskGroupListPosition, getProjectOrderedTasks } from '../model/list_positions/list_positions';
import type { PaperItem } from '../model/paper_item';
import { answerOf, signUp, startRunningService } from '../sync/api/test_running_service';
import type { Service } from '../sync/api/service';
import { deleteImmediatelyKeepChildren } from '../view/paper/edit/deleting';
import { inOneStep } from '../view/paper/edit/step';
import type { Canvas } from '../view/project_board/canvas/canvas';
import { type Rect, union } from '../view/project_board/canvas/geometry';
import { resize } from '../view/project_board/canvas/gestures';
import { Insertion } from '../view/project_board/canvas/insertion';
import { BoardEdits } from '../view/project_board/edits';
import { type Changes, type Content, type Item, type Place, sizeOf } from '../view/project_board/elements';
import type { Session } from './session';
import { startSession } from './start';
import { createSession, OtherClient } from './test_session';

let service: Service;
let close: () => void;
let session: Session;
let colleague: OtherClient;

beforeEach(async () => {
  console.log = () => undefined;
  conf.sync.usePubnub = false;
  ({ service, close } = await startRunningService());
  await signUp(service);
  ({ session } = createSession(service));
  await startSession(session);
  colleague = new OtherClient(service);
  await colleague.register();
});
afterEach(() => {
  session.end();
  close();
  // The configuration is shared by whatever runs in this process, so the switch is set back.
  conf.sync.usePubnub = true;
});

/** Takes in all that the service has to say, until nothing is open. */
async function settled(): Promise<void> {
  // Fetches messages, then checks. A check that throws is tried again after 20 ms, so it has to be
  // an expect and not a returned boolean.
  const until = (check: () => unknown): Promise<void> =>
    vi.waitFor(
      async () => {
        await session.inbound.getAndQueueMessages();
        check();
      },
      { interval: 20 },
    );
  // The own queue has to be empty first. Only then does the board that is made below stand behind
  // everything this session has sent.
  await until(() => expect(session.outboundMessageManager.messageQueue).toEqual([]));
  // Messages are taken one after another: with this one all before it are here.
  const last = await colleague.create('PROJECT_BOARD', { name: 'Last' });
  await until(() => expect(session.entityManager.getCollection('PROJECT_BOARD').get(last)).toBeDefined());
}

/** What `run` does is sent only after `meanwhile`, of which this window learns at last, too. */
async function whileAway(run: () => unknown, meanwhile: () => Promise<unknown>): Promise<void> {
  // Both sides have to start from the same state: the colleague can only change elements that the
  // service has already heard of.
  await settled();
  session.outboundMessageManager.stop();
  // What it returns is not awaited. If it goes on for longer, as a redo does, then `meanwhile` has
  // to wait for it.
  run();
  await meanwhile();
  session.outboundMessageManager.start();
  await settled();
}

const turn = (direction: 'undo' | 'redo'): Promise<void> =>
  new Promise((resolve) => {
    // Listens before the turn begins, so that the end is not missed even if it comes at once.
    Events.once('undo_manager/undo_redo_end', resolve);
    session.entityManager.undoManager[direction]();
  });

/** A whiteboard without its screen. */
function openBoard() {
  const { entityManager } = session;
  const board = entityManager.addEntity({ entityType: 'PROJECT_BOARD', attributes: { name: 'Wall' } });
  const all = entityManager.getCollection('PROJECT_BOARD_ITEM');
  const edits = new BoardEdits(entityManager, board);
  const add = (type: Item['attributes']['type'], x: number, y: number, given: Changes = {}): Item =>
    edits.add({ type, position: { x, y }, width: 100, height: 100, ...given });
  // Covers 300 to 800 across and 300 to 700 down; the places expected in the tests below are
  // counted from this corner.
  const section = add('section', 300, 300, { width: 500, height: 400 });
  const other = add('section', 1500, 0, { width: 500, height: 400 });
  const list = add('list', 0, 1000);
  // Counts from the corner of the section, so on the board it lies at 340, 400.
  const held = add('note', 40, 100, { parentId: section.id });
  // Lies 100 to the right of the section's edge at 800. Pulled by 400 to 1200, the section
  // encloses it.
  const loose = add('note', 900, 400);

  // Where holders are looked up unless a caller brings its own source. The first test does so, to
  // work out places from the records of the service.
  const findHere = (id: string | null): Content | undefined => all.get(id)?.attributes;
  /** In a list it is where that is. */
  const seenAt = ({ parentId, position: { x, y } = { x: 0, y: 0 } }: Content, find = findHere): Point => {
    const holder = find(parentId ?? null);
    if (!holder) return { x, y };
    // Sections may stand in sections, so the sum goes up through all holders. The note at 40, 100
    // in the section at 300, 300 gives 340, 400.
    const from = seenAt(holder, find);
    return holder.type === 'section' ? { x: from.x + x, y: from.y + y } : from;
  };
  const rectOf = ({ attributes }: Item): Rect => ({ ...seenAt(attributes), ...sizeOf(attributes) });
  const scene = {
    items: all.filterByProjectBoardId(board.id).models,
    parentOf: (item: Item) => all.get(item.get('parentId')),
    rectOf,
    boundsOf: (items: readonly Item[]) => union(items.map(rectOf)),
  };
  // The gestures get just these parts of a canvas; anything else they reached for would be
  // undefined.
  const canvas = { scene, edits, entityManager, editing: { beginNew: () => undefined } } as unknown as Canvas;
  const pull = (edge: 'left' | 'right', by: number): void => {
    const from = rectOf(section);
    // A pull at the left moves x and width against each other, so the right edge stays. By 200, x
    // goes from 300 to 100 and the width from 500 to 700; by -200, x goes to 500, and the note at
    // 340 is left outside.
    resize(canvas, section, from, { ...from, x: from.x - (edge === 'left' ? by : 0), width: from.width + by });
  };
  return { all, edits, add, section, other, list, held, loose, canvas, pull, seenAt };
}
type Board = ReturnType<typeof openBoard>;

/**
 * Counts from the stored place at the time of the call, so it has to be called before a gesture
 * changes that place.
 */
const beside = (item: Item, x: number, y: number): Point => {
  const from = item.get('position');
  return { x: from.x + x, y: from.y + y };
};

/**
 * The name tells which note of the board the gesture affects besides its main change. That note is
 * the one that the colleague moves and whose place is compared.
 */
const gestures: { gesture: string; name: 'held' | 'loose'; run: (board: Board) => unknown }[] = [
  { gesture: 'A section pulled larger at its left edge', name: 'held', run: ({ pull }) => pull('left', 200) },
  { gesture: 'A section that lets go at its left edge', name: 'held', run: ({ pull }) => pull('left', -200) },
  { gesture: 'A section that takes in at its right edge', name: 'loose', run: ({ pull }) => pull('right', 400) },
  {
    gesture: 'A new section',
    name: 'loose',
    run: ({ canvas, loose }) => new Insertion(canvas).addSectionAround([loose]),
  },
  {
    gesture: 'Something dropped on it',
    name: 'loose',
    run: (board) => board.edits.handleDropToExistingItem(board.loose, { type: 'note' }),
  },
];
type Edit = [item: Item, patches: Patch[]];
const puts = (item: Item, place: Partial<Place>): Edit => [item, updatePatches(place)];
const moves: { move: string; edit: (board: Board, note: Item) => Edit }[] = [
  { move: 'has taken it away', edit: (_, note) => puts(note, { parentId: null, position: { x: 0, y: 700 } }) },
  { move: 'has moved it a little', edit: (_, note) => puts(note, { position: beside(note, 20, 30) }) },
  {
    move: 'has put it into another section',
    edit: ({ other }, note) => puts(note, { parentId: other.id, position: { x: 40, y: 60 } }),
  },
  {
    move: 'has put it into a list',
    edit: ({ list }, note) => puts(note, { parentId: list.id, listPosition: 500 }),
  },
  { move: 'has moved the section', edit: ({ section }) => puts(section, { position: beside(section, 30, 40) }) },
  {
    move: 'has pulled at the corner of the section',
    edit: ({ section }) => {
      // The corner goes from 300, 300 to 220, 250. Here the patch is built from the old value as
      // well as the new one, while the plain move above gives only the new one.
      const [from, to] = [section.get('position'), beside(section, -80, -50)];
      return [section, new PatchBuilder().rewrite('position', to, from).getPatches()];
    },
  },
];

test('A note that an edit moves besides stays where it is for somebody else who has moved something meanwhile', async () => {
  // Five gestures with six moves give 30 pairs. Every pair has a board of its own, so that none
  // disturbs another.
  const cases = gestures.flatMap((gesture) =>
    moves.map(({ move, edit }) => {
      const board = openBoard();
      const note = board[gesture.name];
      // The colleague's patches are worked out here, before any gesture has run, because the
      // colleague does not know of the gestures yet.
      return { ...gesture, move, board, note, edit: edit(board, note) };
    }),
  );
  const places = (find: (id: string | null) => Content | undefined): unknown[] =>
    cases.map(({ gesture, move, note, board }) => {
      const place = find(note.id);
      return [gesture, move, place && board.seenAt(place, find)];
    });
  let wanted: unknown[] = [];
  await whileAway(
    () => cases.forEach(({ run, board }) => run(board)),
    async () => {
      for (const [item, patches] of cases.map(({ edit }) => edit)) {
        await colleague.update('PROJECT_BOARD_ITEM', item.id, patches);
      }
      const request = { projectBoardIds: cases.map(({ board }) => board.edits.board.id) };
      const { body } = await answerOf(service.api.init.bind(service.api, request));
      const records = new Map(body?.projectBoardItems?.map((record) => [record._id, record]));
      // Taken while the gestures are still held back, so these are the places as the colleague
      // left them. The session has to arrive at the same ones once its own messages are sent.
      wanted = places((id) => records.get(id ?? ''));
    },
  );
  const items = session.entityManager.getCollection('PROJECT_BOARD_ITEM');
  expect(places((id) => items.get(id)?.attributes)).toEqual(wanted);
});

test('A note that somebody has moved within its section is there, unless it has gone to another board meanwhile', async () => {
  const elsewhere = session.entityManager.addEntity({ entityType: 'PROJECT_BOARD', attributes: { name: 'Yard' } });
  // Takes the note out of its section to a place of its own, on all three boards. Two of them then
  // get a further change.
  const away = { parentId: null, position: { x: 7, y: 7 } };
  const [taken, homeless, gone] = [openBoard(), openBoard(), openBoard()];
  const boards = [taken, homeless, gone];
  await whileAway(
    () => boards.forEach(({ edits, held }) => edits.put(held, { position: { x: 90, y: 150 } })),
    async () => {
      const change = (item: Item, changes: Parameters<typeof updatePatches>[0]): Promise<void> =>
        colleague.update('PROJECT_BOARD_ITEM', item.id, updatePatches(changes));
      for (const { held } of boards) await change(held, away);
      await change(homeless.section, { deleted: true });
      await change(gone.held, { projectBoardId: elsewhere.id });
    },
  );
  // The note was put at 90, 150 in a section at 300, 300, which is 390, 450 on the board. It
  // returns to that section if it is still there. If the section was deleted, the note keeps the
  // same point without a parent. On another board the edit no longer counts, and 7, 7 stays.
  const seen = boards.map(({ held, seenAt }) => [held.get('parentId'), seenAt(held.attributes)]);
  expect(seen).toEqual([
    [taken.section.id, { x: 390, y: 450 }],
    [null, { x: 390, y: 450 }],
    [null, { x: 7, y: 7 }],
  ]);
});

test('Each undo and redo brings all places back', async () => {
  const { undoManager } = session.entityManager;
  const boards = gestures.map(() => openBoard());
  // Compares the stored values and not the points on the board, so a note that ends at the right
  // point with the wrong parent is noticed too.
  const places = (): unknown =>
    Object.fromEntries(
      session.entityManager
        .getCollection('PROJECT_BOARD_ITEM')
        .models.map(({ id, attributes: { parentId, position, width } }) => [id, [parentId, position, width]]),
    );
  await settled();
  // Enabled only after the boards are made and sent; the loops below count on one turn for each
  // gesture.
  undoManager.enable(null);
  // The entry at n holds the places after n gestures, the first one those before any. So undo
  // number one has to lead from the last entry to the one before it.
  const known = [places()];
  for (const [index, { run }] of gestures.entries()) {
    const board = boards[index];
    if (board) run(board);
    known.push(places());
  }
  const last = gestures.length;
  for (let at = last; at > 0; at--) {
    await turn('undo');
    expect(places()).toEqual(known[at - 1]);
  }
  await settled();
  for (let at = 1; at <= last; at++) {
    await turn('redo');
    expect(places()).toEqual(known[at]);
  }
  // What the service sends back for all these turns must not shift anything either.
  await settled();
  expect(places()).toEqual(known[last]);
});

/** Somebody else pulls it larger at its upper left corner. */
function pullCorner({ id, attributes }: Item): Promise<void> {
  const { position, width, pulled } = attributes;
  // As x falls by 70 the width grows by 70, so the right edge stays. The value of `pulled` takes
  // the same -70, -30 on top of what it held, so it adds up over several pulls.
  const patches = new PatchBuilder()
    .rewrite('position', { x: position.x - 70, y: position.y - 30 }, position)
    .rewrite('width', (width ?? 0) + 70, width)
    .rewrite('pulled', { x: pulled.x - 70, y: pulled.y - 30 }, pulled);
  return colleague.update('PROJECT_BOARD_ITEM', id, patches.getPatches());
}

test('What is put into a section lies where it was let go, though the corner was pulled meanwhile', async () => {
  const { edits, section, held, loose, seenAt } = openBoard();
  const run = (): void => {
    edits.put(held, { position: { x: 90, y: 150 } });
    edits.put(loose, { parentId: section.id, position: { x: 10, y: 20 } });
  };
  // The corner goes from 300, 300 to 230, 270. If the stored 90, 150 were kept, the note would
  // show at 320, 420 and not at 390, 450 where it was let go, so its position has to make up for
  // the pull.
  await whileAway(run, () => pullCorner(section));
  expect([held, loose].map(({ attributes }) => seenAt(attributes))).toEqual([
    { x: 390, y: 450 },
    { x: 310, y: 320 },
  ]);
});

/**
 * Run on one board each and turned back one by one, so every entry has to make exactly one step in
 * the undo history.
 */
const steps: { step: string; run: (board: Board) => unknown }[] = [
  { step: 'moved within its section', run: ({ edits, held }) => edits.put(held, { position: { x: 90, y: 150 } }) },
  {
    step: 'moved out of it',
    run: ({ edits, held }) => edits.put(held, { parentId: null, position: { x: 5, y: 6 } }),
  },
  {
    step: 'moved into it',
    run: ({ edits, loose, section }) => edits.put(loose, { parentId: section.id, position: { x: 7, y: 8 } }),
  },
  {
    step: 'moved into another one',
    run: ({ edits, held, other }) => edits.put(held, { parentId: other.id, position: { x: 9, y: 9 } }),
  },
  { step: 'put into a list', run: ({ edits, held, list }) => edits.put(held, { parentId: list.id, listPosition: 1 }) },
  {
    step: 'made larger at its left edge',
    // The left edge goes from 40 to 10 and the width from 100 to 130, so the right edge stays at
    // 140.
    run: ({ edits, held }) => edits.resize(held, { position: { x: 10, y: 100 }, width: 130 }),
  },
  { step: 'made', run: ({ add, section }) => add('note', 50, 60, { parentId: section.id }) },
  { step: 'deleted', run: ({ edits, held }) => edits.remove([held]) },
  { step: 'deleted with its section', run: ({ edits, section }) => edits.remove([section]) },
  ...gestures.map(({ gesture, run }) => ({ step: gesture, run })),
];

test('Each undo and redo counts from where somebody else has pulled the corners of the sections meanwhile', async () => {
  const { undoManager } = session.entityManager;
  const boards = steps.map(() => openBoard());
  for (const { edits, section, other } of boards) {
    // Another one around it, which only earlier records have.
    const around = edits.add({ type: 'section', position: { x: 200, y: 200 }, width: 900, height: 900 });
    // At 200, 200 the outer section adds to this 100, 100, so the section still lies at 300, 300
    // on the board, now one level deeper.
    edits.put(section, { parentId: around.id, position: { x: 100, y: 100 } });
    edits.put(other, { position: { x: 1500, y: 40 } });
  }
  /** Of all but the sections: where each lies on its board. */
  const seen = (): unknown[] =>
    boards.map(({ all, edits, seenAt }, at) => {
      // Sections are left out because the pulls are meant to move their corners. All that lies in
      // them has to stay.
      const elements = all
        .filterByProjectBoardId(edits.board.id)
        .models.filter((item) => item.get('type') !== 'section');
      // The step goes along with the places, so that a failed comparison shows which one it was.
      return [steps[at]?.step, Object.fromEntries(elements.map((item) => [item.id, seenAt(item.attributes)]))];
    });
  const pullAll = async (): Promise<void> => {
    const sections = boards.flatMap(({ all, edits }) => all.filterByProjectBoardId(edits.board.id).models);
    // Pulls the outer sections as well as the inner ones, so a note may have to make up for the
    // corners of several holders.
    for (const section of sections.filter((item) => item.get('type') === 'section')) await pullCorner(section);
  };
  await settled();
  undoManager.enable(null);
  const before = seen();
  boards.forEach((board, at) => steps[at]?.run(board));
  const after = seen();
  await settled();
  await pullAll();
  await settled();
  expect(seen()).toEqual(after);
  const turnAll = async (direction: 'undo' | 'redo'): Promise<void> => {
    for (const _ of steps) await turn(direction);
  };
  await turnAll('undo');
  // Compared twice: at once, for what the undo does here by itself, and again after the service
  // has answered, which must not shift anything.
  expect(seen()).toEqual(before);
  await settled();
  expect(seen()).toEqual(before);
  await turnAll('redo');
  expect(seen()).toEqual(after);
  // And without a connection: the service hears of the undo after the pull.
  await settled();
  session.outboundMessageManager.stop();
  await turnAll('undo');
  await pullAll();
  session.outboundMessageManager.start();
  await settled();
  expect(seen()).toEqual(before);
});

test('What has come into a section stays where it is when its corner is pulled, and when that is undone', async () => {
  const { edits, section, held, all, pull, seenAt } = openBoard();
  const { undoManager } = session.entityManager;
  undoManager.enable(null);
  const places = (): Point[] =>
    [section, held, ...all.filterByIds(ids).models].map(({ attributes }) => seenAt(attributes));
  // Filled as the colleague adds notes; `places` reads it on each call, so its answer grows with
  // it.
  const ids: string[] = [];
  const comes = async (): Promise<void> => {
    const record = { projectBoardId: edits.board.id, type: 'note', parentId: section.id, position: { x: 60, y: 200 } };
    ids.push(await colleague.create('PROJECT_BOARD_ITEM', record));
  };
  // The section's corner goes from 300 to 100 here, while the colleague still counts from 300.
  // Their note at 60, 200 is therefore meant for 360, 500.
  await whileAway(() => pull('left', 200), comes);
  expect(places()).toEqual([
    { x: 100, y: 300 },
    { x: 340, y: 400 },
    { x: 360, y: 500 },
  ]);
  // By now the colleague's record counts from the pulled corner at 100, 300, so the same 60, 200
  // means 160, 500. The undo has to keep this note in place as well as the earlier one.
  await comes();
  await settled();
  await turn('undo');
  await settled();
  expect(places()).toEqual([
    { x: 300, y: 300 },
    { x: 340, y: 400 },
    { x: 360, y: 500 },
    { x: 160, y: 500 },
  ]);
});

test('What somebody puts into a section lies where they let it go, though its corner was pulled before they came to know', async () => {
  const { section, held, pull, seenAt } = openBoard();
  // Read before the pull: this is the state of the corner that the colleague knows when they let
  // the note go.
  const pulled = { [section.id]: section.get('pulled') };
  pull('left', 200);
  await settled();
  // The position comes with the state of the corner it was counted from. So 90, 150 means 390,
  // 450, although the corner stands at 100, 300 when the message arrives; counted from there it
  // would be 190, 450.
  await colleague.update('PROJECT_BOARD_ITEM', held.id, [
    { op: 'UPDATE', path: '/position', value: { x: 90, y: 150 }, pulled },
  ]);
  await settled();
  expect(seenAt(held.attributes)).toEqual({ x: 390, y: 450 });
});

test('A row put between two of the same place leaves the others in the order that somebody else has given them', async () => {
  const { edits, add, list, loose } = openBoard();
  for (const listPosition of [1000, 1000, 2000, 3000]) add('list_item', 0, 0, { parentId: list.id, listPosition });
  const rows = edits.rowsOf(list);
  // The first two share the position 1000, so no number lies between them, and a row that is to go
  // there needs one of them to move.
  const [first, second, third, last] = rows;
  await whileAway(
    () => edits.step(() => edits.put(loose, { parentId: list.id, listPosition: edits.makeRoom(rows, 1)[0] ?? null })),
    async () => {
      // The second one would have to make room.
      for (const [row, listPosition] of [
        [last, 400],
        [second, 500],
      ] as const) {
        await colleague.update('PROJECT_BOARD_ITEM', row?.id ?? '', updatePatches({ listPosition }));
      }
    },
  );
  // By position the colleague's rows come first, at 400 and 500, then the first at 1000. The new
  // row still follows that one and stands before the third at 2000. Had the shift of the second
  // row won, it would be behind the new one.
  expect(edits.rowsOf(list)).toEqual([last, second, first, loose, third]);
});

/** A map without its screen. */
function openMap() {
  const { entityManager } = session;
  const model = entityManager.addEntity({ entityType: 'PAPER', attributes: { name: 'Garden', themeId: 'organic' } });
  const add = (given: Partial<PaperItem['attributes']>): PaperItem =>
    entityManager.addEntity({ entityType: 'PAPER_ITEM', attributes: { type: 'node', paperId: model.id, ...given } });
  const idea = add({ type: 'mainidea' });
  const other = add({ parentId: idea.id, relative: { x: 200, y: 100 } });
  const branch = add({ parentId: idea.id, relative: { x: 200, y: 0 } });
  // Gives back a function and changes nothing yet, so that the edit happens only after whileAway
  // has stopped the sending.
  const change = (values: Partial<PaperItem['attributes']>) => (): unknown =>
    inOneStep({ model, entityManager }, (step) => step.update(branch, values));
  const below = { parentId: other.id, relative: { x: 150, y: 50 } };
  const readAfter = async (run: () => unknown): Promise<Partial<PaperItem['attributes']>> => {
    // The colleague does the same in every case: the branch goes below the other one, at 150, 50
    // from it.
    await whileAway(run, () => colleague.update('PAPER_ITEM', branch.id, updatePatches(below)));
    const { parentId, relative, width } = branch.attributes;
    return { parentId, relative, width };
  };
  return { model, idea, other, branch, below, add, change, readAfter };
}

test('A branch that is put somewhere goes there with its parent, whoever has moved it meanwhile', async () => {
  const { idea, change, readAfter } = openMap();
  const relative = { x: 300, y: 40 };
  // A relative place means something only together with its parent. If just 300, 40 were kept, the
  // branch would lie that far from the colleague's parent and not from the main idea.
  expect(await readAfter(change({ relative }))).toMatchObject({ parentId: idea.id, relative });
});

test('A branch whose box grows stays where somebody else has put it meanwhile', async () => {
  const { below, change, readAfter } = openMap();
  // The place changes here only along with the width, so it gives way to the colleague's, parent
  // included. The width is nobody else's and stays at 300.
  expect(await readAfter(change({ width: 300, relative: { x: 250, y: 0 } }))).toEqual({ ...below, width: 300 });
});

test('What a redo moves besides goes back when somebody else has deleted its branch meanwhile', async () => {
  const { entityManager } = session;
  const { model, other, branch } = openMap();
  const from = other.get('relative');
  // Tells the step that the other branch makes way from y 100 to 160 when this one comes down to
  // 90. It also gives the place it came from, which is where it has to return.
  const placesAround = () => [{ paperItemId: other.id, relative: { x: 200, y: 160 }, from }];
  await settled();
  entityManager.undoManager.enable(null);
  inOneStep({ model, entityManager, placesAround }, (step) => step.update(branch, { relative: { x: 200, y: 90 } }));
  await turn('undo');
  let redone: Promise<void> | undefined;
  await whileAway(
    () => (redone = turn('redo')),
    async () => {
      // The redo has to be through before the branch is deleted, and whileAway itself does not
      // wait for it.
      await redone;
      expect(other.get('relative')).toEqual({ x: 200, y: 160 });
      await colleague.update('PAPER_ITEM', branch.id, updatePatches({ deleted: true }));
    },
  );
  // The branch that it made way for is gone, so the other one is back at 200, 100.
  expect(other.get('relative')).toEqual(from);
});

test('Of the children of a deleted branch, those that somebody else has moved meanwhile stay where they were put', async () => {
  const { entityManager } = session;
  const { model, idea, other, branch, add } = openMap();
  // Named by what the colleague does to them: one is hung elsewhere, one is moved below the same
  // branch, and one is left alone.
  const [gone, shifted, left] = [-40, 0, 40].map((y) => add({ parentId: branch.id, relative: { x: 150, y } }));
  const map = {
    entityManager,
    paperItems: entityManager.getCollection('PAPER_ITEM'),
    may: () => true,
    placeOf: (item: PaperItem) => ({ x: item.getX(), y: item.getY() }),
  };
  const below = { parentId: other.id, relative: { x: 150, y: 50 }, listPosition: 1024 };
  // Without the branch its children hang from the main idea, and the place of the branch, 200, 0,
  // is added to theirs: 150, 40 becomes 350, 40.
  await whileAway(
    () => inOneStep({ model, entityManager }, (step) => deleteImmediatelyKeepChildren(map, step, branch)),
    async () => {
      await colleague.update('PAPER_ITEM', gone?.id ?? '', updatePatches(below));
      await colleague.update('PAPER_ITEM', shifted?.id ?? '', updatePatches({ relative: { x: 180, y: 300 } }));
    },
  );
  expect(gone?.attributes).toMatchObject(below);
  // The colleague's 180, 300 was counted from the branch. Below the main idea that is 380, 300, so
  // the note of the move is kept though the parent is another.
  expect(shifted?.attributes).toMatchObject({ parentId: idea.id, relative: { x: 380, y: 300 } });
  expect(left?.attributes).toMatchObject({ parentId: idea.id, relative: { x: 350, y: 40 } });
});

test('A task that would make room for another stays where somebody else has put it', async () => {
  const { entityManager } = session;
  const projectId = entityManager.addEntity({ entityType: 'PROJECT', attributes: { name: 'Garden' } }).id;
  for (const name of ['Dig', 'Water']) {
    entityManager.addEntity({ entityType: 'TASK', attributes: { name, projectId, projectListPosition: 1000 } });
  }
  // A function, because the order has to be read anew after the colleague's change.
  const tasks = () => getProjectOrderedTasks({ projectId, taskAttribute: 'groupId', entityManager }).models;
  const [above, below] = tasks();
  await whileAway(
    () => calculateTaskGroupListPosition({ projectId, previousTaskId: above?.id, entityManager }),
    () => colleague.update('TASK', below?.id ?? '', updatePatches({ projectListPosition: 500 })),
  );
  // Both stood at 1000, so a place between them needs the lower one to move down. The colleague's
  // 500 has to win over that, which puts this task above the other.
  expect(tasks()).toEqual([below, above]);
});
