/*
 * Builds the menu behind a New button from what the caller allows and hands each choice back
 * through the caller's callbacks. Nothing is created here: an entry just calls onNewBoard,
 * onNewTemplate or onNewFolder.
 */
import type { BoardKind } from '../../../shared/derive/permissions';
import { i18n } from '../../../shared/i18n/current';
import { type MenuEntry, openMenu } from '../../kit/menu';
import type { Popup } from '../../kit/popover';
import { boardNames, kindLabel, templateLabel } from '../board/kinds';

export interface NewEntityOptions {
  targetEl: Element;
  canCreateFolder?: boolean;
  canCreateProjectBoard?: boolean;
  canCreatePaper?: boolean;
  canCreateProject?: boolean;
  canCreatePBTemplate?: boolean;
  canCreateMMTemplate?: boolean;
  canCreateTBTemplate?: boolean;
  onNewFolder?: () => void;
  onNewBoard?: (kind: BoardKind) => void;
  onNewTemplate?: (kind: BoardKind) => void;
}

/**
 * Each row ties a kind to the two option names that permit its board and its template. The literal
 * types let `options[board]` be checked by the compiler.
 */
const kinds = [
  ['PAPER', 'canCreatePaper', 'canCreateMMTemplate'],
  ['PROJECT', 'canCreateProject', 'canCreateTBTemplate'],
  ['PROJECT_BOARD', 'canCreateProjectBoard', 'canCreatePBTemplate'],
] as const;

/** What a New button offers. A second press on the button closes it. */
export function openNewEntityPopover(options: NewEntityOptions): Popup | undefined {
  const { targetEl, canCreateFolder, onNewFolder, onNewBoard, onNewTemplate } = options;
  const entries: MenuEntry[] = [];
  for (const [kind, board, template] of kinds) {
    const { icon } = boardNames[kind];
    // A flag left out counts as not allowed. A missing callback does not hide the entry; a press
    // on it then calls nothing.
    if (options[board]) entries.push({ icon, label: kindLabel(kind), run: () => onNewBoard?.(kind) });
    if (options[template]) entries.push({ icon, label: templateLabel(kind), run: () => onNewTemplate?.(kind) });
  }
  // The divider needs something above it, so a menu with the folder alone starts without one.
  if (canCreateFolder && entries.length) entries.push('divider');
  if (canCreateFolder) entries.push({ icon: 'folder', label: i18n.getSingular('Folder'), run: () => onNewFolder?.() });
  return openMenu(targetEl, entries, {
    placement: 'bottom-end',
    className: 'new-entity-popover',
    label: i18n.getSingular('New'),
  });
}
