/*
 * Decides what a tap or a double tap on the canvas does. The element that was hit is resolved to
 * an arrow, a circle or neither, and the nearest `data-action` says which part of it was meant.
 * Three variables in `followTaps` carry state from one tap to the next: the focus that still
 * waits, the message that is shown, and the time of the last expansion.
 */
import { i18n } from '../../../shared/i18n/current';
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import { settle } from '../../base/halvoran/settle';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import type { GestureEvent } from '../../canvas/input/recognizer';
import { openDetails } from '../common/open_details';
import { maybeShowPublicTemplateAlert } from '../common/permission_alerts';
import { askOnTask } from '../list/task_rights';
import { boundsOf, type Circle, type GroupCircle } from './board_tree';
import { askToDeleteDependency, canFlip, flipDependency } from './dependency/actions';
import { type Arrow, controlCentre } from './dependency/dependency';
import type { GroupCanvas } from './group_canvas';
import { askForTask } from './outside_drops';
import { TaskDropNoPreview } from './preview/task_no_drop_preview';

/** So long a tap on a category waits for a second one. */
const doubleTapMs = 300;
/**
 * Counts until the fade begins; the message is removed after this time plus the length of the
 * fade.
 */
const messageMs = 3000;

/** The details of a task, or the dialog of a category. */
export function openCircle(
  { entityManager, model: entity }: GroupCanvas,
  { kind, model }: Circle,
  isByKey = false,
): void {
  // Asked first: when it answers true, nothing is opened.
  if (maybeShowPublicTemplateAlert({ entity, entityManager })) return;
  if (kind === 'task') openDetails(model, isByKey);
  else Events.trigger('group/details/view', model);
}

export function followTaps(canvas: GroupCanvas): void {
  const { entityManager: store, model: board, scroller } = canvas;
  // Does nothing at first, so the handlers can call it without a test.
  let cancelTap = (): void => {};
  // Set only while a message is shown, so it also tells that there is one.
  let endMessage: (() => void) | undefined;
  // Now minus this is Infinity, so the first tap is never taken for the second half of a double
  // one, however early it comes.
  let expandedAt = -Infinity;

  const refuseFlip = ({ shape }: Arrow): void => {
    if (endMessage || !shape) return;
    const text = i18n.getSingular(
      'Unable to flip dependency as this would create a cyclic dependency between your tasks',
    );
    const message = new TaskDropNoPreview(canvas, text).updatePosition(controlCentre(shape, 'flip'));
    const { animFadeDuration: duration } = conf.canvas.node;
    // With `forwards` the message stays invisible from the end of the fade until the timer below
    // removes it.
    message.el.animate({ opacity: [1, 0] }, { delay: messageMs, duration, fill: 'forwards' });
    const cancel = canvas.after(messageMs + duration, () => endMessage?.());
    // Cancels the timer as well. After an early end by scrolling, a timer left running would end
    // the next message too soon.
    endMessage = () => {
      cancel();
      message.remove();
      endMessage = undefined;
    };
  };
  // A tap anywhere on the arrow but its two controls brings both of its tasks into view.
  const tapArrow = (arrow: Arrow, action: string | undefined): void => {
    if (action === 'delete') askToDeleteDependency(store, board, arrow.model);
    else if (action !== 'flip') canvas.panTo(boundsOf([arrow.startTask.circle, arrow.endTask.circle]));
    else if (canFlip(store, arrow.model)) flipDependency(store, board, arrow.model);
    else refuseFlip(arrow);
  };
  // A circle with a `summary` is collapsed, hence the negation for the toggle: with a summary it
  // passes false and expands. Actions that aren't known here do nothing.
  const tapGroup = (circle: GroupCircle, action: string | undefined): void => {
    if (action === 'edit') openCircle(canvas, circle);
    else if (action === 'collapse') canvas.setCollapsed([circle.id], !circle.summary);
    else if (action) return;
    else if (circle.summary) {
      expandedAt = performance.now();
      canvas.setCollapsed([circle.id], false);
    } else {
      // An expanded category gets the focus only after the wait, so that a double tap can still
      // add a task in it without moving the view first.
      cancelTap = canvas.after(doubleTapMs, () => {
        canvas.focusOn(circle.id);
        Events.trigger('group:select', { groupId: circle.id, remote: false });
      });
    }
  };
  const actionOf = (target: Element): string | undefined =>
    target.matches('.ring') ? 'edit' : target.closest<SVGElement>('[data-action]')?.dataset['action'];

  // The message is placed once, from the scroll position of that moment, and would stand in the
  // wrong spot after scrolling.
  canvas.listenTo(scroller, 'event:scroll-start', () => endMessage?.());
  canvas.listenTo(scroller, 'event:tap', ({ target }) => {
    // Each new tap withdraws a focus that still waits: a category and then a task within 300 ms
    // opens just the task.
    cancelTap();
    // The second tap of a double one would meet what the first has just brought out.
    if (performance.now() - expandedAt < doubleTapMs) return;
    const [arrow, circle] = [canvas.arrows.get(canvas.idOf(target)), canvas.nodeOf(target)?.circle];
    const action = actionOf(target);
    if (arrow) tapArrow(arrow, action);
    else if (!circle) canvas.focusOn(null);
    else if (circle.kind === 'group') tapGroup(circle, action);
    else if (action !== 'archive') openCircle(canvas, circle);
    else if (askOnTask(store, circle.model, 'task/update/status')) {
      settle(() => circle.model.updateStatus(store, 'ARCHIVED'));
    }
  });
  canvas.listenTo(scroller, 'event:doubletap', ({ target, position }: GestureEvent) => {
    cancelTap();
    // Tests the element itself and not its ancestors, so a double tap on a label or a control
    // inside a category adds nothing.
    if (!target.matches('.canvas-paper, .plate') || !board.checkPermission('project/task/create')) return;
    sendWebEvent('Canvas', 'Double Tap Add Task');
    askForTask(canvas, position);
  });
}
