/*
 * Puts the face of its creator on a branch. The decorator reads a shared flag at each draw, so a
 * changed setting flips that flag and repaints.
 */
import { render } from 'lit-html';
import type { PaperItem } from '../../../model/paper_item';
import { User } from '../../../model/user';
import { drawFace } from '../../avatar/face_template';
import type { MindMap } from '../mindmap';
import type { PaperView } from '../paper';

export function creatorOf({ entityManager }: PaperView, item: PaperItem): User | undefined {
  const known = item.get('createdByObject');
  // The user in the collection wins; the data kept on the item serves only when none is found
  // there. Without either the result is undefined.
  return entityManager.getCollection('USER').get(item.get('createdBy')) ?? (known && new User({ ...known }));
}

/** Branches show who made them while the map collects ideas, and otherwise when the person asks for it. */
export function showCreatorAvatars(map: MindMap): void {
  const { entityManager, model, scene } = map;
  let isWanted = map.settings.showCreatorAvatars === true;
  scene.decorate({
    draw: (view) => {
      const item = view.node.model;
      const creator = (isWanted || model.get('captureMode')) && item.isNode() ? creatorOf(map, item) : undefined;
      if (creator) render(drawFace(creator, { size: 22 }), view.part('creator-avatar'));
      else view.removePart('creator-avatar');
    },
  });
  // Without a user the flag keeps its first value.
  if (!entityManager.user) return;
  map.listenTo(entityManager.user, 'change:paperSettings2', () => {
    // An unset value counts as off, so going from unset to false repaints nothing.
    if (isWanted === (map.settings.showCreatorAvatars === true)) return;
    isWanted = !isWanted;
    scene.repaint();
  });
}
