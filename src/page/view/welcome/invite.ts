/*
 * Collects addresses to invite, sends them in batches with an optional message and then leads on
 * to the home screen. The inner invite widget hands over people through 'event:add', and they
 * gather in #pending, which #setPending replaces as a whole and then redraws. Sending works on the
 * list as it stood at the press and reports progress through #sentCount. What went through is
 * taken out of #pending afterwards, so a further press sends the rest.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import { createEvent } from '../../base/analytics/analytics';
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { track } from '../../base/tracking/tracking';
import { setBusy } from '../../kit/busy';
import type { User } from '../../model/user';
import type { ContentView, ScreenEvents, ShellEntityManager } from '../app/contracts';
import { markAsSeen } from '../common/seen';
import { Invite as InviteWidget } from '../invite/invite';
import { drawPendingPerson } from '../members/member_template';

const maxLengthCustomMessage = 500;
/**
 * How many addresses go into one request; it is also the step by which the progress count grows.
 */
const batchSize = 20;
const addressOf = (user: User): string => user.get('email');

/** Invites people by their addresses, with a personal message, and leads on to the home screen. */
export class Invite extends View<ScreenEvents> implements ContentView {
  readonly #entityManager: ShellEntityManager;
  readonly #widget: InviteWidget;
  /**
   * Holds an address once at most, as addEmailContacts drops repeats. The array is replaced and
   * not changed in place, which a sending under way relies on.
   */
  #pending: User[] = [];
  /** While a sending is under way: how many it has got through. */
  #sentCount: number | undefined;
  /**
   * Set when a sending ends and put back to 0 when the next begins, so the error message stays
   * until then.
   */
  #failedCount = 0;

  constructor({ entityManager }: { entityManager: ShellEntityManager }) {
    super();
    this.#entityManager = entityManager;
    this.el.className = 'welcome-invite';
    // A function and not the array itself, because #pending is a new array after each change and
    // the widget would otherwise go on excluding the old one.
    const getUsersToExclude = (): User[] => this.#pending;
    this.#widget = this.addView(
      'invite',
      new InviteWidget({ entityManager, getUsersToExclude, showUsers: false, showUserGroups: false }),
    );
    this.#widget.on('event:add', (users, source) => {
      if (source === 'google') track('welcome invite members [google contacts finished]', { count: users.length });
      if (source === 'csv') track('welcome invite members [upload csv contacts finished]', { count: users.length });
      this.addEmailContacts(users);
    });
    this.#widget.on('view:google-contacts-opened', () => track('welcome invite [google contacts]'));
    this.#widget.render();
    this.#widget.focus();
    track('OB view [invite to HV]');
  }

  addEmailContacts(users: readonly User[]): void {
    const all = [...this.#pending, ...users];
    // Keeps a person only at the first place where the address occurs: a, b joined by b, c gives
    // a, b, c. Addresses are compared exactly, so a difference in case makes two entries.
    this.#setPending(all.filter((user, at) => all.findIndex((other) => addressOf(other) === addressOf(user)) === at));
  }

  override render(): this {
    super.render();
    const button = this.el.querySelector<HTMLElement>('.invite-users');
    // Comes after the draw, since the button must exist first. A count of 0 means that the first
    // batch is under way, hence the comparison with undefined.
    if (button) setBusy(button, this.#sentCount !== undefined);
    return this;
  }

  protected override template(): TemplateResult {
    const skip = (): void => {
      track('OB skip [invite to HV]');
      this.markAsSeen();
    };
    return html`<img src=${new URL('../../assets/art/letter.svg', import.meta.url).href} alt="" />
      <h1>${i18n.getSingular('Invite your teammates')}</h1>
      <p class="muted">
        ${i18n.getSingular('People you invite become your contacts: share boards, assign tasks and chat with them.')}
      </p>
      ${this.slot('invite')} ${this.#pending.length ? this.#drawPending() : nothing}
      ${this.#failedCount ? html`<p class="messages error" role="alert">${wordFailure(this.#failedCount)}</p>` : nothing}
      <div class="field">
        <label for="invite-message">${i18n.getSingular('Personal message (optional)')}</label>
        <textarea id="invite-message" class="input" dir="auto" maxlength=${maxLengthCustomMessage}></textarea>
      </div>
      <p class="members-tip small">
        <i class="icon-help"></i>
        <span
          ><strong>${i18n.getSingular('ZuvoTip')}:</strong>
          ${i18n.getSingular('You can paste up to {{count}} addresses at once.', { count: conf.MAX_ALLOWED_PASTED_EMAILS })}</span
        >
      </p>
      <footer @mousedown=${(event: Event) => this.#pending.length && event.preventDefault()}>
        <button type="button" class="btn btn-quiet dismiss" @click=${skip}>${i18n.getSingular('Not now')}</button>
        <button
          type="button"
          class="btn btn-primary invite-users"
          ?disabled=${!this.#pending.length && this.#sentCount === undefined}
          @click=${() => void this.onClickInviteUsers()}
        >
          ${this.#wordButton()}
        </button>
      </footer>`;
  }

  #drawPending(): TemplateResult {
    // Shared by both ways to remove: one person's button keeps all others, and "Remove all" keeps
    // nobody. Focus goes back to the widget, as the pressed button may vanish with the redraw.
    const keep = (isKept: (user: User) => boolean): void => {
      this.#setPending(this.#pending.filter(isKept));
      this.#widget.focus();
    };
    return html`<div class="pending-area">
      <ul class="pending-people" aria-label=${i18n.getSingular('People to add')}>
        ${this.#pending.map((user) => drawPendingPerson(user, { onRemove: () => keep((other) => other !== user) }))}
      </ul>
      <button type="button" class="btn btn-quiet small delete-all" @click=${() => keep(() => false)}>
        ${i18n.getSingular('Remove all')}
      </button>
    </div>`;
  }

  #wordButton(): string {
    const count = this.#pending.length;
    // During the first batch the count is 0, which is falsy, so the button keeps its "Send"
    // wording until one batch is through.
    if (this.#sentCount)
      return i18n.getPlural('1 invite sent ...', '{{count}} invites sent ...', { count: this.#sentCount });
    return count
      ? i18n.getPlural('Send 1 Invite', 'Send {{count}} Invites', { count })
      : i18n.getSingular('Send Invites');
  }

  #setPending(users: User[]): void {
    this.#pending = users;
    // The widget asks for the people to exclude through getUsersToExclude, so it is refreshed
    // after #pending has its new value.
    this.#widget.refreshSelectize();
    this.requestRender();
  }

  /** Afterwards the list holds what has failed, and what was added meanwhile. */
  async onClickInviteUsers(): Promise<void> {
    // Comes before the list is read, so that anything this call adds to #pending is sent as well.
    if (!this.#widget.takeTyped()) return;
    const people = this.#pending;
    const maxInvites = conf.MAX_ALLOWED_INVITES;
    // The button stays enabled while a sending runs, so a second press has to be stopped here.
    if (!people.length || this.#sentCount !== undefined) return;
    if (people.length > maxInvites) {
      const text =
        'You cannot invite more than {{maxInvites}} emails. You are trying to add {{numEmails}} emails. Please remove some emails and try again.';
      // Too long a list is refused as a whole; nothing is sent and the list stays for the user to
      // shorten.
      return Alert.warn(i18n.getSingular(text, { maxInvites, numEmails: people.length }));
    }
    createEvent({ type: 'INVITE_USERS', data: { numberInvited: people.length } });
    // Read once before the loop, so all batches carry the same message even if the field is edited
    // meanwhile. Spaces at the ends are cut first and don't count towards the limit.
    const customInviteMessage = (this.el.querySelector<HTMLTextAreaElement>('#invite-message')?.value ?? '')
      .trim()
      .slice(0, maxLengthCustomMessage);
    const invited = new Set<User>();
    this.#failedCount = 0;
    // The batches go one after another: 45 people give starts at 0, 20 and 40, with 20, 20 and 5
    // addresses. A failed batch doesn't stop the rest, but a user who is gone does.
    for (let sent = 0; sent < people.length && this.#entityManager.user; sent += batchSize) {
      // Counts what has been tried, failed batches included.
      this.#sentCount = sent;
      this.requestRender();
      const batch = people.slice(sent, sent + batchSize);
      const request = { contactEmails: batch.map(addressOf), customInviteMessage };
      const status = await new Promise((resolve) =>
        this.#entityManager.getAPI().addUserContacts(request, (answer) => resolve(answer.status)),
      );
      // A batch succeeds or fails as a whole, and any status but 204 leaves its people out of
      // `invited`.
      if (status === 204) for (const user of batch) invited.add(user);
    }
    this.#sentCount = undefined;
    // People whose batch was not sent because the user was gone count as failed too. With 45
    // people and one full batch refused, this is 45 - 25 = 20.
    this.#failedCount = people.length - invited.size;
    if (!this.#failedCount) track('invite contact', { count: people.length });
    // The user may have left the screen during the sending. There is no list to redraw then, so a
    // failure is told in an alert and no further navigation happens.
    if (this.isRemoved)
      return this.#failedCount ? Alert.error(i18n.getSingular('Some invites could not be sent.')) : undefined;
    // Filters the current list and not `people`, which keeps those added while the sending ran.
    this.#setPending(this.#pending.filter((user) => !invited.has(user)));
    if (!this.#pending.length && !this.#failedCount) this.markAsSeen(true);
  }

  /**
   * The call inside goes to the imported function of the same name, not to this method. `invited`
   * travels with the request for the home screen and is true after a sending that left nothing
   * over.
   */
  markAsSeen(invited = false): void {
    markAsSeen(this.#entityManager, 'WEBAPP_ONBOARDING_INVITE');
    Events.trigger('controller/load/view', 'all', { invited });
  }
}

const wordFailure = (count: number): string =>
  i18n.getPlural(
    'There was a problem inviting {{count}} of the emails. The {{count}} email that failed has been left in the list above so you can try inviting it again.',
    'There was a problem inviting {{count}} of the emails. The {{count}} emails that failed have been left in the list above so you can try inviting them again.',
    { count },
  );
