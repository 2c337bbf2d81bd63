/*
 * Exercises mind map items against an in-memory store: what a new item starts with, what its
 * setters change and send, and what it works out from its relatives and its map. The store helper
 * makes a map with a central idea, and put and branch hang further items on it. After a call, a
 * test reads either the item itself or the updates that the store has recorded, which sent reduces
 * to plain attribute values. Each test that needs a store makes its own, and parents must be put
 * first because children refer to them by id.
 */
import { expect, test, vi } from 'vitest';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { MemoryStore } from './memory_store';
import type { PaperItem } from '../model/paper_item';
import { Node } from '../model/paper_item/node';
import { Relationship } from '../model/paper_item/relationship';

/**
 * Hides TypeScript's built-in Record throughout this module, so Record<string, ...> cannot be
 * written here.
 */
type Record = Partial<EntityRecord<'PAPER_ITEM'>>;

/**
 * Signs in the user me and fixes the ids map and root, on which the helpers below and several
 * expectations rely.
 */
const store = (paper: Partial<EntityRecord<'PAPER'>> = {}): MemoryStore => {
  const made = new MemoryStore({ _id: 'me' });
  // The given attributes are spread last, so a test can override the name or add settings such as
  // captureMode.
  made.put('PAPER', { _id: 'map', name: 'Plan', ...paper });
  made.put('PAPER_ITEM', { _id: 'root', type: 'mainidea', paperId: 'map', text: 'Plan' });
  return made;
};

/**
 * An item hangs on the central idea unless its record says otherwise; parentId: null makes one
 * that stands free, as categories and relationships do below.
 */
const put = (to: MemoryStore, record: Record = {}): PaperItem =>
  to.put('PAPER_ITEM', { type: 'node', paperId: 'map', parentId: 'root', ...record });

/**
 * Narrows the item to Node, since put only promises a PaperItem. A record with a type that does
 * not yield a Node fails here at once and not later in some assertion.
 */
const branch = (to: MemoryStore, record: Record = {}): Node => {
  const item = put(to, record);
  if (!(item instanceof Node)) throw new Error('No branch');
  return item;
};

/** What was sent to the service, by attribute, one record for each update of the item. */
const sent = (from: MemoryStore, item?: PaperItem): unknown[] =>
  from.updates
    .filter(({ entity, sendToServer }) => sendToServer !== false && (!item || entity === item))
    .map(({ patches }) => Object.fromEntries(patches.map(({ path, value }) => [path.slice(1), value])));

// The checks come in a fixed order: an empty call complains about the properties, a record with a
// type about the missing map.
test('a record needs its kind and its map; each kind has its own size and lines', () => {
  expect(() => new Node()).toThrow('No properties defined for model');
  expect(() => new Node({ type: 'node' })).toThrow('No paperId defined for model=');
  // No type is passed here, so the one in the result comes from the class.
  expect(new Node({ paperId: 'map' }).attributes).toMatchObject({
    type: 'node',
    width: 130,
    height: 42,
    importance: 1,
  });
  // The class also wins over a type in the record: node goes in, relationship comes out.
  expect(new Relationship({ type: 'node', paperId: 'map' }).attributes).toMatchObject({
    type: 'relationship',
    edgeStyle: 'dashed',
    arrowEndStyle: 'arrow',
  });
});

test('a box takes the place of a sticker in one update; a builder only gathers', () => {
  const map = store();
  const item = branch(map, { sticker: 'star' });
  const builder = new PatchBuilder();
  // With a builder the change is only collected, so the store has no update yet; sending what was
  // gathered is left to the caller.
  item.setBoxShape(map, 'oval', builder);
  expect(map.updates).toEqual([]);
  item.setBoxShape(map, 'cloud');
  // A single record with both attributes shows that shape and sticker travel together. Two
  // separate updates would give a list of two.
  expect(sent(map)).toEqual([{ boxShape: 'cloud', sticker: null }]);
});

test('a colour is handed down into the style of the branches below, a wrong one is not', () => {
  vi.spyOn(console, 'log').mockReturnValue();
  const map = store();
  const top = branch(map);
  // The middle branch has a colour of its own and the one below it has none, so the two show the
  // difference between overriding a colour and filling a gap.
  const own = branch(map, { parentId: top.id, fillStartColour: '#111111' });
  const below = branch(map, { parentId: own.id });

  // With false as the last argument neither branch changes: the first keeps its own colour and the
  // second still has none.
  top.cascadeStyleProperty(map, 'fillStartColour', '#222222', false);
  expect([own, below].map((item) => item.getFillStartColour())).toEqual(['#111111', undefined]);

  top.setFillStartColour(map, '#333333', undefined, true);
  expect([own, below].map((item) => item.getFillStartColour())).toEqual(['#333333', '#333333']);
  // The branch's own colour is cleared, so the new one it reports comes from its style and not
  // from a stored attribute. That this is the sole update also shows that the earlier cascade sent
  // nothing for this branch.
  expect(sent(map, own)).toEqual([{ fillStartColour: null }]);

  // JSON.parse returns any, which lets a null past the type of the colour parameter. The branches
  // below must keep the last proper colour.
  top.setFillStartColour(map, JSON.parse('null'), undefined, true);
  expect(below.getFillStartColour()).toBe('#333333');
});

test('hiding the text keeps a picture where it was put; another size places it anew', () => {
  const map = store();
  const cover = { largeUrl: 'large', smallUrl: null, hideText: false, position: { x: 1, y: 2 }, rotation: 30 };
  const item = branch(map, { coverImage: cover });
  item.updateHideText(map, true);
  // Position and rotation survive because only hideText may change here.
  expect(item.get('coverImage')).toEqual({ ...cover, hideText: true });
  item.updateCoverImageSize(map, 'large');
  // Choosing a size drops position and rotation and shows the text again. toEqual treats an
  // undefined property like a missing one, so either way of dropping them passes.
  expect(item.get('coverImage')).toEqual({ largeUrl: 'large', smallUrl: null, hideText: false, imageSize: 'large' });
});

test('tasks linked together get rising positions, and none is linked twice', () => {
  const map = store({ taskBarV2: true });
  for (const _id of ['t1', 't2', 't3']) map.put('TASK', { _id });
  const item = branch(map, { linkedEntities: [{ entityId: 't1', entityType: 'TASK', listPosition: 0 }] });
  // The request names t1 again and in the middle. It is skipped and keeps position 0, while t2 and
  // t3 follow in the order asked, each 1024 after the one before: 1024, then 2048.
  item.addTasks(map, ['t2', 't1', 't3']);
  expect(item.getTasks().map(({ entityId, listPosition }) => [entityId, listPosition])).toEqual([
    ['t1', 0],
    ['t2', 1024],
    ['t3', 2048],
  ]);
  // This link has the same id as a linked task but another type, so the removal that follows has
  // to look at both.
  item.addLinkedPaperItem(map, 't1');
  // Of the tasks t1, t2 and t3 only t3 is left, and the linked item t1 stays too, which gives one
  // TASK and one PAPER_ITEM. An id that is not linked is passed over without an error.
  item.removeTasks(map, ['t1', 't2', 'unknown']);
  expect(item.get('linkedEntities').map(({ entityType }) => entityType)).toEqual(['TASK', 'PAPER_ITEM']);
});

test('tasks of the archived board of the map itself still count, those of other archived boards do not', () => {
  const map = store();
  // What sets this board apart from the next is parentBoardId, which ties it to the map; both are
  // archived.
  map.put('PROJECT', { _id: 'own', parentBoardId: 'map', archived: true });
  map.put('PROJECT', { _id: 'other', archived: true });
  const link = (entityId: string): Record => ({ linkedEntities: [{ entityId, entityType: 'TASK' }] });
  map.put('TASK', { _id: 'here', projectId: 'own' });
  map.put('TASK', { _id: 'there', projectId: 'other' });
  // The id missing has no task in the store, so a link alone does not count as having tasks.
  expect(['here', 'there', 'missing'].map((id) => branch(map, link(id)).hasTasks(map))).toEqual([true, false, false]);
});

test('the last member that leaves a category takes it along', () => {
  const map = store();
  const item = branch(map);
  // A category knows its members by the ids it lists, not by parentId, so it has no parent here.
  const category = put(map, { type: 'category', parentId: null, categoryMembers: [item.id] });
  // Called on the member, yet it changes the category: the id leaves the list, and as the list is
  // then empty the category is deleted with it.
  item.cleanUpRemovedPaperItem(map);
  expect([category.getCategoryMembers(), category.isDeleted()]).toEqual([[], true]);
});

test('an item shows marks only when it has something to tell; a folded one counts all that it hides', () => {
  const map = store();
  const item = branch(map);
  // Without children there is no mark for folding at all, not even one that is false.
  expect(item.getStateOptions(map)).toEqual({ votes: [] });
  const child = branch(map, { parentId: item.id });
  // A grandchild, so that the count can tell all hidden items from direct children.
  branch(map, { parentId: child.id });
  expect(item.getStateOptions(map)).toMatchObject({ showCollapse: true, collapsedCount: 0 });
  item.setCollapsed(map, true);
  // Folded, the item hides its child and grandchild, hence 2. While it was open the count was 0.
  expect(item.getStateOptions(map)).toMatchObject({ showCollapse: false, collapsedCount: 2 });
  // Neither putting the items nor folding one has recorded an update.
  expect(map.updates).toEqual([]);

  const reaction = (addedBy: string, emoji: string) => ({ addedBy, emoji, addedAt: '2026-01-01T00:00:00.000Z' });
  // The thumb counts as a vote in any of the two forms used here, with or without a skin tone:
  // mine becomes self, the other person's becomes other. The heart is no vote and is listed among
  // the reactions.
  const voted = branch(map, { reactions: [reaction('me', '👍🏽'), reaction('you', '👍'), reaction('you', '❤️')] });
  expect(voted.getStateOptions(map)).toMatchObject({ votes: ['self', 'other'], reactions: ['❤️'] });
});

// A light background counts and a dark one does not. In the later rows dark: true outweighs the
// light colour, the theme radial brings the light answer back even then, and organic_vey gives
// false although the colour is light.
test.each([
  [{ backgroundColor: '#FFF6DD' }, true],
  [{ backgroundColor: '#203040' }, false],
  [{ backgroundColor: '#FFF6DD', dark: true }, false],
  [{ backgroundColor: '#FFF6DD', dark: true, themeId: 'radial' }, true],
  [{ backgroundColor: '#FFF6DD', themeId: 'organic_vey' }, false],
])('a central idea without a fill on %o vanishes with a white label: %s', (paper, isLight) => {
  const map = store(paper);
  const root = map.getCollection('PAPER_ITEM').get('root');
  // With a transparent fill the background of the map shows through, so the answer depends on the
  // map's attributes in the table.
  root?.setStyleProps({ fillStartColour: 'transparent', fillEndColour: 'transparent' });
  expect(root?.isLightFillOnLightBackground(map)).toBe(isLight);
});

test('while a map collects ideas, members see their own and those of admins, and change their own', () => {
  // The author boss is known as an admin through this entry in the map's members; other has none.
  const member = { _id: 'm', userId: 'boss', permissionGroup: 'ADMIN' as const, addedBy: 'boss', addedAt: '' };
  const map = store({ captureMode: true, members: [member] });
  // Gives the pair of seeing and editing for an item by the given author, from the view of the
  // signed-in user me.
  const rights = (createdBy: string): boolean[] => {
    const item = branch(map, { createdBy });
    return [item.canViewInCaptureMode(map), item.canEditInCaptureMode(map)];
  };
  expect(['me', 'boss', 'other'].map(rights)).toEqual([
    [true, true],
    [true, false],
    [false, false],
  ]);
});

test('plain notes are shown as they were written', () => {
  const item = new Node({ paperId: 'map', description: '1 &lt; 2\n&lt;script&gt;' });
  // The entities stay encoded, so a tag that someone typed appears as text, and the line break
  // becomes a br element.
  expect(item.getRichNotes()).toBe('1 &lt; 2<br>&lt;script&gt;');
  // A zero-width space shows nothing, so notes made of it alone count as none.
  expect(new Node({ paperId: 'map', description: '\u200B' }).hasDescription()).toBe(false);
});

test('the way to an item names the map once', () => {
  const map = store();
  const parent = branch(map, { text: 'Spring' });
  // In store both the map and its central idea are called Plan, yet the path has that name once.
  expect(branch(map, { parentId: parent.id, text: 'Seeds' }).getBreadcrumbText(map)).toBe('Plan / Spring / Seeds');
});

test('a relationship ends only at ideas that hang on the map', () => {
  vi.spyOn(console, 'log').mockReturnValue();
  const map = store();
  const line = put(map, { type: 'relationship', parentId: null });
  const floating = put(map, { type: 'floatingidea', parentId: null });
  // Narrows the type, since setTargetId belongs to relationships and put returns a general item.
  if (!(line instanceof Relationship)) throw new Error('No relationship');
  for (const id of [floating.id, 'nobody', 'root']) line.setTargetId(map, id);
  expect(line.getTargetModel(map)?.id).toBe('root');
});

test('bends that are nowhere are not stored', () => {
  const map = store();
  const item = branch(map);
  // JSON has no NaN and writes null in its place, so such a point could not be read back as a
  // position.
  item.setControlPoints(map, [{ x: Number.NaN, y: 4 }]);
  expect(map.updates).toEqual([]);
  item.setControlPoints(map, [{ x: 0.5, y: 4 }]);
  expect(item.getControlPoints()).toEqual([{ x: 0.5, y: 4 }]);
});
