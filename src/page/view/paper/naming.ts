import { i18n } from '../../../shared/i18n/current';
import { isRichText } from '../../../shared/rich_text';
import type { PaperView } from './paper';

/** An untitled map takes the first text that this person gives its central idea. */
export function nameAfterIdea(map: PaperView): void {
  const { model, entityManager } = map;
  const untitled = i18n.getSingular('Untitled Mind Map');
  const idea = map.getCentralIdea();
  if (idea?.getText() !== untitled || model.getName() !== untitled) return;
  let isFollowing = true;
  map.listenTo(model, 'change:name', () => (isFollowing = false));
  map.listenTo(map.paperItems, 'settled', (news) => {
    if (!isFollowing || news.origin !== 'own' || !news.changed.includes(idea)) return;
    if (!news.hasChanged(idea, 'text', 'richText') || !map.may('update/name')) return;
    const document = idea.getRichText();
    const name = ((isRichText(document) && document.blocks[0]?.text) || idea.getText()).trim();
    if (!name || name === untitled) return;
    model.updateProperty(entityManager, 'name', name);
  });
}
