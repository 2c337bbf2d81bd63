/*
 * Words the moment that belongs to the chosen sorting, so that a row shows the time it is ordered
 * by, and names the person behind a change.
 */
import { i18n } from '../../../../shared/i18n/current';
import { getFormattedDateShort } from '../../../base/date/util';
import type { EntityStore } from '../../../collection/entities';
import { Folder } from '../../../model/folder';
import type { Filed, Sort } from '../util';

/** Null stands for a change by the service itself. */
export function nameOfEditor(entityManager: EntityStore, userId: string | null | undefined): string {
  if (userId === null) return 'Zuvo';
  return entityManager.getCollection('USER').get(userId)?.getDisplayName() || i18n.getSingular('an unknown user');
}

/** The time by which a list is sorted, in words. */
export function getTimestampBasedOnFilter(entityManager: EntityStore, model: Filed, sortBy: Sort): string {
  const created = (): string => `${i18n.getSingular('Created:')} ${getFormattedDateShort(model.getCreatedAt())}`;
  switch (sortBy) {
    case 'RECENTLY_OPENED': {
      const key = model.getLastOpenedAtTimestamp(entityManager);
      // An opened model has a negative key, the time with its sign turned: -5000 stands for the
      // time 5000. Zero or above means never opened, which a board says in words and a folder
      // leaves blank.
      if (key < 0) return `${i18n.getSingular('Last opened:')} ${getFormattedDateShort(-key)}`;
      return model instanceof Folder ? '' : i18n.getSingular('Unopened');
    }
    case 'RECENTLY_CREATED':
      return created();
    case 'RECENTLY_UPDATED':
    // Sorting by name has no time of its own, so it shows the last update. Without one the time of
    // creation stands in.
    case 'ALPHABETICAL': {
      const { lastUpdatedBy, lastUpdatedAt } = model.attributes;
      if (!lastUpdatedAt) return created();
      const isOwn = lastUpdatedBy === entityManager.user?.id;
      const editor = isOwn ? i18n.getSingular('You') : nameOfEditor(entityManager, lastUpdatedBy);
      return `${i18n.getSingular('Last updated by: ')} ${editor} - ${getFormattedDateShort(lastUpdatedAt)}`;
    }
    default:
      return '';
  }
}
