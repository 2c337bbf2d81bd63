import { i18n } from '../../../../shared/i18n/current';
import { Events } from '../../../base/halvoran/events';
import { View } from '../../../base/halvoran/view';
import { InlineEdit } from '../../../kit/inline_edit';
import { followItem } from '../../entity/item';
import { changeItem, type ItemContext, mayChange } from '../../paper_item/context';
import { labelValues } from '../edit/adding';

/** The name of an item as plain text, edited where it stands. What is typed is kept when it goes; a blank name never is. */
export class ItemName extends View {
  readonly #edit: InlineEdit;

  constructor(context: ItemContext) {
    super();
    const { model } = context;
    const isCategory = model.getType() === 'category';
    const placeholder = isCategory ? i18n.getSingular('Name the category') : i18n.getSingular('Set title');
    const edit = (this.#edit = new InlineEdit(this.el, {
      value: model.getText(),
      placeholder,
      label: placeholder,
      opensOnClick: mayChange(context),
      onBlur: 'save',
      maxLength: model.getMaxTextLength(),
    }));
    const save = (typed = ''): void => {
      const text = typed.replaceAll('\u200B', '').trim();
      if (text && text !== model.getText()) changeItem(context, () => labelValues(text));
      edit.setValue(model.getText());
    };
    this.el.classList.add('category-edit-container', 'keeps-short');
    this.listenTo(edit, 'save', save);
    this.listenTo(Events, 'app:closing', () => save(edit.input?.value));
    followItem(this, model, ['text'], () => edit.setValue(model.getText()));
    this.own(() => {
      save(edit.input?.value);
      edit.destroy();
    });
  }

  /** `typed` takes the place of the name, as the first key in the open field would. */
  begin(typed?: string): void {
    this.#edit.open();
    const { input } = this.#edit;
    if (typed) input?.setRangeText(typed, 0, input.value.length, 'end');
  }

  /** `added` is put behind the name, as if it had been typed. */
  open(added?: string): void {
    this.#edit.open();
    const { input } = this.#edit;
    if (added) input?.setRangeText(added, input.value.length, input.value.length, 'end');
  }
}
