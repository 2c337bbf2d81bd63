import { i18n } from '../../../../shared/i18n/current';
import type { EntityTab } from '../../../base/entity_tab';
import { Events } from '../../../base/halvoran/events';
import type { View } from '../../../base/halvoran/view';
import type { Anchor } from '../../../base/overlay/float';
import { addLayer } from '../../../base/overlay/layers';
import { motionMs } from '../../../kit/slide';
import type { PaperItem } from '../../../model/paper_item';
import { followWriting } from '../../common/lost_words';
import { MapLinks } from '../../paper_item/map_links';
import { StyleTab } from '../../paper_item/sidebar/style';
import type { MapEvents } from '../contracts';
import { CategoryMembers } from '../editor/category';
import { CategoryStyle } from '../editor/category_style';
import { CentralIdeaChooser } from '../editor/central_idea_chooser';
import { Editor } from '../editor/editor';
import { getPopoverPosition, missingRoom, type PanelPlace } from '../editor/placement';
import { showPopover } from '../header/popover';
import { isIdea, mayEdit } from '../menus/item_entries';
import type { PaperView } from '../paper';

const sidebarSlideMs = 320;

/** Where the item stands, as long as it does; a category with its first member, for what is put into it may be far away. */
export function anchorOf(map: PaperView, item: PaperItem): Anchor {
  const member = map.paperItems.get(item.getCategoryMembers()[0]);
  let bounds = map.getBoundsForModel(item);
  let from = member && map.getBoundsForModel(member);
  let last: DOMRect | undefined;
  const find = (): DOMRect => {
    // Under the pointer a panel stays, and around the button that has the keys, for the next press is on its way.
    if (last && document.querySelector('.item-popover:is(:hover, :has(button:focus-visible))')) return last;
    const to = member && map.getBoundsForModel(member);
    if (!bounds || !member) bounds = map.getBoundsForModel(item) ?? bounds;
    else if (from && to) bounds = { ...bounds, x: bounds.x + to.x - from.x, y: bounds.y + to.y - from.y };
    from = to ?? from;
    return (last = bounds ? map.toClientRect(bounds) : new DOMRect(innerWidth / 2, innerHeight / 2));
  };
  return { getBoundingClientRect: find };
}

/** Opens what edits an item: for ideas the sidebar, for relationships and categories a panel beside them. */
export function offerPanels(map: PaperView): void {
  const { entityManager } = map;
  const showSidebar = (item: PaperItem, editorTabId?: EntityTab): void => {
    Events.trigger('newSidebar/show', item, editorTabId ? { editorTabId } : {});
    // The map gives way to it.
    map.after(motionMs(sidebarSlideMs), () => map.getSelectedModel() === item && map.bringIntoView(item, true, true));
  };
  const showDetails = (node: PaperItem, tab?: EntityTab): void =>
    void map.trigger('showEditor', { node, ...(tab && { tab }) });
  const popover = (name: string, label: string, item: PaperItem, button: HTMLElement | undefined, make: () => View) => {
    const anchor = button ?? anchorOf(map, item);
    let handBackWords: (() => void) | undefined;
    showPopover(
      map,
      name,
      { anchor, label, placement: 'bottom', className: 'item-popover', isFollowing: !button },
      () => {
        const view = make();
        handBackWords = followWriting(view, entityManager, item);
        return view;
      },
    );
    map.listenToOnce(item, 'change:deleted', () => {
      handBackWords?.();
      map.removeView(name);
    });
  };

  map.on('showEditor', (request) => {
    const { node, tab, minimal } = request;
    if (isIdea(node) && !minimal) showSidebar(node, tab === 'text' ? 'notes' : tab);
    else showOverlay(map, request);
  });
  map.on('selectionChanged', ({ new: [item, another] }) => {
    const wasOpen = map.getView('editor') instanceof Editor;
    map.removeView('editor');
    if (wasOpen && !another && item?.getType() === 'relationship') showDetails(item);
  });
  map.once('paperViewLoaded', () => offerFirstLook(map));

  map.provide({
    showDetails,
    showSidebar,
    showAttachments: (item) => showDetails(item, 'files'),
    styleItems: (models, button) => {
      const [first, another] = models;
      if (!first) return;
      if (!another && first.getType() !== 'category') return showDetails(first, 'style');
      const Tab = another ? StyleTab : CategoryStyle;
      popover('item-style', i18n.getSingular('Style'), first, button, () => new Tab({ entityManager, models }));
    },
    editCategory: (model, button, typed) => {
      const make = (): View => {
        const members = new CategoryMembers({ entityManager, model });
        members.on('centreOnNode', (member) => {
          map.reveal([member]);
          map.centreBeside(members.el, member);
        });
        return members;
      };
      popover('category-edit', i18n.getSingular('Edit category'), model, button, make);
      // In this turn, for the next key is on its way.
      const members = map.getView('category-edit');
      if (members instanceof CategoryMembers && !button && mayEdit(map, [model])) members.name.begin(typed);
    },
    showMapLinks: (model) =>
      popover(
        'add-map-link',
        i18n.getSingular('Mind map links'),
        model,
        undefined,
        () => new MapLinks({ entityManager, model }),
      ),
  });
}

/** Somebody who knows their way around is offered a look for an empty map. The keys stay with the map. */
function offerFirstLook(map: PaperView): void {
  const { model, entityManager, paperItems } = map;
  const { user } = entityManager;
  const node = map.getCentralIdea();
  const ofTree = model.isOrganicTheme() ? 'WEBAPP_ONBOARDING_MINDMAP_ORGANIC' : 'WEBAPP_ONBOARDING_MINDMAP';
  const tour = model.isRadialTheme() ? 'WEBAPP_ONBOARDING_RADIAL' : ofTree;
  if (!node || !user?.hasSeenInfoMessage(tour) || !model.isUserMember(user.id) || !mayEdit(map, [node])) return;
  if (!model.isCaptureTheme() && !paperItems.childrenOf(node.id).length)
    map.trigger('showEditor', { node, minimal: true });
}

/** For the label of a short line and its tools, while somebody types it beside the panel. */
const leastLabelRoom = 300;

/** The panel follows its item until the selection changes; a press beside it may be the start of a pan. */
function showOverlay(map: PaperView, { node, tab, minimal = false, done }: MapEvents['showEditor'][0]): void {
  const { entityManager, scroller } = map;
  map.removeView('editor');
  const view: View = minimal ? new CentralIdeaChooser({ entityManager, models: [node] }) : new Editor(map, node, tab);
  const { el } = map.addView('editor', view).render();
  const close = (): void => map.removeView('editor');
  el.classList.add('editor-popover');
  Object.assign(el, { role: 'dialog', ariaLabel: node.getFriendlyTypeName() });
  Object.assign(el.dataset, { mapControl: '', keepsDetails: '' });
  map.el.append(el);

  const measure = (): PanelPlace | undefined => {
    const [rect, container] = [map.getClientRect(node), map.el.getBoundingClientRect()];
    const [bounds, idea] = [map.getBoundsForModel(node), map.getCentralIdea()];
    const centre = idea && map.getBoundsForModel(idea);
    if (!rect || !bounds || !centre) return undefined;
    const missing = Math.max(0, (minimal ? 0 : leastLabelRoom) - rect.width);
    return {
      anchor: new DOMRect(rect.x - missing / 2 - container.x, rect.y - container.y, rect.width + missing, rect.height),
      panel: { width: el.offsetWidth, height: el.offsetHeight },
      container,
      side: Math.sign(Math.round(bounds.x + bounds.width / 2 - centre.x - centre.width / 2)),
      zoom: scroller.zoom,
      minimal,
    };
  };
  /** What is chosen in it may give the item another size: the panel stays under the pointer until that goes. */
  let isHeld = false;
  const place = (): void => {
    const measured = measure();
    if (!measured) return;
    const { x, y } = getPopoverPosition(measured);
    const lowest = Math.max(0, measured.container.height - measured.panel.height);
    if (!isHeld) el.style.left = `${Math.round(x)}px`;
    el.style.top = `${Math.round(isHeld ? Math.min(el.offsetTop, lowest) : y)}px`;
  };
  view.listenToDom(el, 'pointerdown', () => (isHeld = true));
  view.listenToDom(el, 'pointerleave', () => {
    isHeld = false;
    place();
  });
  const observer = new ResizeObserver(() => {
    const measured = minimal && !isHeld && measure();
    const missing = measured ? missingRoom(measured) : 0;
    if (missing) scroller.scrollBy(missing, 0);
    place();
  });
  for (const watched of [el, map.el]) observer.observe(watched);
  view.listenTo(scroller, 'scroll-changed', place);
  view.listenTo(map.paperItems, 'settled', () => view.after(0, place));
  view.on('view:closed', close);
  if (minimal) {
    view.listenTo(map, 'editingChanged', (item) => item && close());
    view.listenTo(map.paperItems, 'settled', () => map.paperItems.filterChildModelsById(node.id).length && close());
  }
  view.own(addLayer({ el, dismiss: close, letsPressesThrough: true }));
  view.own(() => {
    observer.disconnect();
    if (el.contains(document.activeElement) || document.activeElement === document.body) map.focus();
    done?.();
  });
  place();
  if (!(view instanceof Editor)) return;
  el.querySelector<HTMLElement>('.task-sidebar-tab.active')?.focus({ preventScroll: true });
  view.enterField?.();
}
