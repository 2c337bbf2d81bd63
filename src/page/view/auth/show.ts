/*
 * Lays out one button for each prompt about passwords, names and terms, so that they can be looked
 * at without a running service. A press builds the prompt anew, and those that need an entity
 * manager share the one made here.
 */
import { html, render } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { MemoryStore } from '../../collection/memory_store';
import { specimen, specimens } from '../../kit/show/specimen';
import type { API } from '../../sync/api/api';
import { PublicBoardAuthPopup } from '../public/public_board_auth_popup';
import { PublicUserNamePopup } from '../public/public_user_name_popup';
import { PublicUserSignup } from '../public/public_user_signup';
import { PrivacyPolicyUpdate } from '../release_popups/privacy_policy_update';
import { TeamsTermsUpdate } from '../release_popups/teams_terms_update';
import { AuthTermsModal } from './step/account_creation/auth_terms_modal';
import { marketingEmailsText, partnerText, termsText } from './step/account_creation/texts';

/** No service stands behind this page: what is sent gets no answer. */
const entityManager = Object.assign(new MemoryStore({ fullname: 'Maya Lindqvist' }), {
  // Only these two calls exist; the cast hides that from the compiler. A prompt that calls another
  // one would throw, so it has to be added here.
  getAPI: () => ({ authenticatePublicBoard: () => undefined, updateUserName: () => undefined }) as unknown as API,
});

/**
 * The partner's terms can't be closed, offer a logout instead and don't ask about marketing; the
 * terms before a sign-up are the reverse.
 */
function askForConsent(isPartner: boolean): void {
  const modal = new AuthTermsModal({
    termsText: isPartner ? partnerText('pellbrook') : termsText(),
    marketingEmailsText: isPartner ? undefined : marketingEmailsText(),
    buttonText: isPartner ? i18n.getSingular('Continue') : i18n.getSingular('Continue to sign up'),
    closeable: !isPartner,
    showLogout: isPartner,
  });
  // Each press makes a new dialog, so both ways out have to remove it.
  modal.on('close', () => modal.remove());
  modal.on('continue', () => modal.remove());
  modal.render().modal.show();
}

/**
 * The key is the label of the button, and the order here is the order on the page.
 */
const prompts: Readonly<Record<string, () => unknown>> = {
  'Password of a public board': () =>
    new PublicBoardAuthPopup({ entityManager, entityId: 'board', entityType: 'PROJECT' }).render(),
  'Name of a visitor': () => new PublicUserNamePopup({ entityManager }).render(),
  'Sign-up of a visitor': () => new PublicUserSignup().render(),
  'Privacy policy, after two seconds': () => new PrivacyPolicyUpdate({ entityManager }).render(),
  'Terms for teams': () => new TeamsTermsUpdate({ entityManager }).render(),
  'Terms before a sign-up': () => askForConsent(false),
  'Terms of a partner': () => askForConsent(true),
};

export function show(place: HTMLElement): void {
  const buttons = Object.entries(prompts).map(
    ([name, open]) => html`<button class="btn" @click=${open}>${name}</button>`,
  );
  render(specimens(specimen('Prompts', 12, html`<div class="line">${buttons}</div>`)), place);
}
