import { html } from 'lit-html';
import { View } from '../../base/halvoran/view';
import type { AnyEntity, ModelOf } from '../../collection/entities';
import { MemoryStore } from '../../collection/memory_store';
import type { EntityKind } from '../../../shared/protocol/kinds';
import { App } from './app';
import type {
  ContentView,
  DetailsView,
  FilterBar,
  FilterBarEvents,
  PeopleSidebarView,
  ScreenEvents,
  ShellEntityManager,
} from './contracts';
import type { DetailsOptions } from './details_views';
import { type Parts, parts } from './parts';
import type { Place, Screen } from './screens';

interface Retrieval<K extends EntityKind> {
  type: K;
  id: string;
  success: (entity: ModelOf<K>) => void;
  error?: () => void;
}

/** The entities, and a service whose answers a test gives by hand. */
export class ShellStore extends MemoryStore {
  /** Lookups of entities that are not held here; each answers when it is called. */
  readonly lookups: (() => void)[] = [];
  banners: object[] = [];

  override getStorage(): ReturnType<MemoryStore['getStorage']> {
    const storage = {
      get: (key: string) => this.texts.get(key) ?? null,
      set: (key: string, value: unknown) => this.texts.set(key, String(value)),
      getObj: (key: string): unknown => JSON.parse(this.texts.get(key) ?? 'null'),
      setObj: (key: string, value: unknown) => this.texts.set(key, JSON.stringify(value)),
      remove: (key: string) => void this.texts.delete(key),
    };
    return storage;
  }

  getOutboundMessageManager(): object {
    return { messageQueue: [], getUnansweredMessagesForUser: () => [] };
  }

  /** All but the notices stay without an answer. */
  getAPI(): object {
    const handle = { abort: () => undefined };
    const getBanners = (done: (result: object) => void): object => {
      done({ status: 200, body: { banners: this.banners } });
      return handle;
    };
    return new Proxy({}, { get: (_, name) => (name === 'getBanners' ? getBanners : () => handle) });
  }

  override retrieveEntity<K extends EntityKind>(options: Retrieval<K>): { abort(): void } | null {
    if (this.getCollection(options.type).get(options.id)) {
      super.retrieveEntity(options);
      return null;
    }
    this.lookups.push(() => super.retrieveEntity(options));
    return { abort: () => undefined };
  }
}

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
    this.trigger('event:loadView', mode);
  }
}

export class FakeDetails extends View implements DetailsView {
  readonly model: AnyEntity;
  readonly activeTab: string;
  readonly openProject: string | undefined;
  hasUnsent = false;
  deletions = 0;

  constructor({ model, editorTabId, openProject }: DetailsOptions) {
    super();
    this.model = model;
    this.activeTab = editorTabId ?? 'info';
    this.openProject = openProject;
  }

  canClose(): boolean {
    const mayClose = !this.hasUnsent;
    this.hasUnsent = false;
    return mayClose;
  }

  onClickDeleteEntity(): void {
    this.deletions++;
  }

  protected override template(): ReturnType<typeof html> {
    return html`<textarea></textarea>`;
  }
}

/** A filter bar that only remembers what it was told. */
export class FakeFilters extends View<FilterBarEvents> implements FilterBar {
  readonly filterState = {};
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

function fakeOf(screen: Screen): Screen {
  const fake = { ...screen, make: (place: Place) => new FakeScreen(place) };
  for (const name of ['code', 'makeHeaderContent', 'makeSubHeader'] as const) delete fake[name];
  return fake;
}

/** Every content type with a screen that only notes what it is asked for; types that share a screen still do. */
const fakes = new Map<Screen, Screen>();
const fakeTypes = Object.fromEntries(
  Object.entries(parts.contentTypes).map(([typeId, type]) => {
    const screen = fakes.get(type.screen) ?? fakeOf(type.screen);
    fakes.set(type.screen, screen);
    return [typeId, { ...type, screen }];
  }),
);

const ann = { _id: 'ann', fullname: 'Ann', email: 'ann@example.org', createdAt: '2024-05-01T00:00:00.000Z' };

export const aStore = (user: Partial<ModelOf<'USER'>['attributes']> = {}): ShellStore =>
  new ShellStore({ ...ann, ...user });

export function startShell(store = aStore(), given: Partial<Parts> = {}): App {
  const el = document.createElement('div');
  el.id = 'app-content';
  document.body.append(el);
  return new App({
    el,
    // The store stands for all that the shell asks of the entity manager.
    entityManager: store as unknown as ShellEntityManager,
    isOnline: true,
    parts: {
      ...parts,
      contentTypes: fakeTypes,
      details: { TASK: { icon: 'tasks', title: () => 'Task', make: (options) => new FakeDetails(options) } },
      filters: () => new FakeFilters(),
      peopleSidebar: () => new FakePeople(),
      peopleSidebarToggle: () => new View(),
      ...given,
    },
  }).render();
}
