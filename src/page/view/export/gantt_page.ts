import { headHeight, pageGridWidth, rowHeight } from '../../kit/gantt/contracts';
import { leastWidthOfMonths, type Span } from '../../kit/gantt/scale';
import type { GanttView } from '../gantt/gantt';
import { newPage, standalonePage } from './standalone_page';

/** The landscape page of the pictures. */
const largest = { width: 3508, height: 2480 };
const margin = 20;
const titleHeight = 56;
const a4Width = 1122;

/** Half of the largest, so that the words can be read on A4. A long chart gets what its months need, if they have room at all. */
function sheetFor(span: Span): typeof largest {
  const needed = Math.ceil(2 * margin + pageGridWidth + leastWidthOfMonths(span));
  const width = Math.max(largest.width / 2, needed > largest.width ? 0 : needed);
  return { width, height: Math.floor((width * largest.height) / largest.width) };
}

/** A contained sheet is never broken, whatever reaches beyond it. */
const stylesOf = (sheet: typeof largest): string => `
  html, body { height: auto; overflow: visible; background: #fff }
  .gantt-export { zoom: ${a4Width / sheet.width} }
  .gantt-export > section { height: ${sheet.height - 4}px; padding: ${margin}px; contain: strict }
  .gantt-export > section + section { break-before: page }
  .gantt-export h1 { height: ${titleHeight}px; font: var(--type-title); line-height: ${titleHeight - 12}px }
  .gantt-export .zuvo-gantt-wrapper { height: auto }
  .gantt-export :is(.gantt-head, .gantt-cells, .gantt-grid) { position: relative }
`;

/** The chart on landscape sheets, each with the title and the scale. The one on the screen is not touched. */
export function ganttPage(view: GanttView, title: string, span = view.getRangeFromGanttTasks()): Promise<Blob> {
  const sheet = sheetFor(span);
  const rowsOnSheet = Math.floor((sheet.height - 2 * margin - titleHeight - headHeight) / rowHeight);
  const page = newPage(title);
  const chart = page.adoptNode(view.drawPage(sheet.width - 2 * margin, span));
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
  return standalonePage(page, stylesOf(sheet), { looksLikeProgram: true });
}
