/*
 * Offers the map's commands for inserting and deleting branches, and tells the label editor where
 * a segment's text is edited. Insertions share one function, which ends a running edit and flushes
 * the layout before it looks at the siblings. The editor asks for its place by item id and is told
 * to update whenever the rings complete a layout.
 */
import { partOfTyped } from '../../../../shared/derive/list_position';
import type { PaperItem } from '../../../model/paper_item';
import { centreOf } from '../../../tvl/radial/arcs';
import type { InsertRequest } from '../contracts';
import { doAdd, labelValues, parentStyles } from '../edit/adding';
import { placeForNew, placeUnder } from '../edit/clipboard';
import { deleteAtOnce } from '../edit/deleting';
import { getInsertListPosition } from '../mindmap/placement';
import type { RadialView } from '../radial';

function insert(map: RadialView, request: InsertRequest, onKept?: (branch: PaperItem) => void): PaperItem | undefined {
  const { layout } = map;
  map.commands.stopEditing?.();
  map.flushLayout();
  // What stands in the middle has no siblings here.
  const parent = layout.getNodeById(request.parentId);
  if (!parent || layout.gesture) return undefined;
  const { children, model } = parent;
  const at = children.findIndex(({ id }) => id === request.currentId);
  // With three children and the second as current, above gives 1 and below gives 2. An id that is
  // not among the children, or none, gives 3, the end.
  const index = at < 0 ? children.length : at + (request.above ? 0 : 1);
  return doAdd(
    map,
    {
      type: 'node',
      ...parentStyles(map, model),
      // For the other styles.
      ...placeUnder(map, model, placeForNew(map, model)).values,
      ...labelValues(request.text ?? ''),
      listPosition: getInsertListPosition(map, children, index, partOfTyped()),
      importance: model.getImportance(),
    },
    onKept,
  );
}

/** Adding, naming and deleting branches. */
export function offerEditing(map: RadialView): void {
  const { layout, scene } = map;
  map.provide({
    insert: (request, onKept) => insert(map, request, onKept),
    insertBranch: (item, as) => {
      const parentId = as === 'child' ? item.id : item.getParentId();
      // For a child, the item is itself the parent, so its id is not found among the children and
      // the new branch goes to the end.
      if (parentId) insert(map, { parentId, currentId: item.id });
    },
    deleteBranch: (item) => item !== map.getFocusedCentre() && deleteAtOnce(map, item),
  });
  map.labelHosts.push({
    container: map.layers.overlay,
    placeOf: ({ id }) => {
      map.flushLayout();
      const node = layout.getNodeById(id);
      // The overlay does not turn with the rings, hence the turned arc; a rectangle without size
      // centres the editor on one point.
      return node && { rect: { ...centreOf(layout.turned(node)), width: 0, height: 0 }, fit: 'centred' };
    },
    follow: (update) => {
      layout.on('layoutComplete', update);
      return () => layout.off('layoutComplete', update);
    },
    showEditing: ({ id }, isEditing) => scene.setState('is-editing', isEditing ? [id] : []),
    valuesWith: (item) => {
      const cover = item.get('coverImage');
      return cover?.hideText ? { coverImage: { ...cover, hideText: false } } : {};
    },
  });
}
