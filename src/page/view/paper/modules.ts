import { offerContextMenu } from './context_menu';
import type { MapModule } from './contracts';
import { showZoomTools } from './footer/scroller_tools';
import { offerOptions } from './header/more_options';
import { showSelectionTools } from './multiselect_toolbar';
import { offerClipboard } from './edit/clipboard';
import { editByComposing } from './edit/composing';
import { offerDeleting } from './edit/deleting';
import { editLabels } from './edit/label_editing';
import { offerReactions } from './edit/reactions';
import { nameAfterIdea } from './naming';
import type { PaperView } from './paper';
import { rememberView } from './remembered_view';
import { tellSelection } from './screen_reader';
import { followShell } from './shell_requests';
import { offerSpeedKeys } from './speed_keys';
import { guardStyleChanges } from './style_change';

/** What every kind of map has, one line each. */
export const sharedModules: readonly MapModule<PaperView>[] = [
  followShell,
  rememberView,
  nameAfterIdea,
  tellSelection,
  // Changing it
  editLabels,
  editByComposing,
  offerDeleting,
  offerClipboard,
  offerReactions,
  // Tools around the map
  showSelectionTools,
  showZoomTools,
  offerContextMenu,
  offerOptions,
  offerSpeedKeys,
  guardStyleChanges,
];
