/*
 * Shows several parts of the home side by side with invented boards. A store in memory is filled
 * first, then dressed up as the entity manager that the views expect; the views are built on it,
 * rendered and laid out as specimens. The home also listens for requests to load a view, so links
 * inside the specimens move it without the real controller. The caller gets back a function that
 * ends the views.
 */
import { html, render } from 'lit-html';
import { Events } from '../../base/halvoran/events';
import type { SubView } from '../../base/halvoran/view';
import { MemoryStore } from '../../collection/memory_store';
import { specimen, specimens } from '../../kit/show/specimen';
import type { ShellEntityManager } from '../app/contracts';
import { DefaultFolders } from '../folder/default_folders';
import { drawFolderStats } from '../folder/list/folder_stats';
import { drawRecentProjects } from '../menu/projects_recent';
import { Home2 } from './home2';
import { LegacyPanel } from './legacy_panel';
import { TemplatesPanel } from './templates_panel';

function makeStore(): MemoryStore {
  // One moment is shared by all four boards, so their order cannot come from the time of opening.
  const opened = { lastOpenedAt: new Date().toISOString() };
  const store = new MemoryStore({
    _id: 'maya',
    fullname: 'Maya Lindqvist',
    legacyFeatures: ['SCHEDULE', 'URGENCY_LISTS'],
    paperSettings2: { 'Garden library': opened, 'Twelve old apple sorts': opened },
    projectSettings2: { 'Shed roof': opened, 'Moving house': opened },
  });
  // The name serves as the id as well. The settings above, the folder's entry and
  // selectedProjectId below refer to boards by that text, so a renamed board has to be renamed in
  // each of these places.
  const board = (name: string) => ({ _id: name, name, ownerUserId: 'maya' });
  for (const name of ['Garden library', 'Twelve old apple sorts']) store.put('PAPER', board(name));
  for (const name of ['Shed roof', 'Moving house']) store.put('PROJECT', board(name));
  store.put('PROJECT', { ...board('A week of work'), type: 'TEMPLATE' });
  store.put('FOLDER', { name: 'Orchard', documents: [{ entityType: 'PAPER', entityId: 'Twelve old apple sorts' }] });
  return store;
}

/** Parts of the home that no screen shows at present. */
export function show(place: HTMLElement): () => void {
  const store = makeStore();
  // Statistics and uploads are all that they ask of a service, and there is none.
  const getAPI = () => ({
    call: () => ({ abort: () => undefined }),
    getUploadLocation: (_: unknown, done: (answer: object) => void) => done({ status: 0 }),
  });
  // The cast hides from the compiler that only getAPI was added. A view that needs more of the
  // entity manager fails when it runs, not when it is compiled.
  const entityManager = Object.assign(store, { getAPI }) as unknown as ShellEntityManager;
  const home = new Home2({ entityManager });
  home.listenTo(Events, 'controller/load/view', (typeId, options) =>
    home.loadView(typeId === 'all' ? '' : typeId, options),
  );
  home.loadView('');
  const views: SubView[] = [
    home,
    new DefaultFolders({ recentSelected: true, recentCount: 4, sharedCount: 1 }),
    new LegacyPanel({ entityManager }),
    new TemplatesPanel({ entityManager }),
  ];
  // The views are unpacked by position, so their order above matters. The first is skipped because
  // the home is placed through home.el, yet it is rendered here with the others.
  const [, folders, legacy, templates] = views.map((view) => view.render().el);
  // Keeps the template 'A week of work' out of the recent task boards.
  const projects = store.getCollection('PROJECT').filterByType('NORMAL').models;
  render(
    specimens(
      specimen('The home in two columns', 12, html`<div class="card" style="height: 520px">${home.el}</div>`),
      specimen('Built-in folders', 8, folders),
      specimen('Tasks by status', 4, drawFolderStats({ NOT_STARTED: 4, IN_PROGRESS: 2, COMPLETED: 9 })),
      specimen('Ways to older views', 8, legacy),
      specimen(
        'Recent task boards',
        4,
        drawRecentProjects({ projects, selectedProjectId: 'Shed roof', unreadDiscussionMap: { 'Moving house': true } }),
      ),
      specimen('Templates as tiles', 12, templates),
    ),
    place,
  );
  // To be called when the page is left; it removes the four views, not the frames that were
  // rendered around them.
  return () => views.forEach((view) => view.remove());
}
