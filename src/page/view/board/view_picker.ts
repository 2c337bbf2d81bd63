import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Project } from '../../model/project';
import { drawCloseButton } from '../common/dialog_parts';
import { drawBlankBoards } from './blank_boards';
import { BoardDialog } from './board_dialog';

/** Asks in which view a new task board is to open. Closed without a choice, the board keeps the one that it was made with. */
export class ViewPicker extends BoardDialog<{ projectView: string | undefined }> {
  constructor() {
    super({}, { focus: '.blank-board' });
  }

  protected override template(): TemplateResult {
    return html`<div class="modal board-chooser view-picker">
      <header>
        <h2>${i18n.getSingular('How do you want to see your tasks?')}</h2>
        ${drawCloseButton()}
      </header>
      <div class="body">
        ${drawBlankBoards('PROJECT', ({ defaultView }) => this.close({ projectView: Project.convertDefaultViewEnumToLocalId(defaultView ?? 'WORKFLOW') }))}
      </div>
    </div>`;
  }
}
