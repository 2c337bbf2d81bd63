/*
 * Moves the people sidebar and the menu by their left margin, and tells the rest of the app
 * through global events. The constructor makes the views; `render` puts them into their regions
 * and sets where they start, so it comes before any opening or closing. Each panel has a flag that
 * turns as soon as a movement begins, and a function that cancels the step due at its end, so that
 * turning back halfway leaves no late event behind. Whether people are minimised is also kept in
 * local storage and read when the toggle is shown; the menu's state is not stored.
 */
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import { onScreen } from '../../base/on_screen';
import { MenuSidebar } from '../menu/sidebar';
import { listGuides } from './guides';
import type { App } from './app';
import type { MenuSidebarView, PeopleSidebarToggleView, PeopleSidebarView } from './contracts';
import { motionMs, slide } from '../../kit/slide';

/**
 * Holds the text 'true' or 'false'; a missing entry is read as 'true'.
 */
const minimizedKey = 'chat_minimized';
/** How far the minimised sidebar stands outside: the width of the strip of faces. */
const minPeopleSidebarWidth = 64;
/**
 * Both the distance the menu travels and the number sent with its 'opening' and 'closing' events,
 * so the two can't differ.
 */
const menuWidth = 208;
const menuMs = 100;
const peopleMs = 400;
const extendedClasses = ['people-sidebar-extended', 'people-sidebar-selection', 'people-sidebar-add-discussion'];

/** The two panels that come in from the left: people and the menu. */
export class SidePanels {
  readonly people: PeopleSidebarView;
  readonly toggle: PeopleSidebarToggleView;
  readonly menu: MenuSidebarView;
  /**
   * Guards the part of `showPeopleSidebarToggle` that may run only once: a second pass would add
   * another click handler.
   */
  #isTogglePlaced = false;
  #isPeopleOpen = false;
  #isMenuOpen = false;
  /**
   * Cancels the 'people/sidebar/hidden' event that a closing has scheduled.
   */
  #dropPeopleEnd: (() => void) | undefined;
  #dropMenuEnd: (() => void) | undefined;

  constructor(private readonly app: App) {
    const { entityManager } = app;
    const { peopleSidebar, peopleSidebarToggle } = app.parts;
    // The names given here are the ones by which the views are rendered later, so they have to
    // change together.
    this.people = app.addView('people-sidebar', peopleSidebar({ entityManager }));
    this.toggle = app.addView('people-sidebar-toggle', peopleSidebarToggle({ entityManager }));
    const openSettings = (): void => app.renderSettingsEdit();
    this.menu = app.addView(
      'menu-sidebar',
      new MenuSidebar({ entityManager, openSettings, listGuides: () => listGuides(app) }),
    );
  }

  render(): void {
    const { app, people } = this;
    const { peopleSidebar, menuSidebar } = app.regions;
    peopleSidebar.append(app.renderView('people-sidebar'));
    app.focus.pair(app.regions.peopleSidebarToggle, peopleSidebar);
    people.on('event:minimize', () => this.closePeopleSidebar(false));
    // Starts minimised whatever is stored; `showPeopleSidebarToggle` opens it afterwards if the
    // person had left it open.
    slide(peopleSidebar, 'marginLeft', -minPeopleSidebarWidth, 0);
    menuSidebar.style.width = `${menuWidth}px`;
    menuSidebar.append(app.renderView('menu-sidebar'));
  }

  // People

  maybeShowPeopleSidebar(): void {
    const { user } = this.app.entityManager;
    if (!user || user.isAnonUser() || conf.isBrindlewick) return;
    this.showPeopleSidebarToggle();
  }

  /**
   * Each call brings back the toggle if people are minimised. Only the first one also wires and
   * places it and restores the stored state: with 'false' in storage it opens the sidebar at once.
   */
  showPeopleSidebarToggle(): void {
    const { app, toggle } = this;
    const isMinimized = (app.localStorage.get(minimizedKey) ?? 'true') === 'true';
    const { peopleSidebarToggle, header } = app.regions;
    if (isMinimized) peopleSidebarToggle.hidden = false;
    if (this.#isTogglePlaced) return;
    toggle.on('click', () => this.showPeopleSidebar(true, false));
    this.#isTogglePlaced = true;
    peopleSidebarToggle.append(app.renderView('people-sidebar-toggle'));
    header.classList.add('has-sidebar-menu');
    if (isMinimized) document.body.classList.add('people-sidebar-toggle-shown');
    else this.showPeopleSidebar(true, false);
  }

  /**
   * Force overrides a running guide. When deferred, the checks inside `open` are made at the time
   * it runs and not at the call, so of two deferred calls the second finds the sidebar open and
   * tells nothing.
   */
  showPeopleSidebar(isForced = false, isDeferred = true): void {
    this.app.regions.peopleSidebarToggle.hidden = true;
    const open = (): void => {
      if (!isForced && onScreen.hasGuide) return;
      if (this.#isPeopleOpen) return;
      this.#isPeopleOpen = true;
      this.app.localStorage.set(minimizedKey, 'false');
      // A closing may still be under way; its 'hidden' would otherwise arrive after the 'shown'
      // below.
      this.#dropPeopleEnd?.();
      slide(this.app.regions.peopleSidebar, 'marginLeft', 0, 0);
      document.body.classList.remove('people-sidebar-toggle-shown');
      Events.trigger('people/sidebar/shown', this.#isMenuOpen);
    };
    if (isDeferred) this.app.after(0, open);
    else open();
  }

  closePeopleSidebar(isAnimated = true): void {
    const milliseconds = isAnimated ? motionMs(peopleMs) : 0;
    slide(this.app.regions.peopleSidebar, 'marginLeft', -minPeopleSidebarWidth, milliseconds);
    this.#dropPeopleEnd?.();
    // Goes through the timer even for 0 ms, which leaves a sidebar called back in the same turn
    // the chance to cancel it. Whether the menu is open is read when the event is told.
    this.#dropPeopleEnd = this.app.after(milliseconds, () => Events.trigger('people/sidebar/hidden', this.#isMenuOpen));
    this.#isPeopleOpen = false;
    document.body.classList.remove(...extendedClasses);
    // Has to come before the next call, which reads this key and shows the toggle only if it says
    // 'true'.
    this.app.localStorage.set(minimizedKey, 'true');
    this.showPeopleSidebarToggle();
    // The call above adds this class only when it first places the toggle, so later closings need
    // it here.
    document.body.classList.add('people-sidebar-toggle-shown');
    this.app.focus.leaves(this.app.regions.peopleSidebar);
  }

  onReplayChatOnboarding(): void {
    // Takes the path of a real click: its handler opens without delay, so the sidebar is open
    // before the onboarding is asked for.
    this.toggle.trigger('click');
    this.people.maybeRenderOnboarding?.('WEBAPP_ONBOARDING_CHAT', true);
  }

  // Menu

  openSidebarMenu(skipAnimation = false): void {
    if (this.#isMenuOpen) return;
    this.#isMenuOpen = true;
    const { menuSidebar } = this.app.regions;
    this.app.focus.opens(menuSidebar);
    // Not open, yet still visible: the menu is on its way out. It then turns round where it is
    // instead of jumping to -208 first. This must be read before `hidden` is reset below.
    const isClosing = !menuSidebar.hidden;
    menuSidebar.classList.add('opened');
    menuSidebar.hidden = false;
    // One that was hidden comes in from outside.
    if (!isClosing && !skipAnimation) {
      slide(menuSidebar, 'marginLeft', -menuWidth, 0);
      // Laid out once, so that it moves from there.
      menuSidebar.getBoundingClientRect();
    }
    Events.trigger('menu/sidebar/opening', menuWidth);
    this.menu.updateMenuListScroll();
    this.#moveMenu(0, skipAnimation, () => Events.trigger('menu/sidebar/opened'));
  }

  closeSidebarMenu(skipAnimation = false): void {
    if (!this.#isMenuOpen) return;
    this.#isMenuOpen = false;
    const { menuSidebar } = this.app.regions;
    this.app.focus.leaves(menuSidebar);
    menuSidebar.classList.remove('opened');
    Events.trigger('menu/sidebar/closing', menuWidth);
    // Hidden only at the end, so that the way out can be seen. If the menu is opened again before
    // that, this step is cancelled and can't hide an open menu.
    this.#moveMenu(-menuWidth, skipAnimation, () => {
      menuSidebar.hidden = true;
      Events.trigger('menu/sidebar/closed');
    });
  }

  /**
   * Keeps at most one end step waiting: a new movement drops that of the former one. With 0 ms the
   * end runs at once, before the caller goes on, so 'opened' or 'closed' is then told within the
   * same call.
   */
  #moveMenu(marginLeft: number, skipAnimation: boolean, end: () => void): void {
    const { menuSidebar } = this.app.regions;
    const milliseconds = skipAnimation ? 0 : motionMs(menuMs);
    slide(menuSidebar, 'marginLeft', marginLeft, milliseconds);
    this.#dropMenuEnd?.();
    this.#dropMenuEnd = undefined;
    if (milliseconds) this.#dropMenuEnd = this.app.after(milliseconds, end);
    else end();
  }
}
