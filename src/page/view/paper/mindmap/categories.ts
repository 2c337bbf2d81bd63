import { oncePerFrame } from '../../../base/timing/throttle';
import type { PaperItem } from '../../../model/paper_item';
import type { Rectangle } from '../../../tvl/renderer/shape/core/rectangle';
import { CategoryView } from '../../paper_item/category';
import { doCategoryAdd } from '../edit/adding';
import type { MindMap } from '../mindmap';
import { keepViews } from './drawn_items';

/** Kept free around the members: for the outline, and over the first of them for the name. */
const [outlineRoom, headingRoom] = [8, 34];

/** Draws the categories of a map around their members. */
export function showCategories(map: MindMap): void {
  const { entityManager, paperItems } = map;
  const followNeighbours = oncePerFrame(() => {
    for (const view of views.values()) view.followNeighbours();
  });
  const neighbours = {
    inTheWayOf: (view: CategoryView): Rectangle[] => {
      const all = [...views.values()];
      // Two long names would else meet between their outlines.
      const before = all.slice(0, all.indexOf(view));
      return [...all.flatMap(({ frames }) => frames), ...before.flatMap(({ names }) => names)];
    },
    follow: followNeighbours,
  };
  const views: ReadonlyMap<PaperItem, CategoryView> = keepViews(
    map,
    'category',
    (item) => new CategoryView(item, map, neighbours),
  );
  map.listenTo(map.layout, 'layoutComplete', followNeighbours);
  map.own(() => followNeighbours.cancel());
  map.provide({
    addCategory: (items) =>
      void doCategoryAdd(
        map,
        items.map(({ id }) => id),
      ),
  });

  // The room of a member depends on its neighbours.
  const withRoom = new Set<PaperItem>();
  map.listenTo(paperItems, 'settled', (news) => {
    const moved = news.changed.filter((item) =>
      news.hasChanged(item, 'categoryMembers', 'parentId', 'listPosition', 'relative'),
    );
    const touched = [...moved, ...news.added, ...news.removed];
    if (touched.some((item) => item.getType() === 'category')) {
      const members = paperItems.filterByIds([...views.keys()].flatMap((category) => category.getCategoryMembers()));
      for (const item of [...withRoom, ...members]) map.layout.invalidate(item);
      return withRoom.clear();
    }
    // Where they are now, and where the last layout had them.
    const parentIds = new Set(
      touched.flatMap((item) => [item.getParentId(), map.layout.lookupNode(item.id, true)?.parent?.id]),
    );
    for (const item of withRoom) if (parentIds.has(item.getParentId())) map.layout.invalidate(item);
  });
  map.scene.decorate({
    measure: ({ model, parent }, room) => {
      const members = views.size ? model.getCategoryModels(entityManager).first()?.getCategoryMembers() : undefined;
      if (!members) return;
      withRoom.add(model);
      // In the tree styles only the central idea has two sides.
      const hasSides = !parent?.parent || map.model.isOrganicTheme();
      const siblings = paperItems
        .childrenOf(model.getParentId() ?? '')
        .filter((sibling) => !hasSides || sibling.getX() > 0 === model.getX() > 0);
      const isMember = (offset: number): boolean =>
        members.includes(siblings[siblings.indexOf(model) + offset]?.id ?? '');
      if (!isMember(-1)) room.above += headingRoom;
      if (!isMember(1)) room.below += outlineRoom;
    },
  });
}
