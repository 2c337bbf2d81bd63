/*
 * Connects the canvas with drags that begin elsewhere in the page or outside the window. Each
 * source has its own function, which registers drop targets, bus listeners or DOM listeners with
 * the canvas. A point of the window is turned into a circle by `circleAt`, and the task or
 * category found there is marked while the drag moves and acted on at the drop. Rights are asked
 * again at the drop for members and attachments, since marking alone changes nothing in the store.
 * Attachments and files share one piece of state, the task that is covered at the moment.
 */
import { svg } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { isRecord } from '../../../shared/json';
import { Events } from '../../base/halvoran/events';
import type { Point } from '../../canvas/math/vector';
import type { DragSession } from '../../kit/drag/drag';
import { makeDropTarget } from '../../kit/drag/drop_target';
import { makeDropZone } from '../../kit/drop_zone';
import { DuplicateTarget } from '../../sync/upload/duplicate_target';
import { UploadTaskAttachments } from '../../sync/upload/task_attachments';
import { createGroupDrag, createTaskDrag, formOptionsOf, type NewTask } from '../column/drag_kinds';
import { assignDropped } from '../list/task_drops';
import { askOnTask, mayOnTask } from '../list/task_rights';
import { askForCategory } from '../project/column_drops';
import { hueOfStyle, setHue } from '../widgets/task/common/group_tree';
import { categoryOf, type GroupCircle, positionIn, type TaskCircle, taskRadius } from './board_tree';
import type { Overlay } from './canvas';
import { pair } from './drawing';
import type { GroupCanvas } from './group_canvas';
import { drawDropEffect } from './task/circle_task';

// What is dragged onto the canvas from elsewhere: new tasks and categories, members, attachments and files.

const addAttachment = 'task/update/attachments/add';

/** Opens the form for a task that will stand at a point of the window. */
export function askForTask(canvas: GroupCanvas, point: Point, given?: NewTask): void {
  const { model: board } = canvas;
  // Without a category under the point the task goes to the board itself, and `groupId` becomes
  // null.
  const category = categoryOf(canvas.circleAt(point));
  // Stored places are in coordinates of the canvas, so the point is converted here, while the form
  // gets the unconverted one as `mouseCoords`.
  const position = positionIn(category, canvas.toCanvas(point));
  Events.trigger('task/create/view', {
    attributes: { projectId: board.id, groupId: category?.id ?? null, position },
    ...formOptionsOf(canvas.entityManager, given),
    type: board.get('type'),
    label: board.getTypeLabel(),
    mouseCoords: point,
    allowSubCategories: true,
  });
}

/**
 * Takes a missing point too, so that callers can pass on what `pointOf` or a cleared mark gives
 * them.
 */
function taskAt(canvas: GroupCanvas, point: Point | undefined): TaskCircle | undefined {
  const circle = point && canvas.circleAt(point);
  return circle?.kind === 'task' ? circle : undefined;
}

export function takeNewOnes(canvas: GroupCanvas): void {
  const { el, model: board } = canvas;
  // Builds the `onMove` and `onOut` handlers of one drop target. Each call has its own `marked`,
  // so the two kinds of drag don't disturb each other.
  const marking = (recolour: (drag: DragSession, category: GroupCircle | undefined) => void) => {
    let marked: string | undefined;
    const mark = (drag: DragSession, category?: GroupCircle): void => {
      canvas.markDropTarget(category);
      // A move within the same category changes no id and so recolours nothing. Leaving a
      // category, for the bare canvas or for the outside, passes undefined once, and the callbacks
      // then fall back to their default style.
      if (marked !== category?.id) recolour(drag, category);
      marked = category?.id;
    };
    return {
      onMove: (drag: DragSession) => mark(drag, categoryOf(canvas.circleAt(drag.point))),
      onOut: (drag: DragSession) => mark(drag),
    };
  };
  canvas.own(
    makeDropTarget(el, {
      accept: createTaskDrag,
      canDrop: () => board.checkPermission('project/task/create'),
      ...marking(({ helper }, category) => setHue(helper, hueOfStyle(category?.style ?? 'STYLE_10'))),
      onDrop: (drag) => askForTask(canvas, drag.point, createTaskDrag.of(drag)),
    }),
  );
  canvas.own(
    makeDropTarget(el, {
      accept: createGroupDrag,
      ...marking((_drag, category) => Events.trigger('group:create:updateStyle', category?.style ?? null)),
      onDrop({ point }) {
        const category = categoryOf(canvas.circleAt(point));
        // On the bare canvas `parent` is undefined, and spreading that adds no keys, so only the
        // position is handed over.
        const parent = category && { parentId: category.id, style: category.model.get('style') };
        askForCategory(board, point, { ...parent, position: positionIn(category, canvas.toCanvas(point)) });
      },
    }),
  );
}

/**
 * The bus delivers the event untyped. Anything without a numeric `pagePosition` falls back to
 * nulls, fails the type test and counts as being over no task.
 */
function pointOf(event: unknown): Point | undefined {
  const { x, y } = isRecord(event) && isRecord(event['pagePosition']) ? event['pagePosition'] : { x: null, y: null };
  return typeof x === 'number' && typeof y === 'number' ? { x, y } : undefined;
}

/**
 * Members arrive through events of the bus and not through a drop target, so marking and clearing
 * are done by hand here.
 */
export function takeMembers(canvas: GroupCanvas): void {
  const { entityManager: store } = canvas;
  canvas.listenTo(Events, 'member:drag:drag', (_avatar, event) =>
    canvas.markDropTarget(taskAt(canvas, pointOf(event))),
  );
  // Not at the release, which also follows a tap and a drag that was given up.
  canvas.listenTo(Events, 'member:drag:end', (avatar, event) => {
    // Comes before the early return, or the mark would stay when the member is let go beside a
    // task or the right is refused.
    canvas.markDropTarget(undefined);
    const task = taskAt(canvas, pointOf(event))?.model;
    if (!task || !askOnTask(store, task, 'task/update/assigned/add')) return;
    avatar.revert(false);
    assignDropped(store, task, avatar.el.dataset['id']);
  });
}

export function takeAttachments(canvas: GroupCanvas): void {
  const { el, entityManager: store } = canvas;
  // The one task that is covered now, with its cover. It is replaced only through `markAt`, which
  // keeps the two in step.
  let over: { circle: TaskCircle; overlay: Overlay } | undefined;
  const cover = ({ id, style }: TaskCircle, content: unknown): Overlay =>
    canvas.addOverlay(() => {
      // The node is looked up whenever the callback runs, so the cover takes its current place and
      // size. The content is drawn for `taskRadius`: a node of half that radius gives a scale of
      // 0.5. Once the node is gone, nothing is drawn.
      const node = canvas.nodes.get(id);
      return node && svg`<g transform="translate(${pair(node)}) scale(${node.r / taskRadius})">${content}</g>`;
    }, style);
  const markAt = (point?: Point): void => {
    const found = taskAt(canvas, point);
    // A task that may not get attachments is treated like no task, so it shows no cover.
    const circle = found && mayOnTask(store, found.model, addAttachment) ? found : undefined;
    // Also ends here when there was no task before and there is none now. Without this test each
    // move would remove the cover and build it again.
    if (circle?.id === over?.circle.id) return;
    over?.overlay.remove();
    over = circle && { circle, overlay: cover(circle, drawDropEffect(i18n.getSingular('Drop to attach'))) };
  };
  canvas.own(
    makeDropTarget(el, {
      accept: '.attachment-draggable',
      // Wider than the test in `markAt`: a task without the right still takes the drop, and
      // `askOnTask` then decides.
      canDrop: ({ point }) => taskAt(canvas, point) !== undefined,
      onMove: ({ point }) => markAt(point),
      onOut: () => markAt(),
      onDrop({ point, item }) {
        const model = taskAt(canvas, point)?.model;
        if (!model || !askOnTask(store, model, addAttachment)) return;
        new DuplicateTarget({ entityManager: store, model }).handleDropEvent(item);
      },
    }),
  );

  // Has a cover of its own, apart from `over`, so it stays when the drag has ended or moves on to
  // another task.
  const upload = (circle: TaskCircle, files: readonly File[]): void => {
    const busy = cover(circle, drawDropEffect(i18n.getSingular('Uploading...')));
    const uploader = new UploadTaskAttachments({ entityManager: store, entity: circle.model, showProgress: () => {} });
    // Counts down with each finished file, and the cover goes at zero: three files give 2, 1 and
    // 0, in whatever order they finish.
    let left = files.length;
    for (const file of files) uploader.upload({ file, generateThumbnail: true }, () => --left || busy.remove());
  };
  const followFiles = ({ dataTransfer, clientX: x, clientY: y }: DragEvent): void =>
    markAt(dataTransfer?.types.includes('Files') ? { x, y } : undefined);
  // Listeners of one element run in the order in which they were added. This one is added before
  // the drop zone, so that `over` fits the point of the drop, and the listener that clears it is
  // added last.
  for (const type of ['dragenter', 'dragover', 'drop'] as const) canvas.listenToDom(el, type, followFiles);
  // Files are taken only while a task is covered, which includes the right to add attachments.
  // `upload` gets the circle itself, so clearing `over` afterwards doesn't affect it.
  canvas.own(makeDropZone(el, { mayDrop: () => !!over, onFiles: (files) => over && upload(over.circle, files) }));
  canvas.listenToDom(el, 'drop', () => markAt());
  // This event also fires on the way from one child to another. Only a `relatedTarget` outside the
  // canvas, or none at all, means that the drag has left. `Node` is the one of the DOM here.
  canvas.listenToDom(el, 'dragleave', ({ relatedTarget }) => {
    if (!(relatedTarget instanceof Node && el.contains(relatedTarget))) markAt();
  });
}
