/*
 * Supplies the browse dialogs with their data and rules rather than their drawing. queryBoards
 * picks the boards of one kind and list from the store, and arrangeBoards narrows and sorts such a
 * result by a ListState, which statesOf keeps for as long as the store lives. An order made by
 * hand goes the other way: storeManualOrder turns it into list positions and writes them to the
 * user. Labels and empty-list texts are translated when their function is called.
 */
import { containsSubString } from '../../base/text/util';
import { updatePatch } from '../../../shared/derive/change';
import { i18n } from '../../../shared/i18n/current';
import { sortedByKey, sortedByName } from '../../base/halvoran/collection';
import type { EntityStore } from '../../collection/entities';
import type { Paper } from '../../model/paper';
import { getDefaultPermissions, hasPermission } from '../../model/permissions/permissions';
import type { Project } from '../../model/project';
import { updateUser } from '../../model/user_state';

/**
 * The values double as the names of the collections in the store and as the keys of the remembered
 * states.
 */
export type BrowsedKind = 'PAPER' | 'PROJECT';
export type BrowsedBoard = Paper | Project;
export type ListKind = 'active' | 'archived' | 'templates';
export type BrowseSort = 'opened' | 'updated' | 'created' | 'alphabetical' | 'manual';

export interface ListState {
  sortBy: BrowseSort;
  sortOrder: 'asc' | 'desc';
  searchTerms: string;
}

/**
 * A function and not a constant, so that mind maps and task boards get objects of their own. With
 * shared ones, a search typed for one kind would turn up in the other.
 */
const newStates = (): Record<ListKind, ListState> => ({
  active: { sortBy: 'opened', sortOrder: 'asc', searchTerms: '' },
  archived: { sortBy: 'alphabetical', sortOrder: 'asc', searchTerms: '' },
  templates: { sortBy: 'alphabetical', sortOrder: 'asc', searchTerms: '' },
});
/** By the entities of the signed-in person: the next dialog finds each list as the last one left it, and nobody else does. */
const states = new WeakMap<EntityStore, Record<BrowsedKind, Record<ListKind, ListState>>>();

export function statesOf(entityManager: EntityStore, kind: BrowsedKind): Record<ListKind, ListState> {
  // The held record goes out by reference, so what a caller changes in it is what the next call
  // with the same store finds.
  const held = states.get(entityManager) ?? { PAPER: newStates(), PROJECT: newStates() };
  states.set(entityManager, held);
  return held[kind];
}

/**
 * An order made by hand is offered for active boards only. Being a function, it translates the
 * labels at the time of the call.
 */
export const sortChoices = (type: ListKind): [BrowseSort, string][] => [
  ['opened', i18n.getSingular('Last opened')],
  ['updated', i18n.getSingular('Last updated')],
  ['created', i18n.getSingular('Date created')],
  ['alphabetical', i18n.getSingular('Name')],
  ...(type === 'active' ? [['manual', i18n.getSingular('My order')] satisfies [BrowseSort, string]] : []),
];

export function queryBoards(store: EntityStore, kind: BrowsedKind, type: ListKind): readonly BrowsedBoard[] {
  const { user } = store;
  // The active lists and the template check need the user, so without one the result is empty for
  // archived boards too.
  if (!user) return [];
  const [papers, projects] = [store.getCollection('PAPER'), store.getCollection('PROJECT')];
  const isMap = kind === 'PAPER';
  if (type === 'active') return (isMap ? papers.getActivePapers(user) : projects.getActiveProjects(user)).models;
  if (type === 'archived')
    return (isMap ? papers.getArchivedPapers() : projects.getArchivedProjects().filterByNoParentBoardId()).models;
  // With the feature, undefined puts no limit on the types from this side; without it, only
  // TEMPLATE is asked for.
  const types = user.hasFeature('INTERNAL_TEMPLATE_PUBLISHING') ? undefined : (['TEMPLATE'] as const);
  return (isMap ? papers.getTemplatePapers(store, types) : projects.getTemplateProjects(store, types)).models;
}

/** In the order of the screen. Rising, the latest comes first. */
export function arrangeBoards(
  store: EntityStore,
  boards: readonly BrowsedBoard[],
  state: ListState,
): readonly BrowsedBoard[] {
  // Sorting by name goes through sortedByName, so it needs no key here. The Exclude makes the
  // compiler ask for a key when another sort is added.
  const keys: Record<Exclude<BrowseSort, 'alphabetical'>, (board: BrowsedBoard) => number> = {
    opened: (board) => board.getLastOpenedAtTimestamp(store),
    updated: (board) => board.getLastUpdatedAtTimestamp(),
    created: (board) => board.getCreatedAtTimestamp(),
    // Equal keys give the sort nothing to go by, so the order that queryBoards delivered stands as
    // long as sortedByKey leaves ties in place.
    manual: () => 0,
  };
  // The filter also makes a new array, so the models handed in, which may be the collection's own,
  // are not reordered.
  const found = boards.filter((board) => containsSubString(board.getName(), state.searchTerms));
  const sorted =
    state.sortBy === 'alphabetical'
      ? sortedByName(found, (board) => board.getName())
      : sortedByKey(found, keys[state.sortBy]);
  // Falling is the rising order turned round as a whole, ties and the order by hand included: a,
  // b, c becomes c, b, a.
  return state.sortOrder === 'desc' ? sorted.toReversed() : sorted;
}

/** Boards that the list doesn't show, such as archived ones, keep their entries, behind the others. */
export function storeManualOrder(store: EntityStore, kind: BrowsedKind, ids: readonly string[]): void {
  // A Set keeps the first place of a repeated id. With ids c, a and a stored order of a, b, c, the
  // result is c, a, b: b was not in the list and moves to the end.
  const all = [...new Set([...ids, ...(store.user?.getBoardOrder(kind) ?? [])])];
  // Positions are counted afresh from 0 over the whole merged list, so c, a, b gets 0, 1, 2. The
  // kinds differ in the setting they write to and in the name of the id field.
  const patch =
    kind === 'PAPER'
      ? updatePatch(
          'paperSettings',
          all.map((paperId, listPosition) => ({ paperId, listPosition })),
        )
      : updatePatch(
          'projectSettings',
          all.map((projectId, listPosition) => ({ projectId, listPosition })),
        );
  updateUser(store, [patch]);
}

export const canCreateTemplates = ({ user }: EntityStore, kind: BrowsedKind): boolean =>
  kind === 'PAPER'
    ? hasPermission('paper/importTemplateIntoPaper', getDefaultPermissions(user, 'templatePaper'))
    : hasPermission('project/importTemplateIntoProject', getDefaultPermissions(user, 'templateProject'));

/** What an empty list says. */
export function wordEmptiness(kind: BrowsedKind, type: ListKind): [icon: string, title: string, line: string] {
  // Templates have one wording for both kinds, so this case comes before the kind is looked at.
  if (type === 'templates')
    return ['template', i18n.getSingular('No Templates'), i18n.getSingular("You don't have any personal templates.")];
  if (type === 'archived') {
    return kind === 'PAPER'
      ? [
          'archive',
          i18n.getSingular('No Archived Mind Maps'),
          i18n.getSingular('Archive Mind Maps when you are finished working on them.'),
        ]
      : [
          'archive',
          i18n.getSingular('No Archived Task Boards'),
          i18n.getSingular('Archive Task Boards when you are finished working on them.'),
        ];
  }
  // Only 'active' is left here.
  return kind === 'PAPER'
    ? [
        'mind-map',
        i18n.getSingular('No Active Mind Maps'),
        i18n.getSingular('Create a Mind Map to start brainstorming.'),
      ]
    : [
        'task-board',
        i18n.getSingular('No Active Task Boards'),
        i18n.getSingular('Create a Task Board to start managing your workload.'),
      ];
}
