// In no screen of the program.
import type { nothing, TemplateResult } from 'lit-html';
import type { PickedEmoji } from '../../base/emoji/catalogue';
import { View } from '../../base/halvoran/view';
import { textOfEmoji } from '../emoji/emoji_picker';
import { followItem } from '../entity/item';
import { drawReactions, groupReactions, type ReactionOptions } from './reaction';
import { addReaction, readReactions } from './reactions';

/** The reactions to one record, which follows them by itself. "view:rendered" tells the number of its chips. */
export class ReactionList extends View<{ 'view:rendered': [count: number] }> {
  readonly #options: ReactionOptions;

  constructor(options: ReactionOptions) {
    super();
    if (!options.entityManager) throw new Error('entityManager is required');
    if (typeof options.hasUpdateReactionsPermission !== 'boolean')
      throw new Error('hasUpdateReactionsPermission is required');
    this.#options = { ...options };
    this.el.className = 'reaction-list';
    let shown = readReactions(options);
    followItem(this, options.model, [options.updateSubEntity?.attribute ?? 'reactions'], () => {
      if (shown === readReactions(options)) return;
      shown = readReactions(options);
      this.render();
    });
  }

  override render(): this {
    super.render();
    this.trigger('view:rendered', groupReactions(this.#options).size);
    return this;
  }

  onSelectEmoji(picked: PickedEmoji): void {
    this.addReaction(textOfEmoji(picked));
  }

  addReaction(emoji: string): void {
    if (this.#options.hasUpdateReactionsPermission) addReaction(this.#options, emoji);
  }

  setHasUpdateReactionsPermission(mayReact: boolean): void {
    this.#options.hasUpdateReactionsPermission = mayReact;
    this.render();
  }

  protected override template(): TemplateResult | typeof nothing {
    return drawReactions(this.#options);
  }
}
