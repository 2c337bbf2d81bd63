/*
 * Fills the place of a board when there is none, with a button that creates the first one and a
 * link to the archived ones. NoPapers and NoProjects only choose the kind, by which the shared
 * class finds its texts, picture and browse dialog in looks. The class also listens to the
 * collection of that kind and opens a suitable board as soon as one is added live.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { openDialog } from '../../base/overlay/dialog';
import type { ScreenEvents, ShellEntityManager } from '../app/contracts';
import { boardArt } from '../board/board_art';
import { type AnyBoard, boardNames, openBoard } from '../board/kinds';
import { createAndOpen } from '../folder/board_actions';
import { Papers } from './papers';
import { Projects } from './projects';

/**
 * Functions, so that the texts are translated at each drawing and not once when the module loads.
 */
const looks = {
  PAPER: () => ({
    art: boardArt.organic,
    hint: i18n.getSingular('A mind map begins with one idea, and grows from there.'),
    create: i18n.getSingular('Create a Mind Map'),
    archived: i18n.getSingular('View archived Mind Maps'),
    Browse: Papers,
  }),
  PROJECT: () => ({
    art: boardArt.WORKFLOW,
    hint: i18n.getSingular('Tasks live on a Task Board. Create one to add your first task.'),
    create: i18n.getSingular('Create a Task Board'),
    archived: i18n.getSingular('View archived Task Boards'),
    Browse: Projects,
  }),
};

/** Stands where a board would, until there is one. */
class NoBoards extends View<ScreenEvents> {
  constructor(
    private readonly entityManager: ShellEntityManager,
    private readonly kind: keyof typeof looks,
  ) {
    super();
    this.el.className = 'empty no-boards';
    // A board that is made here is opened when its dialog has closed.
    const hear = ({ added, origin }: { added: readonly AnyBoard[]; origin: string }): void => {
      // Templates, archived boards and the inbox don't count as a first board. Not every kind of
      // board has isTypeInbox, hence the look for the method before the call. If several boards
      // come at once, the first suitable one is taken.
      const board = added.find(
        (one) => !one.isTypeTemplate() && !one.isArchived() && !('isTypeInbox' in one && one.isTypeInbox()),
      );
      // Boards that settle with another origin than 'live' are left unopened.
      if (board && origin === 'live') openBoard(board);
    };
    // Hears any addition to the collection, whether or not it began with the button below.
    this.listenTo(entityManager.getCollection(kind), 'settled', hear);
  }

  protected override template(): TemplateResult {
    const { entityManager, kind } = this;
    const { art, hint, create, archived, Browse } = looks[kind]();
    const { prefix } = boardNames[kind];
    // A new dialog at each click takes the place of the former one under the name 'archived'.
    const showArchived = (): void =>
      void openDialog(this.replaceView('archived', new Browse({ entityManager, type: 'archived' })));
    return html`<img src=${art} alt="" />
      <p>${hint}</p>
      <button
        type="button"
        id="create-first-${prefix}"
        class="btn btn-primary"
        @click=${() => void createAndOpen(entityManager, kind)}
      >
        <i class="icon-plus"></i>${create}
      </button>
      <button type="button" class="link view-archived-${prefix}s" @click=${showArchived}>${archived}</button>`;
  }
}

export class NoPapers extends NoBoards {
  constructor(entityManager: ShellEntityManager) {
    super(entityManager, 'PAPER');
  }
}

export class NoProjects extends NoBoards {
  constructor(entityManager: ShellEntityManager) {
    super(entityManager, 'PROJECT');
  }
}
