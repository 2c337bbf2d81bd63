/*
 * Runs the cards of one list: it answers clicks and keys, remembers which cards are out of date
 * and supplies what a row shows. News from the store, the selection or the day marks cards stale
 * and asks the host to render. The host draws through `drawing`, which tells it which cards need
 * `template` and `dress`, and the marks are then dropped. While rows stand still the marks pile
 * up, and a card that the person acts on is drawn directly. A waiting tick takes precedence over
 * the stored status.
 */
import { render, type TemplateResult } from 'lit-html';
import { touches } from '../../base/halvoran/collection';
import { drawOrMark } from '../../base/draw_or_mark';
import { Events } from '../../base/halvoran/events';
import type { View } from '../../base/halvoran/view';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import { areRowsStill, keepRowsStill } from '../../kit/still_rows';
import type { Task } from '../../model/task';
import type { User } from '../../model/user';
import type { UploadStore } from '../../sync/upload/attachments';
import { openDetails } from '../common/open_details';
import { maybeShowPublicTemplateAlert } from '../common/permission_alerts';
import { getSelection } from '../common/selection';
import { CardDrops, cardSelector, taskAt } from './task_drops';
import { type CardOptions, hueClassOf, setLook, themeClassOf } from './task_look';
import { drawCard, drawMark } from './task_template';
import { Ticks } from './task_ticks';

export type CardHost = Pick<
  View,
  'el' | 'own' | 'after' | 'listenTo' | 'listenToDom' | 'requestRender' | 'initTooltips'
>;

/** By task, so that a picture stays open when its card goes to another list. */
const expandedCovers = new WeakSet<Task>();

/**
 * One string to compare, so that a change to other project settings causes no redraw. The theme
 * NEON and a project p1 with NEON give "NEON,p1NEON"; projects without a theme are left out.
 */
const themesOf = (user: User): string =>
  [
    user.get('theme'),
    ...Object.entries(user.get('projectSettings2')).flatMap(([id, { theme }]) => (theme ? id + theme : [])),
  ].join();

/**
 * The task cards of one list. A card is a template in a row; this listens for all of them, notes which ones have become stale,
 * and asks the host to draw.
 */
export class TaskCards {
  readonly #ticks: Ticks;
  readonly #drops: CardDrops;
  readonly #stale = new Set<string>();
  #isAllStale = false;
  /**
   * Read once at the start, for a card selected before this list was there; from then on
   * 'task:select' keeps it current.
   */
  #selectedId = getSelection().taskId;

  constructor(
    private readonly host: CardHost,
    private readonly list: HTMLElement,
    private readonly store: UploadStore,
    private options: CardOptions,
  ) {
    // Ticks and drops get the direct way of drawing, so that their effects show even while the
    // rows stand still.
    const redraw = (task: Task): void => this.#redrawNow(task.id);
    this.#ticks = new Ticks(host, store, redraw);
    this.#drops = new CardDrops(host, list, store, redraw);
    list.classList.add('task-list');
    host.listenToDom(list, 'click', (event) => this.#onClick(event));
    host.listenToDom(list, 'keydown', (event) => this.#onKeydown(event));
    host.initTooltips();
    this.#follow();
  }

  get selectedId(): string | null {
    return this.#selectedId;
  }

  update(options: CardOptions): void {
    // Options that are not passed keep their former value.
    this.options = { ...this.options, ...options };
    this.redrawAll();
  }

  redraw(taskId: string | null): void {
    if (taskId !== null) this.#stale.add(taskId);
    this.host.requestRender();
  }

  /** What the person does to a card shows also while the list stands still. */
  #redrawNow(taskId: string | null): void {
    // Marks the card in either case: if the rows may move, the host's drawing is enough, and if
    // not, the card is drawn here now and by the host later.
    this.redraw(taskId);
    const row = areRowsStill(this.list) ? this.findCard(taskId) : null;
    const task = this.store.getCollection('TASK').get(taskId);
    if (!row || !task) return;
    render(this.template(task), row);
    this.dress(row, task);
  }

  redrawAll(): void {
    this.#isAllStale = true;
    this.host.requestRender();
  }

  /** Runs the host's drawing, which asks for each card whether it is stale. Of rows that stand still none may change its height. */
  drawing(draw: (isStale: (task: Task) => boolean) => void): void {
    // Returns before the marks are cleared, so whatever changes in the meantime is caught up on by
    // the first drawing after the rows are released.
    if (areRowsStill(this.list)) return draw(() => false);
    draw((task) => this.#isAllStale || this.#stale.has(task.id));
    // Cleared after the drawing, because the test passed to it reads them while it runs.
    this.#isAllStale = false;
    this.#stale.clear();
  }

  template(task: Task): TemplateResult {
    return drawOrMark(task, () => this.#drawCard(task), drawMark);
  }

  #drawCard(task: Task): TemplateResult {
    // Asked for with each drawing. The store gathers the ids of several cards into one request,
    // and its 'changed' event redraws the cards when there is news.
    if (this.options.showPaperBreadcrumb) this.store.needs.branchesOf([task.id]);
    const isDone = this.#isDone(task);
    // While a tick is waiting, wasDone still tells the state from before it. A former state of
    // false must count, hence `??`; without a waiting tick both values are equal.
    const state = {
      isDone,
      wasDone: this.#ticks.findFormer(task) ?? isDone,
      canEdit: this.#ticks.mayTick(task),
      isCoverExpanded: expandedCovers.has(task),
      isUploading: this.#drops.isUploading(task),
    };
    return drawCard(task, state, this.options, this.store);
  }

  /**
   * The row itself is not part of the card's template, so its classes and attributes are set here,
   * after the template has been rendered into it.
   */
  dress(row: HTMLElement, task: Task): void {
    const { store, options } = this;
    const theme = themeClassOf(store, task.get('projectId'), options.supportedThemes);
    setLook(row, `pill-task-wrapper ${hueClassOf(store, task.get('groupId'))} ${theme}`);
    const isSelected = task.id === this.#selectedId;
    row.classList.toggle('completed', this.#isDone(task));
    row.classList.toggle('selected', isSelected);
    row.ariaCurrent = isSelected ? 'true' : null;
    row.ariaLabel = task.getName();
    // Lets the row take the focus, which Enter, space and the arrow keys rely on.
    row.tabIndex = 0;
    row.toggleAttribute('data-keeps-details', true);
    if (options.autoscrollDelay) row.dataset['autoscrollDelay'] = String(options.autoscrollDelay);
  }

  findCard(taskId: string | null): HTMLElement | null {
    // Looks at direct children alone, so that a data-id deeper inside a card is not taken for a
    // row. The id is escaped because it may hold characters that mean something in a selector.
    return taskId === null ? null : this.list.querySelector(`:scope > [data-id="${CSS.escape(taskId)}"]`);
  }

  #isDone(task: Task): boolean {
    // A completed task that was just clicked gives false here and shows as open, although the
    // store still has it as COMPLETED. Archived tasks count as done.
    return this.#ticks.find(task) ?? (task.isCompleted() || task.isArchived());
  }

  #follow(): void {
    const { host, store } = this;
    const all = (isConcerned: boolean): void => {
      if (isConcerned) this.redrawAll();
    };
    // Tasks of other lists are marked too; such a mark matches no row here and goes with the next
    // drawing.
    host.listenTo(store.getCollection('TASK'), 'settled', ({ changed }) => {
      for (const task of changed) this.redraw(task.id);
    });
    // A card shows the path and hue of groups above its own, so any group may concern it, and
    // finding out which cards are meant gives way to redrawing all.
    host.listenTo(store.getCollection('GROUP'), 'settled', (news) => all(touches(news, 'name', 'style', 'parentId')));
    host.listenTo(store.getCollection('PROJECT'), 'settled', (news) => all(touches(news, 'name', 'permissions')));
    host.listenTo(store.getCollection('USER'), 'settled', (news) => all(touches(news, 'fullname', 'avatarUrl')));
    if (this.options.showPaperBreadcrumb) {
      host.listenTo(store.getCollection('PAPER'), 'settled', (news) => all(touches(news, 'name')));
      host.listenTo(store.getCollection('PAPER_ITEM'), 'settled', (news) =>
        all(touches(news, 'text', 'linkedEntities')),
      );
      host.listenTo(store.needs, 'changed', () => this.redrawAll());
    }
    host.listenTo(Events, 'day:changed', () => this.redrawAll());
    host.listenTo(Events, 'dependantTasksUpdated', (ids) => ids.forEach((id) => this.redraw(id)));
    host.listenTo(Events, 'task:select', ({ taskId }) => {
      // Noted before it is overwritten, as the card that loses the selection has to change as
      // well.
      const former = this.#selectedId;
      this.#selectedId = taskId;
      for (const id of [former, taskId]) {
        this.redraw(id);
        // Dressed at once besides being marked, so the selection moves even while the rows stand
        // still. Either id may be null, for which no card is found.
        const [row, task] = [this.findCard(id), store.getCollection('TASK').get(id)];
        if (row && task) this.dress(row, task);
      }
    });
    const { user } = store;
    if (!user) return;
    let themes = themesOf(user);
    // The left side is read before the assignment on the right takes place, so the old string is
    // compared with the new one and then replaced. Swapped, the new string would be compared with
    // itself.
    const checkThemes = (): void => all(themes !== (themes = themesOf(user)));
    host.listenTo(user, 'change:theme', checkThemes).listenTo(user, 'change:projectSettings2', checkThemes);
  }

  /** With all lists that share its screen: a tick here may move what stands there, where the pointer goes next. */
  get place(): HTMLElement {
    // In the urgency lists this finds the element around all three columns, so a tick in one of
    // them holds the rows of the others too.
    const { el } = this.host;
    return el.closest<HTMLElement>('.scroller') ?? el.closest<HTMLElement>('.column-body')?.parentElement ?? el;
  }

  #onClick(event: MouseEvent): void {
    const { target } = event;
    const task = taskAt(this.store, target);
    if (!task || !(target instanceof Element)) return;
    const button = target.closest('button');
    if (!button) return this.#open(task, event);
    // Hosts that answer clicks on cards don't mean these.
    event.stopPropagation();
    const isTick = button.matches('.complete');
    // Has to come before the status changes, because #redrawNow draws the card itself only if the
    // rows already stand still. Opening a cover holds nothing, and neither does a click without
    // the right to tick.
    if (!button.matches('.cover-image-toggle') && this.#ticks.mayTick(task)) keepRowsStill(this.place);
    // Called without the right as well, for then the reader is told why nothing happens.
    if (isTick) return this.#ticks.toggle(task, button);
    if (button.matches('.cover-image-toggle')) {
      // `delete` returns false if the task was not in the set, so this one line switches the cover
      // both ways.
      if (!expandedCovers.delete(task)) expandedCovers.add(task);
      return this.#redrawNow(task.id);
    }
    // The button is about to go.
    this.findCard(task.id)?.focus({ preventScroll: true });
    // Without a given status the task is opened again according to its progress, for instance as
    // IN_PROGRESS at 40 percent.
    this.#ticks.setStatus(task, button.matches('.archive-button') ? 'ARCHIVED' : undefined);
    this.#redrawNow(task.id);
  }

  #open(task: Task, { detail }: MouseEvent): void {
    const { store: entityManager, options } = this;
    const entity = task.getProject(task.get('projectId'), entityManager);
    // noClick is asked first, so cards that don't open don't show the template alert either.
    if (options.noClick || maybeShowPublicTemplateAlert({ entity, entityManager })) return;
    if (options.searchResult) sendWebEvent('Search', 'Click Result');
    // A click made by card.click(), as Enter does it, has a detail of 0; a mouse click has at
    // least 1 and leaves the focus where it is.
    openDetails(task, detail === 0);
  }

  #onKeydown(event: KeyboardEvent): void {
    const { target: card, key } = event;
    // A key pressed on a button inside a card has that button as its target, and is left to it.
    if (!(card instanceof HTMLElement) || !card.matches(cardSelector)) return;
    if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
    // Goes through the list's click listener, so the keyboard takes the same path as the mouse.
    if (key === 'Enter') card.click();
    else if (key === ' ') card.querySelector<HTMLElement>('.complete')?.click();
    else if (key !== 'ArrowDown' && key !== 'ArrowUp') return;
    else {
      const beside = findCardBeside(card, key === 'ArrowDown' ? 'next' : 'prev');
      // At the end of the list the key belongs to whatever stands around it.
      if (!beside) return;
      beside.focus();
    }
    // Reached just by keys that were used here: the page then doesn't scroll, and nothing around
    // the list answers them again.
    event.preventDefault();
    event.stopPropagation();
  }
}

/** Passes over other rows, and over cards that are fading out. */
export function findCardBeside(row: Element, side: 'prev' | 'next'): HTMLElement | undefined {
  const step = (el: Element): Element | null => (side === 'next' ? el.nextElementSibling : el.previousElementSibling);
  for (let at = step(row); at; at = step(at)) {
    if (at instanceof HTMLElement && at.matches(`${cardSelector}:not(.fade-out)`)) return at;
  }
  return undefined;
}
