// In no screen of the program.
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { getViewTag } from '../../base/board/util';
import { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import type { Discussion } from '../../model/discussion';
import type { UserGroup } from '../../model/user_group';
import { drawArrow, setUserTooltip } from './avatar_tooltip';
import { Face } from './face';

export interface AvatarGroupOptions {
  model: UserGroup | Discussion;
  entityManager: EntityStore;
  /** The name to show, as plain text. */
  modelGetName: () => string;
  showArrow?: boolean | undefined;
}

/**
 * The board type is taken from what `getParent` returns, without its empty case, so it follows the
 * model with no list of kinds to keep here.
 */
type Board = NonNullable<ReturnType<Discussion['getParent']>>;

/** Map views whose sign is a picture, by the word in their tag's classes. */
const pictured = ['radial', 'capture', 'organic'] as const;

/** A team or a chat of several people. The chat of a board shows what kind of board it is. */
export class AvatarGroup extends View {
  readonly model: UserGroup | Discussion;
  readonly parentModel: Board | undefined;
  readonly #options: AvatarGroupOptions;
  /**
   * Calls back only for a picture that arrives after `show` has returned. The redraw then asks
   * `show` again and gets the loaded picture.
   */
  readonly #face = new Face(() => this.requestRender());
  /**
   * `render` runs again with each redraw, so this keeps it from setting a second tooltip on the
   * same element.
   */
  #hasTooltip = false;

  constructor(options: AvatarGroupOptions) {
    super();
    const { model, entityManager, modelGetName } = options;
    if (!entityManager) throw new Error('entityManager is required');
    if (!modelGetName) throw new Error('modelGetName is required');
    this.#options = options;
    this.model = model;
    // The parent is looked up once, here. It stays undefined for a team and for a chat without a
    // board, and both are then drawn as a group.
    this.parentModel = 'isBoardDiscussion' in model ? model.getParent(entityManager) : undefined;
    this.el.classList.add('avatar-view');

    const redraw = (): void => this.requestRender();
    for (const name of ['name', 'members', 'avatarUrl'] as const) this.listenTo(model, `change:${name}`, redraw);
    if (this.parentModel) this.#followView(this.parentModel, redraw);
  }

  /** Another view of the board has another sign. */
  #followView(board: Board, redraw: () => void): void {
    // The kind of board is told by the method it has. A board with neither method gets no
    // listener, as its sign has no view to follow.
    if ('getThemeId' in board) this.listenTo(board, 'change:themeId', redraw);
    else if ('getDefaultView' in board) this.listenTo(board, 'change:defaultView', redraw);
  }

  override render(): this {
    super.render();
    if (!this.#hasTooltip) {
      this.#hasTooltip = true;
      const avatar = this.el.querySelector('.avatar');
      if (avatar) this.own(setUserTooltip(avatar, () => this.renderTooltipTitle()));
    }
    return this;
  }

  protected override template(): TemplateResult {
    // Gives undefined while the picture loads or when there is none, so the `??` below falls back
    // to the board's sign or the team's placeholder.
    const picture = this.#face.show(this.model.attributes.avatarUrl);
    const kind = this.parentModel ? 'board' : 'group';
    return html`${drawArrow(Boolean(this.#options.showArrow), this.assetUrl)}
      <span class="avatar-wrapper">
        <span
          class="avatar avatar-${kind}"
          dir="auto"
          role="img"
          aria-label=${this.renderTooltipTitle()}
          @click=${(event: Event) => this.closeTooltip(event)}
          >${picture ?? (this.parentModel ? this.#drawSign(this.parentModel) : this.#drawPlaceholder())}</span
        >
      </span>`;
  }

  #drawPlaceholder(): TemplateResult {
    const { background, foreground } = this.model.getPalette();
    return html`<span class="initials" style="color: ${foreground}; background: ${background}"
      ><i class="icon-teams"></i
    ></span>`;
  }

  #drawSign(board: Board): TemplateResult {
    const { class: classes } = getViewTag(board);
    // The first listed word that the classes include wins: with `radial` among them the sign gets
    // `/images/icons/radial_icon.svg`. Without a match the tag stands bare, drawn by its classes
    // alone.
    const name = pictured.find((word) => classes.includes(word));
    return html`<i class="entity-tag ${classes}"
      >${name ? html`<img class=${name} src=${this.assetUrl(`/images/icons/${name}_icon.svg`)} alt="" />` : nothing}</i
    >`;
  }

  renderTooltipTitle(): string {
    // The name is asked for at each call, so the label and the tooltip don't hold on to an old
    // one.
    const name = this.#options.modelGetName();
    const board = this.parentModel;
    if (!board) return name;
    // In English, the chat "Summer fair" of a map reads "Summer fair | Mind Map". A board with
    // neither method adds nothing to the name.
    if ('getThemeId' in board) return `${name} | ${i18n.getSingular('Mind Map')}`;
    return 'getDefaultView' in board ? `${name} | ${i18n.getSingular('Task Board')}` : name;
  }
}
