import { cascadingProperties } from '../../../../shared/derive/paper_item';
import { LIST_POSITION_INCREMENT } from '../../../../shared/derive/list_position';
import { i18n } from '../../../../shared/i18n/current';
import type { Point } from '../../../../shared/protocol/fields/entries';
import { serverNow } from '../../../base/server_time/server_time';
import type { PaperItem } from '../../../model/paper_item';
import { TextUtils } from '../../../tvl/renderer/shape/core/text_utils';
import { CATEGORY_COLOURS } from '../../../tvl/styles/category_colours';
import { showCreatePaperItemAlert } from '../../common/permission_alerts';
import type { PaperView } from '../paper';
import { inOneStep, type ItemValues, newItem, patchesFor, unfold } from './step';

export function doAddPermissionCheck(map: PaperView): boolean {
  const isAllowed = map.may('paperItem/create');
  if (!isAllowed) showCreatePaperItemAlert({ paper: map.model });
  return isAllowed;
}

/** Who may not see an idea adds nothing to it; who may not change it still does. */
export const takesChildren = ({ entityManager }: Pick<PaperView, 'entityManager'>, item: PaperItem): boolean =>
  (item.isNode() || item.getType() === 'mainidea') && item.canViewInCaptureMode(entityManager);

export const labelValues = (text: string): ItemValues => ({ text, richText: TextUtils.getInitialRichText(text) });

// Branches

/** Behind all children of the parent. A main branch takes the next colour. */
export function asLastChild(
  { paperItems }: Pick<PaperView, 'paperItems'>,
  parent: PaperItem,
): ItemValues & { listPosition: number } {
  const children = paperItems.childrenOf(parent.id);
  const last = children.reduce((most, child) => Math.max(most, child.getListPosition() ?? 0), 0);
  const index = children.reduce((most, child, at) => Math.max(most, child.getCreationIndex() ?? at), -1);
  return {
    parentId: parent.id,
    listPosition: last + LIST_POSITION_INCREMENT,
    ...(!parent.isNode() && { creationIndex: index + 1 }),
  };
}

/**
 * The looks that a parent branch has of its own, for a new child; for one that moves there, those in place of its own. The colour
 * of the text is left alone, and on organic maps the box.
 */
export function parentStyles({ model }: PaperView, parent: PaperItem, moved?: PaperItem): ItemValues {
  if (!parent.isNode()) return {};
  const names = cascadingProperties.filter(
    (name) => name !== 'textColour' && (name !== 'boxShape' || !model.isOrganicTheme()) && (moved ?? parent).has(name),
  );
  return Object.fromEntries(names.map((name) => [name, parent.get(name) ?? null]));
}

export interface StoredTree extends Pick<ItemValues, 'type' | 'text' | 'richText' | 'description' | 'richNotes'> {
  children?: readonly StoredTree[];
}

/** Adds a branch with all below it, in one step. */
export function addSubTree(map: PaperView, tree: StoredTree, parent: PaperItem): void {
  if (!doAddPermissionCheck(map)) return;
  const orNull = (notes: string | null | undefined): string | null => (notes?.trim() ? notes : null);
  inOneStep(map, (step) => {
    const add = ({ children = [], description, richNotes, ...label }: StoredTree, to: PaperItem): void => {
      const notes = { description: orNull(description), richNotes: orNull(richNotes) };
      const item = step.add({
        type: 'node',
        text: '',
        relative: { x: 0, y: 0 },
        ...label,
        ...notes,
        ...asLastChild(map, to),
      });
      for (const child of children) add(child, item);
    };
    add(tree, parent);
  });
}

// Items that wait for their first text

interface Waiting {
  selectedBefore: readonly PaperItem[];
  /** It was opened on this screen only, to show the new branch. */
  unfolded: PaperItem | undefined;
  onKept: ((item: PaperItem) => void) | undefined;
}

const waiting = new WeakMap<PaperItem, Waiting>();

export const isDraft = (item: PaperItem): boolean => waiting.has(item);

/** Shows a new item, selects it and opens its editor. It is stored and sent when it gets a text. */
export function doAdd(map: PaperView, attributes: ItemValues, onKept?: Waiting['onKept']): PaperItem | undefined {
  const { entityManager, paperItems, selectionHandler } = map;
  map.commands.stopEditing?.();
  if (!doAddPermissionCheck(map)) return undefined;
  const parent = paperItems.get(attributes.parentId);
  const unfolded = parent?.isCollapsed() ? parent : undefined;
  if (unfolded) showFold(map, unfolded, false);
  const selectedBefore = map.getSelectionModels();
  map.holdAround(attributes);
  const item = entityManager.addDraft(newItem(map, attributes));
  item.marks.localAdd = true;
  waiting.set(item, { selectedBefore, unfolded, onKept });
  selectionHandler.selectModel(item, { animated: true });
  map.commands.edit?.(item);
  return item;
}

function showFold(map: PaperView, item: PaperItem, isFolded: boolean): void {
  item.setCollapsed(map.entityManager, isFolded);
  map.trigger('foldShown', item);
}

function stopWaiting(item: PaperItem): Waiting | undefined {
  const found = waiting.get(item);
  waiting.delete(item);
  delete item.marks.localAdd;
  return found;
}

export function keepAddedNode(map: PaperView, item: PaperItem, values: ItemValues): void {
  const { entityManager } = map;
  const patches = patchesFor(item, { ...values, createdAt: serverNow() });
  entityManager.updateEntity({ entity: item, patches, sendToServer: false });
  const { unfolded, onKept } = stopWaiting(item) ?? {};
  inOneStep(map, (step) => {
    step.keep(item);
    unfolded?.setCollapsed(entityManager, true);
    if (unfolded) unfold(map, step, unfolded);
  });
  map.holdAround();
  onKept?.(item);
}

/** Nobody ever hears of the item, and all is as it was before. */
export function cancelAddedNode(map: PaperView, item: PaperItem): void {
  const { selectionHandler, paperItems } = map;
  const { selectedBefore = [], unfolded } = stopWaiting(item) ?? {};
  if (selectionHandler.isModelSelected(item.id)) {
    selectionHandler.selectModels(selectedBefore.filter(({ id }) => paperItems.get(id)));
  }
  map.entityManager.dropDraft(item);
  map.holdAround();
  if (unfolded) showFold(map, unfolded, true);
}

// Floating ideas, relationships and categories

export interface FloatingOptions {
  /** In the window. */
  at: Point;
  width: number;
  height: number;
  text?: string;
}

export const floatingValues = (map: PaperView, { at, width, height, text = '' }: FloatingOptions): ItemValues => ({
  type: 'floatingidea',
  relative: { ...map.scroller.toMap({ clientX: at.x, clientY: at.y }) },
  width,
  height,
  nodeWidth: 'user-w',
  nodeHeight: 'user-h',
  boxShape: 'none',
  fillStartColour: 'transparent',
  fillEndColour: 'transparent',
  ...labelValues(text),
});

/** It is on no map until somebody adds its attributes. */
export function createFloatingEntity(map: PaperView, options: FloatingOptions): PaperItem {
  const item = map.entityManager.attributesToModel(newItem(map, floatingValues(map, options)));
  item.marks.placeholder = true;
  return item;
}

export function insertFloatingEntity(map: PaperView, options: FloatingOptions): PaperItem | undefined {
  return map.may('paperItem/create') ? inOneStep(map, (step) => step.add(floatingValues(map, options))) : undefined;
}

export function doAddRelationship(map: PaperView, sourceId: string, targetId: string): PaperItem | undefined {
  if (!map.may('paperItem/create')) return undefined;
  if (!map.paperItems.get(sourceId) || !map.paperItems.get(targetId)) {
    console.log('source/target does not exist', `sourceId = ${sourceId}`, `targetId = ${targetId}`);
    return undefined;
  }
  return inOneStep(map, (step) => step.add({ type: 'relationship', sourceId, targetId }));
}

/** The categories of a map take the colours in turn. */
export function doCategoryAdd(map: PaperView, memberIds: readonly string[]): PaperItem | undefined {
  const { paperItems, model } = map;
  const hasLine = memberIds.some((id) => paperItems.get(id)?.getType() === 'relationship');
  const count = paperItems.filterByPaperIdAndType(model.id, 'category').length;
  const colours = CATEGORY_COLOURS[count % CATEGORY_COLOURS.length];
  if (!map.may('paperItem/create') || hasLine || !colours) return undefined;
  const category = inOneStep(map, (step) =>
    step.add({
      type: 'category',
      categoryMembers: [...memberIds],
      text: i18n.getSingular('New Category'),
      strokeColour: colours.stroke,
      fillStartColour: colours.fill,
      fillEndColour: colours.fill,
    }),
  );
  map.selectionHandler.selectModel(category, {});
  return category;
}
