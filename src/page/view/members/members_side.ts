import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { drawCloseButton } from '../common/dialog_parts';

/** The right side of a dialog about a board: who is on it. */
export const drawMembersSide = (count: number, list: unknown, below: unknown = nothing): TemplateResult =>
  html`<section class="members-side">
    <header>
      <h3>${i18n.getSingular('Members')} <span class="muted">${count}</span></h3>
      ${drawCloseButton()}
    </header>
    ${list} ${below}
  </section>`;
