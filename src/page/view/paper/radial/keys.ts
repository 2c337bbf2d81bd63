import type { PaperItem } from '../../../model/paper_item';
import { type Direction, KeyHandler } from '../../../tvl/handler/key_handler';
import { getMiddleChild, nextInRing } from '../../../tvl/radial/rings';
import type { RadialView } from '../radial';

/** Left and right go round the ring, up and down outwards and inwards; Page Up, Page Down and Home move the focus. */
export function followKeys(map: RadialView): KeyHandler {
  const { layout, selectionHandler } = map;
  /** Where the last step inwards came from. */
  let oldChild: PaperItem | undefined;

  const findNeighbour = (item: PaperItem, direction: Direction): PaperItem | undefined => {
    map.flushLayout();
    const node = layout.getNodeById(item.id);
    if (!node) return undefined;
    if (direction === 'Down') {
      oldChild = item;
      return item.getParentModel(map.entityManager);
    }
    if (direction !== 'Up') return nextInRing(layout.data, node, direction === 'Right' ? 1 : -1)?.model;
    const back = node.children.find(({ model }) => model === oldChild);
    oldChild = undefined;
    const child = layout.rotatingMode && node.parent ? getMiddleChild(node) : (back ?? node.children[0]);
    return child && layout.getSelectable(child.model)?.model;
  };

  // The way into the map leads to what is in its middle, which need not be the central idea.
  map.listenToDom(map.focusEl, 'keydown', (event) => {
    if (event.key !== 'Enter' || selectionHandler.getSelectedCount() || !layout.centre) return;
    event.preventDefault();
    selectionHandler.selectModel(layout.centre.model);
  });

  return new KeyHandler(map, {
    isBusy: () => layout.gesture !== undefined,
    findNeighbour,
    rearrange: (item, direction) => {
      const next = findNeighbour(item, direction);
      if (next) selectionHandler.selectModel(next);
    },
    forKey: ({ key }, item) => {
      if (key === 'Home') return () => map.goHome();
      if (map.commands.isPresenterOpen?.()) return undefined;
      if (key === 'PageDown') return () => map.focusOut();
      return key === 'PageUp' && selectionHandler.getSelectedCount() === 1 ? () => map.focusOn(item) : undefined;
    },
  });
}
