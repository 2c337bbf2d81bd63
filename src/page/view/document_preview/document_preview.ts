/*
 * Shows a floating card about a board once the pointer has rested on its element for a while.
 * Pointer events in the container all lead to #follow, which keeps one current anchor, ends
 * whatever ran for the former one and starts the wait. When that is over, #show draws the card,
 * places it beside the anchor and, for a project, asks the server for its stats and draws again.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { View } from '../../base/halvoran/view';
import { keepBeside } from '../../base/overlay/float';
import type { EntityStore } from '../../collection/entities';
import { Project } from '../../model/project';
import type { ShellEntityManager } from '../app/contracts';
import { drawBoardArt } from '../board/board_art';
import type { AnyBoard } from '../board/kinds';
import { drawFolderStats, type StatusCounts } from '../folder/list/folder_stats';

export interface DocumentPreviewOptions {
  entityManager: ShellEntityManager;
  container: HTMLElement;
  /** What in the container stands for a board. */
  documentSelector: string;
  findBoard: (el: Element) => AnyBoard | undefined;
}

const restMs = 600;

/** For staff: a card about the board on which the pointer rests. */
export class DocumentPreview extends View {
  #anchor: Element | null = null;
  /**
   * What has to be stopped when the anchor changes: the waiting timer, the placing beside the
   * anchor, the running request. Whatever #show starts for an anchor must be added here, or it
   * outlives the card.
   */
  #ends: (() => void)[] = [];

  constructor(private readonly options: DocumentPreviewOptions) {
    super();
    const { container, documentSelector } = options;
    this.el.className = 'popover document-preview';
    // With a button held down the target counts as nothing, so no card comes up during a drag.
    this.listenToDom(container, 'pointerover', ({ target, buttons }) => {
      this.#follow(target instanceof Element && !buttons ? target.closest(documentSelector) : null);
    });
    for (const type of ['pointerleave', 'pointerdown'] as const)
      this.listenToDom(container, type, () => this.#follow(null));
    this.own(() => this.#follow(null));
  }

  #follow(anchor: Element | null): void {
    // Moving between the inner elements of one board finds the same anchor, so the wait isn't
    // begun again and an open card stays.
    if (anchor === this.#anchor) return;
    this.#anchor = anchor;
    // The list is emptied before the first function runs, so none of them is called a second time.
    for (const end of this.#ends.splice(0)) end();
    this.el.remove();
    if (anchor) this.#ends.push(this.after(restMs, () => this.#show(anchor)));
  }

  #show(anchor: Element): void {
    const board = this.options.findBoard(anchor);
    if (!board) return;
    const hasStats = board instanceof Project;
    render(drawCard(this.options.entityManager, board, hasStats ? drawFolderStats(undefined) : nothing), this.el);
    document.body.append(this.el);
    this.#ends.push(keepBeside(anchor, this.el, { placement: 'bottom-start', onLost: () => this.#follow(null) }));
    if (!hasStats) return;
    const request = this.options.entityManager.getAPI().getProjectStats(board.id, ({ body }) => {
      const stats: StatusCounts | undefined = body?.stats;
      // An answer that comes after the pointer has moved on must not draw the former board into
      // the shared element.
      if (this.#anchor === anchor)
        render(drawCard(this.options.entityManager, board, stats ? drawFolderStats(stats) : nothing), this.el);
    });
    this.#ends.push(() => request.abort());
  }
}

const drawCard = (store: EntityStore, board: AnyBoard, stats: unknown): TemplateResult =>
  html`${drawBoardArt(board)}
    <h3 dir="auto">${board.getName()}</h3>
    <p class="small muted" dir="auto">${board.getDescriptionFromXML(store)}</p>
    ${stats}`;
