import type { EntityTab } from '../../../base/entity_tab';
import { Events } from '../../../base/halvoran/events';
import type { View } from '../../../base/halvoran/view';
import type { Anchor } from '../../../base/overlay/float';
import { openPopover } from '../../../kit/popover';
import type { PaperItem } from '../../../model/paper_item';
import type { ItemContext } from '../../paper_item/context';
import { MapLinks } from '../../paper_item/map_links';
import { ViewAttachments, ViewNotes, ViewReactions } from '../../paper_item/mark_popovers';
import { isIdea } from '../menus/item_entries';
import type { PaperView } from '../paper';
import { anchorOf } from './panels';

const INDICATOR_HOVER_TIME = 450;
/** Enough for the way from the mark to its popover. */
const leavingMs = 300;
const popoverName = 'entities-popover';

const markAt = ({ target }: Event): HTMLElement | null =>
  target instanceof Element ? target.closest<HTMLElement>('[data-mark]') : null;

/** As high as the whole row: on a sloping line a popover under one mark would cover the next. */
function anchorInRow(mark: Element): Anchor {
  const getBoundingClientRect = (): DOMRect => {
    const { x, width } = mark.getBoundingClientRect();
    const row = [...(mark.parentElement?.children ?? [mark])].map((each) => each.getBoundingClientRect());
    const [top, bottom] = [Math.min(...row.map((rect) => rect.top)), Math.max(...row.map((rect) => rect.bottom))];
    return new DOMRect(x, top, width, bottom - top);
  };
  return { contextElement: mark, getBoundingClientRect };
}

/** Answers clicks on the marks of items, and the pointer that rests on one. */
export function followMarks(map: PaperView): void {
  const { entityManager, commands } = map;
  let cancelWait: (() => void) | undefined;
  const wait = (milliseconds: number, run: () => void): void => {
    cancelWait?.();
    cancelWait = map.after(milliseconds, run);
  };
  const hide = (): void => map.removeView(popoverName);
  const select = (item: PaperItem): void => {
    if (map.getSelectionIds().join() !== item.id) map.selectionHandler.selectModel(item, { animated: true });
  };
  const showTab = (item: PaperItem, tab: EntityTab, ofCategory = tab): void => {
    select(item);
    if (item.getType() === 'category') commands.showDetails?.(item, ofCategory);
    else commands.showSidebar?.(item, tab);
  };

  /** By its address, which others can be sent. */
  const showNotes = (item: PaperItem): void => {
    if (!isIdea(item)) return showTab(item, 'notes');
    Events.trigger('controller/load/view', 'paperItem', { paperItemId: item.id, editorTabId: 'notes' });
  };

  const popovers: Partial<Record<string, (context: ItemContext) => View>> = {
    attachment: (context) => new ViewAttachments(context),
    note: (context) => new ViewNotes(context, () => showNotes(context.model)),
    'map-link': (context) => new MapLinks({ ...context, isListOnly: true }),
    reaction: (context) => new ViewReactions(context),
  };
  const show = (model: PaperItem, name: string): void => {
    hide();
    const view = popovers[name]?.({ entityManager, model });
    if (!view) return;
    const mark = map.el.querySelector(`[data-item-id="${CSS.escape(model.id)}"] [data-mark="${name}"]`);
    const popup = openPopover(map.addView(popoverName, view).render().el, {
      anchor: mark ? anchorInRow(mark) : anchorOf(map, model),
      label: mark?.ariaLabel ?? model.getFriendlyTypeName(),
      className: `${popoverName} ${name}-popover`,
      leavesFocus: true,
      onClose: () => map.getView(popoverName) === view && hide(),
    });
    view.own(() => popup?.close());
    view.on('view:closed', hide);
    view.listenTo(map.scroller, 'scroll-changed', hide);
    if (!popup) return;
    view.listenToDom(popup.el, 'pointerenter', () => cancelWait?.());
    view.listenToDom(popup.el, 'pointerleave', () => wait(leavingMs, hide));
  };
  map.provide({ showMarkPopover: show });

  const clicks: Partial<Record<string, (item: PaperItem, mark: HTMLElement) => void>> = {
    comment: (item) => showTab(item, 'comment'),
    note: (item) => showTab(item, 'notes'),
    attachment: (item) => showTab(item, 'comment', 'files'),
    task: (item) => commands.showTasks?.(item),
    'map-link': (item) => commands.showMapLinks?.(item),
    reaction: (item) => show(item, 'reaction'),
    vote: (item) =>
      map.model.isVotingEnabled() && commands.vote?.([item], !item.getVotes(entityManager).includes('self')),
  };
  map.listenToDom(map.el, 'mousedown', (event) => markAt(event) && event.preventDefault());
  map.listenToDom(map.el, 'click', (event) => {
    const [mark, item] = [markAt(event), map.getPaperItemForEvent(event)];
    if (!mark || !item) return;
    cancelWait?.();
    hide();
    select(item);
    map.focus();
    clicks[mark.dataset['mark'] ?? '']?.(item, mark);
  });

  let hovered: HTMLElement | null = null;
  map.listenToDom(map.el, 'pointerover', (event) => {
    const mark = event.buttons ? null : markAt(event);
    if (mark === hovered) return;
    hovered = mark;
    const item = mark && map.getPaperItemForEvent(event);
    // A pointer that merely passes must not close what somebody works in.
    const isFree = (): boolean => !document.querySelector(`.popover:not(.${popoverName}), .dropdown-menu`);
    if (mark && item) wait(INDICATOR_HOVER_TIME, () => isFree() && show(item, mark.dataset['mark'] ?? ''));
    else wait(leavingMs, hide);
  });
}
