// In no screen of the program.
import { html, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import type { TaskRight } from '../../../../shared/protocol/rights';
import { View } from '../../../base/halvoran/view';
import { makeDropTarget } from '../../../kit/drag/drop_target';
import type { Task as TaskModel } from '../../../model/task';
import { getThemeFromProjectId, onThemeChange } from '../../../style/theme/themes';
import type { UploadStore } from '../../../sync/upload/attachments';
import { DuplicateTarget } from '../../../sync/upload/duplicate_target';
import { followFaces } from '../../avatar/face_template';
import { assignDropped } from '../../list/task_drops';
import { allThemes, setLook, themeClassOf } from '../../list/task_look';
import { askOnTask } from '../../list/task_rights';
import { taskRadius } from '../board_tree';
import { paint } from '../drawing';
import { drawCircleTask, taskClasses } from './circle_task';

/**
 * Half the side of the drawing, measured from the middle of the circle. The 22.5 beyond the radius
 * leaves room for what is drawn outside the circle.
 */
const reach = taskRadius + 22.5;

/** A task as a circle of the canvas in a list, always of the same size. It takes members and attachments. */
export class Task extends View {
  /**
   * Made once per view and handed to each drawing, so it stays the same over all renders, while
   * two views of the same task differ.
   */
  readonly #drawingId = crypto.randomUUID();
  /**
   * Shared by both drop targets, so either kind of dragged element lights up the same circle.
   */
  #isDropTarget = false;

  constructor(private readonly options: { entityManager: UploadStore; model: TaskModel }) {
    super(document.createElement('li'));
    const { entityManager, model } = options;
    this.el.className = 'column-task';
    this.el.dataset['id'] = model.id;
    const redraw = (): void => this.requestRender();
    // `changed` is searched for this very model object, so changes to other tasks cause no redraw
    // here.
    this.listenTo(entityManager.getCollection('TASK'), 'settled', ({ changed }) => changed.includes(model) && redraw());
    // Any settled group redraws, without a look at which one changed: the style comes from the
    // topmost parent, which need not be the task's own group.
    this.listenTo(entityManager.getCollection('GROUP'), 'settled', redraw);
    this.own(onThemeChange({ entityManager, projectId: model.get('projectId') }, redraw));
    followFaces(this, entityManager, redraw);
    this.#accept('.member-draggable', 'task/update/assigned/add', ({ dataset }) =>
      assignDropped(entityManager, model, dataset['id']),
    );
    this.#accept('.attachment-draggable', 'task/update/attachments/add', (dragged) =>
      new DuplicateTarget(options).handleDropEvent(dragged),
    );
    this.initTooltips();
  }

  /**
   * Hovering marks the circle without asking for the right. That question comes only with the
   * drop.
   */
  #accept(accept: string, right: TaskRight, take: (dragged: HTMLElement) => void): void {
    const { entityManager, model } = this.options;
    const mark = (isOver: boolean): void => {
      this.#isDropTarget = isOver;
      this.requestRender();
    };
    // `take` runs only when `askOnTask` answers with something truthy. Otherwise the drop changes
    // nothing here.
    const onDrop = ({ item }: { item: HTMLElement }): unknown => askOnTask(entityManager, model, right) && take(item);
    this.own(makeDropTarget(this.el, { accept, onOver: () => mark(true), onOut: () => mark(false), onDrop }));
  }

  protected override template(): TemplateResult {
    const { entityManager, model } = this.options;
    const { projectId, groupId } = model.attributes;
    // A task whose group is not found gets an undefined style, and `paint` is still called.
    const style = entityManager.getCollection('GROUP').get(groupId)?.getTopLevelParent(entityManager).get('style');
    // The list item itself is painted here, for the returned template holds only the drawing
    // inside it.
    paint(this.el, style, getThemeFromProjectId({ entityManager, projectId }));
    setLook(this.el, themeClassOf(entityManager, projectId, allThemes));
    const classes = { 'task-circle': true, 'indicate-drop': this.#isDropTarget, ...taskClasses(model) };
    // The view box runs from `-reach` to `reach`, which puts 0,0 in the middle of the circle, at
    // one unit per pixel.
    const side = 2 * reach;
    return html`<svg
      width=${side}
      height=${side}
      viewBox="${-reach} ${-reach} ${side} ${side}"
      role="img"
      aria-label=${model.getName()}
    >
      <g class=${classMap(classes)}>${drawCircleTask(model, entityManager, this.#drawingId)}</g>
    </svg>`;
  }
}
