// What the shell makes the whiteboard screen of. It is loaded apart from the rest of the program.
import { ProjectBoard as Board } from '../../model/project_board';
import type { ContentView } from '../app/contracts';
import type { Place } from '../app/screens';
import { ProjectBoard } from './project_board';
import { SubHeader } from './sub_header';

export { makeBoardHeader } from '../header/board_header';

export function makeScreen({ model, entityManager, options }: Place): ProjectBoard {
  if (!(model instanceof Board)) throw new Error(`No whiteboard to show: ${model?.id}`);
  const { projectBoardItemId, editorTabId } = options;
  return new ProjectBoard({ model, entityManager, projectBoardItemId, editorTabId });
}

/** For members only. */
export function makeSubHeader(
  { entityManager, options }: Place,
  screen: ContentView | undefined,
): SubHeader | undefined {
  const isMember = screen instanceof ProjectBoard && screen.model.isUserMember(entityManager.user?.id);
  return isMember ? new SubHeader(screen, options) : undefined;
}
