import { html, nothing, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { turnTabAround } from '../../base/overlay/focus';
import { hasOpened } from '../../base/overlay/layers';
import { cssFontFamily, fontFamilies } from '../../base/text/font_families';
import { type MenuEntry, openMenu } from '../../kit/menu';
import { closePopups, openPopover } from '../../kit/popover';
import { TextUtils } from '../../tvl/renderer/shape/core/text_utils';
import { drawTool } from '../common/tool_button';
import { type Alignment, type Emphasis, labelColours, type LabelEditor } from '../editor/label_editor';

export interface LabelToolsOptions {
  editor: LabelEditor;
  /** What text without looks of its own is shown in. */
  usual: { size: number; fontFamily: string };
  getAlignment: () => string | undefined;
  onTextAlignmentClicked?: ((alignment: Alignment) => void) | undefined;
  onOpenSidebar?: (() => void) | undefined;
}

export const alignments: readonly Alignment[] = ['left', 'center', 'right', 'justify'];
const sizes = [10, 12, 14, 16, 18, 20, 24, 30, 36, 48];

const alignmentNames = (): Record<Alignment, string> => ({
  left: i18n.getSingular('Align left'),
  center: i18n.getSingular('Align center'),
  right: i18n.getSingular('Align right'),
  justify: i18n.getSingular('Justify'),
});

const colourNames = (): Record<string, string> => ({
  darkblue: i18n.getSingular('Dark blue'),
  blue: i18n.getSingular('Blue'),
  cyan: i18n.getSingular('Cyan'),
  green: i18n.getSingular('Green'),
  orange: i18n.getSingular('Orange'),
  brown: i18n.getSingular('Brown'),
  red: i18n.getSingular('Red'),
  pink: i18n.getSingular('Pink'),
  purple: i18n.getSingular('Purple'),
  white: i18n.getSingular('White'),
  grey: i18n.getSingular('Gray'),
  black: i18n.getSingular('Black'),
});

const shownColour = (name: string | undefined): string | undefined =>
  TextUtils.stateToHTMLOptionsStatic()[name ?? '']?.style?.['color'];

/** The small tray beside a label that is being edited. After each choice the caret is in the text again. */
export class LabelTools extends View {
  constructor(private readonly options: LabelToolsOptions) {
    super();
    const { el } = this;
    el.id = 'paper-item-input-tools';
    el.className = 'tray ink goes-along';
    el.role = 'toolbar';
    el.ariaLabel = i18n.getSingular('Text style');
    el.dataset['keepsDetails'] = '';
    this.listenToDom(el, 'mousedown', (event) => event.preventDefault());
    this.listenToDom(el, 'keydown', (event) => {
      turnTabAround(el, event);
      if (event.key === 'Escape') options.editor.focus();
    });
    this.own(() => hasOpened(el) && closePopups());
  }

  protected override template(): TemplateResult {
    const { editor, usual, getAlignment, onTextAlignmentClicked, onOpenSidebar } = this.options;
    const looks = editor.getLooks();
    const size = looks.fontSize ?? usual.size;
    const alignment = alignments.find((each) => each === getAlignment()) ?? 'center';
    const emphasis = (name: Emphasis, label: string, isPressed: boolean): TemplateResult =>
      drawTool(name.toLowerCase(), label, () => editor.toggle(name), { isPressed, className: '' });
    const tool = (icon: string, label: string, run: (button: HTMLElement) => unknown): TemplateResult =>
      drawTool(icon, label, run, { className: '' });
    return html`${emphasis('BOLD', i18n.getSingular('Bold'), looks.isBold)}
      ${emphasis('ITALIC', i18n.getSingular('Italic'), looks.isItalic)}
      ${emphasis('UNDERLINE', i18n.getSingular('Underline'), looks.isUnderlined)}
      <span class="divider"></span>
      <button
        type="button"
        class="btn btn-quiet btn-icon"
        title=${i18n.getSingular('Text size')}
        aria-label=${`${i18n.getSingular('Text size')}: ${size}`}
        @click=${({ currentTarget: button }: Event) => button instanceof HTMLElement && this.#chooseSize(button, size)}
      >
        ${size}
      </button>
      ${tool('display', i18n.getSingular('Text color'), (button) => this.#chooseColour(button, looks.colour))}
      ${tool('font', i18n.getSingular('Font'), (button) => this.#chooseFont(button, looks.fontFamily ?? usual.fontFamily))}
      ${
        onTextAlignmentClicked
          ? tool(`align-${alignment}`, i18n.getSingular('Alignment'), (button) => this.#align(button, alignment))
          : nothing
      }
      ${
        onOpenSidebar
          ? html`<span class="divider"></span>${tool('more', i18n.getSingular('Details'), onOpenSidebar)}`
          : nothing
      }`;
  }

  #menu(button: HTMLElement, entries: readonly MenuEntry[], className = ''): void {
    openMenu(button, entries, { className, onClose: () => this.#backToText() });
  }

  #backToText(): void {
    if (!this.isRemoved) this.options.editor.focus();
  }

  #chooseSize(button: HTMLElement, present: number): void {
    const { editor, usual } = this.options;
    const offered = [...new Set([...sizes, usual.size, present])].toSorted((a, b) => a - b);
    const entries = offered.map((size) => ({
      label: String(size),
      isActive: size === present,
      run: () => editor.setFontSize(size === usual.size ? undefined : size),
    }));
    this.#menu(button, entries, 'label-sizes');
  }

  #chooseFont(button: HTMLElement, present: string): void {
    const { editor, usual } = this.options;
    const entries = [...new Set([...fontFamilies, present])].map((family) => ({
      label: html`<span style=${styleMap({ 'font-family': cssFontFamily(family) })}>${family}</span>`,
      isActive: family === present,
      run: () => editor.setFontFamily(family === usual.fontFamily ? undefined : family),
    }));
    this.#menu(button, entries, 'font-families');
  }

  #align(button: HTMLElement, present: Alignment): void {
    const { editor, onTextAlignmentClicked } = this.options;
    const entries = alignments.map((alignment) => ({
      label: alignmentNames()[alignment],
      icon: `align-${alignment}`,
      isActive: alignment === present,
      run: () => {
        editor.setAlignment(alignment);
        onTextAlignmentClicked?.(alignment);
        this.requestRender();
      },
    }));
    this.#menu(button, entries);
  }

  /** The present colour once more takes it away. */
  #chooseColour(anchor: HTMLElement, present: string | undefined): void {
    const choose = (name: string): void => {
      popup?.close();
      this.options.editor.setColour(name === present ? undefined : name);
    };
    const swatches = labelColours.map(
      (name) =>
        html`<button
          type="button"
          style=${styleMap({ background: shownColour(name) })}
          aria-label=${colourNames()[name] ?? name}
          aria-pressed=${name === present}
          @click=${() => choose(name)}
        ></button>`,
    );
    const popup = openPopover(html`<div class="label-colours">${swatches}</div>`, {
      anchor,
      hasArrow: false,
      label: i18n.getSingular('Text color'),
      onClose: () => this.#backToText(),
    });
  }
}
