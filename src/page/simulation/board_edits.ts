/*
 * Holds a table of named random edits on boards and their items for a simulation. An edit receives
 * the context, draws its choices from `pick`, and either returns patches or acts on the store
 * itself by creating something or queueing a message. `onBoard` and `onItem` serve the first sort:
 * they pair a list of candidates with a function from one candidate to its patches. An edit that
 * finds no target, or whose chance fails, gives undefined or false instead.
 */
import { withFrom } from '../../shared/derive/change';
import type { Patch } from '../../shared/protocol/patch';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { Paper } from '../model/paper';
import { Project } from '../model/project';
import type { ProjectBoard } from '../model/project_board';
import type { ProjectBoardItem } from '../model/project_board_item';
import { create, createBoard, type Edit, type EditContext, oldest, onOneOf, set } from './editing';

type Board = Project | Paper | ProjectBoard;

/** Of one kind; an inbox is no board to do anything with. */
function boardsOf({ entityManager, pick }: EditContext): readonly Board[] {
  // The kind is drawn before the board, so a kind with few boards comes up as readily as one with
  // many. The fallback is there for the type, as the list drawn from isn't empty.
  const kind = pick.one(['PROJECT', 'PAPER', 'PROJECT_BOARD'] as const) ?? 'PROJECT';
  const boards: readonly Board[] = entityManager.getCollection(kind).models;
  return boards.filter(({ attributes }) => attributes.type !== 'INBOX');
}

const onBoard = (patchesFor: (board: Board, context: EditContext) => readonly Patch[] | undefined): Edit =>
  onOneOf(boardsOf, patchesFor);

const onItem = (patchesFor: (item: ProjectBoardItem, context: EditContext) => readonly Patch[] | undefined): Edit =>
  onOneOf(({ entityManager }) => entityManager.getCollection('PROJECT_BOARD_ITEM').models, patchesFor);

function toAnotherParent(item: ProjectBoardItem, { entityManager, pick }: EditContext): Patch[] {
  // An item placed under itself or its own descendant would close a loop. With A over B over C,
  // moving A rules out all three, while moving B still allows A.
  const below = new Set([item, ...item.getDescendantModels(entityManager)]);
  const others = entityManager
    .getCollection('PROJECT_BOARD_ITEM')
    .models.filter((other) => !below.has(other) && other.get('projectBoardId') === item.get('projectBoardId'));
  // Half of the time the choice is narrowed by `oldest`, which makes it likelier that several
  // edits meet on the same parent. With no candidate left, the item gets null and has no parent.
  return set('parentId', pick.one(pick.chance(0.5) ? oldest(others) : others)?.id ?? null);
}

/**
 * Stands in the table under two names, so it has double weight wherever the names are drawn
 * evenly.
 */
const createItem: Edit = (context) => {
  const { entityManager, pick } = context;
  const projectBoardId = pick.one(entityManager.getCollection('PROJECT_BOARD').models)?.id;
  if (!projectBoardId) return false;
  // A note is never chosen as a parent. On a board with nothing but notes the new item gets a null
  // parent.
  const items = entityManager
    .getCollection('PROJECT_BOARD_ITEM')
    .models.filter((item) => item.get('projectBoardId') === projectBoardId && item.get('type') !== 'note');
  const attributes = {
    projectBoardId,
    type: pick.one(['note', 'section', 'list'] as const) ?? 'note',
    parentId: pick.one(items)?.id ?? null,
    text: pick.text(),
    position: { x: pick.below(500), y: pick.below(500) },
  };
  return create(context, 'PROJECT_BOARD_ITEM', attributes);
};

export const boardEdits: Record<string, Edit> = {
  openBoard: () => undefined,
  // A failed draw gives false and `createBoard` isn't called, which is the outcome of about 7 in
  // 10 attempts.
  createProject: (context) => context.pick.chance(0.3) && createBoard(context, 'PROJECT'),
  createProjectBoard: (context) => context.pick.chance(0.3) && createBoard(context, 'PROJECT_BOARD'),
  boardName: onBoard((_, { pick }) => set('name', pick.text())),
  boardArchived: onBoard((_, { pick }) => set('archived', pick.chance(0.3))),
  boardVisibility: onBoard((_, { pick }) => set('visibility', pick.one(['PRIVATE', 'PUBLIC']))),
  deleteBoard: onBoard((_, { pick }) => (pick.chance(0.15) ? set('deleted', true) : undefined)),
  removeMember: onBoard((board, { pick }) => {
    // A board without members gives undefined here, and then no patch is made.
    const userId = pick.one<{ userId: string }>(board.attributes.members)?.userId;
    return userId && pick.chance(0.5)
      ? new PatchBuilder().removeByObject('members', { userId }).getPatches()
      : undefined;
  }),
  memberRole: onBoard((board, { pick }) => {
    const userId = pick.one<{ userId: string }>(board.attributes.members)?.userId;
    // `ASSIGNED_TASKS` is offered for a `Project` only; the other two classes draw from the three
    // common groups.
    const groups = [
      'ADMIN',
      'DEFAULT',
      'READ_ONLY',
      ...(board instanceof Project ? (['ASSIGNED_TASKS'] as const) : []),
    ] as const;
    if (!userId) return undefined;
    return new PatchBuilder().updateByObject('members', { userId }, 'permissionGroup', pick.one(groups)).getPatches();
  }),
  // Not built with `onBoard`, because members are added by a queued message and not by patches.
  // The class of the board decides both the message's type and the name of the key that carries
  // its id.
  addMember: (context) => {
    const { entityManager, pick } = context;
    const board = pick.one(boardsOf(context));
    const userId = pick.one(entityManager.getCollection('USER').models)?.id;
    if (!board || !userId) return false;
    const members = [{ _id: crypto.randomUUID(), userId, permissionGroup: 'DEFAULT' }];
    const { id } = board;
    if (board instanceof Project) {
      entityManager.queueCustomMessage({ messageType: 'ADD_PROJECT_MEMBERS', data: { projectId: id, members } });
    } else if (board instanceof Paper) {
      entityManager.queueCustomMessage({ messageType: 'ADD_PAPER_MEMBERS', data: { paperId: id, members } });
    } else {
      // What is left after the two `instanceof` checks is a `ProjectBoard`.
      const data = { projectBoardId: id, members };
      entityManager.queueCustomMessage({ messageType: 'ADD_PROJECT_BOARD_MEMBERS', data });
    }
    // Tells a queued message apart from the early false, where nothing was done.
    return true;
  },
  importBoard: ({ entityManager, pick }) => {
    const projects = entityManager.getCollection('PROJECT').models;
    // Two independent draws, so source and destination can be the same project; a single project
    // in the store is enough.
    const [sourceProjectId, destinationProjectId] = [pick.one(projects)?.id, pick.one(projects)?.id];
    // The chance stands last and is drawn only once both ids exist. Then about 3 in 10 attempts
    // queue the import.
    if (!sourceProjectId || !destinationProjectId || pick.chance(0.7)) return false;
    const data = { sourceProjectId, destinationProjectId };
    return entityManager.queueCustomMessage({ messageType: 'IMPORT_PROJECT_INTO_PROJECT', data });
  },
  importPaper: ({ entityManager, pick }) => {
    const papers = entityManager.getCollection('PAPER').models;
    // As with projects, both draws can hit the same paper.
    const [sourcePaperId, destinationPaperId] = [pick.one(papers)?.id, pick.one(papers)?.id];
    if (!sourcePaperId || !destinationPaperId || pick.chance(0.7)) return false;
    const data = { sourcePaperId, destinationPaperId };
    return entityManager.queueCustomMessage({ messageType: 'IMPORT_PAPER_INTO_PAPER', data });
  },
  importProjectBoard: ({ entityManager, pick }) => {
    const boards = entityManager.getCollection('PROJECT_BOARD').models;
    const [sourceProjectBoardId, destinationProjectBoardId] = [pick.one(boards)?.id, pick.one(boards)?.id];
    // Either id missing means that the store has no such board to draw, and nothing is queued.
    if (!sourceProjectBoardId || !destinationProjectBoardId || pick.chance(0.7)) return false;
    const data = { sourceProjectBoardId, destinationProjectBoardId };
    return entityManager.queueCustomMessage({ messageType: 'IMPORT_PROJECT_BOARD_INTO_PROJECT_BOARD', data });
  },
  createItem,
  createAnotherItem: createItem,
  itemText: onItem((_, { pick }) => set('text', pick.text())),
  itemPlace: onItem((_, { pick }) => set('position', { x: pick.below(500), y: pick.below(500) })),
  itemParent: onItem(toAnotherParent),
  itemParentTogether: onOneOf(
    ({ entityManager }) => oldest(entityManager.getCollection('PROJECT_BOARD_ITEM').models),
    toAnotherParent,
  ),
  itemToBoard: onItem((_, { entityManager, pick }) => {
    const board = pick.one(entityManager.getCollection('PROJECT_BOARD').models);
    // The parent is cleared along with the move, since it stays behind on the old board;
    // `toAnotherParent` likewise looks for parents on the item's own board only.
    return board && new PatchBuilder().update('projectBoardId', board.id).update('parentId', null).getPatches();
  }),
  /** It makes room for something else. */
  itemAside: onItem((item, context) => {
    const { pick } = context;
    // The values from before the edit, read first because each patch below carries its old value
    // beside the new one.
    const { projectBoardId, parentId, position, listPosition } = item.attributes;
    const to = set('position', { x: pick.below(500), y: pick.below(500) });
    // Half of the time the parent is written again unchanged, as the board is each time, so the
    // edit also yields patches whose old and new values agree.
    const parent = pick.chance(0.5) ? toAnotherParent(item, context) : set('parentId', parentId);
    const isStill = pick.chance(0.5);
    // The new position states its former value in one of two ways, through `withFrom` or as
    // `base`, drawn by chance. `isStill` is drawn beforehand and marks the position alone.
    return [
      ...set('projectBoardId', projectBoardId).map((patch) => withFrom(patch, projectBoardId)),
      ...parent.map((patch) => withFrom(patch, parentId)),
      ...to.map((patch) => ({
        ...(pick.chance(0.5) ? withFrom(patch, position) : { ...patch, base: position }),
        isStill,
      })),
      ...set('listPosition', pick.below(5)).map((patch) => withFrom(patch, listPosition)),
    ];
  }),
  itemCorner: onItem((item, { pick }) => {
    const { position, width } = item.attributes;
    // Moves the item to the left only: a draw of 40 takes x from 200 to 160, and y stays.
    const pulled = { x: position.x - pick.below(100), y: position.y };
    // Drawn apart from the shift and never below 100: a draw of 250 gives a width of 350.
    const size = 100 + pick.below(300);
    // Position and width change together, and `rewrite` gets the old value of each after the new
    // one.
    return new PatchBuilder().rewrite('position', pulled, position).rewrite('width', size, width).getPatches();
  }),
  deleteItem: onItem(() => set('deleted', true)),
};
