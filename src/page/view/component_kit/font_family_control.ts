import { html, nothing, render, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../shared/i18n/current';
import type { Component } from '../../base/halvoran/view';
import { cssFontFamily, fontFamilies, standardFontFamily } from '../../base/text/font_families';
import { openMenu, type MenuEntry } from '../../kit/menu';
import type { Popup } from '../../kit/popover';

export interface FontFamilyControlProps {
  onChange: (familyName: string) => void;
  /** The font in force. */
  boardFontFamily?: string | null | undefined;
  /** Whether the font is that of one board, or the one that a person's boards have when they have none of their own. */
  configType: 'boardFontFamily' | 'globalFontFamily';
  /** Stands in while there is no font of the board. */
  defaultFont?: string | null | undefined;
}

/** Chooses one of the packaged fonts, each written in itself. */
export class FontFamilyControl implements Component<FontFamilyControlProps> {
  readonly #el = document.createElement('div');
  #props: FontFamilyControlProps | undefined;
  #family: string = standardFontFamily;
  #menu: Popup | undefined;

  mount(container: HTMLElement, props: FontFamilyControlProps): void {
    this.#el.className = 'font-family-control';
    container.append(this.#el);
    this.update(props);
  }

  update(props: FontFamilyControlProps): void {
    this.#props = props;
    this.#family = props.boardFontFamily || props.defaultFont || standardFontFamily;
    this.#draw();
  }

  destroy(): void {
    this.#menu?.close();
    render(nothing, this.#el);
    this.#el.remove();
    this.#props = undefined;
  }

  #draw(): void {
    render(
      html`<button
        type="button"
        class="input select"
        aria-haspopup="menu"
        aria-label=${`${this.#label()}: ${this.#family}`}
        @click=${(event: MouseEvent) => this.#toggleMenu(event)}
      >
        ${writtenInItself(this.#family)}
      </button>`,
      this.#el,
    );
  }

  #label(): string {
    return this.#props?.configType === 'globalFontFamily'
      ? i18n.getSingular('Default font')
      : i18n.getSingular('Board font');
  }

  #toggleMenu({ currentTarget: button }: MouseEvent): void {
    if (!(button instanceof HTMLElement)) return;
    // A board may have come with a font that is not packaged.
    const families = new Set<string>([...fontFamilies, this.#family]);
    const entries = [...families].map((family): MenuEntry => ({
      label: writtenInItself(family),
      isActive: family === this.#family,
      run: () => this.#choose(family),
    }));
    this.#menu = openMenu(button, entries, { className: 'font-families', label: this.#label() });
  }

  /** Shown at once: not every owner draws the control again. */
  #choose(family: string): void {
    if (!this.#props) return;
    this.#family = family;
    this.#draw();
    this.#props.onChange(family);
  }
}

const writtenInItself = (family: string): TemplateResult =>
  html`<span style=${styleMap({ 'font-family': cssFontFamily(family) })}>${family}</span>`;
