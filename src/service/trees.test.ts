/*
 * Two signed-up clients edit the same tree of items here, and the checks are about where each item
 * hangs once the service has taken in both edits. A test grows a tree as ann on a board shared
 * with bob, sends moves, deletions or restorations from either side, and reads the stored parent
 * back through bob, so what is expected is also what the other person gets to see. Cases are
 * repeated over several kinds of item whose differences sit in one table. The service is started
 * anew before each test and closed after it, so ids and pending news don't carry over.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { groupDefaults } from '../shared/protocol/fields/group';
import type { EntityKind } from '../shared/protocol/kinds';
import { pathWords } from '../shared/protocol/routes';
import { upgradeData } from './upgrade';
import { type Json, list, set, startTestService, type TestClient, type TestService } from './test_service';

/*
 * Two people rearrange the same thing, and each of them has not heard of the other yet: whatever order their edits arrive in, all
 * that lives stays in sight.
 */

let service: TestService;
let ann: TestClient;
let bob: TestClient;
beforeEach(async () => {
  service = await startTestService();
  ann = await service.signUp('ann');
  bob = await service.signUp('bob');
});
afterEach(() => service.close());

/**
 * What differs between the kinds: the kind of board that holds them, the attribute that carries
 * the id of that board, and what else a new one is given. The literal types kept by `as const` let
 * `home` serve as a computed key, and make TreeKind a union of the three names.
 */
const kinds = {
  PAPER_ITEM: {
    board: 'PAPER',
    home: 'paperId',
    attributes: { type: 'node', importance: 1, relative: { x: 100, y: 10 } },
  },
  PROJECT_BOARD_ITEM: {
    board: 'PROJECT_BOARD',
    home: 'projectBoardId',
    attributes: { type: 'section', position: { x: 100, y: 10 } },
  },
  GROUP: { board: 'PROJECT', home: 'projectId', attributes: groupDefaults() },
} as const;
type TreeKind = keyof typeof kinds;

/** A board of both with these things on it: each name stands for an id, and is followed by that of its parent. */
async function grow<N extends string>(
  kind: TreeKind,
  parents: Readonly<Record<N, NoInfer<N> | ''>>,
): Promise<Record<N, string>> {
  const { board, home, attributes } = kinds[kind];
  const boardId =
    board === 'PROJECT'
      ? await ann.createBoard('Garden')
      : await ann.create(board, { name: 'Garden', visibility: 'PRIVATE' });
  // bob has to be a member before anything is read, since `one` asks as him and takes any answer
  // but 200 for absence.
  await ann.invite(board, boardId, 'bob');
  const ids = { boardId } as Record<string, string>;
  // Items are made one by one in the order of the literal, because a child needs the id its parent
  // has been given. A parent listed after its child would not be found in `ids`, and the child
  // would silently become a root.
  for (const [name, parent] of Object.entries<string>(parents)) {
    // The root of a map becomes its main idea; this type is spread last and so replaces the 'node'
    // of the table. That is why lost items of a map are expected under `top` further down, and
    // those of the other kinds at null.
    const type = kind === 'PAPER_ITEM' && !parent ? { type: 'mainidea' } : {};
    const named = { name, text: name, parentId: ids[parent] ?? null, listPosition: 1024, ...type };
    ids[name] = await ann.create(kind, { ...attributes, ...named, [home]: boardId });
  }
  return ids as Record<N, string>;
}

/**
 * The body is searched for the value with this id, so the name under which a kind is sent needn't
 * be known here. An answer other than 200 gives undefined, which the tests read as "not in sight".
 */
const one = async (kind: TreeKind, id: string): Promise<Json | undefined> => {
  const { status, body } = await bob.entity(pathWords[kind as keyof typeof pathWords], id);
  return status === 200
    ? Object.values(body).find((value): value is Json => (value as Json | null)?.['_id'] === id)
    : undefined;
};
/**
 * Null means that the item is a root, undefined that it can't be read at all; the expectations
 * tell the two apart.
 */
const parentOf = async (kind: TreeKind, id: string): Promise<unknown> => (await one(kind, id))?.['parentId'];

/**
 * An empty `along` is still sent, as an empty array is truthy, and says that nothing else was
 * deleted. Leaving the argument out drops the key, which the service treats differently: then the
 * whole branch goes.
 */
const remove = (by: TestClient, type: EntityKind, id: string, along?: string[]): Promise<Json> =>
  by.send('UPDATE_ENTITY', { type, id, patches: [set('deleted', true)], ...(along && { along }) });
/**
 * The updates are started without waiting for each other, parent and child alike.
 */
const putBack = (by: TestClient, type: EntityKind, ...ids: string[]): Promise<Json[]> =>
  Promise.all(ids.map((id) => by.update(type, id, set('deleted', false))));

describe.each(['PAPER_ITEM', 'PROJECT_BOARD_ITEM', 'GROUP'] as const)('two of %s', (kind) => {
  test('that are moved into each other: the later move does not take place, and its author is told so', async () => {
    const { top, apple, berry, leaf } = await grow(kind, { top: '', apple: 'top', berry: 'top', leaf: 'berry' });
    expect(await ann.update(kind, apple, set('parentId', leaf))).toMatchObject({ status: 200 });
    // After ann's move the line runs top, berry, leaf, apple. With berry under apple it would
    // close into a ring without a root, so this move is refused and berry stays under top.
    expect(await bob.update(kind, berry, set('parentId', apple))).toMatchObject({ status: 409 });
    expect([await parentOf(kind, apple), await parentOf(kind, berry)]).toEqual([leaf, top]);
  });

  test('of which one hangs on what is still to come, and that on it', async () => {
    const { top, apple } = await grow(kind, { top: '', apple: 'top' });
    const _id = crypto.randomUUID();
    const { home, attributes } = kinds[kind];
    // A parent nobody has heard of is accepted, as its creation may still be on the way. The ring
    // closes only when that creation arrives and names apple as its own parent; then the newcomer
    // gives way and becomes a root, or goes under the main idea on a map.
    expect(await ann.update(kind, apple, set('parentId', _id))).toMatchObject({ status: 200 });
    const boardId = (await one(kind, apple))?.[home];
    await ann.create(kind, { ...attributes, _id, name: 'new', parentId: apple, [home]: boardId });
    expect([await parentOf(kind, apple), await parentOf(kind, _id)]).toEqual([_id, kind === 'PAPER_ITEM' ? top : null]);
  });
});

test.each(['PAPER_ITEM', 'PROJECT_BOARD_ITEM', 'GROUP'] as const)(
  'what hangs on a %s that the service does not take goes to where that was to hang',
  async (kind) => {
    const { top, apple } = await grow(kind, { top: '', apple: 'top' });
    const { home, attributes } = kinds[kind];
    const boardId = (await one(kind, apple))?.[home];
    const _id = crypto.randomUUID();
    // Makes a child of `_id`, an item that never comes into being. It is called once before the
    // refusal and once after it, so the service must both move what is already waiting and
    // remember the refused item's parent for what comes later.
    const make = (given: Json): Promise<string> =>
      ann.create(kind, { ...attributes, text: 'new', name: 'new', parentId: _id, [home]: boardId, ...given });
    const before = await make({});
    // A number where a text belongs gets the creation refused, while its parentId still tells
    // where the item was to hang.
    const refused = { ...attributes, _id, parentId: top, [home]: boardId, [kind === 'GROUP' ? 'name' : 'text']: 5 };
    // Whoever made it has gone on with it.
    await ann.sync(
      ann.message('CREATE_ENTITY', { type: kind, attributes: refused, version: 1 }),
      ann.message('UPDATE_ENTITY', { type: kind, id: _id, patches: [set('listPosition', 5)] }),
    );
    const after = await make({});
    expect([await parentOf(kind, before), await parentOf(kind, after)]).toEqual([top, top]);
  },
);

test.each(['PAPER_ITEM', 'PROJECT_BOARD_ITEM', 'GROUP'] as const)(
  'each lost %s of an earlier version is shown again',
  async (kind) => {
    const { top, apple, berry, gone, seed } = await grow(kind, {
      top: '',
      apple: 'top',
      berry: 'apple',
      gone: 'top',
      seed: 'gone',
    });
    // The ring of apple and berry is written through the core, since a client's move of this sort
    // is answered with 409. It stands for data stored before that rule held.
    service.core.change(ann, (work) => {
      const ring = [set('parentId', berry)];
      work.update(kind, apple, ring, { isWhole: true });
      // This leaves seed hanging on a deleted item. Groups are left out, so there seed is expected
      // to keep its parent.
      if (kind !== 'GROUP') work.update(kind, gone, [set('deleted', true)], { isWhole: true });
    });
    // Takes away the news so far, so that `told` below holds just what the upgrade sends.
    await bob.news();
    Array.from(upgradeData(service.core));
    const root = kind === 'PAPER_ITEM' ? top : null;
    // The ring is cut at one place: apple goes to the root and berry stays under it. As berry
    // hasn't changed, bob isn't told of it either.
    expect([await parentOf(kind, apple), await parentOf(kind, berry)]).toEqual([root, apple]);
    expect(await parentOf(kind, seed)).toBe(kind === 'GROUP' ? gone : top);
    const told = (await bob.news()).flatMap(({ type, data }) => (type === 'UPDATE_ENTITY' ? data.id : []));
    expect(told).toEqual(kind === 'GROUP' ? [apple] : [apple, seed]);
  },
);

describe.each(['PAPER_ITEM', 'PROJECT_BOARD_ITEM'] as const)('what hangs on a deleted %s', (kind) => {
  const tree = { top: '', berry: 'top', twig: 'berry', apple: 'top', seed: 'apple' } as const;

  test.each(['deletion', 'move'])('goes to the nearest living one when the %s comes first', async (first) => {
    const { top, berry, twig, apple, seed } = await grow(kind, tree);
    // The edits are functions, so that neither is sent before the loop has settled the order.
    const edits = [
      () => remove(ann, kind, berry, [twig]),
      () =>
        bob.update(
          kind,
          apple,
          set('parentId', twig),
          set(kind === 'PAPER_ITEM' ? 'relative' : 'position', { x: 5, y: 5 }),
        ),
    ];
    for (const edit of first === 'move' ? edits.toReversed() : edits) {
      expect(await edit()).toMatchObject({ status: 200 });
    }
    // Positions count from the parent. Apple was put at 5, 5 under twig; with twig and berry gone,
    // the 100, 10 of each is added: 5 + 100 + 100 = 205 and 5 + 10 + 10 = 25. Seed keeps hanging
    // on apple and needs no change.
    expect([await parentOf(kind, apple), await parentOf(kind, seed)]).toEqual([top, apple]);
    // It lies where its author has put it.
    expect(await one(kind, apple)).toMatchObject(
      kind === 'PAPER_ITEM' ? { relative: { x: 205, y: 25 } } : { position: { x: 205, y: 25 } },
    );
    expect([await one(kind, berry), await one(kind, twig)]).toEqual([undefined, undefined]);
    // Apple stays under top when the two return: the deletion had named what went with it, and
    // apple wasn't among that.
    await putBack(ann, kind, berry, twig);
    expect([await parentOf(kind, berry), await parentOf(kind, twig), await parentOf(kind, apple)]).toEqual([
      top,
      berry,
      top,
    ]);
  });

  test('also when it is new there, or comes back', async () => {
    const { top, berry, twig, apple } = await grow(kind, tree);
    await remove(bob, kind, twig, []);
    await remove(ann, kind, berry, []);
    // Twig returns while its parent is still deleted, so it has to find another place at once,
    // just as the new item below that names berry.
    await putBack(bob, kind, twig);
    const { home, attributes } = kinds[kind];
    const added = await bob.create(kind, { ...attributes, parentId: berry, [home]: (await one(kind, apple))?.[home] });
    expect([await parentOf(kind, twig), await parentOf(kind, added)]).toEqual([top, top]);
  });

  test('keeps to its own board when that has gone to another meanwhile', async () => {
    const { top, berry, twig } = await grow(kind, tree);
    const { board, home } = kinds[kind];
    await remove(bob, kind, twig, []);
    const other = await ann.create(board, { name: 'Other', visibility: 'PRIVATE' });
    // Berry leaves for the other board while twig is deleted. Following it would take twig to a
    // board where it wasn't put, so twig returns to its old one, without berry.
    expect(await ann.update(kind, berry, set(home, other), set('parentId', null))).toMatchObject({ status: 200 });
    await putBack(bob, kind, twig);
    expect(await parentOf(kind, twig)).toBe(kind === 'PAPER_ITEM' ? top : null);
  });

  test('comes along when that is put onto another board', async () => {
    const { berry, twig } = await grow(kind, tree);
    const { board, home } = kinds[kind];
    const other = await ann.create(board, { name: 'Other', visibility: 'PRIVATE' });
    await ann.invite(board, other, 'bob');
    await remove(ann, kind, berry, [twig]);
    // Restoring and moving are one update, and twig isn't mentioned in it. Having been deleted
    // along with berry, it must follow to the new board and keep its parent.
    await ann.update(kind, berry, set('deleted', false), set(home, other), set('parentId', null));
    expect(await one(kind, twig)).toMatchObject({ [home]: other, parentId: berry });
  });

  test('goes along when the deletion names nothing, as in an old queue, and comes back with it', async () => {
    const { berry, twig, apple, seed } = await grow(kind, tree);
    await bob.update(kind, apple, set('parentId', twig));
    // Without `along` everything below berry goes, even apple, which bob had moved there, and seed
    // under it. Bringing back berry alone then restores the whole branch with its parents as they
    // were.
    await remove(ann, kind, berry);
    expect(await one(kind, seed)).toBeUndefined();
    await putBack(ann, kind, berry);
    expect([await parentOf(kind, seed), await parentOf(kind, apple), await parentOf(kind, twig)]).toEqual([
      apple,
      twig,
      berry,
    ]);
  });
});

test('relationships and categories that somebody else has drawn come back with what they tie together', async () => {
  const ids = await grow('PAPER_ITEM', { top: '', berry: 'top', twig: 'berry', apple: 'top' });
  const { berry, twig, apple } = ids;
  const paperId = (await one('PAPER_ITEM', apple))?.['paperId'];
  const draw = (attributes: Json): Promise<string> =>
    bob.create('PAPER_ITEM', { importance: 1, paperId, ...attributes });
  const line = { type: 'relationship', sourceId: apple, targetId: twig };
  const [before, category] = [await draw(line), await draw({ type: 'category', categoryMembers: [twig, apple] })];
  await remove(ann, 'PAPER_ITEM', berry, [twig]);
  // Drawn after twig is gone, these are accepted but stay out of sight: a line needs both its
  // ends, a category at least one living member.
  const [after, lost] = [await draw(line), await draw({ type: 'category', categoryMembers: [twig] })];
  const membersOf = async (id: string): Promise<unknown> => (await one('PAPER_ITEM', id))?.['categoryMembers'];
  expect([await one('PAPER_ITEM', before), await one('PAPER_ITEM', after), await membersOf(lost)]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
  expect(await membersOf(category)).toEqual([apple]);
  await putBack(ann, 'PAPER_ITEM', berry, twig);
  const { paperItems } = (await bob.entity('papers', String(paperId))).body;
  expect(list(paperItems).map(({ _id }) => _id)).toEqual(expect.arrayContaining([before, after]));
  // Twig was the first member and comes back as the last, so a returning member is appended rather
  // than put in its old place.
  expect([await membersOf(category), await membersOf(lost)]).toEqual([[apple, twig], [twig]]);
});
