/*
 * Draws the choice of usage and, for work or education, the further fields that belong to it.
 * Events from the whole step run into `#keep`, which stores the values and redraws when a choice
 * changes what is shown. On `submit` the stored values, not the inputs, are checked and reduced to
 * those that fit the chosen usage. The picture beside the step follows the choice through a
 * callback of the owner.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { focusInput } from '../../../base/form/util';
import type { Service } from '../../../sync/api/service';
import { FormView } from '../form_view';
import type { Step, StepDone } from './step';
import { educationFields, fullTelephoneNumber, noValues, type UsageValues, workFields } from './usage_fields';

export interface DataCollectionOptions {
  service: Service;
  usageTypes: Readonly<Record<'PERSONAL' | 'WORK' | 'EDUCATION', string>>;
  educationTypes: Readonly<Record<'EDUCATOR' | 'STUDENT', string>>;
  /** Sets the picture beside the step. */
  onChangeMarketingInformation: (panel: string) => void;
}

const pictures = {
  PERSONAL: new URL('../../../assets/art/orchard.svg', import.meta.url).href,
  WORK: new URL('../../../assets/art/tile-gantt.svg', import.meta.url).href,
  EDUCATION: new URL('../../../assets/art/shed.svg', import.meta.url).href,
};

/** Asks what the new account is for. */
export class DataCollection extends FormView<Record<never, never>> implements Step {
  readonly #options: DataCollectionOptions;
  readonly #values: UsageValues = noValues();
  #usageType = '';
  /**
   * Starts as educator, so the education fields have a valid choice from the beginning.
   */
  #educationType: string;
  #isArrowDown = false;

  constructor(options: DataCollectionOptions) {
    super();
    this.#options = options;
    this.#educationType = options.educationTypes.EDUCATOR;
    this.el.className = 'signup-step';
    // Listening on the step's own element outlasts each redraw of the fields inside it. A radio
    // button can fire both input and change, and `#keep` ignores the second because the value is
    // then already stored.
    this.listenToDom(this.el, 'input', ({ target }) => this.#keep(target));
    this.listenToDom(this.el, 'change', ({ target }) => this.#keep(target));
    // The key goes down before the radio choice changes, so `#showFields` can tell a choice made
    // by arrow keys from one made by a click.
    this.listenToDom(this.el, 'keydown', ({ key }) => (this.#isArrowDown = key.startsWith('Arrow')));
    this.listenToDom(this.el, 'keyup', () => (this.#isArrowDown = false));
    this.render();
    this.#showPanel();
  }

  protected override template(): TemplateResult {
    const { PERSONAL, WORK, EDUCATION } = this.#options.usageTypes;
    const usages = [
      { type: PERSONAL, label: i18n.getSingular('Personal'), picture: pictures.PERSONAL },
      { type: WORK, label: i18n.getSingular('Work'), picture: pictures.WORK },
      { type: EDUCATION, label: i18n.getSingular('Education'), picture: pictures.EDUCATION },
    ];
    return html`<form novalidate>
      <h1 id="usage-title">${i18n.getSingular('What will you use Zuvo for?')}</h1>
      <div class="usages" role="radiogroup" aria-labelledby="usage-title">
        ${usages.map(
          ({ type, label, picture }) =>
            html`<label class="card" data-id="usage-${type}">
              <img src=${picture} alt="" />
              <span><input type="radio" class="radio" name="usage" id="usage-${type}" value=${type} />${label}</span>
            </label>`,
        )}
      </div>
      <div class="usage-form" ?hidden=${!this.#usageType || this.#usageType === PERSONAL}>${this.#usageFields()}</div>
      <div class="form-messages"></div>
      ${this.sendButton(i18n.getSingular('Continue'))}
    </form>`;
  }

  submit(done: StepDone): void {
    const fault = this.#findFault();
    this.clearMessages({ keepsPlace: !fault });
    // One fault is shown at a time. Its field is the name attribute of the input that gets marked
    // and focused.
    if (fault) {
      this.showError(fault.message);
      const field = this.el.querySelector<HTMLElement>(`[name="${fault.field}"]`);
      if (field) this.setFormFieldError(field);
      field?.focus();
      done('invalid');
      return;
    }
    this.setSending(true);
    this.#options.service.auth.submitDataCollection(this.#collect(), (result) => {
      if (this.isRemoved) return;
      this.setSending(false);
      if (result.status === 200) {
        // The body may name the next step. An empty object means that it doesn't, and the screen
        // then decides by itself.
        done(undefined, result.body ?? {});
        return;
      }
      this.showRefusal(result, { kind: 'registration', readsErrorCodes: true });
      done('refused');
    });
  }

  #usageFields(): TemplateResult | typeof nothing {
    const { WORK, EDUCATION } = this.#options.usageTypes;
    if (this.#usageType === WORK) return workFields(this.#values);
    return this.#usageType === EDUCATION ? educationFields(this.#values, this.#educationType) : nothing;
  }

  /** What is typed outlives its field: a change of the usage and back shows it again. */
  #keep(target: EventTarget | null): void {
    if (!(target instanceof HTMLInputElement || target instanceof HTMLSelectElement)) return;
    const { name, value } = target;
    // The comparison keeps a repeated event from redrawing and from moving the focus again.
    if (name === 'usage' && value !== this.#usageType) {
      this.#usageType = value;
      this.clearMessages();
      this.#showFields('companyName');
    } else if (name === 'educationType' && value !== this.#educationType) {
      this.#educationType = value;
      this.#showFields('institutionName');
    } else if (Object.hasOwn(this.#values, name)) {
      // Only names that `#values` already holds are stored, so other inputs can't add entries.
      this.#values[name as keyof UsageValues] = value;
      // The region is the one stored value whose change redraws the fields at once.
      if (name === 'diallingRegion') this.render();
    }
  }

  #showFields(focused: keyof UsageValues): void {
    this.render();
    this.#showPanel();
    // Arrow keys go on through the choices.
    if (this.#isArrowDown) return;
    // The named field may not be drawn: after a change to education there may be no company name.
    // Then the first input that isn't a radio button is taken. Personal use draws no fields, so
    // the focus stays where it is.
    const field =
      this.el.querySelector<HTMLInputElement>(`input[name="${focused}"]`) ??
      this.el.querySelector<HTMLInputElement>('.usage-form input:not([type="radio"])');
    if (field) focusInput(this.el, field);
  }

  #showPanel(): void {
    const { usageTypes, onChangeMarketingInformation } = this.#options;
    const isEducation = this.#usageType === usageTypes.EDUCATION;
    // Before a choice the personal picture is shown. Education goes by its inner choice: with
    // 'EDUCATION' and 'STUDENT' the owner gets 'STUDENT', which the sign-up screen turns into the
    // class 'student-image'.
    onChangeMarketingInformation(isEducation ? this.#educationType : this.#usageType || usageTypes.PERSONAL);
  }

  /**
   * Checks run from top to bottom, and the first fault wins. Only work has required fields, so
   * personal use and education pass once chosen.
   */
  #findFault(): { message: string; field: string } | undefined {
    if (!this.#usageType) {
      return { message: i18n.getSingular('Please choose what you will use Zuvo for.'), field: 'usage' };
    }
    if (this.#usageType !== this.#options.usageTypes.WORK) return undefined;
    if (!this.#values.companyName.trim()) {
      return { message: i18n.getSingular('Please enter the name of your company.'), field: 'companyName' };
    }
    if (this.#values.companyType) return undefined;
    return { message: i18n.getSingular('Please choose the type of your company.'), field: 'companyType' };
  }

  /**
   * Values typed under another usage are still stored but must not be sent. Somebody who enters a
   * company, then changes to personal, sends the usage type alone.
   */
  #collect(): Record<string, string> {
    const { usageTypes, educationTypes } = this.#options;
    const usageType = this.#usageType;
    const { companyName, companyType, companySize, jobTitle, institutionName } = this.#values;
    if (usageType === usageTypes.WORK) {
      const telephoneNumber = fullTelephoneNumber(this.#values);
      return { usageType, companyName: companyName.trim(), companyType, companySize, jobTitle, telephoneNumber };
    }
    if (usageType !== usageTypes.EDUCATION) return { usageType };
    const educationType = this.#educationType;
    // The job title is shared with the work fields, so it goes along for educators only. A
    // student's request leaves it out even if one was typed before.
    const isEducator = educationType === educationTypes.EDUCATOR;
    return { usageType, educationType, institutionName, ...(isEducator && { jobTitle }) };
  }
}
