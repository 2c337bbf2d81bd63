import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { escapeHtml } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import { hasAbility } from '../../base/abilities';
import { Alert } from '../../base/alert/alert';
import { Cache } from '../../base/cache/cache';
import { conf } from '../../base/conf';
import { findMistypedEmails, splitTextToEmails } from '../../base/email/email';
import { slot } from '../../base/halvoran/slot';
import { View } from '../../base/halvoran/view';
import { openDialog } from '../../base/overlay/dialog';
import { EndMark } from '../../kit/end_mark';
import { Discussion } from '../../model/discussion';
import type { User } from '../../model/user';
import type { ShellEntityManager } from '../app/contracts';
import type { InviteContent } from '../app/dialogs';
import { followFaces } from '../avatar/face_template';
import { onSubmit, typedIn } from '../common/dialog_parts';
import { signedInUser } from '../common/signed_in';
import { drawTool } from '../common/tool_button';
import { followChat } from '../discussion/rights';
import { Contacts } from '../google/contacts';
import { InviteCSVUpload } from '../invite/invite_csv_upload';
import { InviteWindow } from '../invite/invite_window';
import { isAddress } from '../members/invites';
import { ChatName, renameChat } from './chat_name';
import { ChatAvatar } from './edit/avatar';
import { getPlaceholderChatName, MemberDraft } from './edit/draft';
import { countOffers, drawMembers, drawOffers, findOffers, type ListsOptions, type Offers } from './edit/lists';
import { createChat, resolvePeople, writeMembers } from './edit/writes';

export interface ChatEditOptions {
  entityManager: ShellEntityManager;
  /** None for a new chat. */
  model?: Discussion | undefined;
}

/** So many people, teams and chats are drawn, and as many more whenever their end comes near. */
const rowsAtOnce = 100;

/** Starts a chat, or changes the members, name and picture of one. Members wait for the button; name and picture of a stored chat don't. */
export class Edit extends View<{ 'event:open': [discussionId: string] }> {
  readonly #draft: MemberDraft;
  readonly #name = this.addView('name', new ChatName());
  readonly #avatar: ChatAvatar;
  readonly #progress = Object.assign(document.createElement('span'), { className: 'progress', hidden: true });
  readonly #end = new EndMark(this, () => {
    this.#reach += rowsAtOnce;
    this.render();
  });
  #reach = rowsAtOnce;
  #offers: readonly Offers[] = [];
  #typed = '';
  #newName = '';
  #isStarting = false;

  constructor(private readonly options: ChatEditOptions) {
    super();
    const { entityManager, model } = options;
    const redraw = (): void => this.requestRender();
    this.el.className = 'chat-edit';
    this.#draft = new MemberDraft(entityManager, model);
    this.#progress.append(Object.assign(document.createElement('i'), { className: 'progress-bar' }));
    this.#avatar = this.addView(
      'avatar',
      new ChatAvatar({
        entityManager,
        model: model ?? new Discussion(),
        isNewGroup: !model,
        avatarUploadProgressEl: this.#progress,
        getPerson: () => this.#person,
      }),
    );
    this.#name.on('toggle', redraw);
    this.#name.on('save', (name) => (model ? renameChat(entityManager, model, name) : (this.#newName = name.trim())));
    if (model) followChat(this, entityManager, model, () => this.#change(() => this.#draft.reconcile()));
    followFaces(this, entityManager, redraw);
    this.listenTo(entityManager.getCollection('USER_GROUP'), 'settled', redraw);
    this.listenTo(signedInUser(entityManager), 'change:contacts', redraw);
    this.listenToDom(this.el, 'keydown', (event) => this.#onKeyDown(event));
    this.#focus();
  }

  override render(): this {
    this.#avatar.render();
    this.#offers = findOffers(this.#lists);
    super.render();
    this.#end.watch(countOffers(this.#offers) > this.#reach);
    return this;
  }

  protected override template(): TemplateResult {
    const { entityManager: store, model } = this.options;
    const lists = this.#lists;
    const title = this.#title;
    const canEditName = model ? model.isGroupDiscussion() : !this.#person;
    const name = model ? model.get('name') : this.#newName;
    return html`<header role="none" class="chat-header">
        ${this.slot('avatar')}
        <div class="titles">
          ${canEditName ? this.#name.show(title, name) : html`<h2 class="clip" title=${title}><bdi>${title}</bdi></h2>`}
          ${canEditName && !name && !this.#name.isOpen ? html`<button type="button" class="link small" @click=${() => this.#name.open()}>${i18n.getSingular('Name the chat')}</button>` : nothing}
        </div>
        ${this.#name.isOpen && canEditName ? nothing : drawTool('close', i18n.getSingular('Close'), () => this.trigger('view:closed'), { className: 'close-btn' })}
      </header>
      <div class="people-sheet">
        ${this.#progress}${this.#drawInput()}
        <div class="chat-edit-lists" ?inert=${this.#isStarting} @click=${(event: MouseEvent) => this.#onPick(event)}>
          ${drawMembers(lists)}
          ${model?.getParent(store)?.hasMemberDeletePermission() ? html`<p class="small muted board-notice">${i18n.getSingular('People you add or remove here also join or leave the board.')}</p>` : nothing}
          ${drawOffers(this.#offers, this.#reach)}${slot(this.#end.el)}
        </div>
        ${this.#drawFooter()}
      </div>`;
  }

  get #lists(): ListsOptions {
    return {
      store: this.options.entityManager,
      draft: this.#draft,
      isEditing: this.options.model !== undefined,
      searchText: this.#typed.trim(),
      change: (run) => this.#change(run),
      open: (id) => this.trigger('event:open', id),
    };
  }

  /** The other one, while it is or would be a chat of two. */
  get #person(): User | undefined {
    const { entityManager, model } = this.options;
    if (model) return model.isOneToOneDiscussion() ? model.getOtherMember(entityManager) : undefined;
    return this.#draft.picks.length === 1 ? this.#draft.picks[0] : undefined;
  }

  get #title(): string {
    const { entityManager, model } = this.options;
    const { picks, members, isChanged } = this.#draft;
    if (model && (model.get('name') || model.isBoardDiscussion() || !isChanged))
      return model.getDiscussionName(entityManager).name;
    if (!model && !this.#person && this.#newName) return this.#newName;
    const own = !model && picks.length > 1 ? [signedInUser(entityManager)] : [];
    return getPlaceholderChatName([...own, ...members, ...picks].map((user) => user.getDisplayName()));
  }

  #drawInput(): TemplateResult {
    const label = this.options.model
      ? i18n.getSingular('Enter email or contact name')
      : i18n.getSingular('Enter an email, contact or group chat name');
    const onPaste = (event: ClipboardEvent): void => {
      const pasted = event.clipboardData?.getData('text') ?? '';
      const emails = splitTextToEmails(pasted);
      if (!emails.length) return;
      event.preventDefault();
      const all = [this.#typed.trim(), ...emails, ...findMistypedEmails(pasted)];
      this.#change(() => (this.#typed = all.filter(Boolean).join(', ')));
    };
    return html`<form class="chat-edit-input" ?inert=${this.#isStarting} @submit=${onSubmit(() => this.#addTyped())}>
      <div class="search-field">
        <i class="icon-search"></i>
        <input
          class="input"
          autocomplete="off"
          placeholder=${label}
          aria-label=${label}
          .value=${live(this.#typed)}
          @input=${(event: Event) => this.#onType(typedIn(event))}
          @paste=${onPaste}
        />
      </div>
      ${splitTextToEmails(this.#typed).length ? html`<button class="btn add-member">${i18n.getSingular('Add')}</button>` : nothing}
    </form>`;
  }

  #drawFooter(): TemplateResult {
    const { entityManager, model } = this.options;
    const { picks, members, isChanged } = this.#draft;
    const google = (): void => {
      const emailsToExclude = [...members, ...picks].map((user) => user.get('email'));
      this.#invite(
        i18n.getSingular('Invite friends & colleagues from Google Contacts'),
        new Contacts({ entityManager, emailsToExclude }),
      );
    };
    const csv = (): void =>
      this.#invite(i18n.getSingular('Upload CSV to Invite friends & colleagues'), new InviteCSVUpload());
    const done = (chat: Discussion): void => {
      if (!this.#takeAddresses()) return;
      writeMembers(entityManager, chat, this.#draft);
      this.trigger('view:closed');
    };
    const buttons = model
      ? html`<button type="button" class="btn btn-quiet" @click=${() => this.trigger('view:closed')}>
            ${i18n.getSingular('Cancel')}
          </button>
          <button type="button" class="btn btn-primary" @click=${() => done(model)}>
            ${i18n.getSingular('Done')}
          </button>`
      : html`<button
          type="button"
          class="btn btn-primary start-chat ${this.#isStarting ? 'busy' : ''}"
          @click=${() => void this.#start()}
        >
          ${picks.length > 1 ? i18n.getSingular('Create group chat') : i18n.getSingular('Start chat')}
        </button>`;
    return html`${this.#isStarting && picks.some(isAddress) ? html`<p class="small muted waiting" role="status">${i18n.getSingular('Inviting somebody new takes a connection. The chat opens as soon as that is done.')}</p>` : nothing}
      <footer>
        <span class="sources">
          ${hasAbility('GOOGLE_CONTACTS') ? drawTool('contacts', i18n.getSingular('Google contacts'), google, { className: '' }) : nothing}
          <button type="button" class="btn btn-quiet" @click=${csv}>
            <i class="icon-file"></i>${i18n.getSingular('CSV file')}
          </button>
        </span>
        ${isChanged ? buttons : nothing}
      </footer>`;
  }

  #onType(text: string): void {
    this.#reach = rowsAtOnce;
    this.#change(() => (this.#typed = text));
  }

  #change(run: () => unknown): void {
    const hadFocus = this.el.contains(document.activeElement);
    run();
    this.render();
    // The pressed button may have gone with its row.
    if (hadFocus && !this.el.contains(document.activeElement)) this.#focus();
  }

  /** Whoever picks with the mouse goes on typing: the row would take a blank for a second press. */
  #onPick({ target, detail }: MouseEvent): void {
    if (!detail || !(target instanceof Element) || !target.closest('.add, .unadd')) return;
    this.#focus();
  }

  /** Whatever has been searched for gives way to the next name. */
  #focus(): void {
    const input = (): HTMLInputElement | null => this.el.querySelector('.chat-edit-input input');
    this.focusSoon(input, () => {
      input()?.focus({ preventScroll: true });
      input()?.select();
    });
  }

  /** Escape leaves what would be lost: first the text goes, and people who were chosen stay. */
  #onKeyDown(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || event.isComposing || event.defaultPrevented) return;
    if (this.#typed) this.#change(() => (this.#typed = ''));
    else if (!this.#draft.isChanged) this.trigger('view:closed');
  }

  #addTyped(): void {
    const emails = splitTextToEmails(this.#typed);
    const maxEmails = conf.MAX_ALLOWED_PASTED_EMAILS;
    if (emails.length > maxEmails) {
      return Alert.warn(
        i18n.getSingular(
          'You cannot add more than {{maxEmails}} emails in one go. You are trying to add {{numEmails}} emails',
          { maxEmails, numEmails: emails.length },
        ),
      );
    }
    if (!emails.length) return;
    // What can't be an address stays, to be mended.
    this.#typed = findMistypedEmails(this.#typed).join(', ');
    this.#change(() => this.#draft.addByEmails(emails));
  }

  /** Those that still stand in the field count, unless a sentence holds them. Answers false when a notice refuses them. */
  #takeAddresses(): boolean {
    const words = this.#typed.match(/[^\s,;]+/g);
    if (!words?.every((word) => splitTextToEmails(word).length)) return true;
    this.#addTyped();
    return !this.#typed;
  }

  #invite(title: string, content: InviteContent): void {
    const add = (users: readonly User[]): void =>
      this.#change(() => this.#draft.addByEmails(users.map((user) => user.get('email'))));
    void openDialog(this.replaceView('invite-modal', new InviteWindow({ title, content, add })));
  }

  async #start(): Promise<void> {
    if (this.#isStarting || !this.#takeAddresses()) return;
    const { entityManager } = this.options;
    const message = countOffers(this.#offers) ? '' : this.#typed.trim();
    this.#name.submit();
    this.#change(() => (this.#isStarting = true));
    const people = await resolvePeople(entityManager, this.#draft.picks);
    if (this.isRemoved) return;
    if (!people)
      Alert.error(i18n.getSingular('Not everybody could be invited. Please check the addresses and try again.'));
    const avatarUrl = people && people.length > 1 ? await this.#avatar.storeChosen() : null;
    if (this.isRemoved) return;
    if (!people || avatarUrl === undefined) return this.#change(() => (this.#isStarting = false));
    const { id } = createChat(entityManager, people, { name: this.#newName, avatarUrl });
    if (message) this.#handOver(id, message);
    this.trigger('event:open', id);
  }

  /** Words that name nobody were meant for those in the chat: they wait in its input, behind what already stands there. */
  #handOver(chatId: string, message: string): void {
    const drafts = new Cache(this.options);
    const former = drafts.getTaskAddCommentCache(chatId);
    drafts.updateTaskAddCommentCache(chatId, [former, escapeHtml(message)].filter(Boolean).join(' '));
  }
}
