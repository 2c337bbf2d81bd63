import type { View } from '../../base/halvoran/view';
import { lazy } from '../../base/lazy';
import type { Group } from '../../model/group';
import type { User } from '../../model/user';
import type { VideoMeeting } from '../../model/video_meeting';
import { importDialogs } from '../board/import_flow';
import type { GroupCreateOptions } from '../widgets/group/create_popover';
import { Contacts } from '../google/contacts';
import { type DriveDocument, GooglePicker } from '../google/picker';
import { makeCreateDialog, makeViewPicker } from '../board/actions';
import type { CreateRequest } from '../board/create_options';
import { InviteCSVUpload } from '../invite/invite_csv_upload';
import { Settings } from '../widgets/settings';
import type { TaskCreateOptions } from '../widgets/task/create_popover';
import {
  type AchievementOptions,
  CompletedTasksAchievement,
} from '../completed_tasks_achievement/completed_tasks_achievement';
import type { ShellEntityManager } from './contracts';

const taskCreate = lazy(() => import('../widgets/task/create_popover'));
const meetingWindow = lazy(() => import('../video_meeting/jitsi/jitsi_meeting_window'));
const groupEdit = lazy(() => import('../group/edit'));
const groupCreate = lazy(() => import('../widgets/group/create_popover'));

type Loose = Readonly<Record<string, unknown>>;

/** Every dialog that the shell opens for others, with what the asking screen gives. */
export interface DialogOptionsByName {
  settings: Loose;
  taskCreate: TaskCreateOptions;
  groupCreate: GroupCreateOptions;
  groupEdit: { model: Group };
  projectCreate: CreateRequest;
  paperCreate: CreateRequest;
  projectBoardCreate: CreateRequest;
  projectViewPicker: object;
  tavorellProjectImport: { tavorellDataId: string; showFade: boolean };
  tavorellFileImport: object;
  tavorellCloudImport: object;
  jitsiMeetingWindow: { model: VideoMeeting };
  googleDrivePicker: { onGooglePickerSelect: (document: DriveDocument) => void };
  completedTasksAchievement: AchievementOptions;
}
export type DialogName = keyof DialogOptionsByName;

/** What the asking screen gives, with what every dialog needs. */
export type DialogOptions<O = Loose> = O & { readonly entityManager: ShellEntityManager };

/** Drawing a dialog shows it; "view:closed" carries its result. A maker may first load its code. */
export type DialogMakers = {
  readonly [N in DialogName]: (options: DialogOptions<DialogOptionsByName[N]>) => View | Promise<View>;
};
export const dialogs: DialogMakers = {
  taskCreate: async (options) => new (await taskCreate.load()).CreatePopover(options),
  groupCreate: async (options) => new (await groupCreate.load()).CreatePopover(options),
  groupEdit: async (options) => new (await groupEdit.load()).Edit(options),
  // Made at once: the question for a rating looks whether it is there.
  completedTasksAchievement: (options) => new CompletedTasksAchievement(options),
  jitsiMeetingWindow: async (options) => new (await meetingWindow.load()).JitsiMeetingWindow(options),
  settings: (options) => new Settings(options),
  paperCreate: makeCreateDialog('PAPER'),
  projectCreate: makeCreateDialog('PROJECT'),
  projectBoardCreate: makeCreateDialog('PROJECT_BOARD'),
  projectViewPicker: makeViewPicker,
  tavorellFileImport: async (options) => new (await importDialogs.load()).ImportMindmaps(options),
  tavorellCloudImport: async (options) => new (await importDialogs.load()).ImportTavorellCloud(options),
  tavorellProjectImport: async (options) => new (await importDialogs.load()).Import(options),
  googleDrivePicker: (options) => new GooglePicker(options),
};

/** A way to choose many people at once. */
export type InviteContent = View<{ 'event:addContacts': [contacts: readonly User[]] }>;
export const inviteContents: Readonly<
  Record<'googleContacts' | 'csvUpload', (options: DialogOptions<Loose & { csvUploadText?: string }>) => InviteContent>
> = { googleContacts: (options) => new Contacts(options), csvUpload: (options) => new InviteCSVUpload(options) };
