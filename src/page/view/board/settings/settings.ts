/*
 * Builds the settings dialog for a board of any kind: editable texts, option rows, a members side
 * and a footer of actions. The constructor makes one SettingsForm that the texts, the rows and the
 * publishing part share, and adds the child views by name; template() then places them through
 * slots of the same names. Changes of the board, the folders or two user settings ask for a new
 * render. Actions that need another dialog hand over a followUp, while the others run from here.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import type { BoardKind } from '../../../../shared/derive/permissions';
import { i18n } from '../../../../shared/i18n/current';
import { hasAbility } from '../../../base/abilities';
import { Events } from '../../../base/halvoran/events';
import { sendWebEvent } from '../../../base/tracking/web_analytics';
import type { EntityStore } from '../../../collection/entities';
import { Project } from '../../../model/project';
import { ListMembers } from '../../members/list_members';
import { drawMembersSide } from '../../members/members_side';
import type { FollowUp } from '../actions';
import { BoardDialog, type FadeOption } from '../board_dialog';
import { archiveBoard, deleteBoard, mayArchive } from '../changes';
import {
  type AnyBoard,
  boardNames,
  descriptionPrompt,
  exportBoard,
  followBoard,
  kindLabel,
  kindOf,
  mayOnBoard,
  membersOf,
  namePrompt,
  openBoard,
  templateLabel,
} from '../kinds';
import { mayUseTemplate } from '../templates';
import { SettingsForm } from './form';
import { Publishing, type Uploads } from './publishing';
import { drawFolder, drawLiveShare, drawMemberRights, drawTaskBoardRows } from './rows';
import { MarkupField, PlainTextField } from './text_field';
import { type Variant, variants } from './variants';

/**
 * The entity manager must also offer getAPI(), because the publishing part takes its uploads from
 * it. Without a variant the current form is drawn, so a caller that wants the classic one has to
 * pass it.
 */
export interface BoardSettingsOptions extends FadeOption {
  entityManager: EntityStore & { getAPI(): Uploads };
  model: AnyBoard;
  variant?: Variant;
}

/**
 * Anything that is neither 'PAPER' nor 'PROJECT' falls through to the Whiteboard message. Only the
 * classic form asks for it, as only there is an empty name refused with a message.
 */
function emptyNameMessage(kind: BoardKind): string {
  if (kind === 'PAPER') return i18n.getSingular('Mind Map title cannot be empty');
  return kind === 'PROJECT'
    ? i18n.getSingular('Task Board title cannot be empty')
    : i18n.getSingular('Whiteboard title cannot be empty');
}

/** The settings of a board of any kind. It closes with the dialog that is to follow, if any. */
export class BoardSettings extends BoardDialog<{ followUp: FollowUp }> {
  readonly #form: SettingsForm;
  /**
   * Worked out once from the model in the constructor and not read again, so it must be set before
   * #addTexts() runs.
   */
  readonly #kind: BoardKind;

  constructor(options: BoardSettingsOptions) {
    super(options, { focus: '.members-side .close' });
    const { entityManager, model, variant = variants.current } = options;
    this.#kind = kindOf(model);
    const form = (this.#form = new SettingsForm(this, entityManager, model, variant));
    this.#addTexts();
    // A save in the member list is passed to the form under the key 'members', the same key that
    // form.mark('members') uses beside the Add people button.
    this.addView('members', new ListMembers(entityManager, model)).on('saved', () => form.markSaved('members'));
    const { user } = entityManager;
    // Both conditions are needed: the board is a template and a user with this feature is present.
    // Otherwise no 'publishing' view is added, and the slot of that name in template() has no view
    // to show.
    if (model.isTypeTemplate() && user?.hasFeature('INTERNAL_TEMPLATE_PUBLISHING')) {
      this.addView('publishing', new Publishing(form, entityManager.getAPI()));
    }

    const changed = (): void => this.requestRender();
    // A board that goes away closes the dialog without a followUp, so nothing opens after it.
    followBoard(this, entityManager, model, { changed, gone: () => this.close() });
    this.listenTo(entityManager.getCollection('FOLDER'), 'settled', changed);
    // These user attributes are followed besides the board itself. Without a user there is nothing
    // to listen to.
    if (user) for (const name of ['theme', 'projectSettings2'] as const) this.listenTo(user, `change:${name}`, changed);
  }

  #addTexts(): void {
    const form = this.#form;
    const kind = this.#kind;
    const { isClassic, text } = form.variant;
    const name = new PlainTextField(form, {
      name: 'name',
      empty: i18n.getSingular('Set board name'),
      prompt: namePrompt(kind),
      validate: isClassic ? (typed) => (typed ? undefined : emptyNameMessage(kind)) : undefined,
      // In the classic form the event goes out before the text is tested. An empty text never
      // reaches form.set(), so the stored name stays: clearing 'Garden library' and saving changes
      // nothing, and the render that PlainTextField does after save puts the name back into the
      // editor.
      save(typed) {
        if (isClassic)
          sendWebEvent(kind === 'PROJECT_BOARD' ? 'Project Board' : boardNames[kind].category, 'Edit Name');
        if (typed) form.set('name', typed);
      },
    });
    const caption = i18n.getSingular('Add caption');
    // The variant decides which attribute is edited here, 'description' or 'caption'. The header
    // of the dialog asks form.mark() for that same key.
    const description = new MarkupField(form, {
      name: text,
      empty: isClassic ? caption : i18n.getSingular('Set board description'),
      prompt: isClassic ? caption : descriptionPrompt(kind, form.board.isTypeTemplate()),
    });
    this.addView('name', name);
    this.addView('description', description);
    // Text still being typed when the modal hides is submitted. For a deleted board isDeleted()
    // ends the expression first, so nothing is written to it.
    this.modal.on('hide', () => form.board.isDeleted() || description.save());
  }

  /**
   * The child views are rendered before the dialog itself, so one request to render also brings
   * the texts and the member list up to date.
   */
  override render(): this {
    for (const view of this.getViews().values()) view.render();
    return super.render();
  }

  /**
   * Waits for the outcome of deleteBoard() and goes to '/all' only if it is truthy, the form is
   * classic and the board is a 'PROJECT_BOARD'. In the other cases the route is left alone.
   */
  async #delete(): Promise<void> {
    const { store, board, variant } = this.#form;
    const isDeleted = await deleteBoard(store, board);
    if (isDeleted && variant.isClassic && this.#kind === 'PROJECT_BOARD') {
      Events.trigger('router/navigate', '/all', { trigger: true });
    }
  }

  /**
   * The lists of the variant decide which rows appear. In the classic form a 'PAPER' gets the
   * folder and live share rows, a 'PROJECT' only live share of the two, and a 'PROJECT_BOARD'
   * neither. The rows for task boards depend on the class of the model instead.
   */
  protected override template(): TemplateResult {
    const form = this.#form;
    const kind = this.#kind;
    const { store, board, variant } = form;
    const entityLabel = board.isTypeTemplate() ? templateLabel(kind) : kindLabel(kind);
    // Inviting ends this dialog with a followUp, whereas close ends it with none.
    const liveShare = { invite: () => this.handOver({ followUp: 'addFollowers' }), close: () => void this.close() };
    return html`<div class="modal two-sides board-settings">
      <div class="main-side">
        <header>
          <h2 class="label muted">
            <i class="icon-${boardNames[kind].icon}"></i
            >${i18n.getSingular('{{entityLabel}} settings', { entityLabel })}
            ${form.mark('name')}${form.mark(variant.text)}
          </h2>
          ${this.slot('name')} ${this.slot('description')}
        </header>
        <div class="side-body">
          ${
            board.isArchived()
              ? html`<p class="banner warning" role="status">
                  <i class="icon-archive"></i>
                  ${i18n.getSingular('This {{entityLabel}} is archived and can only be read.', { entityLabel })}
                </p>`
              : nothing
          }
          <section>
            ${variant.hasFolder.includes(kind) ? drawFolder(form) : nothing}
            ${board instanceof Project ? drawTaskBoardRows(form, board) : nothing} ${drawMemberRights(form)}
            ${variant.hasLiveShare.includes(kind) ? drawLiveShare(form, liveShare) : nothing}
          </section>
          ${this.slot('publishing')}
        </div>
        <footer>${this.#drawActions()}</footer>
      </div>
      ${drawMembersSide(
        membersOf(store, board).length,
        this.slot('members'),
        html`<footer>
          ${drawAction('add-user', i18n.getSingular('Add people'), board.hasMemberAddPermission(), () => this.handOver({ followUp: 'addMembers' }), '')}
          ${form.mark('members')}
        </footer>`,
      )}
    </div>`;
  }

  /**
   * Each entry is a button or false, and the map at the end turns false into lit's nothing. In the
   * current form a 'PROJECT' template that is not archived gets no Archive button, while an
   * archived one still gets Unarchive. Its Export button also needs the ability or a listener for
   * 'boardOptions:export'.
   */
  #drawActions(): unknown {
    const kind = this.#kind;
    const { store, board, variant } = this.#form;
    const isTemplate = board.isTypeTemplate();
    const isArchived = board.isArchived();
    // The action runs only after close() gave a truthy result, so a dialog that stays open does
    // not start it.
    const closeAnd = (run: () => unknown) => (): unknown => this.close() && run();
    return [
      isTemplate &&
        drawAction(
          'edit',
          i18n.getSingular('Edit template'),
          true,
          closeAnd(() => openBoard(board)),
        ),
      !variant.isClassic &&
        drawAction('copy', i18n.getSingular('Duplicate'), true, () => this.handOver({ followUp: 'duplicate' })),
      variant.hasSaveAsTemplate.includes(kind) &&
        drawAction('template', i18n.getSingular('Save as template'), mayUseTemplate(board), () =>
          this.handOver({ followUp: 'saveAsTemplate' }),
        ),
      variant.hasExport.includes(kind) &&
        (kind !== 'PROJECT' || hasAbility('CSV_EXPORT') || board.hasListeners('boardOptions:export')) &&
        drawAction(
          'export',
          i18n.getSingular('Export'),
          mayOnBoard(board, 'export'),
          closeAnd(() => exportBoard(board)),
        ),
      (isArchived || !isTemplate) &&
        drawAction(
          'archive',
          isArchived ? i18n.getSingular('Unarchive') : i18n.getSingular('Archive'),
          mayArchive(board),
          () => archiveBoard(store, board, !isArchived),
        ),
      drawAction(
        'delete',
        i18n.getSingular('Delete'),
        mayOnBoard(board, 'update/deleted'),
        () => this.#delete(),
        'btn-quiet small warn',
      ),
    ].map((action) => action || nothing);
  }
}

/**
 * An action that is not allowed stays visible but disabled. As a const below the class it can
 * still be used there, since only rendering calls it and the module has loaded by then.
 */
const drawAction = (
  icon: string,
  label: string,
  isAllowed: boolean,
  run: () => unknown,
  looks = 'btn-quiet small',
): TemplateResult =>
  html`<button type="button" class="btn ${looks}" ?disabled=${!isAllowed} @click=${run}>
    <i class="icon-${icon}"></i>${label}
  </button>`;
