import { conf } from '../../base/conf';
import { whenDecoded } from '../../base/image/decoded';
import type { Size } from '../../canvas/scroller/engine';
import type { Rect } from '../../canvas/scroller/idea_scroller';
import type { Canvas } from './canvas/canvas';

export const exportFormats = ['PNG', 'JPEG', 'PDF'] as const;

/** The selection with what it holds, or else everything. */
const exportedBounds = ({ scene, selection, selected, actions }: Canvas): Rect | undefined =>
  scene.boundsOf(selection.size ? actions.withContents(selected) : scene.items);

export function pageSizeOf(canvas: Canvas | undefined): Size {
  const { width = 0, height = 0 } = (canvas && (exportedBounds(canvas) ?? canvas.scroller.size)) ?? {};
  return Math.round(width) > Math.round(height) ? conf.export.landscapeDimensions : conf.export.portraitDimensions;
}

/** Writes everything out and fits it into the window. Settles when fonts and pictures are there, or have failed. */
export async function drawForPage(canvas: Canvas): Promise<void> {
  const { scene, pictures, el } = canvas;
  el.classList.add('is-printed');
  scene.drawAll();
  await Promise.all([pictures.whenAnswered(), document.fonts.ready]);
  scene.redraw();
  await whenDecoded(scene.root);
  const margin = Math.min(el.clientWidth, el.clientHeight) / 25;
  canvas.frame(exportedBounds(canvas), { animate: false, mostZoom: 8, margin });
}
