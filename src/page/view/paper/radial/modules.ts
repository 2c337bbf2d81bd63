import type { MapModule } from '../contracts';
import { showDepthSelector } from '../footer/depth_selector';
import type { RadialView } from '../radial';
import { showButtons } from './buttons';
import { followChanges } from './changes';
import { offerEditing } from './editing';
import { offerFocus } from './focus';
import { followKeys } from './keys';
import { takeIdeas } from './moving';
import { takeOutsideDrops } from './outside_drops';
import { followPointer } from './pointer';
import { offerImportance } from './resizing';
import { offerTour } from './tour';

/** What a radial map has besides that of every map, one line each. */
export const radialModules: readonly MapModule<RadialView>[] = [
  followChanges,
  followPointer,
  followKeys,
  offerFocus,
  offerEditing,
  offerImportance,
  takeIdeas,
  takeOutsideDrops,
  showButtons,
  showDepthSelector,
  offerTour,
];
