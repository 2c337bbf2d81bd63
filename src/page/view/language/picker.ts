/*
 * Shows the present language on a button and opens a list to choose another. A choice closes the
 * list and goes to setLanguage, which tells the service of a signed-in user's choice, stores the
 * locale and then switches, in that order.
 */
import { html, render, type TemplateResult } from 'lit-html';
import type { Language } from '../../../shared/bridge/values';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import { steerMenu } from '../../kit/menu';
import { closePopupOf, openPopup } from '../../kit/popover';
import { DocStore } from '../../sync/storage/doc_store';

export interface PickerOptions {
  /** Its user, when somebody is signed in, gets the new language too. */
  entityManager?: Pick<EntityStore, 'user' | 'queueCustomMessage'> | undefined;
  /** The element whose content the picker becomes. */
  elementId: string;
  languages: readonly Language[];
  /** Opens the list upwards. */
  dropup?: boolean;
}

/** Chooses the language of the program. */
export class Picker extends View {
  constructor(private readonly options: PickerOptions) {
    super();
    this.el.className = `language-picker ${options.dropup ? 'dropup' : 'dropdown'}`;
    this.render();
    // If no element has that id, the picker is drawn but stands nowhere in the page.
    document.getElementById(options.elementId)?.replaceChildren(this.el);
  }

  async setLanguage(locale: string): Promise<void> {
    const { entityManager } = this.options;
    // Without a user there is nobody to tell, and the locale is only stored and switched.
    if (entityManager?.user) {
      entityManager.queueCustomMessage({ messageType: 'UPDATE_USER_LANGUAGE', data: { language: locale } });
    }
    // Kept before the switch reloads the page.
    await DocStore.set('locale', locale);
    i18n.setLocale(locale);
  }

  protected override template(): TemplateResult {
    const { languages } = this.options;
    // Falls back to the first language when the present one isn't offered, and to no text when the
    // list is empty.
    const label = (languages.find(({ locale }) => locale === i18n.locale) ?? languages[0])?.label ?? '';
    return html`<button
      type="button"
      class="btn btn-quiet small"
      title=${label}
      aria-label="${i18n.getSingular('Language')}: ${label}"
      aria-haspopup="menu"
      aria-expanded="false"
      @click=${(event: MouseEvent) => this.#toggleList(event)}
    >
      <i class="icon-language"></i>${label}<i class="icon-chevron-down"></i>
    </button>`;
  }

  #toggleList({ currentTarget: button }: MouseEvent): void {
    // A click while the list is open only closes it, as closePopupOf then reports that it has
    // closed one.
    if (!(button instanceof HTMLElement) || closePopupOf(button)) return;
    const list = document.createElement('div');
    list.className = 'dropdown-menu languages-dropdown';
    list.ariaLabel = i18n.getSingular('Language');
    render(
      this.options.languages.map(({ locale, label }) => {
        const isPresent = locale === i18n.locale;
        return html`<button
          type="button"
          class="menu-item ${isPresent ? 'selected' : ''}"
          role="menuitemradio"
          aria-checked=${isPresent}
          data-locale=${locale}
          lang=${locale.replace('_', '-')}
          @click=${(event: Event) => {
            event.preventDefault();
            popup.close();
            void this.setLanguage(locale);
          }}
        >
          ${label}
        </button>`;
      }),
      list,
    );
    // The entries above refer to popup, and onClose to end, before either is declared. That works
    // because both run later, when a click or a closing comes.
    const popup = openPopup(list, {
      anchor: button,
      placement: this.options.dropup ? 'top-end' : 'bottom-start',
      onClose: () => end(),
    });
    const release = steerMenu(list, popup.close);
    // Reached from both sides: by onClose when the list closes, and when the picker is removed,
    // which would otherwise leave the list open on the page.
    const end = this.own(() => {
      release();
      popup.close();
    });
  }
}
