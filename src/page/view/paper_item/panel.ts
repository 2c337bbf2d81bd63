/*
 * Loads the sidebar's code when a panel starts and puts the sidebar into the panel's element.
 * Until then `view` is undefined, and the active tab is the one asked for in the props. A sidebar
 * that closes is announced through two global events; the panel doesn't remove itself.
 */
import { ViewComponent } from '../../base/halvoran/component';
import type { EntityTab } from '../../base/entity_tab';
import { Events } from '../../base/halvoran/events';
import { lazy } from '../../base/lazy';
import type { SidebarPanel, SidebarProps } from '../app/companion_sidebar';
import type { PaperItemSidebar } from './sidebar';

export const branchSidebar = lazy(() => import('./sidebar'));

/** Brings the sidebar of a map item into the frame beside its map. */
export class BranchPanel extends ViewComponent<SidebarProps> implements SidebarPanel {
  view: PaperItemSidebar | undefined;

  get activeTab(): EntityTab | undefined {
    return this.view?.activeTab ?? this.props.editorTabId;
  }

  /** It is asked for again while it is open. */
  override update(props: SidebarProps): void {
    super.update(props);
    // Before the code has arrived there is no view to tell.
    this.view?.openTab(props.editorTabId);
  }

  protected override start(): void {
    this.el.className = 'element-panel';
    branchSidebar.use(({ makeSidebar }) => {
      // The panel may have been removed while the code was loading.
      if (this.isRemoved) return;
      const { model, entityManager, editorTabId } = this.props;
      const sidebar = this.addView('sidebar', makeSidebar({ model, entityManager, editorTabId }));
      this.view = sidebar;
      sidebar.on('view:closed', () => {
        Events.trigger('newSidebar/hide', true);
        Events.trigger('paper:sidebarClosed');
      });
      this.el.append(sidebar.el);
      sidebar.render();
    });
  }
}
