import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { User } from '../../model/user';
import type { MenuSidebarView } from '../app/contracts';

interface Place {
  typeId: string;
  icon: string;
  className: string;
  label: () => string;
}

const places: readonly Place[] = [
  { typeId: 'all', icon: 'home', className: 'btn-home', label: () => i18n.getSingular('Home') },
  {
    typeId: 'overview-action-zone',
    icon: 'planner',
    className: 'btn-planner',
    label: () => i18n.getSingular('My Planner'),
  },
  {
    typeId: 'overview-archived',
    icon: 'archive',
    className: 'btn-archived',
    label: () => i18n.getSingular('Archived tasks'),
  },
  { typeId: 'pulse', icon: 'pulse', className: 'btn-pulse', label: () => i18n.getSingular('Team Pulse') },
  { typeId: 'user-groups', icon: 'teams', className: 'btn-user-groups', label: () => i18n.getSingular('Teams') },
];

/** The drawer at the left: who is signed in, and the places of the program. */
export class MenuSidebar extends View implements MenuSidebarView {
  readonly #user: User | undefined;
  readonly #openSettings: () => void;
  #current = '';

  constructor({
    entityManager,
    openSettings,
  }: {
    entityManager: { user?: User | undefined };
    openSettings: () => void;
  }) {
    super();
    this.el.className = 'menu-list';
    this.#user = entityManager.user;
    this.#openSettings = openSettings;
    if (this.#user) this.listenTo(this.#user, 'change:fullname', () => this.requestRender());
    if (this.#user) this.listenTo(this.#user, 'change:team', () => this.requestRender());
  }

  setCurrentContent(typeId: string): void {
    this.#current = typeId;
    this.requestRender();
  }

  /** The list scrolls by itself. */
  updateMenuListScroll(): void {}

  protected override template(): TemplateResult {
    return html`${this.#drawUser()}
      <nav class="sidebar-menu-content-list" aria-label=${i18n.getSingular('Menu')}>
        ${places.filter(({ typeId }) => typeId !== 'pulse' || i18n.locale !== 'ko').map((place) => this.#drawPlace(place))}
      </nav>
      <nav>
        ${this.#drawAction('settings', 'btn-settings', i18n.getSingular('Settings'), this.#openSettings)}
        ${this.#drawAction('sign-out', 'btn-logout', i18n.getSingular('Logout'), () => Events.trigger('auth/logout'))}
      </nav>`;
  }

  #drawUser(): TemplateResult | typeof nothing {
    const user = this.#user;
    if (!user) return nothing;
    const size = { count: user.getTeamMembersCount(), totalCount: user.getTeamSize() };
    return html`<div class="sidebar-user">
      <strong class="user-details clip">${user.getName()}</strong>
      ${
        user.hasTeam()
          ? html`<span class="team-info small muted">${i18n.getSingular('{{count}}/{{totalCount}}', size)}</span>`
          : nothing
      }
    </div>`;
  }

  #drawPlace({ typeId, icon, className, label }: Place): TemplateResult {
    const isCurrent = typeId === this.#current;
    return html`<button
      type="button"
      class=${classMap({ 'nav-item': true, 'sidebar-menu-item': true, [className]: true, active: isCurrent })}
      aria-current=${isCurrent ? 'page' : nothing}
      @click=${() => this.#goTo(typeId)}
    >
      <i class="icon-${icon}"></i>${label()}
    </button>`;
  }

  /** Boards and lists need the width. */
  #goTo(typeId: string): void {
    if (typeId !== 'all') Events.trigger('menu/sidebar/close');
    Events.trigger('controller/load/view', typeId);
  }

  #drawAction(icon: string, className: string, label: string, run: () => void): TemplateResult {
    return html`<button type="button" class="nav-item ${className}" @click=${run}>
      <i class="icon-${icon}"></i>${label}
    </button>`;
  }
}
