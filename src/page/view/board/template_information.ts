/*
 * Shows one template with its picture and text and asks whether to use it. The button closes the
 * dialog with pickTemplate set, and TemplateChooser creates a map only when it gets such a result.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Dialog } from '../../base/overlay/dialog';
import type { EntityStore } from '../../collection/entities';
import { drawCancelButton, drawCloseButton } from '../common/dialog_parts';
import { drawBoardArt } from './board_art';
import type { AnyBoard } from './kinds';

/** What a template is for, before it is picked. */
export class TemplateInformation extends Dialog<{ pickTemplate: true }> {
  constructor(
    private readonly store: EntityStore,
    private readonly board: AnyBoard,
  ) {
    // The selector matches the button that accepts the template, so focus starts there and not on
    // the close button.
    super({ focus: '.pick-template' });
  }

  protected override template(): TemplateResult {
    const { board, store } = this;
    const { previewImageUrl } = board.attributes;
    // The description stands in for an empty caption; if both are empty, no paragraph is drawn.
    const caption = board.getCaptionFromXML(store) || board.getDescriptionFromXML(store);
    // A preview picture is preferred, and without one drawBoardArt() draws the board as it does in
    // the lists.
    return html`<div class="modal template-preview">
      <header>
        <h2 class="clip"><bdi>${board.getName()}</bdi></h2>
        ${drawCloseButton()}
      </header>
      <div class="body">
        ${previewImageUrl ? html`<img class="board-art" src=${previewImageUrl} alt="" />` : drawBoardArt(board)}
        ${caption ? html`<p dir="auto">${caption}</p>` : nothing}
      </div>
      <footer>
        ${drawCancelButton()}
        <button type="button" class="btn btn-primary pick-template" @click=${() => this.close({ pickTemplate: true })}>
          ${i18n.getSingular('Use this template')}
        </button>
      </footer>
    </div>`;
  }
}
