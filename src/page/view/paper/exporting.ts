import { hasAbility } from '../../base/abilities';
import type { PaperItem } from '../../model/paper_item';
import { showPermissionAlert } from '../common/permission_alerts';
import { openExporter } from '../export/open_exporter';
import type { PaperView } from './paper';

/** The way to the export dialog, for the whole map and for branches. */
export function offerExport(map: PaperView): void {
  if (!(['PDF_EXPORT', 'IMAGE_EXPORT', 'DOC_EXPORT', 'PPT_EXPORT'] as const).some(hasAbility)) return;
  const exportItems = async (items: readonly PaperItem[] = []): Promise<void> => {
    if (!map.may('export')) return showPermissionAlert();
    map.commands.stopEditing?.();
    await openExporter(map, ({ PaperExporter }) => new PaperExporter(map, items));
    if (items.length > 1 && !map.isRemoved) map.deselectAllModels();
  };
  map.provide({ exportItems: (items) => void exportItems(items) });
}
