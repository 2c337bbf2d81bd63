import type { View } from '../../base/halvoran/view';
import type { App } from './app';
import type { ShellEntityManager } from './contracts';

type ProgressPanel = View<{ 'event:show': []; 'event:hide': [] }>;
type MakePanel = (options: { entityManager: ShellEntityManager }) => ProgressPanel;

/** The strips that show running imports and exports. The feature that builds them adds them here. */
const panels: { importing?: MakePanel; exporting?: MakePanel } = {};

/** Asks for the person's running jobs, then shows their progress while there is any. */
export function renderProgressPanels(app: App): void {
  const api = app.entityManager.getAPI();
  const { importingProgress, exportingProgress } = app.regions;
  show(app, 'importing-mindmaps-progress', panels.importing, importingProgress, api.getImportJobs.bind(api));
  show(app, 'exporting-progress', panels.exporting, exportingProgress, api.getExportJobs.bind(api));
}

function show(
  app: App,
  name: string,
  make: MakePanel | undefined,
  region: HTMLElement,
  load: ReturnType<App['entityManager']['getAPI']>['getImportJobs'],
): void {
  if (!make) return;
  const { entityManager } = app;
  const request = load(({ status, body }) => {
    if (app.isRemoved) return;
    if (status === 200 && body) entityManager.loadEntities({ data: body });
    const panel = app.addView(name, make({ entityManager }));
    panel.on('event:show', () => (region.hidden = false));
    panel.on('event:hide', () => (region.hidden = true));
    region.append(app.renderView(name));
  });
  app.own(() => request.abort());
}
