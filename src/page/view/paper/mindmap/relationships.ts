import { RelationshipView } from '../../paper_item/relationship';
import { doAddRelationship } from '../edit/adding';
import type { MindMap } from '../mindmap';
import { isOnLine } from '../presses';
import { keepViews } from './drawn_items';
import { pressControlPoint } from './shaping';

const editorSize = { width: 160, height: 24 };

/** Draws the relationships of a map, and lets them be made, bent and labelled. */
export function showRelationships(map: MindMap): void {
  const { scene } = map;
  const views = keepViews(map, 'relationship', (item) => new RelationshipView(item, map));

  map.provide({
    addRelationship: (from, to) => void doAddRelationship(map, from.id, to.id),
  });

  map.on('itemPress', (press, item) => {
    const points = views.get(item)?.shape?.guidePoints;
    if (!points || !(press.target instanceof Element)) return;
    if (press.target.matches('.control-point')) {
      pressControlPoint(map, press, item, points, Number(press.target.getAttribute('data-index')));
    }
  });
  // Before the map takes it for a click that adds to the selection.
  map.listenToDom(map.layers.over, 'pointerdown', (press) => {
    const item = map.getPaperItemForEvent(press);
    const points = item && views.get(item)?.shape?.guidePoints;
    const mayBend = map.model.isOrganicTheme() && map.model.areControlPointsEnabled();
    if (!item || !points || !press.shiftKey || press.button !== 0 || !isOnLine(press) || !mayBend) return;
    press.stopPropagation();
    map.commands.addControlPoint?.(item, map.scroller.toMap(press), points);
  });

  map.labelHosts.push({
    container: map.layers.overlay,
    mayBeEmpty: true,
    placeOf: (item) => {
      const centre = views.get(item)?.centre;
      const { width, height } = editorSize;
      return centre && { rect: { x: centre.x - width / 2, y: centre.y - height / 2, width, height }, fit: 'centred' };
    },
    follow: (update) => {
      scene.on('drawn', update);
      return () => scene.off('drawn', update);
    },
    showEditing: (item, isEditing) => {
      const view = views.get(item);
      if (view) view.isEditing = isEditing;
      view?.draw();
    },
  });
}
