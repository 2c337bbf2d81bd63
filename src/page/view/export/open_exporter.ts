import type { View } from '../../base/halvoran/view';
import { lazy } from '../../base/lazy';
import { type Dialog, openDialog } from '../../base/overlay/dialog';

const code = lazy(() => import('./exporters'));

/** Shows one of the export dialogs, which ends with its host. Settles when it has closed. */
export async function openExporter(
  host: Pick<View, 'isRemoved' | 'replaceView'>,
  make: (exporters: typeof code.now) => Dialog,
): Promise<void> {
  const exporters = await code.load();
  if (!host.isRemoved) await openDialog(host.replaceView('export', make(exporters)));
}
