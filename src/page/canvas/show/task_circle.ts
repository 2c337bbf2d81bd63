import { arc } from 'd3-shape';
import { TaskStyle } from '../../style/task';
import type { ThemePalette } from '../../style/theme/palette';
import { Circle } from '../element/circle';
import type { Element } from '../element/element';
import { Group } from '../element/group';
import { Path } from '../element/path';
import { Text } from '../element/text';
import { TextOnPath } from '../element/text_on_path';
import { type LayoutNode, NodeLayout } from '../layout/mixin/node_layout';
import type { SampleCategory, SampleTask } from './sample';

export interface TaskNode extends LayoutNode {
  readonly el: Group;
}

const family = "'Open Sans', Arial, sans-serif";
const track = arc<{ end: number }>()
  .innerRadius(51)
  .outerRadius(55)
  .startAngle(0)
  .endAngle(({ end }) => end)
  .cornerRadius(2);

/** The part of a task circle that only shows from near by. */
function drawDetails(task: SampleTask, style: TaskStyle, details: Group): void {
  if (task.progress) {
    new Path()
      .path(track({ end: 2 * Math.PI }) ?? '')
      .fill(style.getUiFillColor())
      .appendTo(details);
    const end = 2 * Math.PI * task.progress;
    new Path()
      .path(track({ end }) ?? '')
      .fill(style.getStrokeColor())
      .appendTo(details);
  }
  if (task.date) {
    const id = `date-${task._id}`;
    const over = new Path().path('M-38.2 -42.3A57 57 0 0 1 38.2 -42.3').id(id).fill('none');
    over.appendTo(details);
    const label = new TextOnPath().href(`#${id}`).startOffset('50%').fontFamily(family).fontSize(12);
    label.fill(style.getCompleteText()).text(task.date).appendTo(details);
  }
}

/** As large as four lines of it allow. */
function writeName(name: string): Text {
  const text = new Text().fontFamily(family).maxWidth(76).maxLines(4);
  const size = [14, 13, 12, 11].find((px) => text.fontSize(px).parseText(name).length < 4) ?? 11;
  text.fontSize(size).text(name);
  const lines = text.metrics().numberLines ?? 1;
  return text.position(0, size * 0.35 - ((lines - 1) * size) / 2);
}

export function drawTask(task: SampleTask, category: SampleCategory, palette: ThemePalette, parent: Element): TaskNode {
  const style = TaskStyle.createStyle(category.style, palette);
  const el = new Group().class(`task-circle${task.isCompleted ? ' completed' : ''}`).setAttribute('data-id', task._id);
  new Circle()
    .class('disc')
    .radius(44)
    .fill(style.getFillColor())
    .stroke(style.getStrokeColor())
    .strokeWidth(2)
    .appendTo(el);
  writeName(task.name).class('name').fill(style.getTextColor()).appendTo(el);
  const details = new Group().class('task-details');
  if (task.progress || task.date) drawDetails(task, style, details.appendTo(el));
  el.appendTo(parent);
  const node = Object.assign({ ...NodeLayout }, { el, radius: task.progress || task.date ? 62 : 50 });
  node.setLayoutModel(task);
  return node;
}
