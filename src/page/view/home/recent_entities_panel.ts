// In no screen of the program.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { openDialog } from '../../base/overlay/dialog';
import { getVideo, type VideoKey } from '../../base/video/util';
import type { ShellEntityManager } from '../app/contracts';
import { boardArt } from '../board/board_art';
import type { AnyBoard } from '../board/kinds';
import { DocumentPreview } from '../document_preview/document_preview';
import { createAndOpen, dropPublicBoard, isPublicBoard, openFiled } from '../folder/board_actions';
import { followBoardsAndFolders } from '../folder/follow';
import { drawKind, type Look } from '../folder/list/board_look';
import { boardsOfPlace } from '../folder/util';
import { BrowseDialog } from '../menu/browse_dialog';
import type { BrowsedKind } from '../menu/browse_kinds';
import { VideoTutorial } from '../video/video_tutorial';
import { nameInRow } from '../../base/text/clip';

/**
 * Everything that differs between panels of this sort. documentType names the collection that is
 * read and the kind that is created, so the texts and offers have to fit it.
 */
export interface RecentKind {
  documentType: BrowsedKind;
  title: string;
  subtitle: string;
  noEntitiesText: string;
  videoIndex: VideoKey;
  videoKey: string;
  /** The ways to begin a board of the kind. */
  offers: readonly { look: Look; label: string; description: string; options: Parameters<typeof createAndOpen>[2] }[];
}

/** One kind of board in a column: ways to make one, and those that were opened last. */
export class RecentEntitiesPanel extends View {
  /**
   * Stays undefined when getVideo finds nothing for the index; the template then skips resizing
   * it.
   */
  readonly #video: VideoTutorial | undefined;
  /**
   * Read once in the constructor, so a feature granted later does not change a panel that already
   * exists. Without a user it is false.
   */
  readonly #hasPreviews: boolean;

  constructor(
    private readonly entityManager: ShellEntityManager,
    private readonly kind: RecentKind,
  ) {
    // The element has to exist before the sub-views are made, because the preview takes it as its
    // container.
    super(document.createElement('section'));
    const { documentType, videoIndex, videoKey } = kind;
    this.el.className = 'recent-panel';
    followBoardsAndFolders(this, entityManager);
    // The tutorial is rendered once here and registered as 'video', the name by which the
    // template's slot places it. Later draws only change its size.
    this.#video =
      getVideo(videoIndex) &&
      this.addView('video', new VideoTutorial({ entityManager, videoIndex, videoKey })).render();
    this.#hasPreviews = entityManager.user?.hasFeature('INTERNAL_DOCUMENT_PREVIEWS') ?? false;
    if (!this.#hasPreviews) return;
    // The preview knows only the link under the pointer. The board is found again through the
    // data-id that #drawRow writes, so that attribute and the 'li > a' structure must stay as the
    // selector expects.
    const findBoard = (link: Element): AnyBoard | undefined =>
      entityManager.getCollection(documentType).get(link.getAttribute('data-id'));
    this.addView(
      'document-preview',
      new DocumentPreview({ entityManager, container: this.el, documentSelector: 'li > a', findBoard }),
    );
  }

  protected override template(): TemplateResult {
    const { entityManager } = this;
    const { documentType, title, subtitle, noEntitiesText, offers } = this.kind;
    // The rows and the number in the header have different sources: the rows are the boards of the
    // 'recent' place, the number counts the NORMAL boards of the collection. A header may
    // therefore say (5) above two rows.
    const recent = boardsOfPlace(entityManager, 'recent', documentType);
    const count = entityManager.getCollection(documentType).filterByType('NORMAL').length;
    // Putting the dialog under the name 'overlay' replaces the one from an earlier click, so
    // repeated clicks do not pile up sub-views.
    const viewAll = (): void =>
      void openDialog(this.replaceView('overlay', new BrowseDialog(documentType, { entityManager, type: 'active' })));
    // Each draw also sets the size of the video: large while nothing has been opened, small as
    // soon as there is a row to show.
    if (recent.length) this.#video?.minimize();
    else this.#video?.maximize();
    return html`<header>
        <h2>${title} <span class="muted">(${count})</span></h2>
        <button type="button" class="btn view-entities-button" @click=${viewAll}>
          <i class="icon-hv_browseprojects"></i>${i18n.getSingular('View all')}
        </button>
      </header>
      <p class="muted">${subtitle}</p>
      <div class="board-tiles">
        ${offers.map(
          ({ look, label, description, options }) =>
            html`<button
              type="button"
              class="card link board-tile"
              title=${description}
              @click=${() => void createAndOpen(entityManager, documentType, options)}
            >
              <img src=${boardArt[look]} alt="" /><span class="document-content label">${label}</span>
            </button>`,
        )}
      </div>
      ${
        recent.length
          ? html`<h3>${i18n.getSingular('Recently Opened')}</h3>
              <div class="recent-list">
                <ul>
                  ${repeat(
                    recent,
                    ({ id }) => id,
                    (board) => this.#drawRow(board),
                  )}
                </ul>
              </div>`
          : html`<p class="empty muted">${noEntitiesText}</p>`
      }
      ${this.slot('video')}`;
  }

  /**
   * The row's name is clipped, so the full name goes into the title. With previews the title is
   * left out, which keeps the browser's tooltip from appearing over the preview.
   */
  #drawRow(board: AnyBoard): TemplateResult {
    const { entityManager } = this;
    // Only maps can count as public here. For another documentType the check is not even made, and
    // the row gets neither the icon nor the button to remove it.
    const isPublic = this.kind.documentType === 'PAPER' && isPublicBoard(entityManager, board);
    const open = (event: Event): void => {
      event.preventDefault();
      openFiled(board);
    };
    // Built for each row but placed only in public ones. It stands beside the link and not inside
    // it, so that a click on it does not also open the board.
    const remove = html`<button
      type="button"
      class="btn btn-quiet btn-icon small remove-public-mindmap"
      data-removes="board"
      title=${i18n.getSingular('Remove Public Mind Map from Recents')}
      @click=${() => dropPublicBoard(entityManager, board)}
    >
      <i class="icon-hv_close"></i>
    </button>`;
    // The link has no href: the click handler does the opening, while role and tabindex announce
    // it as a link and let it take the focus.
    return html`<li>
      <a class="row" data-id=${board.id} role="link" tabindex="0" @click=${open}
        >${drawKind(board)}<span class="clip" dir="auto" title=${this.#hasPreviews ? nothing : board.getName()}
          >${nameInRow(board.getName())}</span
        >${isPublic ? html`<i class="icon-public muted" title=${i18n.getSingular('Public Mind Map')}></i>` : nothing}</a
      >${isPublic ? remove : nothing}
    </li>`;
  }
}
