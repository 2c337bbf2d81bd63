/*
 * Builds the consent sentences that the sign-up form and its dialogs share. Each is made by a
 * function, so the wording and the links are looked up anew at each call. The names in double
 * braces are the keys of the values passed along, so a change to one needs the same change to the
 * other.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../../shared/i18n/current';
import { hasAbility } from '../../../../base/abilities';
import { conf } from '../../../../base/conf';
import { singularMarkup } from '../../../../base/i18n/markup';
import { siteLink } from '../../../common/site_links';

/** The company that runs the service: a setting of the build. */
const operatorName = 'TALVENMARK';

const termsLink = (): TemplateResult => siteLink(i18n.getSingular('Terms & Conditions'), '/terms-and-conditions/');

/**
 * Used both by the form and by the dialog for an account elsewhere, so the two ask for the same
 * consent.
 */
export const termsText = (): TemplateResult =>
  singularMarkup(
    'I agree to the {{appName}} {{termsAndConditionsLink}}, {{licenseAgreementLink}} and {{privacyPolicyLink}}.',
    {
      appName: 'Zuvo',
      termsAndConditionsLink: termsLink(),
      licenseAgreementLink: siteLink(i18n.getSingular('License Agreement'), '/software-license-agreement/'),
      privacyPolicyLink: siteLink(i18n.getSingular('Privacy Policy'), '/privacy-policy/'),
    },
  );

/** Nothing where the service sends none of it: without the box nobody has ticked it. */
export const marketingEmailsText = (): TemplateResult | undefined =>
  hasAbility('MARKETING_EMAILS')
    ? singularMarkup(
        'Tick to receive offers, vouchers, free bonuses, how-to guides, and marketing communications. We will also immediately send you a welcome 5% discount code off all annual plans. You can change your {{emailPreferencesLink}} at any time.',
        {
          emailPreferencesLink: siteLink(
            i18n.getSingular('email preferences'),
            '/jump/account/app-and-email-notifications/',
          ),
        },
      )
    : undefined;

/**
 * An id that isn't in the configuration gets a general phrase in place of a name, so the sentence
 * stays complete. The lookup takes own keys only: an id such as 'toString' would otherwise find an
 * inherited member and not a partner.
 */
export function partnerText(partnerId = ''): TemplateResult {
  const { zuvoPartnerAssets: partners } = conf;
  // The service may know partners that this program doesn't.
  const partner = Object.hasOwn(partners, partnerId) ? partners[partnerId]?.label : undefined;
  return singularMarkup(
    "I agree to {{Talvenmark}} and {{partner}} being joint controllers of my data, according to the roles and responsibilities set out in Zuvo's {{termsAndConditionsLink}}.",
    {
      Talvenmark: html`<strong>${operatorName}</strong>`,
      partner: html`<strong>${partner ?? i18n.getSingular('the partner through whom I have my account')}</strong>`,
      termsAndConditionsLink: termsLink(),
    },
  );
}
