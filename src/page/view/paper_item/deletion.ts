/*
 * Settles whether one item may be deleted and puts the question to the person. askToDelete hands
 * an idea to its open map if that can take it. Otherwise it checks the right, asks in words that
 * suit the type, and marks the item as deleted only after a yes.
 */
import { escapeHtml } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import { Alert, type AlertOptions } from '../../base/alert/alert';
import { conf } from '../../base/conf';
import { findOpenMap, isOnMap, type ItemContext } from './context';

/**
 * A main idea can't be deleted, and an item whose map isn't found counts as not allowed.
 */
export function mayDeleteItem({ entityManager, model }: ItemContext): boolean {
  const paper = model.getPaper(entityManager);
  return model.getType() !== 'mainidea' && paper?.canDeletePaperItems({ paperItems: [model], entityManager }) === true;
}

/**
 * The keys also tell ideas from the rest: askToDelete takes a type without an entry for an idea
 * and offers it to the open map.
 */
const refusals: Partial<Record<string, () => string>> = {
  category: () => i18n.getSingular('You do not have the permission to delete this Category.'),
  relationship: () => i18n.getSingular('You do not have the permission to delete this Relationship.'),
};

/** A question about deleting on a map shows a drawing of what would go. */
export const deletionLook = (kind: 'branch' | 'category'): AlertOptions => ({
  customClass: 'mindmap-delete-confirm',
  imageUrl: `${conf.assetPath}/images/icons/paper/delete-${kind}.svg`,
  imageSize: '153x99',
});

/** Asks the right and the person, whether or not the item's map is open. An open map has its own questions for ideas. */
export function askToDelete(context: ItemContext): void {
  const { model } = context;
  const type = model.getType();
  const isIdea = !refusals[type];
  const deleteItems = isIdea && findOpenMap(model.getPaperId())?.commands.deleteItems;
  if (type === 'mainidea') return;
  if (deleteItems) return deleteItems([model]);
  if (!mayDeleteItem(context)) {
    return Alert.warn(refusals[type]?.() ?? i18n.getSingular('You do not have the permission to delete this branch.'));
  }
  const answer = (isConfirmed: boolean): void => {
    // The item may have gone while the question stood open, so it is looked up once more.
    if (isConfirmed && isOnMap(context)) model.updateProperty(context.entityManager, 'deleted', true);
  };
  if (type !== 'category') {
    // Spreading false adds nothing, so a relationship is asked about without a name.
    const name = isIdea && { name: escapeHtml(model.getWords(context.entityManager)) };
    return Alert.deleteConfirm({ entityType: model.getFriendlyTypeName(), canBeUndone: true, ...name }, answer);
  }
  const question = {
    title: i18n.getSingular('Delete category?'),
    text: i18n.getSingular('The ideas in it stay. Undo brings the category back.'),
    confirmButtonText: i18n.getSingular('Yes, delete category'),
    cancelButtonText: i18n.getSingular('No, keep category'),
    confirmButtonColor: '#e76b55',
    ...deletionLook('category'),
  };
  Alert.custom({ ...question, type: 'warning', showCancelButton: true, isRisky: true }, answer);
}
