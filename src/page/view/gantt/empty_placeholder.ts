/*
 * Draws the message for a chart without rows, worded by whether tasks are hidden or there are
 * none.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';

/** Stands over a chart without rows. `addTask` is missing for those who may not. */
export function drawEmptyPlaceholder(hiddenCount: number, addTask: (() => void) | undefined): TemplateResult {
  // A count of 0 is falsy and picks the second pair, the invitation to make a first task.
  const [title, text] = hiddenCount
    ? [
        i18n.getPlural('You have {{count}} hidden task', 'You have {{count}} hidden tasks', { count: hiddenCount }),
        i18n.getSingular("Click 'Show unscheduled' to view and schedule your hidden tasks."),
      ]
    : [
        i18n.getSingular('Lets schedule some tasks'),
        i18n.getSingular('You currently have no tasks in your timeline. Lets create one now.'),
      ];
  // Built every time but placed only when nothing is hidden; otherwise the text points to showing
  // the hidden tasks instead.
  const button = html`<button type="button" class="btn add-task" @click=${addTask}>
    ${i18n.getSingular('Add a task')}
  </button>`;
  return html`<div class="empty gantt-empty-placeholder">
    <span class="sign gone"><i class="icon-${hiddenCount ? 'unscheduled' : 'gantt'}"></i></span>
    <h2>${title}</h2>
    <p>${text}</p>
    ${addTask && !hiddenCount ? button : nothing}
  </div>`;
}
