import type { AnyEntity } from '../../collection/entities';
import type { App } from './app';
import { Sidebar } from './companion_sidebar';
import { EdgePanel } from './edge_panel';

interface MountOptions {
  editorTabId?: string | undefined;
  runAnimation?: boolean;
}

const width = 400;

/** The sidebar that maps and whiteboards show for a branch or an element. */
export class Companion {
  activeSidebarEntity: string | undefined;
  activeEditorTabId: string | undefined;
  #boardId: string | undefined;
  readonly #edge: EdgePanel;

  constructor(private readonly app: App) {
    this.#edge = new EdgePanel(app, app.regions.sidebarMount, width);
  }

  render(entity: AnyEntity, { editorTabId, runAnimation = true }: MountOptions = {}): void {
    // What was on its way out comes back as it was.
    this.#edge.open(() => undefined, runAnimation ? undefined : 0);
    this.app.regions.contentContainer.classList.add('companion-shown');
    const { activeSidebarEntity } = this;
    const isInTab = !editorTabId || editorTabId === this.activeEditorTabId;
    if (activeSidebarEntity === entity.id && isInTab) return;
    this.#unmount();
    const { app } = this;
    // Both stand at the right edge, and the Delete key would mean what lies below.
    app.panel.close({ keepSelection: true });
    app.renderComponent({
      container: app.regions.sidebarMount,
      component: Sidebar,
      props: {
        model: entity,
        entityManager: app.entityManager,
        editorTabId,
        renderGoogleDrivePicker: (select: (files: unknown) => void) => app.launchers.renderGoogleDrivePicker(select),
        renderSketchView: (save: (image: unknown) => void) => app.launchers.renderSketchView(save),
      },
    });
    this.activeSidebarEntity = entity.id;
    this.#boardId = boardIdOf(entity);
    this.activeEditorTabId = editorTabId;
  }

  /** Another map or whiteboard comes. */
  leaveOtherThan(board: { readonly id: string }): void {
    if (this.#boardId !== board.id) this.remove(false);
  }

  remove(isAnimated = true): void {
    if (!this.activeSidebarEntity) return;
    this.#edge.close(() => this.#unmount(), isAnimated ? undefined : 0);
    this.app.regions.contentContainer.classList.remove('companion-shown');
    if (!isAnimated) this.#unmount();
  }

  #unmount(): void {
    this.app.unmountComponent({ container: this.app.regions.sidebarMount });
    this.app.regions.sidebarMount.replaceChildren();
    this.activeSidebarEntity = undefined;
    this.activeEditorTabId = undefined;
  }
}

const boardIdOf = ({ attributes }: AnyEntity): string | undefined => {
  if ('paperId' in attributes && attributes.paperId) return attributes.paperId;
  return 'projectBoardId' in attributes ? (attributes.projectBoardId ?? undefined) : undefined;
};
