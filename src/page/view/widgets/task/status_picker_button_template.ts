import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { Status } from '../../../../shared/protocol/fields/task';
import { GetStatusLabel } from '../../../model/task_labels';

export const statusIcons: Readonly<Record<Status, string>> = {
  NOT_STARTED: 'icon-not-started',
  IN_PROGRESS: 'icon-in-progress',
  ON_HOLD: 'icon-on-hold',
  COMPLETED: 'icon-done',
  ARCHIVED: 'icon-archive',
};

/** The inside of the button that shows a task's status. */
export const drawStatusFace = ({ status, showCaret }: { status: Status; showCaret: boolean }): TemplateResult =>
  html`<i class="status-icon ${statusIcons[status]}"></i
    ><span class="status-label"
      >${status === 'NOT_STARTED' ? i18n.getSingular('No Status') : GetStatusLabel(status)}</span
    >${showCaret ? html`<i class="icon-chevron-down caret"></i>` : nothing}`;
