import { offerContextMenu } from './context_menu';
import type { MapModule } from './contracts';
import { showZoomTools } from './footer/scroller_tools';
import { offerOptions } from './header/more_options';
import { showSelectionTools } from './multiselect_toolbar';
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
  // Tools around the map
  showSelectionTools,
  showZoomTools,
  offerContextMenu,
  offerOptions,
  offerSpeedKeys,
  guardStyleChanges,
];
