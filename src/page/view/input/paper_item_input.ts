import { plainLabel } from '../../../shared/derive/label';
import { i18n } from '../../../shared/i18n/current';
import { textIn } from '../../../shared/json';
import type { RichTextDocument } from '../../../shared/protocol/fields/paper_item';
import { View } from '../../base/halvoran/view';
import { keepBeside } from '../../base/overlay/float';
import { attachTo, contains } from '../../base/overlay/layers';
import { cssFontFamily } from '../../base/text/font_families';
import { isRichText } from '../../../shared/rich_text';
import type { EntityStore } from '../../collection/entities';
import type { PaperItem } from '../../model/paper_item';
import { defaultFontSize, lineHeight, paragraphsOf } from '../../tvl/layout/label';
import { type ReadableTextColours, TextUtils } from '../../tvl/renderer/shape/core/text_utils';
import { type Alignment, LabelEditor } from '../editor/label_editor';
import { alignments, LabelTools } from './label_tools';

export interface PaperItemInputOptions {
  model: PaperItem;
  entityManager: EntityStore;
  placeholder?: string | undefined;
  singleLine?: boolean | undefined;
  readOnly?: boolean | undefined;
  /** It is a field among others: Tab leads on, and the tools show only while it has the focus. */
  sidebar?: boolean;
  /** Of text without a colour of its own, as CSS writes it. */
  textColour?: string | undefined;
  readableColours?: ReadableTextColours;
  /** The tools come only when typing has paused for so long. */
  toolsDelayMs?: number;
  /** Enter, and with `addChild` Tab; `box` is Shift with it. */
  onSubmit: (document: RichTextDocument, addChild: boolean, box: boolean) => void;
  onEscape?: () => void;
  onChange?: () => void;
  /** Without it there is no choice of alignment. */
  onTextAlignmentClicked?: ((alignment: Alignment) => void) | undefined;
  onOpenSidebar?: (() => void) | undefined;
}

const emphases = { bold: 'BOLD', italic: 'ITALIC', underline: 'UNDERLINE' };

/** Edits the label of a map item in the looks that it has on the map. Its owner places it, and writes what it hands over. */
export class PaperItemInput extends View {
  readonly editor: LabelEditor;
  readonly #options: PaperItemInputOptions;
  /** The looks of text that has none of its own. */
  readonly #usual: { size: number; fontFamily: string };
  #tools: LabelTools | undefined;
  #hideTools: (() => void) | undefined;
  #otherName: HTMLElement | undefined;
  #cancelWait: (() => void) | undefined;

  constructor(options: PaperItemInputOptions) {
    super();
    const { model, entityManager, placeholder = i18n.getSingular('Type to add a branch') } = options;
    this.#options = options;
    const paper = model.getPaper(entityManager);
    const runsOf = (document?: RichTextDocument) => (paper ? paragraphsOf(model, paper, entityManager, document) : []);
    const { size = defaultFontSize, fontFamily = '' } = runsOf(TextUtils.getInitialRichText('x'))[0]?.[0] ?? {};
    this.#usual = { size, fontFamily };
    const stored = model.getRichText();
    const isStored = isRichText(stored);
    const { style = '', align } = model.getTextProperties();
    this.editor = new LabelEditor({
      content: isStored
        ? stored
        : runsOf()
            .map((runs) => runs.map(({ text }) => text).join(''))
            .join('\n'),
      styles: Object.entries(emphases).flatMap(([word, name]) => (!isStored && style.includes(word) ? name : [])),
      alignment: alignments.find((each) => each === align),
      readableColours: options.readableColours,
      isSingleLine: options.singleLine,
      isReadOnly: options.readOnly,
      maxLength: model.getMaxTextLength(),
      placeholder,
      label: model.getFriendlyTypeName(),
      onKeyDown: (event) => this.#onKeyDown(event),
      onFocus: () => this.#showToolsSoon(),
      onSelect: () => this.#tools?.requestRender(),
      onChange: () => {
        this.#showToolsSoon();
        options.onChange?.();
      },
    });
    this.own(() => this.editor.destroy());
    const former = plainLabel(model.attributes);
    this.listenTo(model, 'change:text', () => this.#tellOtherName(former));

    const { el } = this;
    el.className = `paper-item-input${options.sidebar ? ' sidebar' : ''}`;
    if (!options.sidebar) el.id = 'paper-item-input-root';
    el.dataset['keepsDetails'] = '';
    el.style.font = `${size}px/${lineHeight} ${cssFontFamily(fontFamily)}`;
    el.style.setProperty('--label-size', `${size}px`);
    el.style.color = options.textColour ?? '';
    el.append(this.editor.el);
    // Beside the text the caret stays.
    this.listenToDom(el, 'mousedown', (event) => event.target === el && event.preventDefault());
    if (options.sidebar) this.listenToDom(document, 'focusin', () => this.#followFocus());
  }

  /** To be called once it stands in the page. `text` is put behind what stands there, or in its place. */
  focus({ autoSelect = true, text = '', replaces = false } = {}): void {
    this.editor.focus(autoSelect && (!text || replaces) ? 'all' : 'end');
    if (text) this.editor.insertText(text);
  }

  /** Size and font are stored only where they were chosen: the rest goes on following the map and the item's level. */
  getRawContent(): RichTextDocument {
    const document = this.editor.getDocument();
    const usual = Object.entries({ 'fontsize-': this.#usual.size, 'fontfamily-': this.#usual.fontFamily });
    const blocks = document.blocks.map((block) => {
      const ranges = block.inlineStyleRanges ?? [];
      const isPartly = (kind: string): boolean => {
        const covered = ranges.reduce((sum, { style, length }) => sum + (style.startsWith(kind) ? length : 0), 0);
        return covered > 0 && covered < block.text.length;
      };
      // A line with a size anywhere takes none from the map.
      const below = usual
        .filter(([kind]) => isPartly(kind))
        .map(([kind, value]) => ({ offset: 0, length: block.text.length, style: `${kind}${value}` }));
      return { ...block, inlineStyleRanges: [...below, ...ranges] };
    });
    return { ...document, blocks };
  }

  #onKeyDown({ key, shiftKey, altKey, repeat }: KeyboardEvent): boolean {
    const { onSubmit, onEscape, sidebar, singleLine, readOnly } = this.#options;
    if (key === 'F10' && altKey && !readOnly) this.#showTools().el.querySelector('button')?.focus();
    else if (key === 'Escape' && onEscape) onEscape();
    else if ((key === 'Enter' && (!shiftKey || singleLine)) || (key === 'Tab' && !sidebar)) {
      // The key that opened the editor may still be held.
      if (!repeat) onSubmit(this.getRawContent(), key === 'Tab', shiftKey);
    } else return false;
    return true;
  }

  #showToolsSoon(): void {
    if (this.#tools || this.#options.readOnly) return;
    this.#cancelWait?.();
    this.#cancelWait = this.after(this.#options.toolsDelayMs ?? 0, () => this.#showTools());
  }

  #showTools(): LabelTools {
    if (this.#tools) return this.#tools;
    const { model, onTextAlignmentClicked, onOpenSidebar } = this.#options;
    const tools = new LabelTools({
      editor: this.editor,
      usual: this.#usual,
      getAlignment: () => model.getFontAlign(),
      onTextAlignmentClicked,
      onOpenSidebar,
    }).render();
    attachTo(this.el, tools.el);
    document.body.append(tools.el);
    // Below a field stand others, such as the tabs of the sidebar.
    const placement = this.#options.sidebar ? 'left' : 'bottom';
    const stopFollowing = keepBeside(this.el, tools.el, { placement, gap: 18, isFollowing: true });
    this.#hideTools = this.own(() => {
      stopFollowing();
      tools.remove();
      this.#tools = undefined;
    });
    return (this.#tools = tools);
  }

  /** Somebody else has renamed the item meanwhile: whoever types here writes over that, and should know. */
  #tellOtherName(former: string): void {
    const { model, entityManager } = this.#options;
    const text = plainLabel(model.attributes);
    const name = entityManager.getCollection('USER').get(textIn(model.attributes, 'updatedBy'))?.getDisplayName();
    const el =
      this.#otherName ?? Object.assign(document.createElement('p'), { className: 'other-name', role: 'status' });
    el.hidden = text === former;
    el.textContent = name
      ? i18n.getSingular('{{name}} renamed this to "{{text}}". Escape keeps that.', { name, text })
      : i18n.getSingular('Renamed to "{{text}}" meanwhile. Escape keeps that.', { text });
    if (this.#otherName) return;
    this.#otherName = el;
    attachTo(this.el, el);
    document.body.append(el);
    this.own(keepBeside(this.el, el, { placement: 'top', gap: 14, isFollowing: true }));
    this.own(() => el.remove());
  }

  #followFocus(): void {
    if (document.activeElement && contains(this.el, document.activeElement)) return;
    this.#cancelWait?.();
    this.#hideTools?.();
  }
}
