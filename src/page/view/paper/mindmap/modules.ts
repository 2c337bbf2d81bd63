import type { MapModule } from '../contracts';
import type { MindMap } from '../mindmap';
import { followChanges } from './changes';
import { showFoldMarks } from './fold_marks';
import { followFontSize } from './font_size';
import { followPointer } from './pointer';

/** What the tree and organic maps have besides, one line each. */
export const mindMapModules: readonly MapModule<MindMap>[] = [
  followFontSize,
  followChanges,
  followPointer,
  showFoldMarks,
  // Tools and gestures
];
