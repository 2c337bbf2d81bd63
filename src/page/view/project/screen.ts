/*
 * Makes the screen of a task board and the sub-header over it from the same place. Both go through
 * boardOf, which throws when the model is not a task board.
 */
import { Project as Board } from '../../model/project';
import type { ContentView } from '../app/contracts';
import type { Place } from '../app/screens';
import { Project } from './project';
import { SubHeader } from './sub_header';

export { makeBoardHeader } from '../header/board_header';

function boardOf({ model }: Place): Board {
  if (!(model instanceof Board)) throw new Error(`No task board to show: ${model?.id}`);
  return model;
}

export const makeScreen = (place: Place): Project =>
  new Project({ ...place, model: boardOf(place), selectedTaskId: place.options.taskId });

export function makeSubHeader(place: Place, screen: ContentView | undefined): SubHeader {
  const subHeader = new SubHeader(boardOf(place), place.entityManager, place.options);
  // Gives the views of the screen access to the slots of the sub-header. With another screen or
  // none, the slots stay unshared.
  if (screen instanceof Project) screen.slots = subHeader.slots;
  return subHeader;
}
