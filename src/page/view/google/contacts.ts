/*
 * Loads the person's Google contacts and lets several be chosen as people to invite. The request
 * starts on construction, and its answer becomes either a list of users or a waiting state, which
 * the template tells apart by whether it is an array. Ticks are kept in a set beside the list.
 * Adding hands the chosen users to the owner and then reports the view as closed.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { i18n } from '../../../shared/i18n/current';
import { sortedByName } from '../../base/halvoran/sorting';
import { View } from '../../base/halvoran/view';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import { User } from '../../model/user';
import type { Google } from '../../sync/api/google';
import { drawFace } from '../avatar/face_template';
import { drawWaiting, type Waiting, waitingAfter } from './connection';

export interface ContactsOptions {
  entityManager: { getGoogle(): Pick<Google, 'getGoogleContacts'> };
  /** Those who are there already. */
  emailsToExclude?: readonly string[] | undefined;
}

const plain = (email: string | undefined): string => email?.trim().toLowerCase() ?? '';

/** As people to invite, each address once, by name. */
function readContacts(contacts: readonly { email?: string; fullname?: string }[], excluded: readonly string[]): User[] {
  // Starting with the excluded addresses lets one set drop both those and repeats, of which the
  // first wins.
  const seen = new Set(excluded.map(plain));
  const people = contacts.flatMap((contact) => {
    const email = plain(contact.email);
    const fullname = contact.fullname || email.split('@')[0];
    if (!email || !fullname || seen.has(email)) return [];
    seen.add(email);
    const user = new User({ email, fullname });
    user.marks.isEmailInvite = true;
    return user;
  });
  return sortedByName(people, (user) => user.get('fullname'));
}

/** The person's Google contacts, of which several can be chosen. It stands in the dialog of its owner. */
export class Contacts extends View<{ 'event:addContacts': [contacts: readonly User[]] }> {
  /**
   * Holds the user objects themselves, not addresses. Each answer creates new objects, so an entry
   * matches only the list it was ticked in.
   */
  readonly #chosen = new Set<User>();
  #shown: Waiting | User[] = { kind: 'loading' };
  #abort: (() => void) | undefined;

  constructor(private readonly options: ContactsOptions) {
    super();
    this.el.className = 'google-contacts';
    this.#ask();
  }

  protected override template(): TemplateResult {
    const shown = this.#shown;
    if (!Array.isArray(shown)) return drawWaiting(this, shown, () => this.#ask());
    const add = (): void => {
      // Filtering the list keeps its order by name, whatever the order of the ticks. The owner
      // hears of the contacts before it hears of the closing.
      this.trigger(
        'event:addContacts',
        shown.filter((user) => this.#chosen.has(user)),
      );
      this.trigger('view:closed');
    };
    return html`${shown.length ? nothing : html`<div class="empty no-contacts"><p>${i18n.getSingular('No contacts to invite')}</p></div>`}
      <ul class="contacts">
        ${shown.map((user) => this.#drawContact(user))}
      </ul>
      <footer>
        <button type="button" class="btn btn-quiet google-contacts-cancel" @click=${() => this.trigger('view:closed')}>
          ${i18n.getSingular('Cancel')}
        </button>
        <button type="button" class="btn btn-primary google-contacts-add" ?disabled=${!this.#chosen.size} @click=${add}>
          ${i18n.getSingular('Add')}
        </button>
      </footer>`;
  }

  #drawContact(user: User): TemplateResult {
    const toggle = (): void => {
      // Deleting returns false for a user who was not in the set, and only then is the user added.
      if (!this.#chosen.delete(user)) this.#chosen.add(user);
      this.render();
    };
    // The browser changes the checkbox before the set changes, so live compares with the actual
    // state of the element instead of the last value drawn.
    return html`<li class="google-contact" data-email=${user.get('email')}>
      <label class="row">
        <input type="checkbox" class="check" .checked=${live(this.#chosen.has(user))} @change=${toggle} />
        ${drawFace(user, { size: 32, isDecorative: true })}
        <span class="main">
          <strong class="clip" dir="auto" title=${user.getDisplayName()}>${user.getDisplayName()}</strong>
          <span class="small clip" title=${user.get('email')}>${user.get('email')}</span>
        </span>
      </label>
    </li>`;
  }

  #ask(): void {
    const { entityManager, emailsToExclude = [] } = this.options;
    this.#abort?.();
    this.#shown = { kind: 'loading' };
    this.requestRender();
    sendWebEvent('Project', 'Google Contacts');
    const request = entityManager.getGoogle().getGoogleContacts(({ body }) => {
      const { contacts, authorizeUrl } = body ?? {};
      // An address for consent outweighs contacts sent along with it. An empty list is still an
      // answer and shows the sentence for no contacts, not the failure.
      this.#shown = contacts && !authorizeUrl ? readContacts(contacts, emailsToExclude) : waitingAfter(authorizeUrl);
      this.requestRender();
    });
    this.#abort = this.own(() => request.abort());
  }
}
