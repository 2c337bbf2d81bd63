import { html, nothing, type TemplateResult } from 'lit-html';
import { shownDates } from '../../../shared/derive/task_dates';
import { i18n } from '../../../shared/i18n/current';
import { formatUserDate } from '../../base/date/util';
import type { ChartOwner, Grip, RowLook } from '../../kit/gantt/contracts';
import { type GanttLink, isTaskOrMilestone, type RowNode } from '../../kit/gantt/tree';
import type { Task } from '../../model/task';
import { drawFace } from '../avatar/face_template';
import { nameWith } from '../common/tool_button';
import { hueClassOf } from '../list/task_look';
import { mayOnTask } from '../list/task_rights';
import { clipPlain } from '../../base/text/clip';
import { drawStems } from '../widgets/task/common/group_tree';
import { chartTimeOf } from './dates';
import { mayLink, mayOnRow } from './editing';
import type { GanttView } from './gantt';
import type { Parent, Row } from './rows';
import { drawSortBy } from './sort_by';

const avatarsToShow = 2;

const isDone = (task: Task): boolean => task.isCompleted() || task.isArchived();

/** The chart listens for its rows: `name` tells the click which button it was. The keys stay with the rows. */
const drawButton = (name: string, icon: string, label: string): TemplateResult =>
  html`<button type="button" class="btn btn-quiet btn-icon small ${name}" tabindex="-1" title=${label}>
    <i class="icon-${icon}"></i>
  </button>`;

/** What the rows of tasks look like in the grid, on their bars and in tooltips. */
export class Cells implements ChartOwner<Row> {
  readonly label = i18n.getSingular('Gantt');

  constructor(private readonly view: GanttView) {}

  now(): number {
    return this.view.now;
  }

  may(grip: Grip, row: Row): boolean {
    return mayOnRow(this.view, grip, row);
  }

  lookOf({ task, parent, parentId }: Row): RowLook {
    const { entityManager } = this.view;
    if (!task) return { text: parent?.text ?? '', classes: parent?.hue ?? hueClassOf(entityManager, parentId) };
    return {
      text: task.getName(),
      classes: `${hueClassOf(entityManager, task.get('groupId'))} ${isDone(task) ? 'completed' : ''}`,
      icon: isDone(task) ? 'done' : task.isOnHold() ? 'on-hold' : undefined,
      percent: task.get('percentComplete'),
    };
  }

  classesOfLink({ source }: GanttLink): string {
    const { entityManager } = this.view;
    const task = entityManager.getCollection('TASK').get(source);
    return `${hueClassOf(entityManager, task?.get('groupId'))} ${mayLink(entityManager, task, 'update') ? '' : 'readonly'}`;
  }

  tooltipOf({ task, parent }: Row): TemplateResult {
    const lines = task ? [this.#boardLine(task), this.#categoryLine(task), datesLine(task)] : [];
    return html`<p dir="auto"><strong>${task?.getName() ?? parent?.text}</strong></p>
      ${lines.map((line) => (line ? html`<p dir="auto">${line}</p>` : nothing))}`;
  }

  drawHead(): TemplateResult {
    const { view } = this;
    return html`<div class="name-cell" role="columnheader">
        ${i18n.getSingular('Name')}${drawSortBy(view.sortBy, (order) => view.setSortBy(order))}
      </div>
      <span role="columnheader">%</span><span role="columnheader">${i18n.getSingular('Assigned')}</span>`;
  }

  drawCells(node: RowNode<Row>): unknown {
    const { task, parent, kind } = node.row;
    if (task) return this.#drawTask(task);
    if (parent) return this.#drawParent(node, parent);
    if (kind === 'spacer' || !this.view.canCreateTask()) return nothing;
    return html`<div class="name-cell" role="gridcell">
      <span class="name clip">${i18n.getSingular('Double-click here to add task')}</span>
    </div>`;
  }

  #drawTask(task: Task): TemplateResult {
    const percent = Math.round(task.get('percentComplete'));
    const rename = drawButton('edit-name', 'edit', i18n.getSingular('Rename'));
    const jump = drawButton('jump-to-task', 'arrow-right', i18n.getSingular('Jump to task'));
    return html`<div class="name-cell" role="gridcell">
        ${task.isMilestone() ? html`<b class="diamond" role="img" aria-label=${i18n.getSingular('Milestone')}></b>` : nothing}
        <span class="name clip" dir="auto">${task.getName()}</span>${this.#drawDueText(task)}
        ${mayOnTask(this.view.entityManager, task, 'task/update/name') ? rename : nothing}
      </div>
      <span class="numbers" role="gridcell"
        >${percent === 100 ? html`<i class="icon-done" role="img" aria-label="100%"></i>` : `${percent}%`}</span
      >
      <span class="gantt-grid-assigned-wrapper" role="gridcell">${this.#drawAssigned(task)}</span>
      <span class="gantt-tools" role="gridcell"> ${task.hasStartAt() || task.hasDueAt() ? jump : nothing} </span>`;
  }

  #drawParent({ depth, isOpen, children }: RowNode<Row>, { text }: Parent): TemplateResult {
    const { view } = this;
    const toggle = isOpen ? i18n.getSingular('Collapse') : i18n.getSingular('Expand');
    return html`<div class="name-cell" role="gridcell">
        <button type="button" class="tree-toggle" tabindex="-1" data-toggle aria-label=${nameWith(toggle, text)}>
          <i class="icon-chevron-${isOpen ? 'down' : 'right'}"></i>
        </button>
        ${drawStems(depth + 1)}<span class="name clip" dir="auto">${text}</span>
        <span class="children-count">${children.filter(({ row }) => isTaskOrMilestone(row)).length}</span>
      </div>
      <span class="gantt-tools" role="gridcell">
        ${view.canCreateTask() ? drawButton('add-gantt-task', 'plus', i18n.getSingular('Add a task')) : nothing}
        ${view.canEditParents() ? drawButton('edit-name', 'edit', i18n.getSingular('Rename')) : nothing}
      </span>`;
  }

  #drawDueText(task: Task): unknown {
    const { dueAt } = shownDates(task.attributes);
    if (!dueAt || isDone(task)) return nothing;
    const count = Math.floor(this.now()) - Math.floor(chartTimeOf(dueAt, this.view.timeZone));
    if (count < 0) return nothing;
    const text = count
      ? i18n.getPlural('1 day Overdue', '{{count}} days Overdue', { count })
      : i18n.getSingular('Due today');
    return html`<span class="due-text ${count ? 'overdue' : ''}">${text}</span>`;
  }

  #drawAssigned(task: Task): unknown {
    const all = this.view.entityManager.getCollection('USER');
    const users = task.getAssignedUserIds().flatMap((id) => all.get(id) ?? []);
    const more = users.length - avatarsToShow;
    return html`<span class="avatar-group"
      >${users.slice(0, avatarsToShow).map((user) => drawFace(user, { size: 24 }))}${more > 0 ? html`<span class="avatar s more">+${more}</span>` : nothing}</span
    >`;
  }

  #boardLine(task: Task): string | undefined {
    const board = task.getProject(task.get('projectId'), this.view.entityManager);
    return board && !board.isTypeInbox() ? clipPlain(board.getName(), 60) : undefined;
  }

  #categoryLine(task: Task): string | undefined {
    const groups = this.view.entityManager.getCollection('GROUP');
    const group = groups.get(task.get('groupId'));
    const line = group && [group, ...groups.getParentIds(group).flatMap((id) => groups.get(id) ?? [])];
    return line?.map((each) => clipPlain(each.getName(), 30)).join(' / ');
  }
}

function datesLine({ attributes }: Task): string | undefined {
  const { startAt, dueAt } = shownDates(attributes);
  const [startDate, endDate] = [startAt, dueAt].map((date) => (date ? formatUserDate(date) : undefined));
  return startDate && endDate
    ? i18n.getSingular('{{startDate}} - {{endDate}}', { startDate, endDate })
    : (startDate ?? endDate);
}
