/*
 * Draws a field in which people are chosen, with buttons for the other ways of choosing them. Text
 * that is typed or pasted becomes an Offer, as the entries of the list are already, and goes
 * through #addOffer; the CSV and Google windows hand their users straight to #add. There all ways
 * meet: the host is told by 'event:add', and only then is the list built anew, because the host
 * decides who is left out of it. The error mark is shared by the field and the message below it,
 * and changes through #mark.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { hasAbility } from '../../base/abilities';
import { Alert } from '../../base/alert/alert';
import { conf } from '../../base/conf';
import { findMistypedEmails, splitTextToEmails } from '../../base/email/email';
import { slot } from '../../base/halvoran/slot';
import { View } from '../../base/halvoran/view';
import { openDialog } from '../../base/overlay/dialog';
import { announce } from '../../kit/announce';
import { TokenInput } from '../../kit/token_input';
import type { User } from '../../model/user';
import { UserGroup } from '../../model/user_group';
import type { ShellEntityManager } from '../app/contracts';
import type { InviteContent } from '../app/dialogs';
import { drawTeamFace } from '../avatar/team_face_template';
import type { AnyBoard } from '../board/kinds';
import { Contacts } from '../google/contacts';
import { addressUser, isAddress } from '../members/invites';
import { drawPerson } from '../members/member_template';
import { openPublicSharing } from '../public_sharing/button';
import { InviteCSVUpload } from './invite_csv_upload';
import { InviteWindow } from './invite_window';
import { findOffers, type Offer, type OfferOptions } from './offers';

/**
 * Pasted and typed addresses count as 'field', just as entries picked from the list do.
 */
export type InviteSource = 'field' | 'csv' | 'google';

export interface InviteOptions extends OfferOptions {
  entityManager: ShellEntityManager;
  model?: AnyBoard | UserGroup | undefined;
}

interface InviteEvents {
  /** People were chosen, in whatever way. The host drops those whom it has already. */
  'event:add': [users: readonly User[], source: InviteSource];
  'view:google-contacts-opened': [];
}

const examples = 'lena@example.org, olga@example.org';

/** Chooses people: contacts, teams, addresses and files of addresses. It adds nobody itself. */
export class Invite extends View<InviteEvents> {
  readonly #field: TokenInput<Offer>;
  #hasError = false;

  constructor(private readonly options: InviteOptions) {
    super();
    const { entityManager, model } = options;
    this.el.className = 'invite-widget';
    const isTemplate = model && !(model instanceof UserGroup) && model.isTypeTemplate();
    const lead = isTemplate
      ? i18n.getSingular('Share by email address e.g. ')
      : i18n.getSingular('Invite by email address e.g. ');
    this.#field = new TokenInput<Offer>({
      options: findOffers(options),
      groups: [
        { id: 'contact', label: i18n.getSingular('Contacts') },
        { id: 'user_group', label: i18n.getSingular('Groups') },
      ],
      placeholder: lead + examples,
      label: i18n.getSingular('Name or email address'),
      keepsNone: true,
      row: drawOffer,
      create: { make: offerTyped, isOnBlur: true },
    });
    this.#field.input.id = 'add-member-from-contact-or-email';
    this.#field.on('add', (_id, offer) => this.#addOffer(offer));
    this.#field.on('type', () => this.#mark(false));
    this.own(() => this.#field.destroy());
    // Listening in the capture phase, the wrapper gets the paste before anything inside it does,
    // so #onPaste decides first what becomes of the text.
    this.listenToDom(this.#field.el, 'paste', (event) => this.#onPaste(event), { capture: true });

    const refresh = (): void => this.refreshSelectize();
    if (entityManager.user) this.listenTo(entityManager.user, 'change:contacts', refresh);
    this.listenTo(entityManager.getCollection('USER'), 'settled', ({ added }) => added.length && refresh());
    this.listenTo(entityManager.getCollection('USER_GROUP'), 'settled', refresh);
  }

  /** Asks the host anew whom to leave out. */
  refreshSelectize(): void {
    this.#field.setOptions(findOffers(this.options));
  }

  focus(): void {
    this.focusSoon(() => this.#field.input);
  }

  /** Takes the addresses that are still in the field. False when something else stands there, which is then marked. */
  takeTyped(): boolean {
    const { input } = this.#field;
    if (!input.value.trim()) return true;
    const offer = offerTyped(input.value);
    this.#field.close();
    if (!offer) {
      this.#mark(true);
      this.focus();
      return false;
    }
    // Emptied first, because #addOffer puts what is mistyped behind whatever the field still
    // holds; the whole text would otherwise stand there again.
    input.value = '';
    this.#addOffer(offer);
    // False here doesn't mean that nothing was added: the good addresses have gone to the host,
    // and just the mistyped rest is left in the field.
    return !offer.mistyped?.length;
  }

  /** What can't be an address stays in the field, to be mended: its person would be missing unnoticed. */
  #addOffer({ users, mistyped = [] }: Offer): void {
    // #add clears the mark, so the mark for mistyped parts can be set only afterwards. A handler
    // of the event may also have removed this view, and then the rest is skipped.
    this.#add(users, 'field');
    if (this.isRemoved || !mistyped.length) return;
    const { input } = this.#field;
    // With "Ann" in the field and "bob@" mistyped this gives "Ann, bob@"; an empty field adds no
    // leading comma.
    input.value = [input.value.trim(), ...mistyped].filter(Boolean).join(', ');
    this.#mark(true);
  }

  /**
   * Keeps the flag, the input's aria-invalid and the drawn message in step; null takes the
   * attribute away.
   */
  #mark(hasError: boolean): void {
    this.#hasError = hasError;
    this.#field.input.ariaInvalid = hasError ? 'true' : null;
    this.render();
  }

  #add(users: readonly User[], source: InviteSource): void {
    // Set on the user objects themselves before the event, so that its handlers find it there.
    for (const user of users) user.marks.isContact = !isAddress(user);
    this.#mark(false);
    // Must come before the refresh: findOffers asks the host whom to exclude, and the host learns
    // of these users here.
    this.trigger('event:add', users, source);
    if (this.isRemoved) return;
    this.refreshSelectize();
    announce(i18n.getPlural('1 person chosen', '{{count}} people chosen', { count: users.length }));
  }

  /** Whatever else stands between pasted addresses is dropped. A text without any is searched for. */
  #onPaste(event: ClipboardEvent): void {
    const offer = offerTyped(event.clipboardData?.getData('text') ?? '');
    if (!offer) return;
    // Reached only with at least one address. Otherwise the browser inserts the text as usual, and
    // it serves as a search.
    event.preventDefault();
    const maxEmails = conf.MAX_ALLOWED_PASTED_EMAILS;
    this.#field.close();
    // Exactly maxEmails still pass. One more, and the whole paste is refused: nobody is added and
    // the text isn't inserted either.
    if (offer.users.length <= maxEmails) return this.#addOffer(offer);
    Alert.warn(
      i18n.getSingular(
        'You cannot add more than {{maxEmails}} emails in one go. You are trying to add {{numEmails}} emails',
        { maxEmails, numEmails: offer.users.length },
      ),
    );
  }

  #openWindow(title: string, content: InviteContent, source: InviteSource): void {
    // Binds the source, which the window and its content don't know.
    const add = (users: readonly User[]): void => this.#add(users, source);
    void openDialog(this.replaceView('invite-modal', new InviteWindow({ title, content, add })));
  }

  #openCsv(): void {
    this.#openWindow(i18n.getSingular('Upload CSV to Invite friends & colleagues'), new InviteCSVUpload(), 'csv');
  }

  #openGoogleContacts(): void {
    const { entityManager, getUsersToExclude } = this.options;
    const emailsToExclude = getUsersToExclude?.().map((user) => user.get('email'));
    const title = i18n.getSingular('Invite friends & colleagues from Google Contacts');
    this.trigger('view:google-contacts-opened');
    this.#openWindow(title, new Contacts({ entityManager, emailsToExclude }), 'google');
  }

  protected override template(): TemplateResult {
    return html`${slot(this.#field.el)}
      ${
        this.#hasError
          ? html`<p class="error-message text-danger" role="alert">
              ${i18n.getSingular('Choose somebody from the list, or type a whole email address.')}
            </p>`
          : nothing
      }
      <div class="invite-sources">
        ${
          hasAbility('GOOGLE_CONTACTS')
            ? html`<button
                type="button"
                class="btn btn-quiet small invite-google-contacts"
                @click=${() => this.#openGoogleContacts()}
              >
                <i class="icon-contacts"></i>${i18n.getSingular('Google contacts')}
              </button>`
            : nothing
        }
        <button type="button" class="btn btn-quiet small invite-csv-upload" @click=${() => this.#openCsv()}>
          <i class="icon-file"></i>${i18n.getSingular('CSV file')}
        </button>
        ${this.#drawPublicLink()}
      </div>`;
  }

  #drawPublicLink(): TemplateResult | typeof nothing {
    const { model, entityManager } = this.options;
    // Asks whether the property is there, not what it holds, so a board that isn't public yet gets
    // the button too.
    if (!model || !('isPublic' in model)) return nothing;
    return html`<button
      type="button"
      class="btn btn-quiet small template-public-share"
      @click=${() => void openPublicSharing({ model, entityManager })}
    >
      <i class="icon-public"></i>${i18n.getSingular('Public link')}
    </button>`;
  }
}

/** From "Ann <ann@x.com>" and "ann@x.com please" only the address counts. */
function offerTyped(text: string): Offer | undefined {
  const emails = splitTextToEmails(text);
  const name = emails.join(', ');
  return name ? { id: name, name, users: emails.map(addressUser), mistyped: findMistypedEmails(text) } : undefined;
}

function drawOffer({ name, users, team }: Offer): TemplateResult {
  const [user] = users;
  // Only a team gets a note, as its name doesn't tell how many of its members would be added.
  const note =
    team && i18n.getPlural('1 member will be added', '{{count}} members will be added', { count: users.length });
  return html`${team ? drawTeamFace(team) : user && drawPerson(user)}
    <span class="invite-offer">
      <bdi class="clip" title=${name}>${name}</bdi>
      ${note ? html`<span class="small muted">${note}</span>` : nothing}
    </span>`;
}
