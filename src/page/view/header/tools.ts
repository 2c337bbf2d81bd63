import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { RequestHandle } from '../../sync/service_types';
import type { ShellEntityManager } from '../app/contracts';
import { DropDowns } from './drop_downs';
import { type HeaderPanelName, headerPanels } from './panels';
import { findPulse, isPulseMissing } from './pulse_reminder';

/** The buttons at the end of the header. */
export class HeaderTools extends View {
  readonly dropDowns: DropDowns;
  readonly showPulseIcon = i18n.locale !== 'ko';
  #pulseId: string | undefined;
  #pulseRequest: RequestHandle | undefined;

  constructor(
    private readonly entityManager: ShellEntityManager,
    panels = headerPanels,
  ) {
    super();
    this.el.className = 'header-tools';
    this.dropDowns = new DropDowns(entityManager, panels);
    this.own(() => this.dropDowns.remove());
    this.own(() => this.#pulseRequest?.abort());
    const redraw = (): void => this.requestRender();
    this.listenTo(entityManager.getCollection('NOTIFICATION'), 'change:undismissedNotificationCount', redraw);
    this.listenTo(entityManager.getCollection('VIDEO_MEETING'), 'settled', redraw);
    this.listenTo(Events, 'menu/sidebar/main/close', () => this.dropDowns.close());
    this.listenTo(Events, 'controller/load/view', () => this.dropDowns.close());
    this.listenTo(Events, 'menu/notifications/open', () => {
      if (this.dropDowns.openName !== 'notifications')
        this.el.querySelector<HTMLElement>('#header-notifications')?.click();
    });
    if (!this.showPulseIcon) return;
    this.listenTo(Events, 'day:changed', redraw);
    this.listenTo(entityManager.getCollection('DISCUSSION'), 'settled', () => this.#followPulse());
    this.listenTo(entityManager.getCollection('DISCUSSION_MESSAGE'), 'settled', ({ added, removed }) => {
      if ([...added, ...removed].some((message) => message.get('discussionId') === this.#pulseId)) redraw();
    });
    this.#followPulse();
  }

  #followPulse(): void {
    const former = this.#pulseId;
    this.#pulseId = findPulse(this.entityManager)?.id;
    if (this.#pulseId !== former) this.loadLastPulse();
    this.requestRender();
  }

  /** The messages held here may not reach back to the person's own. */
  loadLastPulse(): void {
    const { entityManager } = this;
    const { user } = entityManager;
    const discussionId = this.#pulseId;
    if (!discussionId || !user || user.isAnonUser()) return;
    const request = { discussionId, createdByUserIds: [user.id], replyDiscussionMessageId: null, limit: 1 };
    this.#pulseRequest?.abort();
    this.#pulseRequest = entityManager.getAPI().getDiscussionMessages(request, ({ status, body }) => {
      if (status === 200 && body && !this.isRemoved) entityManager.loadEntities({ data: body });
    });
  }

  protected override template(): TemplateResult | typeof nothing {
    const { entityManager } = this;
    if (entityManager.user?.isAnonUser()) return nothing;
    const meetings = entityManager.getCollection('VIDEO_MEETING').filterByInProgress().length;
    const news = entityManager.getCollection('NOTIFICATION').getUndismissedCount();
    return html`${this.#drawButton('search', 'search', i18n.getSingular('Search'))}
    ${meetings ? this.#drawButton('video-meetings', 'video', i18n.getSingular('Video meetings'), meetings) : nothing}
    ${this.showPulseIcon ? this.#drawPulse() : nothing}
    ${this.#drawButton('notifications', 'notifications', i18n.getSingular('Notifications'), news)}`;
  }

  #drawButton(name: HeaderPanelName, icon: string, label: string, count = 0): TemplateResult {
    const toggle = ({ currentTarget: button }: Event): void => {
      if (button instanceof HTMLElement) void this.dropDowns.toggle(name, button);
    };
    return html`<button
      type="button"
      id="header-${name}"
      class="btn btn-quiet btn-icon"
      title=${label}
      aria-label=${count ? `${label}: ${count}` : label}
      aria-haspopup="dialog"
      @click=${toggle}
    >
      <i class="icon-${icon}"></i>${count ? html`<span class="badge">${count > 99 ? '99+' : count}</span>` : nothing}
    </button>`;
  }

  #drawPulse(): TemplateResult {
    const isMissing = isPulseMissing(this.entityManager);
    return html`<button
      type="button"
      id="header-pulse"
      class="btn btn-quiet btn-icon"
      title=${isMissing ? i18n.getSingular("Team Pulse: you haven't posted today") : i18n.getSingular('Team Pulse')}
      @click=${() => Events.trigger('controller/load/view', 'pulse')}
    >
      <i class="icon-pulse"></i>${isMissing ? html`<i class="badge dot"></i>` : nothing}
    </button>`;
  }
}
