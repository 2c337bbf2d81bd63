import type { View } from '../../base/halvoran/view';
import type { App } from './app';
import type { Parts } from './parts';

export type ProgressPanel = View<{ 'event:show': []; 'event:hide': [] }>;
/** Asks for the person's running jobs, then shows their progress while there is any. */
export function renderProgressPanels(app: App): void {
  // A visitor of a public board has no jobs, and may not ask for them.
  if (app.entityManager.user?.isAnonUser()) return;
  const api = app.entityManager.getAPI();
  const { parts, regions } = app;
  show(
    app,
    'importing-mindmaps-progress',
    parts.importingProgress,
    regions.importingProgress,
    api.getImportJobs.bind(api),
  );
  show(app, 'exporting-progress', parts.exportingProgress, regions.exportingProgress, api.getExportJobs.bind(api));
}

function show(
  app: App,
  name: string,
  make: Parts['importingProgress'],
  region: HTMLElement,
  load: ReturnType<App['entityManager']['getAPI']>['getImportJobs'],
): void {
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
