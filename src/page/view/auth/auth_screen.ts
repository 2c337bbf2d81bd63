import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { EventsOf } from '../../base/halvoran/emitter';
import { leadFocusTo } from '../../base/overlay/focus';
import type { EntityStore } from '../../collection/entities';
import type { Service } from '../../sync/api/service';
import { Picker } from '../language/picker';
import { FormView } from './form_view';

export interface AuthOptions {
  el: HTMLElement;
  service: Service;
  /** None before sign-in. */
  entityManager?: Pick<EntityStore, 'user' | 'queueCustomMessage'> | undefined;
}

const pickerPlace = 'language-picker-wrapper';

/** One of the screens that stand before the signed-in program. There is one at a time. */
export abstract class AuthScreen<X extends EventsOf<X>> extends FormView<X> {
  readonly #entityManager: AuthOptions['entityManager'];

  constructor({ el, entityManager }: Pick<AuthOptions, 'el' | 'entityManager'>) {
    super(el);
    this.#entityManager = entityManager;
  }

  override render(): this {
    super.render();
    if (!this.hasView('language-picker')) this.#start();
    return this;
  }

  #start(): void {
    document.body.classList.add('auth-pages');
    this.own(() => document.body.classList.remove('auth-pages'));
    const languages = i18n.getLanguages();
    const options = { entityManager: this.#entityManager, elementId: pickerPlace, languages, dropup: true };
    this.addView('language-picker', new Picker(options));
    const first = this.el.querySelector<HTMLElement>('input, .notice a');
    first?.focus();
    // A notice over the screen has the keys, and hands them on when it closes.
    if (first && document.activeElement !== first) leadFocusTo(first);
  }
}

export const logo = (): TemplateResult =>
  html`<header class="brand">
    <img src=${new URL('../../assets/art/mark.svg', import.meta.url).href} alt="" /><strong>Zuvo</strong>
  </header>`;

export const languagePlace = (): TemplateResult => html`<div id=${pickerPlace}></div>`;

export const emailInput = (): TemplateResult =>
  html`<input
    id="email"
    name="email"
    class="input large"
    inputmode="email"
    autocomplete="username"
    autocapitalize="none"
    spellcheck="false"
  />`;

/** A link that does something here in place of leading elsewhere. */
export const actionLink = (text: string, run: () => void, id?: string): TemplateResult =>
  html`<button type="button" class="link" id=${id ?? nothing} @click=${() => run()}>${text}</button>`;
