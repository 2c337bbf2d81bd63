import type { GanttChart } from './chart';
import { rowHeight } from './contracts';
import { shiftOf } from './gestures';
import type { GanttRow, RowNode } from './tree';

export const isDeleteKey = ({ key }: KeyboardEvent): boolean => ['Delete', 'Del', 'Backspace'].includes(key);

/**
 * Arrows walk through the rows and open or close parents; Enter is a click. With Shift they move a bar by a day, with Ctrl too only
 * its end, and with Alt they move the row. Answers whether the key was taken.
 */
export function takeKey<R extends GanttRow>(chart: GanttChart<R>, event: KeyboardEvent): boolean {
  const { key } = event;
  const { shown } = chart.tree;
  const node = chart.activeNode;
  const at = node?.index ?? -1;
  const page = Math.max(1, Math.floor(chart.viewport.height / rowHeight) - 1);
  const steps: Record<string, number> = {
    ArrowDown: 1,
    ArrowUp: -1,
    PageDown: page,
    PageUp: -page,
    Home: -Infinity,
    End: Infinity,
  };
  const step = steps[key];
  if (step !== undefined) {
    if (node && event.altKey) moveRow(chart, node, Math.sign(step));
    // The last row only fills the room.
    else chart.activate(shown[Math.max(0, Math.min(at + step, shown.length - 2))]);
    return true;
  }
  if (!node) return false;
  const { row } = node;
  if (key === 'Enter' || key === ' ') {
    if (row.kind === 'placeholder') chart.trigger('row:add', row);
    else chart.trigger('row:click', row, undefined);
    return true;
  }
  if (key !== 'ArrowLeft' && key !== 'ArrowRight') return false;
  const isOn = key === 'ArrowRight';
  if (row.kind === 'parent' && node.isOpen !== isOn) {
    chart.setOpen(row.id, isOn);
    return true;
  }
  const grip = event.ctrlKey || event.metaKey ? 'end' : 'move';
  if (!event.shiftKey || !node.extent || !chart.owner.may(grip, row)) return false;
  const shift = shiftOf(grip, isOn ? 1 : -1, node.extent);
  if (shift.end) chart.trigger('bar:shift', row, shift);
  return true;
}

/** To the nearest other place in that direction. */
function moveRow<R extends GanttRow>(chart: GanttChart<R>, node: RowNode<R>, direction: number): void {
  const { tree } = chart;
  if (!chart.owner.may('row', node.row)) return;
  for (let at = node.index + 0.25; at >= 0 && at < tree.shown.length; at += direction) {
    const landing = tree.findLanding(node, at);
    if (landing && !tree.isAt(node, landing)) return void chart.trigger('row:drop', node.row, landing);
  }
}
