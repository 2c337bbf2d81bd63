/*
 * Draws the button that opens a menu of actions on the whole board. The entries are gathered anew
 * at each press, so they follow the board's state, the person's rights and the views that are
 * listening at that moment. Some actions are called from here directly, while others are events
 * triggered on the board and left to whoever listens there.
 */
import { nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { ViewComponent } from '../../base/halvoran/component';
import { Events } from '../../base/halvoran/events';
import { type MenuEntry, openMenu } from '../../kit/menu';
import type { BoardEvents } from '../../model/board';
import type { ShellEntityManager } from '../app/contracts';
import { openBoardSettings } from '../board/actions';
import { archiveBoard, mayArchive } from '../board/changes';
import { type AnyBoard, mayOnBoard } from '../board/kinds';
import { drawTool } from '../common/tool_button';

export interface BoardOptionsProps {
  entity: AnyBoard;
  entityManager: ShellEntityManager;
  /** What this kind of board adds. */
  moreEntries?: () => readonly MenuEntry[];
}

/** The menu of what a member can do with the board as a whole. */
export class BoardOptions extends ViewComponent<BoardOptionsProps> {
  protected override start(): void {
    this.el.className = 'tray-part board-options';
    // Membership decides whether there is a button, so it has to be drawn again when the members
    // change.
    this.listenTo(this.props.entity, 'change:members', () => this.requestRender());
  }

  protected override template(): TemplateResult | typeof nothing {
    const { entity, entityManager } = this.props;
    if (!entity.isUserMember(entityManager.user?.id)) return nothing;
    return drawTool('settings', i18n.getSingular('Board options'), (button) => this.#open(button), { className: '' });
  }

  #open(button: HTMLElement): void {
    Events.trigger('paperBoardOptions:shown');
    openMenu(button, this.#entries(), { placement: 'bottom-end', gap: 10, label: i18n.getSingular('Board options') });
  }

  #entries(): MenuEntry[] {
    const { entity: board, entityManager, moreEntries } = this.props;
    // The annotation reduces the board to one method that takes an event name and no arguments,
    // which is all that the entries below need to run.
    const speaker: { trigger(event: keyof BoardEvents): unknown } = board;
    // Offered while a view on screen answers it.
    const asking = (event: keyof BoardEvents, icon: string, label: string, isAllowed = true): MenuEntry[] =>
      isAllowed && board.hasListeners(event) ? [{ icon, label, run: () => speaker.trigger(event) }] : [];
    const mayExport = mayOnBoard(board, 'export');
    // A template may be exported, but not duplicated or saved as a template again.
    const mayCopy = mayExport && !board.isTypeTemplate();
    const isArchived = board.isArchived();
    const archiving: MenuEntry = {
      icon: 'archive',
      label: isArchived ? i18n.getSingular('Restore') : i18n.getSingular('Archive'),
      run: () => void archiveBoard(entityManager, board, !isArchived),
    };
    // Each call of asking gives a list of one entry or none, so what does not apply leaves no gap.
    // The divider comes only together with the archive entry, so it never ends the menu.
    return [
      {
        icon: 'settings',
        label: i18n.getSingular('Settings'),
        run: () => void openBoardSettings(entityManager, board),
      },
      ...asking('boardOptions:export', 'export', i18n.getSingular('Export'), mayExport),
      ...asking('boardOptions:duplicate', 'copy', i18n.getSingular('Duplicate'), mayCopy),
      ...asking('boardOptions:saveAsTemplate', 'template', i18n.getSingular('Save as template'), mayCopy),
      ...asking('boardOptions:loadAllArchivedTasks', 'history', i18n.getSingular('Load all archived tasks')),
      ...(moreEntries?.() ?? []),
      ...(mayArchive(board) ? (['divider', archiving] as const) : []),
    ];
  }
}
