import type { View } from '../../base/halvoran/view';
import type { User } from '../../model/user';
import { Settings } from '../widgets/settings';
import type { ShellEntityManager } from './contracts';

/** What the asking screen gives, with what every dialog needs. */
export type DialogOptions = Readonly<Record<string, unknown>> & { readonly entityManager: ShellEntityManager };
/** Makes a dialog. Drawing it shows it; "view:closed" carries its result. */
export type DialogMaker = (options: DialogOptions) => View;

export type DialogName =
  | 'settings'
  | 'taskCreate'
  | 'groupCreate'
  | 'groupEdit'
  | 'projectCreate'
  | 'paperCreate'
  | 'projectBoardCreate'
  | 'projectViewPicker'
  | 'tavorellProjectImport'
  | 'tavorellFileImport'
  | 'tavorellCloudImport'
  | 'jitsiMeetingWindow'
  | 'googleDrivePicker'
  | 'completedTasksAchievement';

/** Every dialog that the shell opens for others. A feature that builds one adds it here; until then a plain notice shows. */
export type DialogMakers = Readonly<Partial<Record<DialogName, DialogMaker>>>;
export const dialogs: DialogMakers = {
  settings: (options) => new Settings(options),
};

/** A way to choose many people at once. */
export type InviteContent = View<{ 'event:addContacts': [contacts: readonly User[]] }>;
export const inviteContents: Readonly<
  Partial<Record<'googleContacts' | 'csvUpload', (options: DialogOptions) => InviteContent>>
> = {};

/** Draws into the sheet by itself. */
export type SketchView = View<{ 'view:close': []; 'view:save': [drawing: unknown, image: unknown] }>;
export type SketchMaker = (options: { contentContainer: HTMLElement }) => SketchView;
export const sketch: { make?: SketchMaker } = {};
