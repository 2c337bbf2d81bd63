import type { BoardKind } from '../../../shared/derive/permissions';
import type { SignInAnswer } from '../../../shared/protocol/routes';
import type { EntityTab } from '../entity_tab';

export type TextOption =
  | 'projectId'
  | 'paperId'
  | 'paperItemId'
  | 'projectBoardId'
  | 'projectBoardItemId'
  | 'taskId'
  | 'folderId'
  | 'userGroupId'
  | 'teamId'
  | 'userId'
  | 'discussionId'
  | 'discussionMessageId'
  | 'tavorellDataId'
  | 'projectView'
  | 'plannerView'
  | 'initialViewBy'
  | 'showOnboarding'
  | 'replayOnboarding'
  | 'prevBoardId'
  | 'prevBoardEntityId'
  | 'entityId'
  | 'entityType';

type Flag =
  | 'showProjectViewPicker'
  | 'takesFocus'
  | 'showStartAtPickerPopover'
  | 'showDueAtPickerPopover'
  | 'forceShow'
  | 'forceRender'
  | 'dontCloseEntitySidebar'
  | 'ensureEntityParentLoaded'
  | 'invited'
  /** Shown in place of what was asked for, whose address could not be gone back to. */
  | 'isRedirect';

/** The ids and names that an address can give. */
export type ContentTexts = { readonly [K in TextOption]?: string | undefined };

/** What the sign-in screens hand on to each other. */
interface SignInSteps extends Partial<Omit<SignInAnswer, 'authToken'>> {
  source?: 'LOGIN' | 'SIGNUP' | undefined;
  factor?: 'SMS' | 'APP' | undefined;
  email?: string | undefined;
  password?: string | undefined;
}

/** Everything that a request for a screen can say. */
export type ContentOptions = ContentTexts & { readonly [K in Flag]?: boolean | undefined } & Readonly<SignInSteps> & {
    /** The tab in which the details open. */
    readonly editorTabId?: EntityTab | undefined;
    readonly prevBoardType?: BoardKind | undefined;
  };

/** An option whose name is worked out. */
export const textOption = (name: TextOption, value: string | undefined): ContentTexts => ({ [name]: value });
