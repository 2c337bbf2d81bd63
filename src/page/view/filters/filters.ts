/*
 * Builds the bar that narrows the tasks on screen, with buttons for the kinds of filter, a popover
 * to choose in and the strip of chips. Popovers, chips and the attachments toggle share one
 * selection; its change leads to triggerFilters(), which draws at once and raises a record for the
 * screens in a microtask. The options follow the collections, the user and the members, and a
 * choice whose option disappears is taken out of the selection, so it travels the same path. One
 * popover is open at a time.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { i18n } from '../../../shared/i18n/current';
import type { Settled } from '../../base/halvoran/collection';
import { sortedByName } from '../../base/halvoran/sorting';
import { View } from '../../base/halvoran/view';
import { debounce } from '../../base/timing/debounce';
import { oncePerFrame } from '../../base/timing/throttle';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import type { EntityStore } from '../../collection/entities';
import type { FilterState } from '../../collection/filter_state';
import { closePopupOf, openPopover, type Popup } from '../../kit/popover';
import type { TokenOption } from '../../kit/token_input';
import { getDefaultPermissions, hasPermission } from '../../model/permissions/permissions';
import type { Task } from '../../model/task';
import { nobody } from '../../model/task_reader';
import type { User } from '../../model/user';
import type { FilterBar, FilterBarEvents } from '../app/contracts';
import { ActiveFilters } from './chips';
import { type Control, controls } from './kinds';
import { ChoiceFilter, DateFilter, type FilterPopover, TokenFilter } from './popovers';
import { type FilterKind, FilterSelection, matchAllKeys, type TokenKind } from './selection';

/** A burst of choices counts as one use of the filters. */
const usagePauseMs = 400;

/** In less room the controls show only their icons, so that the bar does not push the tasks down. */
const labelsFromPx = 600;

/** The one strip of task filters of the window. Screens hear what is chosen as a record. */
export class Filters extends View<FilterBarEvents> implements FilterBar {
  readonly #entityManager: EntityStore;
  readonly #selection = new FilterSelection();
  readonly #chips: ActiveFilters;
  readonly #hiddenKinds = new Set<FilterKind>();
  /**
   * The record last raised. It trails the selection until the microtask has run, whereas filterOn
   * reads the selection directly.
   */
  #filterState: FilterState = {};
  #users: readonly User[] = [];
  #isUnfolded = false;
  #isNarrow = false;
  #count: { shown: number; total: number } | undefined;
  #open: { popup: Popup; content: FilterPopover } | undefined;
  /**
   * Set by a change and cleared by the first microtask after it. reset() clears it to drop a
   * record that is still queued.
   */
  #isRaiseDue = false;
  readonly #countUse = debounce(() => sendWebEvent('Filters', this.#selection.summary()), usagePauseMs);

  constructor({ entityManager }: { entityManager: EntityStore }) {
    super();
    this.#entityManager = entityManager;
    this.el.className = 'filter-bar';
    this.el.role = 'group';
    this.el.ariaLabel = i18n.getSingular('Filters');
    this.#chips = this.addView('chips', new ActiveFilters(entityManager, this.#selection));
    // The removed chip had the focus; the first button of the bar takes it, so keyboard users keep
    // their place.
    this.#chips.on('emptied', () => this.el.querySelector('button')?.focus());
    this.listenTo(this.#selection, 'change', () => this.triggerFilters());
    this.listenTo(entityManager.getCollection('TASK'), 'settled', (news) => this.#onTasks(news));
    this.listenTo(entityManager.getCollection('PROJECT'), 'settled', () => this.#refreshOptions('projects'));
    this.own(() => this.#open?.popup.close());
    this.own(() => this.#countUse.cancel());
    this.#followWidth();
    this.initTooltips();
    const { user } = entityManager;
    // The listeners above work without a user, those below need one.
    if (!user) return;
    this.listenTo(user, 'change:tags', () => this.#refreshOptions('tags'));
    // These rights decide in template() whether the tags control is offered.
    this.listenTo(user, 'change:defaultPermissions', () => this.requestRender());
    this.listenTo(user, 'change:settings', () => {
      // The settings change as one value, so those for "Must match all" are compared one by one.
      // The record is built with the user, so a change in them calls for a new record, but only
      // while a choice is in force.
      const before = user.previous('settings');
      if (this.filterOn && Object.values(matchAllKeys).some((key) => before[key] !== user.getSetting(key)))
        this.triggerFilters();
    });
  }

  get filterState(): FilterState {
    return this.#filterState;
  }

  get filterOn(): boolean {
    return this.#selection.picks.length > 0;
  }

  /** For another screen, which begins with all its tasks: nothing is raised. */
  reset(): void {
    this.#open?.popup.close();
    this.#selection.removeWhere(() => true);
    // Has to follow removeWhere(): emptying the selection leads to triggerFilters(), which marks a
    // record as due and starts the usage count. Both are taken back here, which keeps the reset
    // silent.
    this.#isRaiseDue = false;
    this.#countUse.cancel();
    this.#filterState = {};
    this.#count = undefined;
  }

  show(): void {
    this.el.hidden = false;
  }

  hide(): void {
    this.#open?.popup.close();
    this.el.hidden = true;
  }

  /**
   * As arrow fields these keep their "this" when they are passed on as plain functions.
   */
  readonly showStatusFilter = (): void => this.#offer('status', true);
  readonly hideStatusFilter = (): void => this.#offer('status', false);
  readonly showAssigneesFilter = (): void => this.#offer('assignees', true);
  readonly hideAssigneesFilter = (): void => this.#offer('assignees', false);
  readonly showProjectsFilter = (): void => this.#offer('projects', true);
  readonly hideProjectsFilter = (): void => this.#offer('projects', false);
  readonly showPlannerFilter = (): void => this.#offer('planner', true);

  updateUsers(users: readonly User[] | { readonly models: readonly User[] }): void {
    // Takes a plain list or a collection, told apart by the presence of models.
    this.#users = 'models' in users ? users.models : users;
    this.#refreshOptions('assignees');
  }

  setTasksShownCount(count: { shown: number; total: number }): void {
    // The same numbers again cost no drawing. A first count gets through, because nothing is
    // stored yet that it could equal.
    if (count.shown === this.#count?.shown && count.total === this.#count.total) return;
    this.#count = count;
    this.updateActiveFilters();
  }

  disableTasksShownCount(): void {
    this.#count = undefined;
    this.updateActiveFilters();
  }

  updateFilterControls(): void {
    this.requestRender();
  }

  updateActiveFilters(): void {
    // The count stands in the strip of chips, which is hidden without a choice, so there is
    // nothing to draw then.
    if (this.filterOn) this.requestRender();
  }

  toggleFilterControls(): void {
    this.#isUnfolded = !this.#isUnfolded;
    this.render();
  }

  /** Each choice is a finished one, so it shows at once; what changes within one event gives one record. */
  triggerFilters(): void {
    this.#isRaiseDue = true;
    // Two changes in one event queue two microtasks: the first raises the record with both
    // changes, the second finds the flag cleared and returns.
    queueMicrotask(() => this.#raise());
    this.#countUse();
    this.render();
  }

  #raise(): void {
    // The bar may have been removed between the change and this microtask.
    if (!this.#isRaiseDue || this.isRemoved) return;
    this.#isRaiseDue = false;
    this.#filterState = this.#selection.toRecord(this.#entityManager.user);
    this.trigger('filters:updated', this.#filterState);
  }

  override render(): this {
    this.el.classList.toggle('active', this.filterOn);
    this.el.classList.toggle('narrow', this.#isNarrow);
    super.render();
    const count = this.#count;
    // Comes after the bar itself is drawn, because the chips measure the room that they have in
    // it.
    this.#chips.show(
      count
        ? i18n.getPlural('{{shown}} of 1 task shown', '{{shown}} of {{count}} tasks shown', {
            shown: count.shown,
            count: count.total,
          })
        : '',
    );
    return this;
  }

  protected override template(): TemplateResult {
    const rights = getDefaultPermissions(this.#entityManager.user, 'normalProject');
    // Tags can be filtered only by users whose default rights let them add tags.
    const hasTags = hasPermission('project/task/update/tags/add', rights);
    const offered = controls.filter(({ kind }) => !this.#hiddenKinds.has(kind) && (kind !== 'tags' || hasTags));
    const isOpen = this.#isUnfolded;
    // Marks the switch as active when a control behind it holds a choice, which the visible
    // controls would not reveal.
    const hidesChoice = !isOpen && offered.some(({ kind, isFolded }) => isFolded && this.#selection.has(kind));
    const switchLabel = isOpen ? i18n.getSingular('Less') : i18n.getSingular('More');
    // Goes through all controls and puts nothing in place of those not shown. Each button so keeps
    // its position in the list, and with it the element to which an open popover is anchored.
    return html`${controls.map((control) =>
        offered.includes(control) && (isOpen || !control.isFolded) ? this.#drawControl(control) : nothing,
      )}
      <button
        type="button"
        class="chip filter filters-switch ${hidesChoice ? 'active' : ''}"
        aria-expanded=${isOpen}
        aria-label=${switchLabel}
        title=${this.#isNarrow ? switchLabel : nothing}
        @click=${() => this.toggleFilterControls()}
      >
        <i class=${isOpen ? 'icon-chevron-left' : 'icon-filter'}></i>${this.#isNarrow ? nothing : switchLabel}
      </button>
      ${this.slot('chips')}`;
  }

  #drawControl(control: Control): TemplateResult {
    const { kind, id, icon } = control;
    const isOn = this.#selection.has(kind);
    // Attachments are simply on or off, so this button is announced as pressed or not; the others
    // announce a dialog.
    const isToggle = kind === 'attachments';
    return html`<button
      type="button"
      id=${id}
      class=${classMap({ chip: true, filter: true, toggle: isToggle, active: isOn })}
      aria-label=${control.label()}
      title=${this.#isNarrow ? control.label() : nothing}
      aria-pressed=${isToggle ? isOn : nothing}
      aria-haspopup=${isToggle ? nothing : 'dialog'}
      @click=${({ currentTarget }: Event) => currentTarget instanceof Element && this.#onClickFilter(control, currentTarget)}
    >
      <i class="icon-${icon}"></i>${this.#isNarrow ? nothing : control.label()}
    </button>`;
  }

  #followWidth(): void {
    const measure = oncePerFrame(() => {
      const { clientWidth } = this.el;
      // Compares isNarrow with the result of clientWidth < 600. At 590 in the wide state that is
      // false against true, so the state flips; at 590 in the narrow state nothing happens. A
      // width of zero, as when hidden, says nothing about the room.
      if (!clientWidth || this.#isNarrow === clientWidth < labelsFromPx) return;
      this.#isNarrow = !this.#isNarrow;
      this.render();
    });
    const observer = new ResizeObserver(() => measure());
    observer.observe(this.el);
    this.own(() => observer.disconnect());
    // A measurement may still be waiting for its frame when the bar is removed.
    this.own(() => measure.cancel());
  }

  #onClickFilter({ kind, label }: Control, anchor: Element): void {
    if (kind === 'attachments') return this.#selection.toggle(kind, 'any');
    // A second press on the same control closes its popover and must not go on to open it again.
    if (closePopupOf(anchor)) return;
    // Has to come before the new view is added. Closing runs the onClose of the former popover,
    // which removes the view named "popover" and clears #open; later it would take the new one.
    this.#open?.popup.close();
    const content = this.addView('popover', this.#makePopover(kind)).render();
    const onClose = (): void => {
      this.#open = undefined;
      this.removeView('popover');
    };
    const className = `filters-popover ${content instanceof TokenFilter ? 'tokens' : ''}`;
    const popup = openPopover(content.el, { anchor, placement: 'bottom-start', className, label: label(), onClose });
    if (!popup) return;
    content.on('view:closed', popup.close);
    this.#open = { popup, content };
  }

  #makePopover(kind: Exclude<FilterKind, 'attachments'>): FilterPopover {
    if (kind === 'start' || kind === 'due') return new DateFilter(this.#selection, kind);
    if (kind === 'tags' || kind === 'keywords' || kind === 'projects' || kind === 'assignees') {
      // The options are passed as a function, so that the popover can ask again after they have
      // changed.
      return new TokenFilter(this.#selection, kind, this.#entityManager, () => this.#optionsOf(kind));
    }
    return new ChoiceFilter(this.#selection, kind);
  }

  /** A choice goes with its control: the status of a task would hide all that is archived. */
  #offer(kind: FilterKind, isOffered: boolean): void {
    if (isOffered) this.#hiddenKinds.delete(kind);
    else {
      this.#hiddenKinds.add(kind);
      this.#selection.remove(kind);
    }
    this.requestRender();
  }

  #optionsOf(kind: TokenKind): TokenOption[] {
    const entityManager = this.#entityManager;
    const { user } = entityManager;
    const plain = (text: string): TokenOption => ({ id: text, name: text });
    switch (kind) {
      case 'keywords':
        // Keywords are free text. Their only options are those already chosen, so a refresh never
        // takes one away.
        return this.#selection.valuesOf(kind).map(plain);
      case 'tags': {
        // Joins the user's own tags with those on the tasks. The set keeps each once, however many
        // tasks carry it.
        const tags = new Set([user?.get('tags') ?? [], ...entityManager.getCollection('TASK').pluck('tags')].flat());
        return sortedByName(tags, String).map(plain);
      }
      case 'projects': {
        // Only active boards are offered, so archiving a board also ends its use as a filter.
        // Without a user there are none.
        const boards = user ? entityManager.getCollection('PROJECT').getActiveProjects(user).models : [];
        return boards.map((board) => ({ id: board.id, name: board.getName() }));
      }
      case 'assignees':
        // Stands apart from the members, so this choice survives any call of updateUsers().
        return [
          { id: nobody, name: i18n.getSingular('Nobody') },
          ...this.#users.map((member) => ({ id: member.id, name: member.getDisplayName() })),
        ];
    }
  }

  /** What is no longer offered is no longer chosen. Costs nothing while the kind is not in use. */
  #refreshOptions(kind: TokenKind): void {
    // The open popover gets its new options even if nothing of this kind is chosen yet, so this
    // comes before the early return.
    const content = this.#open?.content;
    if (content instanceof TokenFilter && content.kind === kind) content.updateOptions();
    if (!this.#selection.has(kind)) return;
    const offered = new Set(this.#optionsOf(kind).map(({ id }) => id));
    // If Ben and "Nobody" are chosen and Ben leaves the members, only the pick for Ben goes. Other
    // kinds are left alone.
    this.#selection.removeWhere((pick) => pick.kind === kind && !offered.has(pick.value));
    // Also asked for when no pick was removed, since a board or member may have a new name to show
    // on its chip.
    this.requestRender();
  }

  #onTasks(news: Settled<Task>): void {
    // Collecting the tags goes through the whole collection of tasks, which is spared while
    // nothing is chosen and no popover is open.
    if (!this.filterOn && !this.#open) return;
    // A task without tags can come or go without any effect on the tags offered. Of the tasks that
    // stayed, only those whose tags changed matter.
    const cameOrWent = [...news.added, ...news.removed].some((task) => task.hasTags());
    if (cameOrWent || news.changed.some((task) => news.hasChanged(task, 'tags'))) this.#refreshOptions('tags');
  }
}
