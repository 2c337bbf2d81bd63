/*
 * Keeps styles, drawings and rings in step with the data. Changed items are restyled together with
 * all below them, while a change that can touch any segment invalidates the whole scene. Both ways
 * end in requestLayout, which gathers several requests into one build.
 */
import { Styles } from '../../../../shared/protocol/map_styles';
import type { PaperItem } from '../../../model/paper_item';
import { followFaces } from '../../avatar/face_template';
import { newsOfMap, onFontsLoaded } from '../changes';
import { keepFontSizes } from '../mindmap/font_size';
import type { RadialView } from '../radial';

const blinkMs = 500;

/** What is below an item takes its look from it. */
export function restyle(map: RadialView, item: PaperItem, depth = map.paperItems.getParentIds(item).length): void {
  // Without a given depth it is the number of ancestors, so the central idea has 0 and its
  // children 1.
  item.marks.depth = depth;
  map.styleManager.applyStyleToElement(item, true);
  map.scene.invalidate(item.id);
  for (const child of map.paperItems.childrenOf(item.id)) restyle(map, child, depth + 1);
}

/** Brings the rings in line with what changes on the map and its items, here or elsewhere. */
export function followChanges(map: RadialView): void {
  const { model, layout, scene, paperItems, styleManager, entityManager } = map;
  styleManager.currentStyleId = Styles.radial;
  styleManager.currentStyle = styleManager.getViewForStyle(Styles.radial);

  map.listenTo(paperItems, 'settled', (news) => {
    const { added, changed, removed } = newsOfMap(map, news, ({ id }) => layout.getNodeById(id) !== undefined);
    if (!added.length && !removed.length && !changed.length) return;
    const { gesture } = layout;
    // A build waits while a gesture lasts, so one whose item is gone has to end first.
    if (gesture && !paperItems.get(gesture.item.id)) gesture.cancel();
    const touched = new Map([...added, ...changed].map((item) => [item.id, item]));
    for (const item of touched.values()) {
      const isStyled = item.isNode() || item.getType() === 'mainidea';
      // When a branch and its child both changed, only the branch is restyled here, since that
      // reaches the child too.
      if (isStyled && !touched.has(item.getParentId() ?? '')) restyle(map, item);
    }
    map.requestLayout();
  });

  const repaint = (): void => {
    scene.invalidate();
    map.requestLayout();
  };
  for (const name of ['boardFontFamily', 'captureMode', 'voting', 'permissions'] as const) {
    map.listenTo(model, `change:${name}`, repaint);
  }
  map.listenTo(paperItems, 'styleChanged', repaint);
  keepFontSizes(map, repaint);
  onFontsLoaded(map, repaint);
  map.listenTo(entityManager.getCollection('TASK'), 'settled', ({ added, changed, removed }) => {
    // Tasks that no item links to cost no repaint.
    if ([...added, ...changed, ...removed].some(({ id }) => !paperItems.filterByLinkedTaskId(id).isEmpty())) repaint();
  });

  let showsCreators = map.settings.showCreatorAvatars;
  followFaces(map, entityManager, () => showsCreators && repaint());
  if (entityManager.user) {
    map.listenTo(entityManager.user, 'change:paperSettings2', () => {
      // The event also comes for other settings, so the last value seen decides.
      if (showsCreators !== map.settings.showCreatorAvatars) repaint();
      showsCreators = map.settings.showCreatorAvatars;
    });
  }

  map.on('clipboardChanged', (roots, change) => {
    if (change === 'marked') return map.requestLayout();
    for (const { id } of roots.flatMap((root) => root.getDescendantModels(entityManager, [root]))) {
      // The one keyframe dims the segment to 0.4 after 200 of the 500 ms, then it returns to its
      // own opacity.
      scene.getView(id)?.el.animate({ opacity: 0.4, offset: 0.4 }, blinkMs);
    }
  });
}
