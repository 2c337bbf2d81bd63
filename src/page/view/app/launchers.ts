/*
 * Puts dialogs and windows into named places of the app shell, making most of them through the
 * table `app.parts.dialogs`. Requests for a full-window dialog go through `#showOverlay`, which
 * empties the place `overlay` and then calls `hold`; windows with a place of their own skip that
 * step. A maker may answer with a promise, and then the request is noted in `#coming` until the
 * view is there. What a dialog was closed with reaches a `closed` callback, which leads on to a
 * board, to another dialog or to a queued import message.
 */
import { i18n } from '../../../shared/i18n/current';
import { textIn } from '../../../shared/json';
import { hasAbility } from '../../base/abilities';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import type { View } from '../../base/halvoran/view';
import { blurBehind } from '../../base/overlay/modal';
import type { ContentId } from '../../base/router/content_id';
import type { Group } from '../../model/group';
import type { User } from '../../model/user';
import type { VideoMeeting } from '../../model/video_meeting';
import { canImportMaps } from '../board/import_flow';
import type { App } from './app';
import { type DialogName, type DialogOptionsByName as Given, inviteContents } from './dialogs';
import { InviteWindow } from '../invite/invite_window';

type Options = Readonly<Record<string, unknown>>;
type Closed = (result: Options) => void;
/**
 * `shown` runs right after the shell has taken the view; `closed` is handed to the shell together
 * with the view.
 */
interface Followers {
  shown?: (view: View) => void;
  closed?: Closed;
}

/** The people whose addresses are not to be offered. */
type ExcludedUsers = () => { readonly models: readonly { get(key: 'email'): string }[] };

export interface MemberImport {
  source: 'GOOGLE' | 'CSV';
  excludedUsers?: ExcludedUsers;
  add: AddContacts;
}
type AddContacts = (contacts: readonly User[]) => void;

/** Opens the dialogs of all features, so that they outlive the view that asked for them. */
export class Launchers {
  /** The dialogs whose code is still being loaded, by their place: the newest request wins. */
  readonly #coming = new Map<string, Promise<View>>();

  constructor(private readonly app: App) {}

  /** The overlay: one full-window dialog at a time. */
  cleanupOverlay(): void {
    // Needed even when no dialog is held yet: a view that arrives later finds that its promise is
    // no longer the one noted here, and is removed instead of shown.
    this.#coming.delete('overlay');
    this.app.removeView('overlay');
  }

  renderTaskCreate(options: Given['taskCreate']): void {
    this.#showOverlay('taskCreate', options);
  }

  renderGroupCreate(options: Given['groupCreate']): void {
    const { onGroupCreated } = options;
    // Remembered from the event until the dialog closes. If no group was created, it stays
    // undefined and `onGroupCreated` is not called.
    let created: Group | undefined;
    this.#showOverlay('groupCreate', options, {
      // The form does the listening, so the subscription belongs to the dialog and not to this
      // class.
      shown: (form) => form.listenTo(Events, 'group/created', (group) => (created = group)),
      closed: () => created && typeof onGroupCreated === 'function' && onGroupCreated(created),
    });
  }

  renderGroupEdit(group: Group): void {
    this.#showOverlay('groupEdit', { model: group });
  }

  /** An open settings dialog stays as it is. */
  renderSettingsEdit(options: Options = {}): void {
    // `hasView` knows only what is already held. A request that comes while the first dialog is
    // still loading gets through and takes over its entry in `#coming`.
    if (!this.app.hasView('settings')) this.hold('settings', 'settings', options);
  }

  // Boards

  renderProjectCreate(options: Given['projectCreate'] = {}): void {
    // The flag goes with the navigation, not to the dialog: a result with `projectId` 'p1' opens
    // 'project' with { projectId: 'p1', showProjectViewPicker: true }.
    this.#showBoardCreate('projectCreate', options, 'project', 'projectId', { showProjectViewPicker: true });
  }

  renderPaperCreate(options: Given['paperCreate'] = {}): void {
    this.#showBoardCreate('paperCreate', options, 'paper', 'paperId');
  }

  renderProjectBoardCreate(options: Given['projectBoardCreate'] = {}): void {
    this.#showBoardCreate('projectBoardCreate', options, 'project-board', 'projectBoardId');
  }

  // Maps of the other product

  /** Into a board that there is, or into a new one. Whoever cancels the new one chooses again. */
  renderTavorellProjectImport(tavorellDataId: string, showFade = true): void {
    if (!hasAbility('TAVORELL_IMPORT')) return tellNoImport();
    this.#showOverlay(
      'tavorellProjectImport',
      { tavorellDataId, showFade },
      {
        // A wish for a new board comes first, then the id of an existing one. A result with
        // neither ends the import without a message.
        closed: (result) => {
          const existing = textIn(result, 'existingProject');
          if (result['createNewProject'] === true) {
            // `#showBoardCreate` calls this after a cancel too, then without an id. The import
            // dialog is then opened again for the same data, with `showFade` false, as often as
            // the person cancels.
            const closedCallback = (projectId?: string): void => {
              if (projectId) this.sendInsertTavorellIntoProjectMessage(tavorellDataId, projectId);
              else this.renderTavorellProjectImport(tavorellDataId, false);
            };
            this.renderProjectCreate({ type: 'NORMAL', showFade: false, tavorellDataId, closedCallback });
          } else if (existing) this.sendInsertTavorellIntoProjectMessage(tavorellDataId, existing);
        },
      },
    );
  }

  renderTavorellFileImport(): void {
    if (!canImportMaps()) return tellNoImport();
    // The file dialog and the cloud dialog lead to each other: each can close with a flag that
    // asks for the other one.
    this.#showImport('tavorellFileImport', ({ showImportTavorellCloud }) => {
      if (showImportTavorellCloud === true) this.renderTavorellCloudImport();
    });
  }

  renderTavorellCloudImport(): void {
    if (!hasAbility('TAVORELL_IMPORT')) return tellNoImport();
    this.#showImport('tavorellCloudImport', ({ showImportFiles }) => {
      if (showImportFiles === true) this.renderTavorellFileImport();
    });
  }

  sendInsertTavorellIntoProjectMessage(tavorellDataId: string, destinationProjectId: string): void {
    const data = { tavorellDataId, destinationProjectId };
    this.app.entityManager.queueCustomMessage({ messageType: 'IMPORT_TAVORELL_INTO_PROJECT', data });
    Events.trigger('controller/load/view', 'project', { projectId: destinationProjectId });
  }

  // Windows of their own

  showJitsiMeetingWindow({ videoMeeting }: { videoMeeting: VideoMeeting }): void {
    // A new meeting replaces the former window, unlike the settings dialog, which stays. The place
    // has to be empty first, since `hold` removes a loaded view whose place is taken.
    this.app.removeView('jitsi-meeting-window');
    this.hold('jitsi-meeting-window', 'jitsiMeetingWindow', { model: videoMeeting });
  }

  renderGoogleDrivePicker(select: (files: unknown) => void): void {
    // While a picker is open, a second request is dropped together with its `select`, which is
    // then not called.
    if (this.app.hasView('google-drive')) return;
    this.hold('google-drive', 'googleDrivePicker', { onGooglePickerSelect: select });
  }

  // Invitations

  showInviteGoogleContacts(excludedUsers: ExcludedUsers | undefined, add: AddContacts): void {
    // The function is called here, so the addresses are those at the time of opening. Without it,
    // nobody is excluded.
    const emailsToExclude = excludedUsers?.().models.map((user) => user.get('email')) ?? [];
    const title = i18n.getSingular('Invite friends & colleagues from Google Contacts');
    this.#showInvite('googleContacts', title, { emailsToExclude }, add);
  }

  showInviteCSVUpload(add: AddContacts): void {
    const csvUploadText = i18n.getSingular(
      'To share your board with a larger group of people, upload a CSV file of email addresses and select the emails column.',
    );
    const title = i18n.getSingular('Upload CSV to Invite friends & colleagues');
    this.#showInvite('csvUpload', title, { csvUploadText }, add);
  }

  /** The members dialog asks for a way to choose many people at once. */
  importMembers({ source, excludedUsers, add }: MemberImport): void {
    // Every source but 'GOOGLE' leads to the CSV upload, which takes no notice of `excludedUsers`.
    if (source === 'GOOGLE') this.showInviteGoogleContacts(excludedUsers, add);
    else this.showInviteCSVUpload(add);
  }

  /**
   * Goes to the shell directly and not through `hold`: the window is made here, and only its
   * content comes from a table.
   */
  #showInvite(name: keyof typeof inviteContents, title: string, options: Options, add: AddContacts): void {
    this.app.removeView('invite-modal');
    const content = inviteContents[name]({ ...options, entityManager: this.app.entityManager });
    this.app.hold('invite-modal', new InviteWindow({ title, content, add }));
  }

  /**
   * `idName` serves twice, as the key that is read from the dialog's result and as the key that is
   * sent on: { paperId: 'm1' } opens 'paper' with { paperId: 'm1' }.
   */
  #showBoardCreate<N extends 'projectCreate' | 'paperCreate' | 'projectBoardCreate'>(
    name: N,
    options: Given[N],
    contentId: ContentId,
    idName: string,
    also: Options = {},
  ): void {
    const { closedCallback } = options;
    const closed: Closed = (result) => {
      const id = textIn(result, idName);
      if (id) Events.trigger('controller/load/view', contentId, { [idName]: id, ...also });
      // Runs after the navigation was triggered, and also when there is no id, so that the caller
      // learns of a cancel.
      if (typeof closedCallback === 'function') closedCallback(id);
    };
    this.#showOverlay(name, options, { closed });
  }

  #showImport(name: 'tavorellFileImport' | 'tavorellCloudImport', closed: Closed): void {
    // Waits for `shown`, so that nothing is blurred while the dialog is still loading. The view
    // owns the result of `blurBehind`.
    this.#showOverlay(name, {}, { closed, shown: (view) => view.own(blurBehind()) });
  }

  #showOverlay<N extends DialogName>(name: N, options: Given[N], followers?: Followers): void {
    this.cleanupOverlay();
    this.hold('overlay', name, options, followers);
  }

  /** Makes a dialog of the table, and has the shell hold it in the place `id` until it closes. */
  hold<N extends DialogName>(id: string, name: N, options: Given[N], { shown, closed }: Followers = {}): void {
    const { app } = this;
    // `entityManager` comes last, so no option of the same name can replace it.
    const made = app.parts.dialogs[name]({ ...options, entityManager: app.entityManager });
    const show = (view: View): void => {
      app.hold(id, view, closed);
      shown?.(view);
    };
    // A maker that answers with the view itself has its dialog held before this call returns.
    if (!(made instanceof Promise)) return show(made);
    this.#coming.set(id, made);
    void made.then((view) => {
      // Example: A and then B are requested for one place. If A arrives first, B's promise is the
      // one noted, so A is removed. If B arrives first, its entry is deleted, so A finds none and
      // is removed as well. The other two checks cover a shell that has gone and a place that was
      // filled meanwhile.
      if (this.#coming.get(id) !== made || app.isRemoved || app.hasView(id)) return view.remove();
      this.#coming.delete(id);
      show(view);
    });
  }
}

/** No button offers what the service can't do, but an address may ask for it. */
const tellNoImport = (): void =>
  Alert.info(i18n.getSingular('The service that you are signed in to does not offer this import.'));
