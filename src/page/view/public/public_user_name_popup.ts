/*
 * Asks a visitor for a name and saves it through the form flow of the base class. Both ways out
 * close the dialog without a result, so its opener can't tell a saved name from a skipped one.
 */
import { html } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { User } from '../../model/user';
import { type PublicFormOptions, PublicFormPopup } from './public_form_popup';

const defaultName = 'Public User';

/** Lets an anonymous visitor choose a name for what they add. */
export class PublicUserNamePopup extends PublicFormPopup {
  readonly #name: string;

  constructor(options: PublicFormOptions & { entityManager: { user?: User | undefined } }) {
    super(options);
    const name = options.entityManager.user?.get('fullname') ?? defaultName;
    // The default name counts as no name: `Public User` leaves the field empty with that text as
    // placeholder, while `Ann` is filled in.
    this.#name = name === defaultName ? '' : name;
  }

  protected texts(): ReturnType<PublicFormPopup['texts']> {
    return {
      title: i18n.getSingular('What is your name?'),
      explanation: i18n.getSingular('The others see it beside everything that you add here.'),
      button: i18n.getSingular('Continue'),
      field: html`<input
        class="input large"
        autocomplete="name"
        value=${this.#name}
        placeholder=${this.#name ? '' : defaultName}
        aria-label=${i18n.getSingular('Your name')}
      />`,
    };
  }

  protected submit(fullname: string): void {
    if (!fullname) {
      this.close();
      return;
    }
    this.send(
      (done) => this.api.updateUserName({ fullname }, done),
      () => this.close(),
    );
  }
}
