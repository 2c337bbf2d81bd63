/*
 * Draws one task as a disc with its name and, where it has them, a progress ring and a date round
 * the outside. The colours depend on the category's style and on whether the task is completed.
 * The name's size is found by trying, with measured text. What comes back is a layout node whose
 * radius leaves room for the details.
 */
import { arc } from 'd3-shape';
import { textWidth } from '../../base/measure/text_width';
import { Group as GroupStyle } from '../../style/group';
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
  readonly task: SampleTask;
}

const family = "'Open Sans', Arial, sans-serif";
const track = arc<{ end: number }>()
  .innerRadius(51)
  .outerRadius(55)
  .startAngle(0)
  .endAngle(({ end }) => end)
  .cornerRadius(2);

/** The part of a task circle that only shows from near by. */
function drawDetails(task: SampleTask, style: TaskStyle, plate: GroupStyle, details: Group): void {
  if (task.progress) {
    new Path()
      .path(track({ end: 2 * Math.PI }) ?? '')
      .fill(style.getUiFillColor())
      .appendTo(details);
    // Angles start at the top and run clockwise: a progress of 0.35 ends at 2.2 radians, or 126
    // degrees. This part is drawn after the full ring and so lies over it.
    const end = 2 * Math.PI * task.progress;
    new Path()
      .path(track({ end }) ?? '')
      .fill(style.getStrokeColor())
      .appendTo(details);
  }
  if (task.date) {
    const id = `date-${task._id}`;
    // An arc round the disc's centre, as 52 and 23.3 give a distance of 57, just outside the
    // progress ring, which ends at 55.
    const over = new Path().path('M-52 -23.3A57 57 0 0 1 52 -23.3').id(id).fill('none');
    over.appendTo(details);
    const label = new TextOnPath().href(`#${id}`).startOffset('50%').fontFamily(family).fontSize(12);
    label.fill(plate.getTextColor()).text(task.date).appendTo(details);
  }
}

/** As large as its lines fit into the circle. */
function writeName(name: string): Text {
  const text = new Text().fontFamily(family).maxWidth(78);
  const widest = name.split(' ').reduce((a, b) => (a.length > b.length ? a : b));
  const fits = (px: number): boolean => {
    // No line break can help a word that is too wide by itself.
    if (textWidth(widest, { family }, px) > text.maxWidth()) return false;
    const lines = text.fontSize(px).parseText(name);
    return (
      lines.length < 5 &&
      lines.every((line, i) => {
        // How far the line's outer edge lies from the middle. For the first of three lines at 14
        // px it is 1.4 * 14 = 19.6, where a circle of radius 42 is 74 wide. Fewer than five lines
        // keep this at 26.6 or less, so the root stays real.
        const furthest = (Math.abs(i - (lines.length - 1) / 2) + 0.4) * px;
        return textWidth(line, { family }, px) < 2 * Math.sqrt(42 ** 2 - furthest ** 2);
      })
    );
  };
  // If none fits, 11 is taken without a test, and the limit of four lines bounds the text.
  const size = [14, 13, 12].find(fits) ?? 11;
  text.fontSize(size).maxLines(4).text(name);
  const lines = text.metrics().numberLines ?? 1;
  // Moves the first baseline up by half a line for each further line: at 14 px, one line sits at
  // 4.9 and three start at -9.1.
  return text.position(0, size * 0.35 - ((lines - 1) * size) / 2);
}

export function drawTask(task: SampleTask, category: SampleCategory, palette: ThemePalette, parent: Element): TaskNode {
  const style = TaskStyle.createStyle(category.style, palette);
  const plate = GroupStyle.createStyle(category.style, palette);
  const el = new Group().class(`task-circle${task.isCompleted ? ' completed' : ''}`).setAttribute('data-id', task._id);
  const disc = new Circle().class('disc').radius(44).strokeWidth(2).appendTo(el);
  const name = writeName(task.name).class('name').appendTo(el);
  if (task.isCompleted) {
    disc.fill(plate.getFillColor()).stroke(style.getUiFillColor());
    name.fill(style.getCompleteText());
  } else {
    disc.fill(style.getFillColor()).stroke(style.getStrokeColor());
    name.fill(style.getTextColor());
  }
  const details = new Group().class('task-details');
  if (task.progress || task.date) drawDetails(task, style, plate, details.appendTo(el));
  el.appendTo(parent);
  // The disc with its stroke reaches 45, the details up to the date beyond 57, hence the two
  // radii.
  const node = Object.assign({ ...NodeLayout }, { el, task, radius: task.progress || task.date ? 62 : 50 });
  node.setLayoutModel(task);
  return node;
}
