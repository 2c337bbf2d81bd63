/*
 * Shows the dialog that comes first when somebody wants a new board, and answers with what they
 * picked. It creates nothing: a blank look, a template or the wish to import closes it with a
 * result in which just that one key is set, and the caller opens the next step. Those exits go
 * through handOver, so that the next dialog can take its place at once.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import type { BoardKind } from '../../../shared/derive/permissions';
import { i18n } from '../../../shared/i18n/current';
import type { EntityStore } from '../../collection/entities';
import { drawCloseButton } from '../common/dialog_parts';
import { type BlankChoice, drawBlankBoards } from './blank_boards';
import { BoardDialog, type FadeOption } from './board_dialog';
import { drawImportButton } from './import_flow';
import type { AnyBoard } from './kinds';
import { TemplateBoards } from './template_boards';

export interface ChooserOptions extends FadeOption {
  entityManager: EntityStore;
  entityType: BoardKind;
  showBlankBoards?: boolean | undefined;
}

function titleOf(kind: BoardKind): string {
  const labels = {
    PAPER: i18n.getSingular('mind map'),
    PROJECT: i18n.getSingular('task board'),
    PROJECT_BOARD: i18n.getSingular('whiteboard'),
  };
  return i18n.getSingular('New {{entityLabel}}', { entityLabel: labels[kind] });
}

/** The first step to a new board: an empty one of some look, or one from a template. */
export class BoardChooser extends BoardDialog<{ blank?: BlankChoice; template?: AnyBoard; wantsImport?: true }> {
  /**
   * Made once and put into each drawing, because the templates are mounted in it from the
   * constructor, before the dialog is first drawn.
   */
  readonly #templates = document.createElement('section');

  constructor(private readonly options: ChooserOptions) {
    super(options, { focus: '.blank-board' });
    const { entityManager, entityType, showBlankBoards } = options;
    // In this locale the section stays empty, and only the blank boards are offered.
    if (i18n.locale === 'ko') return;
    this.renderComponent({
      container: this.#templates,
      component: TemplateBoards,
      props: {
        entityManager,
        entityType,
        title: showBlankBoards === false ? i18n.getSingular('From a template') : i18n.getSingular('Or from a template'),
        onCreate: (template: AnyBoard) => this.handOver({ template }),
      },
    });
  }

  protected override template(): TemplateResult {
    // Only an explicit false hides the blank boards; when the option is left out they are shown.
    // Import is offered for mind maps alone.
    const { entityType, showBlankBoards } = this.options;
    return html`<div class="modal board-chooser">
      <header>
        <h2>${titleOf(entityType)}</h2>
        ${entityType === 'PAPER' ? drawImportButton(() => this.handOver({ wantsImport: true })) : nothing}${drawCloseButton()}
      </header>
      <div class="body">
        ${showBlankBoards === false ? nothing : drawBlankBoards(entityType, (blank) => this.handOver({ blank }))}
        ${this.#templates}
      </div>
    </div>`;
  }
}
