import { ViewComponent } from '../../base/halvoran/component';
import { Events } from '../../base/halvoran/events';
import { lazy } from '../../base/lazy';
import type { SidebarProps } from '../app/companion_sidebar';

export const branchSidebar = lazy(() => import('./sidebar'));

/** Brings the sidebar of a map item into the frame beside its map. */
export class BranchPanel extends ViewComponent<SidebarProps> {
  protected override start(): void {
    const { model, entityManager, editorTabId } = this.props;
    this.el.className = 'element-panel';
    branchSidebar.use(({ makeSidebar }) => {
      if (this.isRemoved) return;
      const sidebar = this.addView('sidebar', makeSidebar({ model, entityManager, editorTabId }));
      sidebar.on('view:closed', () => {
        Events.trigger('newSidebar/hide', true);
        Events.trigger('paper:sidebarClosed');
      });
      this.el.append(sidebar.el);
      sidebar.render();
    });
  }
}
