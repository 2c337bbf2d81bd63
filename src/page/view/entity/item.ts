import { i18n } from '../../../shared/i18n/current';
import type { EntityRecord } from '../../../shared/protocol/kinds';
import type { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { PermissionReason } from '../../../shared/protocol/permissions';
import type { ChangeOf, RightTo } from '../../../shared/protocol/rights';
import type { View } from '../../base/halvoran/view';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import type { AnyEntity, EntityStore, ModelOf } from '../../collection/entities';
import { boardOf } from '../../model/board_of';
import { Discussion } from '../../model/discussion';
import { PaperItem } from '../../model/paper_item';
import * as Permissions from '../../model/permissions/permissions';
import type { Project } from '../../model/project';
import { ProjectBoardItem } from '../../model/project_board_item';
import { Task } from '../../model/task';

/** What stands on a board and has comments, notes and files. */
export type Item = Task | PaperItem | ProjectBoardItem;
export type Board = ModelOf<'PROJECT' | 'PAPER' | 'PROJECT_BOARD'>;
/** What has files. */
export type Holder = Item | Discussion;

type Host = Pick<View, 'listenTo' | 'own'>;

export const isItem = (model: unknown): model is Item =>
  model instanceof Task || model instanceof PaperItem || model instanceof ProjectBoardItem;

export function kindOf(model: Item): 'TASK' | 'PAPER_ITEM' | 'PROJECT_BOARD_ITEM';
export function kindOf(model: Holder): 'TASK' | 'PAPER_ITEM' | 'PROJECT_BOARD_ITEM' | 'DISCUSSION';
export function kindOf(model: Holder): 'TASK' | 'PAPER_ITEM' | 'PROJECT_BOARD_ITEM' | 'DISCUSSION' {
  if (model instanceof Task) return 'TASK';
  if (model instanceof Discussion) return 'DISCUSSION';
  return model instanceof PaperItem ? 'PAPER_ITEM' : 'PROJECT_BOARD_ITEM';
}

/** What it is called within a sentence. */
export function labelOf(model: Holder): string {
  if (model instanceof Task) return i18n.getSingular('task');
  if (model instanceof Discussion) return i18n.getSingular('chat');
  return model instanceof PaperItem ? i18n.getSingular('branch') : i18n.getSingular('whiteboard element');
}

/** What all items have. */
type ItemChange = ChangeOf<EntityRecord<'TASK' | 'PAPER_ITEM' | 'PROJECT_BOARD_ITEM'>> | 'coverImage';

/** Whether the signed-in person may change this of the item: "comments/add", "coverImage"; without a path, anything at all. */
export function mayUpdate(store: EntityStore, item: Item, path?: ItemChange): boolean {
  const board = boardOf(store, item);
  const name = path ? (`update/${path}` as const) : 'update';
  const userId = store.user?.id;
  if (item instanceof Task) return Permissions.hasTaskPermission(`task/${name}`, item, board, userId);
  if (item instanceof PaperItem) return mayOnBranch(store, item, `paperItem/${name}`);
  return (
    board !== undefined && Permissions.hasProjectBoardItemPermission(`projectBoardItem/${name}`, item, board, userId)
  );
}

/** The same for what only branches have; `path` is such as "paperItem/update/linkedEntities". */
export function mayOnBranch(store: EntityStore, branch: PaperItem, path: RightTo<'PAPER_ITEM'>): boolean {
  const map = branch.getPaper(store);
  return map !== undefined && Permissions.hasPaperItemPermission(path, branch, map, store.user?.id);
}

/** Why `mayUpdate` refuses. */
export function findRefusal(store: EntityStore, item: Item, path: ItemChange): PermissionReason | undefined {
  const board = boardOf(store, item);
  if (item instanceof Task) return Permissions.getTaskPermissionReason(`task/update/${path}`, item, board);
  if (!board) return undefined;
  return item instanceof PaperItem
    ? Permissions.getPaperItemPermissionReason(`paperItem/update/${path}`, item, board)
    : Permissions.getProjectBoardItemPermissionReason(`projectBoardItem/update/${path}`, item, board);
}

export const isOnTemplate = (reason: PermissionReason | undefined): boolean => reason?.endsWith('_TYPE') ?? false;

export const editItem = (store: EntityStore, entity: Holder, builder: PatchBuilder): void =>
  store.updateEntity({ entity, patches: builder.getPatches() });

type AttributeOf<M extends AnyEntity> = M extends AnyEntity ? keyof M['attributes'] & string : never;

/** Runs when one of these attributes changes, for as long as the host lives; an attribute that the kind lacks never does. */
export function followItem<M extends AnyEntity>(
  host: Host,
  model: M,
  attributes: readonly AttributeOf<M>[],
  run: () => void,
): void {
  // The kinds have no event table in common.
  for (const name of attributes) host.listenTo(model as Task, `change:${name}` as 'change:name', run);
}

/** Runs when the rights on the item may be others: its own or its board's have changed, or it went to another board. */
export function followRights(host: Host, store: EntityStore, item: Item, run: () => void): void {
  followItem(host, item, ['permissions', 'projectId', 'paperId', 'projectBoardId'], run);
  const kind = item instanceof Task ? 'PROJECT' : item instanceof PaperItem ? 'PAPER' : 'PROJECT_BOARD';
  let known = boardOf(store, item)?.attributes.permissions;
  host.listenTo(store.getCollection(kind), 'settled', () => {
    const permissions = boardOf(store, item)?.attributes.permissions;
    if (permissions === known) return;
    known = permissions;
    run();
  });
}

/** Edits of templates are counted apart. */
export function reportTaskEdit(board: Project | undefined, action: string, label?: string): void {
  if (board?.isTypeTemplate()) sendWebEvent('Templates', `Task - ${action}`, label);
  else sendWebEvent('Task', action, label);
}
