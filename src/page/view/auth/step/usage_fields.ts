/*
 * Draws the fields that ask how a new person will use the product, one set for work and one for
 * education, and builds the telephone number from its two parts. The templates read a
 * `UsageValues` object and never write to it; carrying input back into it is the caller's part.
 * Field names equal the keys of that object, apart from `educationType`, which is passed
 * separately. The dialling codes serve both the telephone field and `fullTelephoneNumber`, which
 * look them up by region.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { guessRegion, listDiallingCodes } from './dialling_codes';

/** What the step knows about the person; it outlives the fields that show it. */
export interface UsageValues {
  /**
   * Empty strings stand for "not answered" throughout, so no field needs a check for undefined.
   */
  companyName: string;
  companyType: string;
  companySize: string;
  jobTitle: string;
  /**
   * Holds the region, not the code, because countries can share a dialling code and the list must
   * still know which one was chosen.
   */
  diallingRegion: string;
  telephoneNumber: string;
  institutionName: string;
}

/**
 * A function, so that each caller gets an object of its own and the region is guessed from the
 * browser's languages at that moment.
 */
export const noValues = (): UsageValues => ({
  companyName: '',
  companyType: '',
  companySize: '',
  jobTitle: '',
  diallingRegion: guessRegion(navigator.languages),
  telephoneNumber: '',
  institutionName: '',
});

/** Made when drawn: the language is known only after this module is loaded. */
export const companyTypes = (): Readonly<Record<string, string>> => ({
  ARCHITECTURE: i18n.getSingular('Architecture'),
  AUTOMOTIVE: i18n.getSingular('Automotive'),
  BANKING: i18n.getSingular('Banking'),
  COMPUTERS_AND_IT: i18n.getSingular('Computers and I.T.'),
  CONSTRUCTION: i18n.getSingular('Construction'),
  FINANCE_OR_ACCOUNTING: i18n.getSingular('Finance/Accountancy'),
  HUMAN_RESOURCES: i18n.getSingular('Human resources'),
  GOVERNMENT: i18n.getSingular('Government'),
  HEALTH: i18n.getSingular('Health'),
  LEGAL: i18n.getSingular('Legal'),
  RETAIL: i18n.getSingular('Retail'),
  MANUFACTURING: i18n.getSingular('Manufacturing'),
  MARKETING: i18n.getSingular('Marketing'),
  MEDIA: i18n.getSingular('Media'),
  NON_PROFIT: i18n.getSingular('Non-profit'),
  TRANSPORT: i18n.getSingular('Transport'),
});
/**
 * These strings are both the submitted values and the numbers in the labels, so changing one
 * changes what is sent.
 */
const companySizes = ['1-5', '6-10', '11-50', '51-250', '251-1000', '1000+'];

const tellMore = (): TemplateResult =>
  html`<p>
    ${i18n.getSingular('Tell us a little bit about how you intend to use Zuvo so we can tailor your experience.')}
  </p>`;

/**
 * `name` picks the value and also names the input, which ties the field to its key in
 * `UsageValues`. The placeholder doubles as the accessible name, since there is no visible label.
 */
function textField(values: UsageValues, name: keyof UsageValues, placeholder: string, type = 'text'): TemplateResult {
  return html`<input
    class="input large"
    dir="auto"
    name=${name}
    type=${type}
    value=${values[name]}
    placeholder=${placeholder}
    aria-label=${placeholder}
  />`;
}

/** Its first entry stands as placeholder and can't be chosen. */
function choiceList(
  values: UsageValues,
  name: keyof UsageValues,
  placeholder: string,
  entries: readonly (readonly [value: string, label: string])[],
): TemplateResult {
  // An empty value selects the placeholder entry. A value that matches no entry selects neither
  // the placeholder nor an entry explicitly.
  const chosen = values[name];
  return html`<select class="input select large" name=${name} aria-label=${placeholder}>
    <option value="" hidden disabled ?selected=${!chosen}>${placeholder}</option>
    ${entries.map(([value, label]) => html`<option value=${value} ?selected=${value === chosen}>${label}</option>`)}
  </select>`;
}

/**
 * Shared by both sets of fields, so a role typed in one can show up in the other if the caller
 * keeps the values.
 */
const roleField = (values: UsageValues): TemplateResult =>
  textField(values, 'jobTitle', i18n.getSingular('What is your role there? (optional)'));

export function workFields(values: UsageValues): TemplateResult {
  // Size '6-10' becomes the pair of the value '6-10' and the label "6-10 People", in the shape
  // that `choiceList` takes.
  const sizes = companySizes.map((size) => [size, i18n.getSingular('{{count}} People', { count: size })] as const);
  return html`<div class="form-group">
      ${textField(values, 'companyName', i18n.getSingular('What is the name of your company'))}
    </div>
    ${tellMore()}
    <div class="pair">
      <div class="form-group">
        ${choiceList(values, 'companyType', i18n.getSingular('Type of company'), Object.entries(companyTypes()))}
      </div>
      ${choiceList(values, 'companySize', i18n.getSingular('Company size? (optional)'), sizes)}
    </div>
    <div class="pair">${roleField(values)} ${telephoneField(values)}</div>`;
}

/** The closed list shows the code alone; the open one the countries, too. */
function telephoneField(values: UsageValues): TemplateResult {
  const codes = listDiallingCodes();
  // The visible code is a separate element that is hidden from screen readers; the select beside
  // it carries the real choice. A region that isn't in the list shows no code.
  const code = codes.find(({ region }) => region === values.diallingRegion)?.code ?? '';
  return html`<div class="telephone">
    <span class="dialling-code">
      <span class="input select large" aria-hidden="true">${code}</span>
      <select name="diallingRegion" aria-label=${i18n.getSingular('Dialling code')}>
        ${codes.map(
          (entry) =>
            html`<option value=${entry.region} ?selected=${entry.region === values.diallingRegion}>
              ${entry.name} ${entry.code}
            </option>`,
        )}
      </select>
    </span>
    ${textField(values, 'telephoneNumber', i18n.getSingular('Contact number (optional)'), 'tel')}
  </div>`;
}

/**
 * `educationType` decides which radio button is checked and whether the role is asked: 'EDUCATOR'
 * draws the role field, any other value leaves its container empty.
 */
export function educationFields(values: UsageValues, educationType: string): TemplateResult {
  const types = [
    ['EDUCATOR', i18n.getSingular("I'm an Educator")],
    ['STUDENT', i18n.getSingular("I'm a Student")],
  ] as const;
  return html`${tellMore()}
    <div class="segmented education-types" role="radiogroup">
      ${types.map(
        ([type, label]) =>
          html`<label class=${type === educationType ? 'active' : ''}>
            <input type="radio" name="educationType" value=${type} ?checked=${type === educationType} />${label}
          </label>`,
      )}
    </div>
    ${textField(values, 'institutionName', i18n.getSingular('Institution name (optional)'))}
    <div class="educator-fields">${educationType === 'EDUCATOR' ? roleField(values) : nothing}</div>`;
}

/** With the dialling code before it, unless it has one already. */
export function fullTelephoneNumber({ diallingRegion, telephoneNumber }: UsageValues): string {
  // Spaces around the number don't count, so a field with nothing but spaces gives an empty string
  // and not a lone dialling code.
  const number = telephoneNumber.trim();
  if (!number || number.startsWith('+')) return number;
  const code = listDiallingCodes().find(({ region }) => region === diallingRegion)?.code ?? '';
  // If the chosen region has the code +49, " 170 1234 " becomes "+49 170 1234", while "+43 170
  // 1234" was returned above as it stands.
  return `${code} ${number}`;
}
