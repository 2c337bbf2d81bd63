import { ViewComponent } from '../../base/halvoran/component';
import { Events } from '../../base/halvoran/events';
import { lazy } from '../../base/lazy';
import type { SidebarProps } from '../app/companion_sidebar';

const elementSidebarCode = lazy(() => import('./sidebar'));

/** Brings the sidebar of a whiteboard element into the frame beside its whiteboard. */
export class ElementPanel extends ViewComponent<SidebarProps> {
  protected override start(): void {
    const { model, entityManager, editorTabId } = this.props;

    this.el.className = 'element-panel';
    const tell = (id?: string): unknown => Events.trigger('projectBoardItem:sidebar', id);
    tell(model.id);
    this.own(() => tell());
    // The board takes its room back while the frame slides away.
    this.listenTo(Events, 'newSidebar/hide', () => tell());
    this.listenTo(Events, 'newSidebar/show', (shown) => shown === model && tell(model.id));
    elementSidebarCode.use(({ makeSidebar }) => {
      if (this.isRemoved) return;
      const openProjectBoard = entityManager.currentProjectBoardId;
      const sidebar = this.addView('sidebar', makeSidebar({ model, entityManager, editorTabId, openProjectBoard }));
      sidebar.on('view:closed', () => Events.trigger('newSidebar/hide', true));
      this.el.append(sidebar.el);
      sidebar.render();
    });
  }
}
