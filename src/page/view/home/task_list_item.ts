// In no screen of the program.
import { html, nothing, svg, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { openDetails } from '../common/open_details';
import { settle } from '../../base/halvoran/settle';
import type { EntityStore } from '../../collection/entities';
import type { Task } from '../../model/task';
import { mayOnTask } from '../list/task_rights';

/** A task in one line: its checkbox within the ring of its progress, and its name. */
export function TaskListItem(task: Task, store: EntityStore): TemplateResult {
  const isCompleted = task.isCompleted();
  // Used twice: to mark the checkbox as disabled for assistive technology and to guard the click.
  // The button is not really disabled and still receives clicks, so the guard in toggle is needed.
  const canUpdateStatus = mayOnTask(store, task, 'task/update/status');
  const percent = task.get('percentComplete');
  // The state is asked for again at the click, because the task may have changed since this line
  // was drawn.
  const toggle = (): void => {
    if (canUpdateStatus)
      settle(() => (task.isCompleted() ? task.reopen(store) : task.updateStatus(store, 'COMPLETED')));
  };
  // A pathLength of 100 makes the percentage the length of the dash: 40 gives '40, 100', which
  // draws 40 hundredths of the ring, and the gap covers the rest. Without progress no ring is
  // drawn, as a zero dash could still leave a dot with round ends.
  const ring = svg`<circle class="circle" cx="14" cy="14" r="12.5" pathLength="100" stroke-dasharray="${percent}, 100" />`;
  // A click made with the keyboard has a detail of 0, which is how openDetails learns that no
  // pointer was used.
  return html`<li class=${isCompleted ? 'task-list-item completed' : 'task-list-item'}>
    <span class="progress-wrapper">
      <svg viewBox="0 0 28 28" aria-hidden="true">${percent ? ring : nothing}</svg>
      <button
        type="button"
        class=${isCompleted ? 'checkbox complete active' : 'checkbox complete'}
        role="checkbox"
        aria-checked=${isCompleted}
        aria-disabled=${!canUpdateStatus || nothing}
        aria-label=${task.getName()}
        @click=${toggle}
      ></button>
    </span>
    <button
      type="button"
      class="title clip"
      dir="auto"
      data-keeps-details
      title=${task.getName()}
      @click=${({ detail }: MouseEvent) => openDetails(task, detail === 0)}
    >
      ${task.getName()}
    </button>
    ${task.isOnHold() ? html`<i class="icon-on-hold onhold-wrapper" role="img" title=${i18n.getSingular('On Hold')}></i>` : nothing}
  </li>`;
}
