/*
 * Adapts a canvas to the interface of the slides' panel. Selection, names and bounds are read from
 * the canvas at each call, while a wish to show elements goes out as an event.
 */
import { Events } from '../../../base/halvoran/events';
import type { Stage } from '../../slides/stage';
import { titleOf } from '../elements';
import type { Canvas } from './canvas';

/** The whiteboard, as the panel of the slides sees it. */
export const stageOf = (canvas: Canvas): Stage => ({
  getSelection: () => canvas.selected.map(({ id }) => id),
  findName(id) {
    // An id that the scene doesn't find gives no name, and `titleOf` isn't asked.
    const item = canvas.scene.find(id);
    return item && titleOf(canvas.entityManager, item);
  },
  getFigures: () => canvas.scene.items.map((item) => ({ id: item.id, bounds: canvas.scene.rectOf(item) })),
  getShown: (ids) => ids,
  focus: () => canvas.focus(),
  show: ({ ids, isPresenting }) =>
    Events.trigger('presenter:requestSelection', { ids, fit: isPresenting, animate: true }),
  follow(view, changed) {
    view.listenTo(Events, 'projectboard:selectionChange', () => changed('selection'));
    view.listenTo(canvas.entityManager.getCollection('PROJECT_BOARD_ITEM'), 'settled', () => changed('content'));
  },
});
