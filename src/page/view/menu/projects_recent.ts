// In no screen of the program.
import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { i18n } from '../../../shared/i18n/current';
import type { Project } from '../../model/project';
import { drawUnreadMark } from './browse_row';
import { nameInRow } from '../../base/text/clip';

export interface RecentProjects {
  /**
   * Drawn in the order given, and all of them: the caller sorts and limits.
   */
  projects: readonly Project[];
  /**
   * If it is absent, no entry is marked as active.
   */
  selectedProjectId?: string;
  /**
   * By project id. An id that is missing here is drawn without the mark, as is a project when the
   * whole map is left out.
   */
  unreadDiscussionMap?: Readonly<Record<string, boolean>>;
}

/** Task boards as entries of a menu. Its host lets the links open them (`attachEventHandlers`). */
export function drawRecentProjects({
  projects,
  selectedProjectId,
  unreadDiscussionMap = {},
}: RecentProjects): TemplateResult {
  // A plain paragraph takes the place of the nav element, so that no empty landmark is announced.
  if (!projects.length) {
    return html`<p class="empty muted"><i class="icon-task-board"></i>${i18n.getSingular('No Recent Task Boards')}</p>`;
  }
  // The links have no address. The role and tabindex make them links for the keyboard and screen
  // readers, and data-id tells the host which board was chosen.
  return html`<nav class="recent-projects" aria-label=${i18n.getSingular('Recent Task Boards')}>
    ${projects.map(
      (project) =>
        html`<a
          class=${classMap({ 'nav-item': true, 'project-link': true, active: project.id === selectedProjectId })}
          data-id=${project.id}
          role="link"
          tabindex="0"
          title=${project.getName()}
          ><i class="icon-task-board"></i
          ><span class="clip" dir="auto">${nameInRow(project.getName())}</span
          >${unreadDiscussionMap[project.id] ? drawUnreadMark() : nothing}</a
        >`,
    )}
  </nav>`;
}
