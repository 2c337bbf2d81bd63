import { i18n } from '../../../shared/i18n/current';

export interface TutorialVideo {
  /** The address of the player. */
  embedUrl: string;
  /** The video's own page. */
  videoUrl: string;
  thumbUrl: string;
  smallThumbUrl: string;
  /** Translated. */
  caption: string;
  /** The label of the event that tells of a viewing. */
  tracking: string;
  productAnalyticsEvent?: { event: string; opts?: Readonly<Record<string, unknown>> };
}

export type VideoKey =
  | 'mindMaps'
  | 'mindMapRadial'
  | 'mindMapOptions'
  | 'branchEditor'
  | 'floatingText'
  | 'whiteboards'
  | 'documentEditor'
  | 'taskBoards'
  | 'taskBoardCanvas'
  | 'taskBoardWorkflow'
  | 'taskBoardGantt'
  | 'taskBoardDyslexiaView'
  | 'taskSidebar'
  | 'taskBar'
  | 'planner'
  | 'chat'
  | 'userGroup'
  | 'ideaBank'
  | 'brindlewick';

/** No video has been made yet. Screens hide the entry of a key without a row. */
export const videos: Partial<Record<VideoKey, TutorialVideo>> = {};

export const getVideo = (key: VideoKey): TutorialVideo | undefined => videos[key];

export const getVideoAttribute = <K extends keyof TutorialVideo>(
  key: VideoKey,
  field: K,
): TutorialVideo[K] | undefined => getVideo(key)?.[field];

export function getVideoTitle(key: VideoKey, hasPrefix = false): string | undefined {
  const videoTitle = getVideo(key)?.caption;
  return videoTitle && hasPrefix ? i18n.getSingular('Watch {{videoTitle}}', { videoTitle }) : videoTitle;
}
