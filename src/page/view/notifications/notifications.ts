/*
 * Draws the panel with the new and the dismissed notifications, newest on top, and keeps it in
 * step with the held collection. A set of ids, taken at opening, settles which new ones are
 * listed: fetched pages add to it, while arrivals stay out until the user asks for them and the
 * set is taken anew. Entries are placed in a list element by hand and the template is drawn around
 * it, so they outlast a render. When the end of the list comes into view, more of the held ones
 * are drawn, and older ones are fetched if those run short.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import { slot } from '../../base/halvoran/slot';
import { View } from '../../base/halvoran/view';
import { NativeNotification } from '../../base/notification/native_notification';
import type { CollectionNotification } from '../../collection/notification';
import { EndMark } from '../../kit/end_mark';
import { tellPlaces } from '../../kit/row_places';
import { motionMs } from '../../kit/slide';
import { tabs } from '../../kit/tabs';
import type { Notification } from '../../model/notification';
import type { ShellEntityManager } from '../app/contracts';
import { attachEventHandlers } from '../common/entity_links';
import { drawSpinner } from '../common/states';
import type { HeaderPanelEvents } from '../header/panels';
import { makeNotificationView } from './kinds';
import type { ViewNotification } from './notification';
import { NotificationPages } from './pages';

type Filter = keyof typeof Notification.State;

/**
 * Entries are built ten at a time as the end comes into view, so opening doesn't take longer in
 * step with the number held.
 */
const drawnAtOnce = 10;
const leavingMs = 300;

/** The panel under the bell. What arrives while it is open is announced, not put in: no entry moves away under the pointer. */
export class Notifications extends View<HeaderPanelEvents> {
  readonly #entityManager: ShellEntityManager;
  readonly #all: CollectionNotification;
  /**
   * The negative tabIndex lets code move the focus here when the focused element goes away,
   * without adding a tab stop.
   */
  readonly #list = Object.assign(document.createElement('ul'), { className: 'notification-list', tabIndex: -1 });
  /**
   * The entries that stand, by the id of their notification. One that is sliding away is no longer
   * among them, though its element is still in the list.
   */
  readonly #entries = new Map<string, ViewNotification>();
  readonly #pages: Record<Filter, NotificationPages>;
  readonly #end = new EndMark(this, () => this.#onEnd(), 300);
  #filter: Filter = 'NEW';
  /** The new ones that belong to the list; all others came later. */
  #listedIds: Set<string>;
  /**
   * All that belong to the chosen list, drawn or not.
   */
  #listed: readonly Notification[] = [];
  #limit = drawnAtOnce;

  constructor({ entityManager }: { entityManager: ShellEntityManager }) {
    super(document.createElement('section'));
    this.#entityManager = entityManager;
    this.#all = entityManager.getCollection('NOTIFICATION');
    // The newest comes first, so last() gives the oldest one held, and its time is where the older
    // pages begin.
    const fresh = this.#all.filterByNew().orderByTimestamp();
    this.#listedIds = idsOf(fresh);
    const redraw = (): void => this.requestRender();
    // Runs before the notifications of a page are put in. If the ids were added later, the page
    // would be announced as arrivals. With no ids it only draws the new state.
    const takeNew = (ids: string[]): void => {
      for (const id of ids) this.#listedIds.add(id);
      redraw();
    };
    this.#pages = {
      NEW: new NotificationPages(entityManager, false, fresh.last()?.get('timestamp') ?? null, takeNew),
      // An old one that was dismissed here says nothing about those between it and the newest.
      DISMISSED: new NotificationPages(entityManager, true, null, redraw),
    };
    // None held and none counted: there is nothing to ask for.
    if (fresh.isEmpty() && !this.#all.getUndismissedCount()) this.#pages.NEW.end();

    this.el.className = 'notifications-panel';
    attachEventHandlers(this.#list);
    // Links that lead elsewhere have a class with "-link" in it and close the panel. The button
    // that unfolds records has the classes "link more-updates", which don't match, so it leaves
    // the panel open.
    this.listenToDom(this.#list, 'click', ({ target }) => {
      if (target instanceof Element && target.closest(':is(a, button)[class*="-link"]')) this.trigger('event:hide');
    });
    this.listenTo(this.#all, 'settled', redraw);
    this.listenTo(this.#all, 'change:undismissedNotificationCount', redraw);
    // The id goes whichever way the flag changes. One that becomes new again is therefore
    // announced like an arrival.
    this.listenTo(this.#all, 'change:dismissed', ({ id }) => this.#listedIds.delete(id));
    this.listenTo(
      Events,
      'app:network',
      (state) => state === 'online' && this.#current.state === 'failed' && this.#current.load(),
    );
    // Ending the pages aborts their requests. An answer that came all the same would find the
    // state "done" and be dropped.
    this.own(() => {
      for (const pages of Object.values(this.#pages)) pages.end();
      this.#removeEntries();
    });
  }

  get #current(): NotificationPages {
    return this.#pages[this.#filter];
  }

  /**
   * Starts a list from the top with entries built anew. Choosing "NEW" again is also how arrivals
   * are brought in.
   */
  updateFilter(filter: Filter): void {
    this.#filter = filter;
    this.#limit = drawnAtOnce;
    if (filter === 'NEW') this.#listedIds = idsOf(this.#all.filterByNew());
    // The end mark loads only from "idle", so a failed list would otherwise wait for the Retry
    // button or the network.
    if (this.#current.state === 'failed') this.#current.state = 'idle';
    this.#removeEntries();
    this.render();
    this.#list.parentElement?.scrollTo(0, 0);
  }

  /**
   * Entries are placed before the template is drawn, because the template asks them whether they
   * have news.
   */
  override render(): this {
    const isNew = this.#filter === 'NEW';
    this.#listed = this.#all
      .orderByTimestamp()
      .models.filter((each) => (isNew ? !each.isDismissed() && this.#listedIds.has(each.id) : each.isDismissed()));
    this.#placeEntries();
    super.render();
    this.#end.watch(true);
    return this;
  }

  /** An entry that stands stays where it is. */
  #placeEntries(): void {
    const ids = idsOf(this.#listed);
    const leaving = [...this.#entries.values()].filter(({ model }) => !ids.has(model.id));
    // All are measured before the first changes: each would else have the list laid out anew.
    const heights = leaving.map(({ el }) => el.offsetHeight);
    for (const [at, entry] of leaving.entries()) this.#slideAway(entry, heights[at] ?? 0);
    // Goes from the bottom up, so the element below is already known when an entry is inserted
    // before it; null puts the lowest one at the end.
    let next: Element | null = null;
    // An entry that stands is kept beyond the limit. With a limit of 10, the tenth stays when
    // another comes in above it and makes it the eleventh.
    for (const model of this.#listed.filter(({ id }, at) => at < this.#limit || this.#entries.has(id)).toReversed()) {
      let entry = this.#entries.get(model.id);
      if (!entry) {
        entry = makeNotificationView({ entityManager: this.#entityManager, model }).start();
        for (const event of ['event:hide', 'event:viewContactInvite'] as const)
          entry.on(event, () => this.trigger(event));
        // Put aside is not dismissed: out of the set but still new, the notification is announced
        // again.
        entry.on('event:putAside', () => {
          this.#listedIds.delete(model.id);
          this.requestRender();
        });
        this.#entries.set(model.id, entry);
        this.#list.insertBefore(entry.el, next);
      }
      next = entry.el;
    }
    // How many are dismissed is known only once the last page is in. Until then no total is given.
    const dismissed = this.#current.state === 'done' ? this.#listed.length : undefined;
    tellPlaces(this.#list, this.#filter === 'NEW' ? this.#all.getUndismissedCount() : dismissed);
  }

  #slideAway(entry: ViewNotification, height: number): void {
    const { el } = entry;
    this.#entries.delete(entry.model.id);
    // The focus would be lost with the element. It goes to the dismiss button of the next entry,
    // else of the previous one, else to the list. Inert neighbours are leaving too and don't
    // count.
    if (el.contains(document.activeElement)) {
      const neighbour = [el.nextElementSibling, el.previousElementSibling].find((each) =>
        each?.matches(':not([inert])'),
      );
      (neighbour?.querySelector<HTMLElement>('.dismiss') ?? this.#list).focus({ preventScroll: true });
    }
    el.inert = true;
    // A height of auto can't be animated to 0, so the measured one is set first.
    el.style.height = `${height}px`;
    const duration = motionMs(leavingMs);
    el.animate({ height: 0, paddingBlock: 0, opacity: 0 }, { duration, easing: 'ease', fill: 'forwards' });
    const end = this.after(duration, () => entry.remove(), 'run');
    entry.own(end);
  }

  #removeEntries(): void {
    for (const entry of this.#entries.values()) entry.remove();
    this.#entries.clear();
  }

  /**
   * A page is fetched if the next one to draw is missing or older than the time from which all are
   * held. With 25 new ones held and 10 drawn, the eleventh is there and ten more are drawn without
   * a request; with 8 held there is none, so a page is loaded.
   */
  #onEnd(): void {
    const pages = this.#current;
    if (pages.state === 'idle' && !pages.reaches(this.#listed[this.#limit])) pages.load();
    if (this.#limit >= this.#listed.length) return;
    this.#limit += drawnAtOnce;
    this.requestRender();
  }

  #dismissAll(): void {
    const timestamp = this.#all.getFirstNotificationTimestamp();
    if (!timestamp) return;
    // Ended first, so that a page under way can't fill the list again after the dismissal.
    this.#pages.NEW.end();
    // The button that was pressed is disabled once nothing new is left, and would lose the focus.
    this.#list.focus({ preventScroll: true });
    this.#all.dismissAllNotifications(timestamp, this.#entityManager);
    this.#entityManager.queueCustomMessage({ messageType: 'DISMISS_ALL_NOTIFICATIONS', data: { timestamp } });
  }

  protected override template(): TemplateResult {
    const count = this.#all.getUndismissedCount();
    const fresh = this.#all.filterByNew().models;
    // News is either a new notification outside the set or a change to one whose entry stands and
    // holds it back.
    const hasArrivals = fresh.some(({ id }) => !this.#listedIds.has(id) || this.#entries.get(id)?.hasNews);
    const choices = [
      { id: 'NEW', label: i18n.getSingular('New'), ...(count > 0 && { count }) },
      { id: 'DISMISSED', label: i18n.getSingular('Dismissed') },
    ] as const;
    const redraw = (): void => this.requestRender();
    const enable = (): void => void NativeNotification.RequestPermission(redraw, redraw);
    const refresh = (): void => {
      this.updateFilter('NEW');
      this.#list.focus({ preventScroll: true });
    };
    return html`<header>
        ${tabs(choices, this.#filter, (filter) => this.updateFilter(filter), i18n.getSingular('Notifications'))}
        <div role="status" class="arrivals">
          ${
            hasArrivals
              ? html`<button
                  type="button"
                  class="btn btn-primary small"
                  aria-label=${i18n.getSingular('Show new notifications')}
                  @click=${refresh}
                >
                  ${i18n.getSingular('Show new')}
                </button>`
              : nothing
          }
        </div>
        <button
          type="button"
          class="btn btn-quiet small dismiss-all"
          ?disabled=${this.#filter !== 'NEW' || !fresh.length}
          @click=${() => this.#dismissAll()}
        >
          ${i18n.getSingular('Dismiss all')}
        </button>
      </header>
      ${
        NativeNotification.PermissionRequired()
          ? html`<p class="banner">
              <i class="icon-reminder"></i>${i18n.getSingular('See news on your desktop, too')}
              <button type="button" class="btn small" @click=${enable}>${i18n.getSingular('Enable')}</button>
            </p>`
          : nothing
      }
      <div class="notification-scroller">
        ${slot(this.#list)}${this.#drawEnd(hasArrivals, count > fresh.length)}${slot(this.#end.el)}
      </div>
      <footer>
        <a class="btn btn-quiet small" href="${conf.services.account.url}/notifications" target="_blank" rel="noopener"
          ><i class="icon-settings"></i>${i18n.getSingular('Manage notifications')}</a
        >
      </footer>`;
  }

  /**
   * With 12 counted and 10 held, two are still to come and the state of the pages decides. With 10
   * counted the new list is complete, even if a fetch has failed.
   */
  #drawEnd(hasArrivals: boolean, isNewMissing: boolean): unknown {
    const isNew = this.#filter === 'NEW';
    const pages = this.#current;
    // The count tells whether new ones are left to wait for.
    const state = isNew && !isNewMissing ? 'done' : pages.state;
    if (state === 'failed') {
      return html`<p class="list-state" role="status">
        ${i18n.getSingular("Older notifications can't be loaded right now.")}
        <button type="button" class="link" @click=${() => pages.load()}>${i18n.getSingular('Retry')}</button>
      </p>`;
    }
    if (state !== 'done') return html`<p class="list-state">${drawSpinner('small')}</p>`;
    // While arrivals are announced above, a text saying that there is nothing new would contradict
    // the button.
    if (this.#listed.length || (isNew && hasArrivals)) return nothing;
    const [heading, text] = isNew
      ? [
          i18n.getSingular('No New Notifications!'),
          i18n.getSingular('Check here for updates to tasks, Task Boards and other important information.'),
        ]
      : [
          i18n.getSingular('No Dismissed Notifications!'),
          i18n.getSingular('Notifications you have dismissed will display here.'),
        ];
    return html`<div class="empty">
      <span class="sign"><i class="icon-notifications"></i></span>
      <h3>${heading}</h3>
      <p>${text}</p>
    </div>`;
  }
}

const idsOf = (notifications: Iterable<Notification>): Set<string> =>
  new Set(Array.from(notifications, ({ id }) => id));
