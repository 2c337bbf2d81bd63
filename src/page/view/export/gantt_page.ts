import { headHeight, rowHeight } from '../../kit/gantt/contracts';
import type { Span } from '../../kit/gantt/scale';
import type { GanttView } from '../gantt/gantt';
import { newPage, standalonePage } from './standalone_page';

/** Half the landscape page of the pictures, so that the words can be read on A4. */
const sheet = { width: 1754, height: 1240, margin: 20, title: 56 };
const EXPORT_PAGE_WIDTH = sheet.width - 2 * sheet.margin;
const rowsOnSheet = Math.floor((sheet.height - 2 * sheet.margin - sheet.title - headHeight) / rowHeight);
const a4Width = 1122;

/** A contained sheet is never broken, whatever reaches beyond it. */
const styles = `
  html, body { height: auto; overflow: visible; background: #fff }
  .gantt-export { zoom: ${a4Width / sheet.width} }
  .gantt-export > section { height: ${sheet.height - 4}px; padding: ${sheet.margin}px; contain: strict }
  .gantt-export > section + section { break-before: page }
  .gantt-export h1 { height: ${sheet.title}px; font: var(--type-title); line-height: ${sheet.title - 12}px }
  .gantt-export .zuvo-gantt-wrapper { height: auto }
  .gantt-export :is(.gantt-head, .gantt-cells, .gantt-grid) { position: relative }
`;

/** The chart on landscape sheets, each with the title and the scale. The one on the screen is not touched. */
export function ganttPage(view: GanttView, title: string, span?: Span): Promise<Blob> {
  const page = newPage(title);
  const chart = page.adoptNode(view.drawPage(EXPORT_PAGE_WIDTH, span));
  const rows = [...chart.querySelectorAll('.gantt-row')];
  for (const row of rows) row.remove();
  // They show nothing, and could be alone on the last sheet.
  while (rows.at(-1)?.matches('.placeholder, .spacer')) rows.pop();
  const root = Object.assign(page.createElement('div'), { className: 'gantt-export' });
  for (let first = 0; first === 0 || first < rows.length; first += rowsOnSheet) {
    const own = rows.slice(first, first + rowsOnSheet);
    const section = page.createElement('section');
    section.append(
      Object.assign(page.createElement('h1'), { className: 'clip', textContent: title }),
      chart.cloneNode(true),
    );
    const body = section.querySelector<HTMLElement>('.gantt-body');
    body?.append(...own);
    // Rows and links keep their places on the whole chart, of which each sheet shows a part.
    body?.style.setProperty('margin-top', `${-first * rowHeight}px`);
    body?.style.setProperty('height', `${(first + own.length) * rowHeight}px`);
    root.append(section);
  }
  page.body.append(root);
  return standalonePage(page, styles, { looksLikeProgram: true });
}
