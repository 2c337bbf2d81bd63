// In no screen of the program.
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { Project } from '../../model/project';
import type { Task } from '../../model/task';
import { drawTool } from '../common/tool_button';

/**
 * onMove is given the id of the chosen board and onClose answers the close button; the template
 * itself changes nothing on the task.
 */
export interface MoveTaskPopoverOptions {
  projects: readonly Project[];
  task: Task;
  onMove: (projectId: string) => void;
  onClose: () => void;
}

/** The inside of a popover that moves a task to a board, without the choice of a category. */
export function drawMoveTaskPopover({ projects, task, onMove, onClose }: MoveTaskPopoverOptions): TemplateResult {
  const label = i18n.getSingular('Task Board');
  // Without preventDefault the browser would submit the form itself and load a page. The board is
  // read from the select at that moment, and an empty value, as with no projects, calls nothing. A
  // listed current board is preselected, so submitting at once passes its id.
  const move = (event: SubmitEvent): void => {
    event.preventDefault();
    const projectId = event.target instanceof Element && event.target.querySelector('select')?.value;
    if (projectId) onMove(projectId);
  };
  return html`<form class="move-task-popover" @submit=${move}>
    <header><span class="label">${label}</span>${drawTool('close', i18n.getSingular('Close'), onClose)}</header>
    <select class="input" aria-label=${label}>
      ${projects.map(
        (board) =>
          html`<option value=${board.id} ?selected=${board.id === task.get('projectId')}>${board.getName()}</option>`,
      )}
    </select>
    <button class="btn btn-primary">${i18n.getSingular('Move Task')}</button>
  </form>`;
}
