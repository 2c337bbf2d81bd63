import type { RendererOptions } from '../../../shared/protocol/renderer';
import { conf } from '../../base/conf';
import { whenDecoded } from '../../base/image/decoded';
import type { Rect } from '../../canvas/scroller/idea_scroller';
import type { PaperItem } from '../../model/paper_item';
import { Rectangle } from '../../tvl/renderer/shape/core/rectangle';
import { outlinesDrawn } from '../paper_item/category_worker';
import type { PaperView } from './paper';

export type ExportOptions = RendererOptions;

/** In map units, on all sides together. */
const margin = 110;

/** Draws all that is to be in the picture, and answers where that stands. */
function drawExported(map: PaperView, { model, includeDescendants }: ExportOptions): Rect | undefined {
  const item = map.paperItems.get(model);
  const below = (top: PaperItem): PaperItem[] => (includeDescendants ? top.getDescendantModels(map.entityManager) : []);
  const items = item && [item, ...below(item)];
  map.deselectAllModels();
  map.drawForExport(items);
  // The bounds of rings are the full circle, which few maps fill.
  const framed = items ?? (map.model.isRadialTheme() ? map.paperItems.filterByPaperId(map.model.id).models : undefined);
  const all = map.getWholeBounds(framed?.flatMap((each) => map.getBoundsForModel(each) ?? []));
  // An organic branch is its whole line, which begins at its parent.
  const start = item && map.startOf(item);
  if (start) all?.add(new Rectangle(start.x, start.y, 1, 1));
  return all;
}

export function pageFor(map: PaperView, options: ExportOptions): { width: number; height: number } {
  const bounds = drawExported(map, options);
  const isWide = bounds !== undefined && Math.round(bounds.width) > Math.round(bounds.height);
  return isWide ? conf.export.landscapeDimensions : conf.export.portraitDimensions;
}

/** Fills the window with what is exported, and ends when pictures, letters and outlines are there. The map stays so. */
export async function shapeForExport(map: PaperView, options: ExportOptions): Promise<void> {
  map.el.classList.add('is-exported');
  map.el.classList.toggle('hides-marks', !options.includeBranchIcons);
  drawExported(map, options);
  await Promise.all([document.fonts.ready, whenDecoded(map.el)]);
  // Both may have changed the size of a box.
  await new Promise<void>((done) => map.after(50, done));
  drawExported(map, options);
  await outlinesDrawn();
  const bounds = drawExported(map, options);
  if (bounds) map.scroller.panToRect(bounds, false, true, margin);
  // The drawing becomes sharp once the zoom has rested.
  await new Promise<void>((done) => map.after(300, done));
}
