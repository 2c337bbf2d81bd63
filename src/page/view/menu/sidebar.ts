/*
 * Draws the drawer with the signed-in person, the places of the program and a few popup menus. The
 * template turns Entry objects into buttons; a click either announces a place through Events or
 * opens a menu whose entries are made at that moment. The screen reports back through
 * setCurrentContent, which marks the current place and may ask for the menu to be opened again at
 * home. Apart from drawing, the class measures its list after layout and on scrolling, and draws
 * again when the possible ways to scroll have changed.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { i18n } from '../../../shared/i18n/current';
import { hasAbility } from '../../base/abilities';
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { lazy } from '../../base/lazy';
import { openDialog } from '../../base/overlay/dialog';
import type { ContentId } from '../../base/router/content_id';
import { type MenuEntry, openMenu } from '../../kit/menu';
import { closePopups } from '../../kit/popover';
import type { User } from '../../model/user';
import type { MenuSidebarView, ShellEntityManager } from '../app/contracts';
import { Avatar } from '../avatar/avatar';
import { Help } from '../header/help';
import { isHomeContent } from '../home/places';
import type { Guide } from '../onboarding/guide';
import { type Direction, drawScrollArrow, type Ways, waysOf } from './scroll_arrows';

export interface MenuSidebarOptions {
  entityManager: ShellEntityManager;
  openSettings: () => void;
  /**
   * Asked each time help is chosen, not when the menu is built.
   */
  listGuides: () => readonly Guide[];
}

/**
 * What drawEntry needs for one button. Entries are made anew at each drawing, so they hold no
 * state.
 */
interface Entry {
  name: string;
  icon: string;
  label: string;
  /**
   * Gets the button that was clicked, to which a popup menu can be attached.
   */
  run: (button: HTMLElement) => void;
  isCurrent?: boolean;
  hasPopup?: boolean;
  /**
   * Shown at the end of the button; 0 is left out like a missing count.
   */
  count?: number;
}

/**
 * A dynamic import, so the browse dialogs are fetched when they are wanted and not along with the
 * menu.
 */
const papers = lazy(() => import('./papers'));
const projects = lazy(() => import('./projects'));
/**
 * With noopener the new page gets no handle on this window.
 */
const openOutside = (address: string): void => void window.open(address, '_blank', 'noopener');

/** The drawer at the left: who is signed in, and the places of the program. */
export class MenuSidebar extends View implements MenuSidebarView {
  readonly #options: MenuSidebarOptions;
  /**
   * The content now shown, with all contents of the home folded into 'all'. Empty until the first
   * setCurrentContent, so no place is marked before that.
   */
  #current = '';
  /** Whoever chooses a place on the home finds the menu there again, unless a chat needs the room. */
  #isOwedToHome = false;
  /**
   * The ways as last drawn. #findWays compares with them to decide whether a new drawing is
   * needed.
   */
  #ways: Ways = { up: false, down: false };
  /** Speaks once the menu is laid out: to ask for its sizes before would lay out all of a new screen. */
  readonly #sizes = new ResizeObserver(() => this.#findWays());

  constructor(options: MenuSidebarOptions) {
    super(document.createElement('nav'));
    this.#options = options;
    this.el.className = 'menu-list';
    this.el.ariaLabel = i18n.getSingular('Menu');
    const { entityManager } = options;
    const { user } = entityManager;
    const redraw = (): void => this.requestRender();
    if (user) {
      // These are the fields whose changes show in the menu: the name, the seats, the number of
      // contacts and the entries for older features. A further field used by the template has to
      // be listed here as well.
      for (const field of ['fullname', 'team', 'contacts', 'legacyFeatures'] as const)
        this.listenTo(user, `change:${field}`, redraw);
      // The name must match the slot in #drawUser, where the avatar is placed.
      this.addView(
        'user-avatar',
        new Avatar({ entityManager, model: user, showEarlyAdopter: user.isEarlyAdopter() }),
      ).render();
    }
    this.listenTo(Events, 'abilities:changed', redraw);
    // Scroll events of an element don't bubble, and it is the list inside that scrolls. Listening
    // in the capture phase on the outer element hears them, and goes on doing so if the list is
    // drawn anew.
    this.listenToDom(this.el, 'scroll', () => this.#findWays(), { capture: true });
    this.own(() => this.#sizes.disconnect());
    // Popups opened from an entry would otherwise outlive the menu they belong to.
    this.own(() => closePopups());
  }

  /**
   * To be told of each change of content, also of those that didn't start in the menu, or the mark
   * and the return to the home go wrong.
   */
  setCurrentContent(typeId: string): void {
    this.#current = isHomeContent(typeId) ? 'all' : typeId;
    if (this.#current === 'all') {
      // Two conditions: the home was left by way of this menu, and no extended people sidebar
      // takes the room now.
      if (this.#isOwedToHome && !document.querySelector('#people-sidebar.is-extended'))
        Events.trigger('menu/sidebar/open');
      // Settled on arrival even if a chat kept the menu closed, so that it doesn't open by
      // surprise on a later visit.
      this.#isOwedToHome = false;
    }
    this.requestRender();
  }

  /**
   * A ResizeObserver reports once after observing begins, even if the size hasn't changed since.
   * Dropping the element and observing it again therefore brings one measuring after the next
   * layout.
   */
  updateMenuListScroll(): void {
    this.#sizes.disconnect();
    this.#sizes.observe(this.el);
  }

  /**
   * A drawing can add or remove entries while the menu itself keeps its size, which the observer
   * alone would not notice.
   */
  override render(): this {
    super.render();
    this.updateMenuListScroll();
    return this;
  }

  #findWays(): void {
    const list = this.#list();
    // There is no list to measure before the first drawing.
    if (!list) return;
    const ways = waysOf(list);
    // Spares a drawing for each scroll event. It also ends the circle in which a render leads to a
    // measuring and a measuring to a render.
    if (ways.up === this.#ways.up && ways.down === this.#ways.down) return;
    this.#ways = ways;
    this.requestRender();
  }

  /**
   * An arrow function, because it is handed to drawScrollArrow without its object. It looks the
   * list up when called, so a click finds the element that is there then.
   */
  readonly #list = (): Element | null => this.el.querySelector('.sidebar-menu-content-list');

  protected override template(): TemplateResult {
    const { user } = this.#options.entityManager;
    const arrow = (direction: Direction): unknown => drawScrollArrow(this.#ways, direction, this.#list);
    // Lets the lists below hold conditions: an entry that doesn't apply comes out as false or
    // undefined and draws nothing.
    const draw = (entries: readonly (Entry | false | undefined)[]): unknown =>
      entries.map((entry) => (entry ? drawEntry(entry) : nothing));
    return html`${user ? this.#drawUser(user) : nothing}${arrow('up')}
      <div class="sidebar-menu-content-list">
        ${draw([
          this.#place('all', 'home', 'home', i18n.getSingular('Home')),
          this.#place('overview-action-zone', 'planner', 'planner', i18n.getSingular('My Planner')),
          user?.hasLegacyFeature('SCHEDULE') &&
            this.#place('overview-calendar', 'calendar', 'calendar', i18n.getSingular('Calendar')),
          user?.hasLegacyFeature('URGENCY_LISTS') &&
            this.#place('overview-list', 'urgency', 'urgency', i18n.getSingular('Urgency lists')),
          this.#place('overview-archived', 'archived', 'archive', i18n.getSingular('Archived tasks')),
        ])}
        <hr />
        ${draw([
          i18n.locale !== 'ko' && this.#place('pulse', 'pulse', 'pulse', i18n.getSingular('Team Pulse')),
          this.#place('user-groups', 'user-groups', 'teams', i18n.getSingular('Teams')),
          user && contactsEntry(user),
        ])}
        <hr />
        ${draw([
          menuEntry('browse', 'browse', i18n.getSingular('Browse boards'), () => this.#browseMenu()),
          integrationsEntry(),
          menuEntry('share', 'gift', i18n.getSingular('Recommend Zuvo'), shareMenu),
        ])}
      </div>
      ${arrow('down')}
      <div>
        ${draw([
          menuEntry('settings', 'settings', i18n.getSingular('Settings'), () => this.#settingsMenu()),
          menuEntry('help', 'help', i18n.getSingular('Help'), () => this.#supportMenu()),
        ])}
      </div>`;
  }

  #drawUser(user: User): TemplateResult {
    // One member in a team of 10 gives 1/10; with a total of 0 the count stays empty.
    const size = { count: user.getTeamMembersCount(), totalCount: user.getTeamSize() };
    // A service without paid plans counts no seats.
    const seats = size.totalCount ? i18n.getSingular('{{count}}/{{totalCount}}', size) : nothing;
    const team = html`<a
      class="team-info btn-team small muted"
      href=${conf.services.account.url}
      target="_blank"
      rel="noopener"
      >${i18n.getSingular('Team')} <span class="team-members-count">${seats}</span></a
    >`;
    return html`<div class="sidebar-user">
      <span class="user-avatar">${this.slot('user-avatar')}</span>
      <div><strong class="user-details clip">${user.getName()}</strong>${user.hasTeam() ? team : nothing}</div>
    </div>`;
  }

  /** Boards and lists need the width: the menu closes on the way to them. */
  #place(typeId: ContentId, name: string, icon: string, label: string): Entry {
    const run = (): void => {
      // Noted before the events, since loading the view may lead to setCurrentContent, which
      // changes #current and reads the note. Once true it stays so on further steps: from home to
      // the planner and on to the teams, the menu is still owed.
      this.#isOwedToHome ||= this.#current === 'all' && typeId !== 'all';
      // The home leaves the menu as it is. For other places, closing comes before loading, an
      // order that the tests hold fast.
      if (typeId !== 'all') Events.trigger('menu/sidebar/close');
      Events.trigger('controller/load/view', typeId);
    };
    return { name, icon, label, run, isCurrent: typeId === this.#current };
  }

  #browseMenu(): MenuEntry[] {
    const { entityManager } = this.#options;
    const { user } = entityManager;
    // Active boards are counted for a user, so without one the menu has no entries.
    if (!user) return [];
    const options = { entityManager, type: 'active' } as const;
    const counted = (label: string, count: number): TemplateResult =>
      html`${label} <span class="muted">${count}</span>`;
    return [
      {
        label: counted(
          i18n.getSingular('Mind Maps'),
          entityManager.getCollection('PAPER').getActivePapers(user).length,
        ),
        icon: 'mind-map',
        // The module may arrive after the menu is gone; the check then keeps a dialog from opening
        // for a removed view. Both browse dialogs use the name 'overlay', so one takes the place
        // of the other.
        run: () => papers.use(({ Papers }) => this.isRemoved || this.#hold('overlay', new Papers(options))),
      },
      {
        label: counted(
          i18n.getSingular('Task Boards'),
          entityManager.getCollection('PROJECT').getActiveProjects(user).length,
        ),
        icon: 'task-board',
        run: () => projects.use(({ Projects }) => this.isRemoved || this.#hold('overlay', new Projects(options))),
      },
    ];
  }

  #settingsMenu(): MenuEntry[] {
    return [
      { label: i18n.getSingular('App settings'), icon: 'settings', run: this.#options.openSettings },
      { label: i18n.getSingular('Account settings'), icon: 'user', run: () => openOutside(conf.services.account.url) },
      'divider',
      {
        label: i18n.getSingular('Logout'),
        icon: 'sign-out',
        className: 'btn-logout',
        run: () => Events.trigger('auth/logout'),
      },
    ];
  }

  #supportMenu(): MenuEntry[] {
    return [
      {
        label: i18n.getSingular('Help & tutorials'),
        icon: 'help',
        // Made at the click, with the guides as they are listed then.
        run: () => this.#hold('help-modal', new Help(this.#options.listGuides())),
      },
      { label: i18n.getSingular('Navigation mode'), icon: 'move', run: () => Events.trigger('navigation-mode:show') },
    ];
  }

  /**
   * Puts the dialog under a name in this view before opening it, so another one of the same name
   * replaces it instead of joining it.
   */
  #hold(name: string, dialog: Parameters<typeof openDialog>[0]): void {
    void openDialog(this.replaceView(name, dialog));
  }
}

/**
 * The name becomes a class such as btn-planner, by which the tests find the button. currentTarget
 * is the button even when the click hit its icon or label, so a popup is attached to the right
 * element.
 */
function drawEntry({ name, icon, label, run, isCurrent = false, hasPopup, count }: Entry): TemplateResult {
  return html`<button
    type="button"
    class=${classMap({ 'nav-item': true, 'sidebar-menu-item': true, [`btn-${name}`]: true, active: isCurrent })}
    aria-current=${isCurrent ? 'page' : nothing}
    aria-haspopup=${hasPopup ? 'menu' : nothing}
    @click=${({ currentTarget }: Event) => currentTarget instanceof HTMLElement && run(currentTarget)}
  >
    <i class="icon-${icon}"></i
    ><span class="clip">${label}</span>${count ? html`<span class="end">${count}</span>` : nothing}
  </button>`;
}

const menuEntry = (name: string, icon: string, label: string, entries: () => MenuEntry[]): Entry => ({
  name,
  icon,
  label,
  hasPopup: true,
  // The entries are made at the click, so the board counts and whatever else they show are those
  // of that moment.
  run: (button) => void openMenu(button, entries(), { placement: 'right-start', label }),
});

/**
 * Needs a user for the number of contacts; the template leaves the entry out when nobody is signed
 * in.
 */
const contactsEntry = (user: User): Entry => ({
  name: 'contacts',
  icon: 'contacts',
  label: i18n.getSingular('Contacts'),
  count: user.getCurrentContacts().length,
  run: () => {
    // Side by side, the two would leave no room for the screen.
    Events.trigger('menu/sidebar/close');
    Events.trigger('people/sidebar/chat/add');
  },
});

/**
 * False when none of the three abilities is there, which the template skips. The redraw on
 * 'abilities:changed' brings the entry in or takes it away later.
 */
const integrationsEntry = (): Entry | false =>
  (['DROPBOX', 'EVERNOTE', 'ZOOM'] as const).some(hasAbility) && {
    name: 'integrations',
    icon: 'link',
    label: i18n.getSingular('Integrations'),
    run: () => openOutside(`${conf.services.account.url}/integrations`),
  };

function shareMenu(): MenuEntry[] {
  const site = conf.services.home.url;
  // Uses the same event as the places of the menu, but neither closes the menu nor notes that it
  // is owed to the home.
  const invite = (): void => void Events.trigger('controller/load/view', 'invite');
  const entries: MenuEntry[] = [{ label: i18n.getSingular('Invite by email'), icon: 'email', run: invite }];
  const copy = (): void => void navigator.clipboard.writeText(site);
  // Without an address for the site there is nothing to copy, and the invitation by email stands
  // alone.
  return site ? [...entries, { label: i18n.getSingular('Copy link'), icon: 'link', run: copy }] : entries;
}
