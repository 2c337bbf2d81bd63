import { i18n } from '../../../../shared/i18n/current';
import { pointAnchor } from '../../../base/overlay/float';
import { closePopupOf } from '../../../kit/popover';
import { ContextMenu, type ContextMenuItems } from '../../component_kit/context_menu';
import { openEmojiPicker } from '../../emoji/emoji_picker';
import { entry, getCreateEntityOptions, shapes } from '../creators';
import { isSection, kindOf, ownFileOf, papers, traitsOf } from '../elements';
import { withControl } from '../shortcuts';
import type { Canvas } from './canvas';
import type { Point } from './geometry';

export function showMenu(canvas: Canvas, position: Point | HTMLElement, label: string, items: ContextMenuItems): void {
  if (position instanceof HTMLElement && closePopupOf(position)) return;
  canvas.editing.finish();
  canvas.replaceView('menu', new ContextMenu({ items, position, label })).render();
}

/** For the selection, or for the board at that point of the window when nothing is selected. */
export function showContextMenu(canvas: Canvas, at: Point): void {
  if (canvas.selection.size) return showSelectionMenu(canvas, at);
  const { edits, scene, scroller, clipboard } = canvas;
  const spot = { point: canvas.calculateDropPositionOnProjectBoard(at) };
  const mayAdd = edits.may('create');
  showMenu(canvas, at, i18n.getSingular('Whiteboard'), [
    ...(mayAdd ? getCreateEntityOptions(canvas, spot) : []),
    'divider',
    mayAdd && {
      label: i18n.getSingular('Paste'),
      icon: 'paste',
      rightLabel: withControl('V'),
      onClick: () => void clipboard.paste(spot),
    },
    {
      label: i18n.getSingular('Select all'),
      icon: 'select',
      rightLabel: withControl('A'),
      onClick: () => canvas.select(scene.outermost(scene.items)),
    },
    { label: i18n.getSingular('Fit to screen'), icon: 'fit', rightLabel: 'Home', onClick: () => scroller.fit() },
  ]);
}

export function showSelectionMenu(canvas: Canvas, at: Point | HTMLElement): void {
  const { only, selected, actions, edits, editing, clipboard, insertion, board } = canvas;
  const free = edits.may('update') ? actions.unlocked : [];
  const mayStack = free.length > 0 && actions.loose.length > 0;
  const mayDelete = free.length > 0 && actions.withContents(free).every((item) => edits.may('update/deleted', item));
  const isTalkedOf = only && kindOf(only.attributes) !== 'stroke' && actions.hasSidebar(only);
  const mayReact = isTalkedOf && edits.may('update/reactions', only);
  const isLocked = selected.every((item) => item.get('locked'));
  const opens =
    only && !traitsOf(only.attributes).hasText && (only.getReferencedEntity(canvas.entityManager) ?? ownFileOf(only));
  const anchor = at instanceof HTMLElement ? at : pointAnchor(at.x, at.y);
  showMenu(canvas, at, i18n.getSingular('Selection'), [
    only && editing.mayEdit(only) && entry('edit', i18n.getSingular('Edit text'), () => editing.begin(only), 'Enter'),
    opens && entry('external', i18n.getSingular('Open'), () => actions.open(only), 'Enter'),
    isTalkedOf && entry('comment', i18n.getSingular('Comments'), () => actions.showComments(only)),
    mayReact &&
      board.isVotingEnabled() &&
      entry('vote', actions.findOwnVote(only) ? i18n.getSingular('Remove vote') : i18n.getSingular('Vote'), () =>
        actions.vote(only),
      ),
    mayReact &&
      entry('smile', i18n.getSingular('Add reaction'), () =>
        openEmojiPicker(anchor, (emoji) => actions.react(only, emoji)),
      ),
    'divider',
    free.some((item) => traitsOf(item.attributes).hasFill) && {
      icon: 'brush',
      label: i18n.getSingular('Color'),
      items: papers().map(({ name, fill }) => ({ label: name, onClick: () => actions.paint(fill) })),
    },
    free.length > 0 &&
      free.every((item) => kindOf(item.attributes) === 'shape') && {
        icon: 'shapes',
        label: i18n.getSingular('Shape'),
        items: shapes().map(({ label, boxShape }) => ({
          label,
          onClick: () => actions.change(free, 'boxShape', boxShape),
        })),
      },
    mayStack && entry('chevron-up', i18n.getSingular('Bring to front'), () => actions.stack('front'), 'PgUp'),
    mayStack && entry('chevron-down', i18n.getSingular('Send to back'), () => actions.stack('back'), 'PgDn'),
    free.length > 0 &&
      !free.some(isSection) &&
      entry(
        'template',
        i18n.getSingular('Put into a section'),
        () => insertion.addSectionAround(free),
        withControl('G'),
      ),
    edits.may('update/locked') &&
      entry('lock', isLocked ? i18n.getSingular('Unlock') : i18n.getSingular('Lock'), () => actions.toggleLock()),
    'divider',
    entry('copy', i18n.getSingular('Copy'), () => clipboard.copy(false), withControl('C')),
    mayDelete && entry('cut', i18n.getSingular('Cut'), () => clipboard.copy(true), withControl('X')),
    edits.may('create') && entry('plus', i18n.getSingular('Duplicate'), () => clipboard.duplicate(), withControl('D')),
    'divider',
    mayDelete && { ...entry('delete', i18n.getSingular('Delete'), () => actions.remove(), 'Del'), isDanger: true },
  ]);
}
