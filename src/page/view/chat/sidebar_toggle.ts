/*
 * Draws a chat button with a badge for unread chats, for the time the sidebar is hidden. News from
 * the store asks for a redraw, but not while the sidebar is shown; the redraw on hiding catches up
 * with what came in meanwhile. A click is only passed on as an event, and bringing the sidebar
 * back is left to the listener.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';

/** Brings the people sidebar back, and says meanwhile whether somebody has written. */
export class PeopleSidebarToggle extends View<{ click: [] }> {
  readonly #store: EntityStore;
  /** The sidebar itself is there. */
  #isResting = false;

  constructor({ entityManager }: { entityManager: EntityStore }) {
    super();
    this.#store = entityManager;
    const redraw = (): void => {
      if (!this.#isResting) this.requestRender();
    };
    this.listenTo(entityManager.getCollection('DISCUSSION'), 'settled', redraw);
    this.listenTo(entityManager.getCollection('DISCUSSION_MESSAGE'), 'settled', redraw);
    this.listenTo(entityManager.getCollection('USER'), 'change:discussions', redraw);
    this.listenTo(Events, 'people/sidebar/shown', () => (this.#isResting = true));
    this.listenTo(Events, 'people/sidebar/hidden', () => {
      // Cleared before the redraw, which would otherwise do nothing.
      this.#isResting = false;
      redraw();
    });
  }

  protected override template(): TemplateResult {
    const store = this.#store;
    const chats = store.getCollection('DISCUSSION').filterByChatSidebarChats(store).filterByNotHidden(store);
    // Counts chats, not messages: two chats with three unread messages each show 2. At 0 both the
    // badge and the number in the label are left out.
    const count = chats.models.filter((chat) => chat.hasUnreadMessages(store)).length;
    const label = count
      ? i18n.getPlural('Chats: 1 unread', 'Chats: {{count}} unread', { count })
      : i18n.getSingular('Chats');
    return html`<button
      type="button"
      class="btn btn-quiet btn-icon people-toggle"
      title=${label}
      aria-label=${label}
      @click=${() => this.trigger('click')}
    >
      <i class="icon-chat"></i>${count ? html`<span class="badge">${count}</span>` : nothing}
    </button>`;
  }
}
