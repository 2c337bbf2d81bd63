import { offerContextMenu } from './context_menu';
import type { MapModule } from './contracts';
import { showZoomTools } from './footer/scroller_tools';
import { offerOptions } from './header/more_options';
import { showSelectionTools } from './multiselect_toolbar';
import { offerFiles } from './details/file_actions';
import { followMarks } from './details/mark_actions';
import { offerPanels } from './details/panels';
import { offerPictures } from './details/picture_actions';
import { offerClipboard } from './edit/clipboard';
import { offerDeleting } from './edit/deleting';
import { editByTyping, editLabels } from './edit/label_editing';
import { offerReactions } from './edit/reactions';
import { offerExport } from './exporting';
import { nameAfterIdea } from './naming';
import type { PaperView } from './paper';
import { shareLive } from './present/live_share';
import { showSlides } from './present/slides';
import { offerIdeaBank } from './quickcapture/quickcapture';
import { rememberView } from './remembered_view';
import { tellSelection } from './screen_reader';
import { followShell } from './shell_requests';
import { offerSpeedKeys } from './speed_keys';
import { guardStyleChanges } from './style_change';
import { offerTasks } from './tasks/task_tools';
import { startMeeting } from '../video_meeting/video_meeting_start_meeting';

/** What every kind of map has, one line each. */
export const sharedModules: readonly MapModule<PaperView>[] = [
  followShell,
  rememberView,
  nameAfterIdea,
  tellSelection,
  // Changing it
  editLabels,
  editByTyping,
  offerDeleting,
  offerClipboard,
  offerReactions,
  // What its items hold
  offerPanels,
  offerPictures,
  offerFiles,
  followMarks,
  // Tools around the map
  offerExport,
  showSelectionTools,
  showZoomTools,
  offerContextMenu,
  offerOptions,
  (map) => map.provide({ startMeeting: (type) => void startMeeting(map.entityManager, map.model, type) }),
  offerSpeedKeys,
  guardStyleChanges,
  // From thought to work, and to others
  offerIdeaBank,
  offerTasks,
  showSlides,
  shareLive,
];
