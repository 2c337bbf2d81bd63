import { i18n } from '../../../shared/i18n/current';
import { isRichText } from '../../../shared/rich_text';
import type { PaperView } from './paper';

/** A new map and its central idea wait for a name; this text stands in for it. */
export const isUntitled = (text: string): boolean => text === i18n.getSingular('Untitled Mind Map');

/** An untitled map takes the first text that this person gives its central idea. */
export function nameAfterIdea(map: PaperView): void {
  const { model, entityManager } = map;
  const idea = map.getCentralIdea();
  if (!idea || !isUntitled(idea.getText()) || !isUntitled(model.getName())) return;
  let isFollowing = true;
  map.listenTo(model, 'change:name', () => (isFollowing = false));
  map.listenTo(map.paperItems, 'settled', (news) => {
    if (!isFollowing || news.origin !== 'own' || !news.changed.includes(idea)) return;
    if (!news.hasChanged(idea, 'text', 'richText') || !map.may('update/name')) return;
    const document = idea.getRichText();
    const name = ((isRichText(document) && document.blocks[0]?.text) || idea.getText()).trim();
    if (!name || isUntitled(name)) return;
    model.updateProperty(entityManager, 'name', name);
  });
}
