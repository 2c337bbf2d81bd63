/*
 * Turns a folder's counts of tasks by status into a line of icons with numbers, or a loading text
 * while there are no counts yet.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';

/**
 * The order here is the order on screen. `as const` keeps each key a literal, from which
 * StatusCounts takes its allowed keys, so a new row here widens that type too.
 */
const statuses = [
  ['NOT_STARTED', 'not-started', (count: number) => i18n.getSingular('{{count}} Not Started', { count })],
  ['IN_PROGRESS', 'in-progress', (count: number) => i18n.getSingular('{{count}} In Progress', { count })],
  ['AWAITING_REVIEW', 'show', (count: number) => i18n.getSingular('{{count}} Awaiting Review', { count })],
  ['COMPLETED', 'done', (count: number) => i18n.getSingular('{{count}} Complete', { count })],
  ['ON_HOLD', 'on-hold', (count: number) => i18n.getSingular('{{count}} On Hold', { count })],
  ['ISSUE', 'error', (count: number) => i18n.getSingular('{{count}} With Issues', { count })],
] as const;

export type StatusCounts = Partial<Record<(typeof statuses)[number][0], number>>;

/** How many tasks there are in each status that has any. */
export function drawFolderStats(stats: StatusCounts | undefined): TemplateResult {
  // Undefined means still loading, while an empty object is a finished answer and draws an empty
  // paragraph. With { COMPLETED: 2, ISSUE: 0 } just the completed count appears.
  if (!stats) return html`<p class="folder-stats">${i18n.getSingular('Loading...')}</p>`;
  return html`<p class="folder-stats">
    ${statuses.map(([key, icon, word]) => {
      const count = stats[key] ?? 0;
      return count > 0 ? html`<span title=${word(count)}><i class="icon-${icon}"></i>${count}</span>` : nothing;
    })}
  </p>`;
}
