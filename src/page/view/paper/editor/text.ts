import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { TextProperties } from '../../../../shared/protocol/fields/paper_item';
import { View } from '../../../base/halvoran/view';
import { segmented } from '../../../kit/tabs';
import { textColours } from '../../../tvl/renderer/shape/core/text_utils';
import { drawTool } from '../../common/tool_button';
import { openEmojiPicker } from '../../emoji/emoji_picker';
import { followItem, followRights } from '../../entity/item';
import { changeItem, type ItemContext, mayChange } from '../../paper_item/context';
import { NotesTab } from '../../paper_item/sidebar/notes';
import { colourLabel, drawSamples, drawSection } from '../../paper_item/sidebar/style/choices';
import { ItemName } from './name';

const sizes = [12, 14, 18, 24];

/** "normal" stands for no word, and never beside another one. */
export function toggleTextStyle(style: string, word: string): string {
  const words = style.split(' ').filter((each) => each && each !== 'normal');
  return (words.includes(word) ? words.filter((each) => each !== word) : [...words, word]).join(' ') || 'normal';
}

/** The title of an item with its looks, and its notes. A relationship's label is edited on the map. */
export class TextTab extends View {
  readonly #context: ItemContext;
  readonly #title: ItemName | undefined;

  constructor({ entityManager, model }: ItemContext) {
    super();
    this.#context = { entityManager, model };
    this.el.className = 'item-style item-text';
    if (model.getType() !== 'relationship') this.#title = this.addView('title', new ItemName(this.#context));
    this.addView('notes', new NotesTab(this.#context)).render();
    followItem(this, model, ['textProperties', 'textColour'], () => this.requestRender());
    followRights(this, entityManager, model, () => this.requestRender());
  }

  protected override template(): TemplateResult {
    return html`${this.#title ? this.#drawTitle() : nothing}${drawSection(i18n.getSingular('Notes'), this.slot('notes'))}`;
  }

  #drawTitle(): TemplateResult {
    const context = this.#context;
    // Only that of a category is named here, which is bold until somebody chooses.
    const { style = 'bold', size = 14 } = context.model.getTextProperties();
    const write = (change: TextProperties): void =>
      changeItem(context, (item) => ({ textProperties: { ...item.getTextProperties(), ...change } }));
    const words = {
      bold: i18n.getSingular('Bold'),
      italic: i18n.getSingular('Italic'),
      underline: i18n.getSingular('Underline'),
    };
    const addEmoji = (button: Element): unknown => openEmojiPicker(button, (emoji) => this.#title?.open(emoji));
    const colours = Object.values(textColours);
    const swatches = colours.map((textColour, index) => ({
      label: colourLabel(index),
      style: { background: textColour, '--edge': 'var(--line-strong)' },
      choose: () => changeItem(context, () => ({ textColour })),
    }));
    return html`<fieldset ?disabled=${!mayChange(context)}>
      ${drawSection(
        i18n.getSingular('Title'),
        html`${this.slot('title')}
          <div class="text-tools">
            ${Object.entries(words).map(([word, label]) =>
              drawTool(word, label, () => write({ style: toggleTextStyle(style, word) }), {
                isPressed: style.includes(word),
              }),
            )}
            ${drawTool('smile', i18n.getSingular('Emoji'), addEmoji)}
            ${segmented(
              sizes.map(String).map((id) => ({ id, label: id })),
              String(size),
              (id) => write({ size: Number(id) }),
              i18n.getSingular('Text size'),
            )}
          </div>
          ${drawSamples('swatches twelve', i18n.getSingular('Text color'), swatches, colours.indexOf(context.model.getTextColour() ?? ''))}`,
      )}
    </fieldset>`;
  }
}
