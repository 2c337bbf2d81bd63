import type { AnyEntity } from '../../collection/entities';
import { Sidebar } from '../component_kit/sidebar';
import type { App } from './app';
import { motionMs, slide } from './slide';

interface MountOptions {
  editorTabId?: string | undefined;
  runAnimation?: boolean;
}

const slideMs = 500;

/** The sidebar that maps and whiteboards show for a branch or an element. */
export class Companion {
  activeSidebarEntity: string | undefined;
  activeEditorTabId: string | undefined;
  #boardId: string | undefined;
  #dropRemoval: (() => void) | undefined;

  constructor(private readonly app: App) {}

  render(entity: AnyEntity, { editorTabId, runAnimation = true }: MountOptions = {}): void {
    this.#cancelRemoval();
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
        runAnimation: runAnimation && !activeSidebarEntity,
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
    if (!isAnimated) {
      this.#cancelRemoval();
      this.#unmount();
      return;
    }
    if (this.#dropRemoval) return;
    const { sidebarMount, content } = this.app.regions;
    if (sidebarMount.contains(document.activeElement)) content.focus({ preventScroll: true });
    const milliseconds = motionMs(slideMs);
    this.#slide(-400);
    this.#dropRemoval = this.app.after(milliseconds, () => {
      this.#dropRemoval = undefined;
      this.#unmount();
    });
  }

  /** What was on its way out comes back as it was. */
  #cancelRemoval(): void {
    if (!this.#dropRemoval) return;
    this.#dropRemoval();
    this.#dropRemoval = undefined;
    this.#slide(0);
  }

  #slide(right: number): void {
    const container = this.app.regions.sidebarMount.querySelector<HTMLElement>('.sidebar-container');
    slide(container, 'right', right, motionMs(slideMs));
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
