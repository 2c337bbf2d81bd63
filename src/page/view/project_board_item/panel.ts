/*
 * Loads the code of the element sidebar on demand and puts the sidebar into this panel once it has
 * arrived. The sidebar is imported here as a type only, so the dynamic import is what brings its
 * code. When the sidebar reports that it is closed, the panel passes this on as a global event.
 */
import { ViewComponent } from '../../base/halvoran/component';
import type { EntityTab } from '../../base/entity_tab';
import { Events } from '../../base/halvoran/events';
import { lazy } from '../../base/lazy';
import type { SidebarPanel, SidebarProps } from '../app/companion_sidebar';
import type { TaskSidebar } from './sidebar';

const elementSidebarCode = lazy(() => import('./sidebar'));

/** Brings the sidebar of a whiteboard element into the frame beside its whiteboard. */
export class ElementPanel extends ViewComponent<SidebarProps> implements SidebarPanel {
  /** It has no other one. */
  readonly activeTab: EntityTab = 'comment';
  view: TaskSidebar | undefined;

  protected override start(): void {
    const { model, entityManager, editorTabId } = this.props;
    this.el.className = 'element-panel';
    elementSidebarCode.use(({ makeSidebar }) => {
      // The panel may have been removed while the code was loading; a sidebar made then would have
      // no place.
      if (this.isRemoved) return;
      const openProjectBoard = entityManager.currentProjectBoardId;
      const sidebar = this.addView('sidebar', makeSidebar({ model, entityManager, editorTabId, openProjectBoard }));
      this.view = sidebar;
      sidebar.on('view:closed', () => Events.trigger('newSidebar/hide', true));
      this.el.append(sidebar.el);
      sidebar.render();
    });
  }
}
