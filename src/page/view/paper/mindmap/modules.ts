import { showLevelColumns } from '../columns/columns';
import type { MapModule } from '../contracts';
import { showBookmarks } from '../footer/bookmarks';
import type { MindMap } from '../mindmap';
import { offerPresenting } from '../present/tree';
import { showTaskLists } from '../tasks/task_lists';
import { offerTours } from '../tours/tours';
import { showCategories } from './categories';
import { followChanges } from './changes';
import { showCovers } from './covers';
import { showCreatorAvatars } from './creator_avatars';
import { showFoldMarks } from './fold_marks';
import { followFontSize } from './font_size';
import { offerLayoutCommands } from './layout_commands';
import { showMultiSelectors } from './multi_selectors';
import { showInsertTargets } from './insert_target';
import { offerInsertion } from './insertion';
import { showItemMarks } from './item_marks';
import { followKeys } from './keys';
import { hostLabels } from './labels';
import { takeOutsideDrops } from './outside_drops';
import { followClipboards } from './pasting';
import { followPointer } from './pointer';
import { showRelationships } from './relationships';
import { revealNewMap } from './reveal';
import { followItemPresses } from './shaping';

/** What the tree and organic maps have besides, one line each. */
export const mindMapModules: readonly MapModule<MindMap>[] = [
  followFontSize,
  followChanges,
  followPointer,
  showFoldMarks,
  showCreatorAvatars,
  showItemMarks,
  showCovers,
  showRelationships,
  showCategories,
  // Tools and gestures
  hostLabels,
  offerInsertion,
  followKeys,
  followClipboards,
  followItemPresses,
  showInsertTargets,
  offerLayoutCommands,
  showMultiSelectors,
  showLevelColumns,
  // Tasks, presenting and guidance
  showTaskLists,
  takeOutsideDrops,
  offerPresenting,
  showBookmarks,
  revealNewMap,
  offerTours,
];
