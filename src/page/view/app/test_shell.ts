import { html } from 'lit-html';
import type { EntityTab } from '../../base/entity_tab';
import { View } from '../../base/halvoran/view';
import type { AnyEntity } from '../../collection/entities';
import type { TestScreen } from '../../test_screen';
import type { App } from './app';
import type {
  ContentView,
  DetailsView,
  FilterBar,
  FilterBarEvents,
  PeopleSidebarView,
  ScreenEvents,
} from './contracts';
import type { DetailsOptions } from './details_views';
import { type Parts, parts } from './parts';
import type { Place, Screen } from './screens';

/**
 * Remembers each mode it was asked to load, in order and with repeats, while `currentView` holds
 * just the last.
 */
export class FakeScreen extends View<ScreenEvents> implements ContentView {
  readonly model: AnyEntity | undefined;
  currentView: string | undefined;
  readonly loaded: string[] = [];

  constructor({ model }: Place) {
    super();
    this.model = model;
  }

  loadView(mode: string): void {
    this.currentView = mode;
    this.loaded.push(mode);
    // Told after both fields are set, so a listener already finds the new mode in them.
    this.trigger('event:loadView', mode);
  }
}

export class FakeDetails extends View implements DetailsView {
  readonly model: AnyEntity;
  readonly activeTab: EntityTab;
  readonly openProject: string | undefined;
  /**
   * A test sets this to have the next attempt to close refused.
   */
  hasUnsent = false;
  deletions = 0;
  readonly enterField: (() => void) | undefined;

  constructor({ model, editorTabId, openProject }: DetailsOptions) {
    super();
    this.model = model;
    this.activeTab = editorTabId ?? 'info';
    // Left out only if 'info' was asked for by name: without a tab `activeTab` is 'info' too, but
    // the method is there. The text field is looked up at the call, since it doesn't exist before
    // rendering.
    if (editorTabId !== 'info') this.enterField = () => this.el.querySelector('textarea')?.focus();
    this.openProject = openProject;
  }

  /**
   * Refuses once and then gives way: with unsent text the first call returns false and the second
   * true.
   */
  canClose(): boolean {
    const mayClose = !this.hasUnsent;
    this.hasUnsent = false;
    return mayClose;
  }

  onClickDeleteEntity(): void {
    this.deletions++;
  }

  protected override template(): ReturnType<typeof html> {
    return html`<button>Close</button><textarea></textarea>`;
  }
}

/** A filter bar that only remembers what it was told. */
export class FakeFilters extends View<FilterBarEvents> implements FilterBar {
  readonly filterState = {};
  /**
   * All three start as shown, so a test can tell a hiding from no call at all.
   */
  readonly controls = { bar: true, status: true, assignees: true };
  resets = 0;

  reset(): void {
    this.resets++;
  }
  show(): void {
    this.controls.bar = true;
  }
  hide(): void {
    this.controls.bar = false;
  }
  showStatusFilter(): void {
    this.controls.status = true;
  }
  hideStatusFilter(): void {
    this.controls.status = false;
  }
  showAssigneesFilter(): void {
    this.controls.assignees = true;
  }
  hideAssigneesFilter(): void {
    this.controls.assignees = false;
  }
  /**
   * From here on the methods only satisfy the interface and leave no trace.
   */
  updateUsers(): void {}
  setTasksShownCount(): void {}
  disableTasksShownCount(): void {}
  showProjectsFilter(): void {}
  hideProjectsFilter(): void {}
  showPlannerFilter(): void {}
  updateFilterControls(): void {}
  updateActiveFilters(): void {}
}

class FakePeople extends View<{ 'event:minimize': [] }> implements PeopleSidebarView {
  setOpenEntity(): void {}
}

/**
 * Works on a copy, so the real screen keeps its members. The three optional ones are deleted from
 * it, which leaves the shell with the fake `make` and no real header content.
 */
function fakeOf(screen: Screen): Screen {
  const fake = { ...screen, make: (place: Place) => new FakeScreen(place) };
  for (const name of ['code', 'makeHeaderContent', 'makeSubHeader'] as const) delete fake[name];
  return fake;
}

/** Every content type with a screen that only notes what it is asked for; types that share a screen still do. */
const fakes = new Map<Screen, Screen>();
const fakeTypes = Object.fromEntries(
  Object.entries(parts.contentTypes).map(([typeId, type]) => {
    // Looked up by the real screen object: two types that share one get the same fake, so
    // comparing their screens gives the same answer as with the real parts.
    const screen = fakes.get(type.screen) ?? fakeOf(type.screen);
    fakes.set(type.screen, screen);
    return [typeId, { ...type, screen }];
  }),
);

/** The shell by itself: what it shows only notes what it is told. */
export const startShell = (screen: TestScreen, given: Partial<Parts> = {}): App =>
  screen.showShell({
    ...parts,
    contentTypes: fakeTypes,
    details: { TASK: { icon: 'tasks', title: () => 'Task', make: (options) => new FakeDetails(options) } },
    filters: () => new FakeFilters(),
    peopleSidebar: () => new FakePeople(),
    // A bare view is enough here, as a click can be triggered on it like any other event.
    peopleSidebarToggle: () => new View(),
    ...given,
  });
