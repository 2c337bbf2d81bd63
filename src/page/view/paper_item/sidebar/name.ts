import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { textWithPictures, toImage } from '../../../base/emoji/convert';
import { Events } from '../../../base/halvoran/events';
import { View } from '../../../base/halvoran/view';
import { contains } from '../../../base/overlay/layers';
import { isRichText, rawToEditorState } from '../../../../shared/rich_text';
import { drawHtml } from '../../../base/text/draw_html';
import { editorStateToHtml } from '../../../base/text/rich_text_html';
import { TextUtils } from '../../../tvl/renderer/shape/core/text_utils';
import { followItem, followRights } from '../../entity/item';
import { PaperItemInput } from '../../input/paper_item_input';
import { plainTextOf } from '../../paper/edit/label_editing';
import { changeItem, type ItemContext, mayChange } from '../context';

function nameAsHtml({ entityManager, model }: ItemContext): string {
  const document = model.getRichText();
  if (!isRichText(document) || !model.hasText() || !model.canViewInCaptureMode(entityManager))
    return textWithPictures(model.getWords(entityManager));
  return toImage(editorStateToHtml(rawToEditorState(document), TextUtils.stateToHTMLOptions('white')), false);
}

/** The heading of the sidebar: the item's label, which a click opens for typing. */
export class SidebarName extends View {
  readonly #context: ItemContext;
  #input: PaperItemInput | undefined;

  constructor(context: ItemContext) {
    super(document.createElement('h2'));
    const { entityManager, model } = context;
    this.#context = context;
    this.el.className = 'item-name';
    followItem(this, model, ['text', 'richText'], () => this.requestRender());
    followRights(this, entityManager, model, () => this.requestRender());
    const paper = model.getPaper(entityManager);
    if (paper) followItem(this, paper, ['captureMode', 'members'], () => this.requestRender());
    this.listenTo(Events, 'app:closing', () => this.#stopEditing(true));
    const leave = ({ target }: Event): void => {
      if (this.#input && target instanceof Node && !contains(this.#input.el, target)) this.#stopEditing(true);
    };
    this.listenToDom(document, 'pointerdown', leave, { capture: true });
    this.listenToDom(document, 'focusin', leave);
  }

  override remove(): void {
    this.#stopEditing(true);
    super.remove();
  }

  protected override template(): TemplateResult {
    if (this.#input) return html`${this.slot('input')}`;
    const name = drawHtml(nameAsHtml(this.#context));
    if (!mayChange(this.#context, 'paperItem/update/richText')) return html`<div dir="auto">${name}</div>`;
    return html`<button
      type="button"
      dir="auto"
      title=${i18n.getSingular('Rename')}
      @click=${() => this.#startEditing()}
    >
      ${name}
    </button>`;
  }

  #startEditing(): void {
    const context = this.#context;
    const input = new PaperItemInput({
      ...context,
      sidebar: true,
      placeholder: i18n.getSingular('Type to name branch'),
      readableColours: 'white',
      onSubmit: () => this.#stopEditing(true),
      onEscape: () => this.#stopEditing(false),
      onTextAlignmentClicked: (align) =>
        changeItem(context, (item) => ({ textProperties: { ...item.getTextProperties(), align } })),
    });
    this.#input = this.addView('input', input);
    this.render();
    input.focus();
  }

  #stopEditing(isKept: boolean): void {
    const input = this.#input;
    if (!input) return;
    const [richText, { isChanged, isEmpty, hasFocus }] = [input.getRawContent(), input.editor];
    this.#input = undefined;
    this.removeView('input');
    if (isKept && isChanged && !isEmpty) changeItem(this.#context, () => ({ richText, text: plainTextOf(richText) }));
    this.render();
    if (hasFocus) this.el.querySelector('button')?.focus();
  }
}
