import type { EntityTab } from '../../base/entity_tab';
import { onScreen, tellOnScreen } from '../../base/on_screen';
import type { AnyEntity } from '../../collection/entities';
import { boardIdOf } from '../../model/board_of';
import type { App } from './app';
import { Sidebar } from './companion_sidebar';
import { EdgePanel } from './edge_panel';
import type { PanelOpenOptions } from './entity_panel';

export interface MountOptions extends Pick<PanelOpenOptions, 'takesFocus'> {
  editorTabId?: EntityTab | undefined;
  runAnimation?: boolean | undefined;
}

const width = 400;

/** The sidebar that maps and whiteboards show for a branch or an element. */
export class Companion {
  /** What the frame holds, also while it slides out. */
  #entity: AnyEntity | undefined;
  #sidebar: Sidebar | undefined;
  readonly #edge: EdgePanel;

  constructor(private readonly app: App) {
    this.#edge = new EdgePanel(app, app.regions.sidebarMount, width);
    // A press beside all fields leaves the keys with the frame, which the panel within doesn't hear.
    app.listenToDom(app.regions.sidebarMount, 'keydown', ({ key, target, currentTarget }) => {
      if (key === 'Escape' && target === currentTarget) this.#sidebar?.view?.trigger('view:closed');
    });
  }

  /** One that shows the entity already, or was on its way out with it, stays as it is; only the tab may be another. */
  render(entity: AnyEntity, { editorTabId, runAnimation = true, takesFocus }: MountOptions = {}): void {
    const { app } = this;
    this.#edge.open(() => undefined, runAnimation ? undefined : 0);
    app.regions.contentContainer.classList.add('companion-shown');
    if (this.#entity !== entity) this.#unmount();
    // Both stand at the right edge, and the Delete key would mean what lies below. What is unsent there comes back with them.
    app.panel.close({ force: true, keepSelection: true });
    this.#entity = entity;
    const sidebar = (this.#sidebar = app.renderComponent({
      container: app.regions.sidebarMount,
      component: Sidebar,
      props: {
        model: entity,
        entityManager: app.entityManager,
        editorTabId,
        renderGoogleDrivePicker: (select: (files: unknown) => void) => app.launchers.renderGoogleDrivePicker(select),
      },
    }));
    // Only buttons open it, and who has pressed one looks here: the next letters are not for the screen.
    if (takesFocus !== false) app.focus.enter(app.regions.sidebarMount, () => this.#sidebar?.view, true);
    if (onScreen.sidebar?.entity === entity) return;
    const shown = {
      entity,
      get tab() {
        return sidebar.activeTab;
      },
    };
    tellOnScreen({ sidebar: shown });
  }

  /** Another map or whiteboard comes. */
  leaveOtherThan(board: { readonly id: string }): void {
    if (this.#entity && boardIdOf(this.#entity) !== board.id) this.remove(false);
  }

  remove(isAnimated = true): void {
    if (!this.#entity) return;
    this.#edge.close(() => this.#unmount(), isAnimated ? undefined : 0);
    this.app.regions.contentContainer.classList.remove('companion-shown');
    if (!isAnimated) this.#unmount();
    if (onScreen.sidebar) tellOnScreen({ sidebar: undefined });
  }

  #unmount(): void {
    this.app.unmountComponent({ container: this.app.regions.sidebarMount });
    this.app.regions.sidebarMount.replaceChildren();
    this.#entity = undefined;
    this.#sidebar = undefined;
  }
}
