import type { MapModule } from './contracts';
import { nameAfterIdea } from './naming';
import type { PaperView } from './paper';
import { rememberView } from './remembered_view';
import { tellSelection } from './screen_reader';
import { followShell } from './shell_requests';

/** What every kind of map has, one line each. */
export const sharedModules: readonly MapModule<PaperView>[] = [
  followShell,
  rememberView,
  nameAfterIdea,
  tellSelection,
  // Tools around the map
];
