/*
 * Turns a message about the items of a map into patches for the items it touches. `isForwarded`
 * picks out the message types that are handled here, and `forwardedChanges` looks up the items and
 * leaves the patches to the helpers for places, styles and importance. It returns the changes and
 * applies none itself.
 */
import type { DerivedChange } from './change';
import { cascadedStyles, type PaperItemSource, placePatches, spreadImportance } from './paper_item';
import type { EntityRecord } from '../protocol/kinds';
import type { ClientMessageData, ForwardedType } from '../protocol/message';

/**
 * A union with one member for each type, so that a check of `type` also narrows `data`.
 */
export type ForwardedMessage = { [T in ForwardedType]: { type: T; data: ClientMessageData[T] } }[ForwardedType];

export function isForwarded<M extends { type: string }>(message: M): message is M & { type: ForwardedType } {
  // The compiler doesn't compare this list with the predicate: it has to name the same types as
  // `ForwardedType`.
  return ['SYNC_POSITIONS', 'UPDATE_LAYOUT', 'UPDATE_IMPORTANCE', 'CASCADE_STYLES'].includes(message.type);
}

type Item = Readonly<EntityRecord<'PAPER_ITEM'>>;

export interface MapItems extends PaperItemSource {
  get(id: string): Item | undefined;
}

/** What such a message changes on the items that are known here, parents before their children. */
export function forwardedChanges(message: ForwardedMessage, items: MapItems): DerivedChange<'PAPER_ITEM'>[] {
  switch (message.type) {
    case 'SYNC_POSITIONS':
    case 'UPDATE_LAYOUT':
      // The changes keep the order of the message, and items that aren't known here are left out.
      return message.data.paperItems.flatMap((place) => {
        const item = items.get(place.paperItemId);
        if (!item) return [];
        const hasCoverImage = 'coverImage' in item && Boolean(item.coverImage);
        return [{ type: 'PAPER_ITEM' as const, id: item._id, patches: placePatches(place, hasCoverImage) }];
      });
    case 'CASCADE_STYLES': {
      const item = items.get(message.data.paperItemId);
      return item ? cascadedStyles(item, items) : [];
    }
    case 'UPDATE_IMPORTANCE': {
      const { paperItemAId, paperItemAImportance, paperItemBId, paperItemBImportance } = message.data;
      return [
        ...spreadImportance(paperItemAId, paperItemAImportance, items),
        ...spreadImportance(paperItemBId, paperItemBImportance, items),
      ];
    }
  }
}
