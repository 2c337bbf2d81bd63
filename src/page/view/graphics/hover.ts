/*
 * Keeps one overlay of controls per hovered id and brings them in line with each move of the
 * pointer. hoverOver finds the id, hides what no longer belongs, and shows the controls of the
 * circle or arrow and, for a task, those of the category around it. A hidden overlay fades and is
 * then removed, unless the pointer returns in time; the start of a drag removes them all at once.
 */
import { nothing, svg } from 'lit-html';
import { conf } from '../../base/conf';
import { currentDrag, drags } from '../../kit/drag/drag';
import type { StyleId } from '../../style/base';
import { mayOnTask } from '../list/task_rights';
import { taskRadius } from './board_tree';
import type { Canvas, Overlay } from './canvas';
import { canFlip, mayChangeDependencies } from './dependency/actions';
import { drawArrowControls } from './dependency/dependency';
import { pair } from './drawing';
import { drawControls } from './group/controls';
import { GroupNode } from './group/group';
import { drawArchiveButton } from './task/circle_task';
import { TaskNode } from './task/task';

interface Shown {
  overlay: Overlay;
  /** Set while it fades away. */
  cancelEnd?: (() => void) | undefined;
}

/** Shows the controls of what lies under the pointer. They are made when needed; the style sheet delays and fades them. */
export function followHover(canvas: Canvas): void {
  const { entityManager: store, model: board, nodes, arrows } = canvas;
  const { hideControlsTimeout, controlFadeDuration } = conf.canvas.dependency;
  const shown = new Map<string, Shown>();

  // The result nothing also tells show that no overlay is needed, as for an open task or for lack
  // of rights.
  const controlsOf = (id: string): unknown => {
    const [node, arrow] = [nodes.get(id), arrows.get(id)];
    if (arrow?.shape && mayChangeDependencies(board))
      return drawArrowControls(arrow.shape, canFlip(store, arrow.model));
    if (node instanceof GroupNode && node.r > 1 && board.checkPermission('project/task/update/position')) {
      return drawControls(node, canvas.zoom);
    }
    const task = node instanceof TaskNode && node.hasFace ? node.circle.model : undefined;
    if (!node || !task?.isCompleted() || !mayOnTask(store, task, 'task/update/status')) return nothing;
    // The button is drawn for a circle of taskRadius, so a node with half that radius gets a scale
    // of 0.5.
    return svg`<g transform="translate(${pair(node)}) scale(${node.r / taskRadius})">${drawArchiveButton()}</g>`;
  };
  // Cancels a pending removal first, so its timer cannot later remove a new overlay with the same
  // id.
  const end = (id: string): void => {
    shown.get(id)?.cancelEnd?.();
    shown.get(id)?.overlay.remove();
    shown.delete(id);
  };
  const show = (id: string, style: StyleId): void => {
    if (!shown.has(id) && controlsOf(id) === nothing) return;
    // An overlay that is still fading is used again, and the removal that waits for it is
    // cancelled below.
    const controls = shown.get(id) ?? { overlay: canvas.addOverlay(() => controlsOf(id), style) };
    controls.cancelEnd?.();
    controls.cancelEnd = undefined;
    controls.overlay.el.dataset['id'] = id;
    controls.overlay.el.setAttribute('class', 'hover-controls visible');
    shown.set(id, controls);
  };
  const hide = (id: string, controls: Shown): void => {
    // A button that archives does not linger.
    if (nodes.get(id) instanceof TaskNode) return end(id);
    controls.overlay.el.classList.remove('visible');
    // Further pointer moves call this again during the fade; the first timer is kept, so they do
    // not put off the end.
    controls.cancelEnd ??= canvas.after(hideControlsTimeout + controlFadeDuration, () => end(id));
  };
  const hoverOver = (target: EventTarget | null): void => {
    // During a drag there is no id, so nothing new is shown.
    const id = currentDrag() ? undefined : canvas.idOf(target);
    const circle = nodes.get(id ?? '')?.circle;
    const parent = circle?.kind === 'task' ? circle.parent : undefined;
    for (const [each, controls] of shown) if (each !== id && each !== parent?.id) hide(each, controls);
    if (id) show(id, circle?.style);
    if (parent) show(parent.id, parent.style);
  };
  // The keys are copied first, as end deletes from the map.
  const endAll = (): void => [...shown.keys()].forEach(end);

  canvas.listenToDom(canvas.el, 'pointerover', ({ target }) => hoverOver(target));
  // A finger leaves as it lifts; what it has touched keeps its controls.
  canvas.listenToDom(canvas.el, 'pointerleave', ({ pointerType }) => pointerType === 'touch' || hoverOver(null));
  canvas.listenTo(drags, 'start', endAll);
  canvas.listenTo(store.getCollection('GROUP'), 'change:style', endAll);
}
