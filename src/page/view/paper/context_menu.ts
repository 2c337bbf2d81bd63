import { i18n } from '../../../shared/i18n/current';
import type { Point } from '../../../shared/protocol/fields/entries';
import { Events } from '../../base/halvoran/events';
import { fields } from '../../kit/drag/drag';
import type { PaperItem } from '../../model/paper_item';
import { ContextMenu, type ContextMenuItems } from '../component_kit/context_menu';
import { textOfEmoji } from '../emoji/emoji_picker';
import { generationEntries } from './ai/branches';
import {
  clipboardEntries,
  deleteEntry,
  detailTools,
  emojiEntry,
  isBranchOrCentre,
  isIdea,
  linkEntries,
  mayEdit,
  pictureEntries,
  styleTools,
} from './menus/item_entries';
import { shortcut } from './menus/shortcuts';
import { taskEntries } from './menus/task_entries';
import type { PaperView } from './paper';

/** These keep a right click for themselves. */
const others = `${fields}, #paper-item-input-root, #task-bar, .tray, [data-map-control]:not([data-item-id])`;

/** The menu of a right click, or of the menu key. */
export function offerContextMenu(map: PaperView): void {
  const close = (): void => map.removeView('context-menu');
  const show = (item: PaperItem | undefined, position: Point): void => {
    close();
    if (item) map.selectionHandler.selectModel(item, { multi: false, centre: false, pan: false, animated: false });
    else map.deselectAllModels();
    // Other people's hidden ideas can't be selected, and commands act on the selection.
    if (map.getSelectedModel() !== item) return;
    map.focus();
    const items = item ? itemEntries(map, item) : canvasEntries(map, position);
    const label = item?.getFriendlyTypeName() ?? i18n.getSingular('Mind Map');
    map.addView('context-menu', new ContextMenu({ items, position, label })).render();
  };
  map.on('selectionChanged', close);
  map.on('mouse-drag-start', close);

  map.listenToDom(map.el, 'contextmenu', (event) => {
    if (event.target instanceof Element && event.target.closest(others)) return;
    event.preventDefault();
    if (document.activeElement?.closest('#paper-item-input-root')) return;
    if (event.target !== map.focusEl)
      return show(map.getPaperItemForEvent(event), { x: event.clientX, y: event.clientY });
    const item = map.getSelectedModel();
    const { x, y, width, height } = (item && map.getClientRect(item)) ?? map.el.getBoundingClientRect();
    show(item, { x: x + width / 2, y: y + (item ? height : height / 2) });
  });
}

function itemEntries(map: PaperView, item: PaperItem): ContextMenuItems {
  const { edit, styleItems, applyReaction, fold, canFold } = map.commands;
  const items = [item];
  const change = item.getType() === 'category' ? styleItems && (() => styleItems(items)) : edit && (() => edit(item));
  return [
    change && mayEdit(map, items) && { label: i18n.getSingular('Edit'), icon: 'edit', onClick: change },
    ...insertEntries(map, item),
    { label: i18n.getSingular('Generate branches'), icon: 'credits', items: generationEntries(map, item) },
    canFold?.(items, true) && { label: i18n.getSingular('Collapse'), icon: 'fold', onClick: () => fold?.(items, true) },
    canFold?.(items, false) && {
      label: i18n.getSingular('Expand'),
      icon: 'unfold',
      onClick: () => fold?.(items, false),
    },
    'divider',
    { label: i18n.getSingular('Image'), icon: 'image', items: pictureEntries(map, { item }) },
    applyReaction &&
      isIdea(item) &&
      map.may('paperItem/update/reactions') &&
      emojiEntry(i18n.getSingular('Add reaction'), 'smile', (emoji) => applyReaction(item, textOfEmoji(emoji))),
    ...(isIdea(item) ? taskEntries(map, item) : []),
    'divider',
    ...[...styleTools(map, items), ...detailTools(map, item)].map(({ icon, label, run }) => ({
      icon,
      label,
      onClick: () => run(),
    })),
    'divider',
    ...(isIdea(item) ? clipboardEntries(map, items) : []),
    'divider',
    ...linkEntries(map, items),
    'divider',
    deleteEntry(map, items),
  ];
}

function insertEntries(map: PaperView, item: PaperItem): ContextMenuItems {
  const { insertBranch } = map.commands;
  if (!insertBranch || !isBranchOrCentre(item) || !map.may('paperItem/create')) return [];
  return [
    {
      label: i18n.getSingular('Add child branch'),
      icon: 'sub',
      rightLabel: 'Tab',
      onClick: () => insertBranch(item, 'child'),
    },
    item.isNode() && {
      label: i18n.getSingular('Add sibling branch'),
      icon: 'plus',
      rightLabel: 'Enter',
      onClick: () => insertBranch(item, 'sibling'),
    },
  ];
}

function canvasEntries(map: PaperView, at: Point): ContextMenuItems {
  const { addFloatingIdea, exportItems } = map.commands;
  const { undoManager } = map.entityManager;
  const mayCreate = map.may('paperItem/create');
  const stepEntry = (name: 'undo' | 'redo', label: string, isThere: boolean) => ({
    label,
    icon: name,
    rightLabel: shortcut(name),
    isDisabled: !isThere,
    onClick: () => Events.trigger(`undo_manager/${name}`),
  });
  return [
    addFloatingIdea &&
      mayCreate && { label: i18n.getSingular('Add floating idea'), icon: 'plus', onClick: () => addFloatingIdea(at) },
    addFloatingIdea && { label: i18n.getSingular('Image'), icon: 'image', items: pictureEntries(map, { at }) },
    'divider',
    mayCreate && stepEntry('undo', i18n.getSingular('Undo'), undoManager.hasUndo()),
    mayCreate && stepEntry('redo', i18n.getSingular('Redo'), undoManager.hasRedo()),
    'divider',
    { label: i18n.getSingular('Fit to screen'), icon: 'fit', onClick: () => map.scroller.fit() },
    exportItems &&
      map.may('export') && { label: i18n.getSingular('Export'), icon: 'export', onClick: () => exportItems() },
  ];
}
