/*
 * Shows an empty screen with one button to create a mind map and one to list the archived ones. It
 * is left through openBoard, reached in two ways: #create opens the map that its own dialog gives
 * back, and the collection listener opens one that arrives with the origin 'live'.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { openDialog } from '../../base/overlay/dialog';
import type { ScreenEvents, ShellEntityManager } from '../app/contracts';
import { createBoard } from '../board/actions';
import { boardArt } from '../board/board_art';
import { openBoard } from '../board/kinds';
import { Papers } from '../menu/papers';

/** Stands where a mind map would, until there is one. */
export class NoPapers extends View<ScreenEvents> {
  constructor(private readonly entityManager: ShellEntityManager) {
    super();
    this.el.className = 'empty no-papers';
    // A map that is made here is opened when its dialog has closed.
    this.listenTo(entityManager.getCollection('PAPER'), 'settled', ({ added, origin }) => {
      // Templates and archived maps don't end the empty state. When several maps arrive at once,
      // the first that fits is opened.
      const paper = added.find((one) => !one.isTypeTemplate() && !one.isArchived());
      if (paper && origin === 'live') openBoard(paper);
    });
  }

  async #create(): Promise<void> {
    const paper = await createBoard(this.entityManager, 'PAPER');
    // createBoard may give back nothing, and then this screen simply stays.
    if (paper) openBoard(paper);
  }

  #showArchived(): void {
    // The list takes the place of an earlier one under the same name, so opening it repeatedly
    // doesn't pile up child views.
    void openDialog(this.replaceView('archived', new Papers({ entityManager: this.entityManager, type: 'archived' })));
  }

  protected override template(): TemplateResult {
    return html`<img src=${boardArt.organic} alt="" />
      <p>${i18n.getSingular('A mind map begins with one idea, and grows from there.')}</p>
      <button type="button" id="create-first-paper" class="btn btn-primary" @click=${() => void this.#create()}>
        <i class="icon-plus"></i>${i18n.getSingular('Create a Mind Map')}
      </button>
      <button type="button" class="link view-archived-papers" @click=${() => this.#showArchived()}>
        ${i18n.getSingular('View archived Mind Maps')}
      </button>`;
  }
}
