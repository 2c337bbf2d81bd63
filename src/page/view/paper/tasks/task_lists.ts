import { html, render } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { Events } from '../../../base/halvoran/events';
import { areRowsStill, whenRowsMove } from '../../../kit/still_rows';
import type { PaperItem } from '../../../model/paper_item';
import type { LayoutTreeNode, Room } from '../../../tvl/layout/tree_node';
import { touches } from '../../../base/halvoran/collection';
import type { NodeView } from '../../paper_item/node';
import { listedTasksOf, TaskListColumnGroupView } from '../../paper_item/task_list_column_group';
import type { MindMap } from '../mindmap';

const namespace = 'task-lists';
/** More scroll within the list. */
const mostCards = 5;
/** A card with its gap, until it has been drawn. */
const usualCardHeight = 46;
const box = { leastWidth: 260, header: 46, toggle: 26, counter: 26, foot: 4 };

/** On maps with a task board of their own, a branch shows its tasks in its box, under its label. */
export function showTaskLists(map: MindMap): void {
  const { entityManager, layout, scene, paperItems, model } = map;
  /** What the first cards of each branch were last seen to need. */
  const heights = new Map<string, { count: number; height: number }>();
  const hasList = (item: PaperItem): boolean =>
    item.hasTasksAndBoardSupportsTaskBarV2(entityManager) && item.canViewInCaptureMode(entityManager);
  const measureAnew = (items: readonly PaperItem[]): void => {
    for (const item of items) layout.invalidate(item);
    if (items.length) map.requestLayout();
  };

  const listOf = (item: PaperItem): Element => map.getView(item.id, namespace)?.el ?? map.el;

  const measure = ({ model: item, room: former }: LayoutTreeNode, room: Room): void => {
    // While somebody ticks its tasks, a box that shrank would take the next one from under the pointer.
    const kept = areRowsStill(listOf(item)) ? former.list : undefined;
    if (!kept && !hasList(item)) return;
    const count = item.marks.localTasksHidden ? 0 : Math.min(mostCards, listedTasksOf(item, entityManager).length);
    const seen = heights.get(item.id);
    const needed = count && box.foot + (seen?.count === count ? seen.height : count * usualCardHeight);
    const given = count && item.getNodeHeight() === 'user-h' ? item.getHeight() - box.header : 0;
    const list = kept ?? (given ? Math.max(given, usualCardHeight) : needed);
    room.left += box.toggle;
    room.right += box.counter;
    room.bottom += list;
    room.minWidth = Math.max(room.minWidth, box.leastWidth);
    room.minHeight = box.header + list;
    room.list = list;
  };

  const toggle = (item: PaperItem): void => {
    item.marks.localTasksHidden = !item.marks.localTasksHidden;
    measureAnew([item]);
  };

  const select = (item: PaperItem): void => {
    if (map.getSelectionIds().join() !== item.id) map.selectionHandler.selectModel(item, { centre: false });
  };

  const addList = (item: PaperItem, wrapper: HTMLElement): void => {
    const group = map.replaceView(item.id, new TaskListColumnGroupView(map, item), namespace);
    Object.assign(wrapper.dataset, { mapControl: '' });
    wrapper.replaceChildren(group.el);
    group.render();
    const observer = new ResizeObserver(() => {
      const cards = [...group.list.querySelectorAll<HTMLElement>(':scope > li')];
      const first = cards.slice(0, mostCards);
      const height = first.reduce((sum, card) => sum + card.offsetHeight + 6, 0);
      if (!first[0]?.offsetHeight || height === heights.get(item.id)?.height) return;
      heights.set(item.id, { count: first.length, height });
      // Not while sizes are being told. By then the list may have left the picture: its box is still to fit when it comes back.
      map.after(0, () => measureAnew([item]));
    });
    observer.observe(group.list);
    group.own(() => observer.disconnect());
    group.listenToDom(wrapper, 'click', () => select(item), { capture: true });
  };

  const drop = (view: NodeView): void => {
    if (view.el.contains(map.getView(view.node.id, namespace)?.el ?? null)) map.removeView(view.node.id, namespace);
    view.removePart('task-list-wrapper');
  };

  const draw = (view: NodeView): void => {
    const { model: item, room, height, id } = view.node;
    const list = room.list;
    view.el.classList.toggle('has-tasks', list !== undefined);
    view.el.classList.toggle('minified-tasks', list === 0);
    if (!list) drop(view);
    if (list === undefined) return view.removePart('tasks-header');
    const isFolded = item.marks.localTasksHidden === true;
    const header = view.part('tasks-header');
    header.style.height = `${height - list}px`;
    const { length: count } = listedTasksOf(item, entityManager);
    render(
      html`<button
          type="button"
          class="toggle-tasks"
          tabindex="-1"
          aria-expanded=${!isFolded}
          aria-label=${isFolded ? i18n.getSingular('Show tasks') : i18n.getSingular('Hide tasks')}
          @mousedown=${(event: Event) => event.preventDefault()}
          @click=${() => toggle(item)}
        >
          <i class="icon-chevron-down"></i></button
        ><span class="tasks-indicator numbers">${count}</span>`,
      header,
    );
    if (!list) return;
    const wrapper = view.part('task-list-wrapper');
    wrapper.style.height = `${list - box.foot}px`;
    wrapper.toggleAttribute('data-map-scrolls', count > mostCards || item.getNodeHeight() === 'user-h');
    if (!wrapper.contains(map.getView(id, namespace)?.el ?? null)) addList(item, wrapper);
  };
  scene.decorate({ measure, draw, drop });

  const unfold = (event: MouseEvent): void => {
    const item = map.getPaperItemForEvent(event);
    const isOnToggle = event.target instanceof Element && event.target.closest('.toggle-tasks');
    if (!item?.marks.localTasksHidden || isOnToggle || !hasList(item)) return;
    event.stopPropagation();
    toggle(item);
  };
  map.listenToDom(map.el, 'dblclick', unfold, { capture: true });

  const holdersOf = (taskId: string): readonly PaperItem[] =>
    model.supportsTaskBarV2() ? paperItems.filterByLinkedTaskId(taskId).filterByPaperId(model.id).models : [];
  map.listenTo(entityManager.getCollection('TASK'), 'settled', ({ added, changed, removed }) => {
    const holders = new Set([...added, ...changed, ...removed].flatMap(({ id }) => holdersOf(id)));
    if (holders.size) whenRowsMove(map.el, () => measureAnew([...holders]));
  });
  // Once the map has let go of the branch whose details the task's replace.
  map.listenTo(Events, 'task:select', ({ taskId }) => {
    if (!taskId) return;
    map.after(0, () => {
      const holders = holdersOf(taskId).filter(hasList);
      const holder = holders.find((item) => item === map.getSelectedModel()) ?? holders[0];
      if (holder) select(holder);
    });
  });
  const measureAll = (): void =>
    measureAnew(paperItems.filterByPaperId(model.id).models.filter((item) => item.getTaskIds().length > 0));
  map.listenTo(entityManager.getCollection('GROUP'), 'settled', (news) => touches(news, 'archived') && measureAll());
  map.listenTo(entityManager.getCollection('PROJECT'), 'settled', (news) => touches(news, 'archived') && measureAll());
  map.listenTo(Events, 'day:changed', measureAll);
}
