/*
 * Holds the differences between the two forms of the board settings as plain data. The settings
 * code tests the lists with includes(kind), so a kind left out of a list does not get that row or
 * button. The satisfies clause checks both entries against Variant and keeps their literal types.
 */
import type { BoardKind } from '../../../../shared/derive/permissions';
import type { AnyBoard } from '../kinds';

/** In what the settings of today and their classic form differ. */
export interface Variant {
  isClassic: boolean;
  /** The text under the name. */
  text: 'description' | 'caption';
  pictures: readonly ('thumbnailUrl' | 'previewImageUrl')[];
  hasFolder: readonly BoardKind[];
  hasLiveShare: readonly BoardKind[];
  hasSaveAsTemplate: readonly BoardKind[];
  hasExport: readonly BoardKind[];
  /** Whether a template has all that it needs to be published. */
  isPublishable(board: AnyBoard): boolean;
}

const all = ['PAPER', 'PROJECT', 'PROJECT_BOARD'] as const;

export const variants = {
  current: {
    isClassic: false,
    text: 'description',
    pictures: ['previewImageUrl'],
    hasFolder: [],
    hasLiveShare: all,
    hasSaveAsTemplate: all,
    hasExport: ['PROJECT', 'PROJECT_BOARD'],
    // One of the three conditions is enough here.
    isPublishable: (board) =>
      Boolean(board.attributes.zuvoPartnerId) || board.getDocumentCategoryIds().length > 0 || board.isZuvoTemplate(),
  },
  classic: {
    isClassic: true,
    text: 'caption',
    pictures: ['thumbnailUrl', 'previewImageUrl'],
    hasFolder: ['PAPER'],
    hasLiveShare: ['PAPER', 'PROJECT'],
    hasSaveAsTemplate: ['PAPER', 'PROJECT'],
    hasExport: ['PROJECT'],
    // All three attributes must be filled and at least one category set. A template with both
    // pictures and two categories but no caption is therefore not publishable.
    isPublishable(board) {
      const { thumbnailUrl, previewImageUrl, caption } = board.attributes;
      return Boolean(thumbnailUrl && previewImageUrl && caption) && board.getDocumentCategoryIds().length > 0;
    },
  },
} as const satisfies Record<string, Variant>;
