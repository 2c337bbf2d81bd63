/*
 * Asks for a name, a description, people and a source, and makes a board or template from them.
 * What is typed or picked is held in private fields, the drawing methods read those fields, and
 * creation turns them into one plan for makeBoard. The form, its button and a pick in the strip of
 * map templates all end in the same creation method, which closes the dialog only when a board was
 * made. New templates use a smaller form: they get no people and no list of sources.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import type { BoardKind } from '../../../shared/derive/permissions';
import { i18n } from '../../../shared/i18n/current';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { Markup } from '../../../shared/html_text';
import { clipPlain } from '../../base/text/clip';
import { retypedText, writtenText } from '../../base/text/entity_names';
import { Paper } from '../../model/paper';
import { Project } from '../../model/project';
import { updateUser } from '../../model/user_state';
import type { ShellEntityManager } from '../app/contracts';
import { drawCancelButton, drawCloseButton, isChecked, onSubmit, typedIn } from '../common/dialog_parts';
import { PeopleToAdd } from '../members/members';
import { drawBoardArt } from './board_art';
import { BoardDialog } from './board_dialog';
import type { CreateOptions } from './create_options';
import { type AnyBoard, boardNames, descriptionPrompt, findBoard, kindLabel, namePrompt, templateLabel } from './kinds';
import { type BoardPlan, makeBoard } from './make_board';
import { TemplateBoards } from './template_boards';
import { TemplateChooser } from './template_chooser';
import { findTemplates, mayUseTemplate } from './templates';

/** With the board's id under the name that its kind has for it. */
export type Created = { board: AnyBoard } & Record<string, unknown>;

/**
 * A setting of the user and not of the board, so it is remembered for the next board as well.
 */
const assignSetting = 'importTemplateIntoProjectAssignUserToTasks';

/** Names a new board or template of any kind, and makes it. Whoever asked for it opens it. */
export class CreateBoard extends BoardDialog<Created> {
  readonly #isTemplate: boolean;
  readonly #people: PeopleToAdd | undefined;
  /** As it is stored, with its mentions. */
  readonly #givenDescription: Markup;
  /**
   * Lives outside the drawn markup, so the list mounted in it survives each redraw.
   */
  readonly #taskBoardTemplates = document.createElement('div');
  #name: string;
  /**
   * Undefined means that the field was not touched and the stored description is kept as it is; an
   * empty text means that it was cleared.
   */
  #typedDescription: string | undefined;
  #isNameMissing = false;
  /**
   * Filled from the select box only. A pick in the strip of map templates is passed to the
   * creation method directly.
   */
  #listedTemplateId = '';
  #includesCompleted = false;
  #showsStrip = false;
  #wantsTaskBoard = false;
  /**
   * Stays set when its checkbox is turned off again, but counts only while a task board is wanted.
   */
  #taskBoardTemplate: AnyBoard | undefined;

  constructor(
    private readonly entityManager: ShellEntityManager,
    private readonly kind: BoardKind,
    private readonly options: CreateOptions = {},
  ) {
    super(options);
    this.#isTemplate = options.type === 'TEMPLATE';
    // A copied board and an imported shared template start with the source's name and description.
    // A template made from a board does not: it uses what the caller passed.
    const isCopy = !this.#isTemplate || options.importingSharedTemplate;
    // Falls back to the options when no source is given or found, which is the usual case for an
    // empty board.
    const { name = '', description } =
      (isCopy && findBoard(entityManager, kind, options.sourceId)?.attributes) || options;
    this.#name = name;
    this.#givenDescription = description ?? '';
    // Selected once the dialog is visible, so that a name taken from the source can be typed over
    // at once.
    this.modal.on('shown', () => this.#nameField?.select());
    // All that follows is for boards only. For a template, the people stay undefined, which later
    // code has to allow for.
    if (this.#isTemplate) return;

    const prefilledUsersToAdd = kind === 'PROJECT' ? options.prefilledUsers : undefined;
    this.#people = this.addView(
      'people',
      new PeopleToAdd({ entityManager, entityType: kind, prefilledUsersToAdd }),
    ).render();
    // The offered templates come from this collection, so they are drawn again when it has
    // settled. A dialog that is already closing is left alone.
    this.listenTo(entityManager.getCollection(kind), 'settled', () => this.modal.isOpen && this.requestRender());
    // The box for assigning tasks shows a stored setting, so it has to follow changes to it.
    if (entityManager.user) this.listenTo(entityManager.user, 'change:settings', () => this.requestRender());
    if (kind === 'PAPER') {
      // A pick in the strip makes the map at once, with no press of the button.
      this.addView('strip', new TemplateChooser(entityManager))
        .render()
        .on('event:create-map', (id) => this.#create(id));
    } else if (kind === 'PROJECT_BOARD' && i18n.locale !== 'ko') {
      const onToggle = (template: AnyBoard | undefined): void => void (this.#taskBoardTemplate = template);
      const props = { entityManager, entityType: 'PROJECT' as const, lite: true, onToggle };
      this.renderComponent({ container: this.#taskBoardTemplates, component: TemplateBoards, props });
    }
  }

  get #nameField(): HTMLInputElement | null {
    return this.el.querySelector('#board-create-name');
  }

  // Making it

  #findSource(pickedId?: string): BoardPlan['source'] {
    const { templateId, sourceId } = this.options;
    // A new template has only its source. For a board, a pick in the strip goes before the
    // template it was opened with, and that goes before the select box.
    const id = this.#isTemplate ? sourceId : pickedId || templateId || this.#listedTemplateId;
    // A new template's source is brought in this way too, even where it is an ordinary board.
    if (id) return { id, how: 'template' };
    // Reached only by boards: with no template in play the source is copied, and without a source
    // the board starts empty.
    return sourceId ? { id: sourceId, how: 'copy' } : undefined;
  }

  /** A map needs no name: its central idea gives it one later. */
  #findName(source: BoardPlan['source']): string {
    const typed = this.#name.trim();
    // For the other kinds an empty text is returned as it is, and the creation method takes it as
    // missing.
    if (typed || this.kind !== 'PAPER') return typed;
    // With the field empty, a map from a template called "Trip" becomes "Trip". A copied map whose
    // name was cleared becomes "Untitled Mind Map", since only templates lend their name.
    const template = source?.how === 'template' ? findBoard(this.entityManager, 'PAPER', source.id) : undefined;
    return template?.getName() || i18n.getSingular('Untitled Mind Map');
  }

  #create(pickedTemplateId?: string): void {
    // A second Enter comes while the dialog fades.
    if (!this.modal.isOpen) return;
    // All checks come before the first entity is made, so a refused attempt leaves nothing behind.
    const { entityManager, kind, options } = this;
    const source = this.#findSource(pickedTemplateId);
    const name = this.#findName(source);
    if (!name) {
      this.#isNameMissing = true;
      // Drawn at once and not merely requested, so that the field is already marked as invalid
      // when it gets the focus.
      this.render().#nameField?.focus();
      return;
    }
    // Takes what still stands in the field for people. False means that it is no whole address;
    // undefined, for a template without that field, lets creation go on.
    if (this.#people?.takeTyped() === false) return;
    // Kept apart because an untouched description must not go through the plain text: only an
    // edited one is matched with the given one to win its mentions back.
    const [given, typed] = [this.#givenDescription, this.#typedDescription];
    // Read after takeTyped, so that an address typed last is among them.
    const invitees = this.#people?.invitees ?? [];
    // The task board is made while this plan is being put together, and so before the whiteboard
    // that refers to it. A description of nothing but spaces is stored as null. The checkbox for
    // completed tasks counts only if it was shown; otherwise its value is undefined.
    const board = makeBoard(entityManager, kind, {
      name,
      description: (typed === undefined ? given : retypedText(entityManager, typed, given)).trim() || null,
      isTemplate: this.#isTemplate,
      source,
      invitees,
      style: options.style,
      defaultView: options.defaultView,
      includeCompletedTasks: options.showIncludeCompletedTasksCheckbox ? this.#includesCompleted : undefined,
      defaultProjectId: this.#wantsTaskBoard ? this.#makeTaskBoard({ name, invitees }).id : undefined,
    });
    // Set before the dialog closes, so that whoever opens the map finds the marks in place.
    // Cleaning up is asked for only when there is a source.
    if (options.showMapStyleChooser)
      Object.assign(board.marks, { showStyleChooser: true, requiresCleanUp: Boolean(source) });
    // The id is given twice, on the board and under the name for its kind, so callers can use
    // either.
    this.close({ board, [boardNames[kind].idKey]: board.id });
  }

  /** It has the whiteboard's name and people. */
  #makeTaskBoard(plan: BoardPlan): AnyBoard {
    const template = this.#taskBoardTemplate;
    // A template without a view of its own, or no template, gives WORKFLOW.
    const defaultView = (template instanceof Project && template.get('defaultView')) || 'WORKFLOW';
    const source = template && { id: template.id, how: 'template' as const };
    // The fields after the spread replace those of the plan. Here the tasks are assigned to
    // nobody, whatever the user's own setting says.
    return makeBoard(this.entityManager, 'PROJECT', { ...plan, defaultView, source, assignToNobody: true });
  }

  // Drawing

  #change(run: () => unknown): void {
    // The change has to come first, since the drawing reads the fields that it sets.
    run();
    this.render();
  }

  protected override template(): TemplateResult {
    const { kind, options } = this;
    // Picks the words for the title and the button together, so both speak of a template or both
    // of a board.
    const entityLabel = this.#isTemplate ? templateLabel(kind) : kindLabel(kind);
    const title = options.importingSharedTemplate
      ? i18n.getSingular('Import {{entityLabel}}', { entityLabel })
      : i18n.getSingular('New {{entityLabel}}', { entityLabel });
    // Enter in a field and the button both arrive as a submit, so they share one way and one set
    // of checks.
    return html`<form class="modal create-board" @submit=${onSubmit(() => this.#create())}>
      <header>
        <h2>${title}</h2>
        ${drawCloseButton()}
      </header>
      <div class="body">
        ${this.#drawTexts()} ${this.#drawSource()} ${kind === 'PROJECT' ? this.#drawTaskChoices() : nothing}
        ${kind === 'PROJECT_BOARD' && !this.#isTemplate ? this.#drawTaskBoardChoice() : nothing}
        ${
          this.#people
            ? html`<div class="field">
                <label for="add-member-from-contact-or-email">${i18n.getSingular('People')}</label
                >${this.slot('people')}
              </div>`
            : nothing
        }
      </div>
      <footer @mousedown=${keepFocus}>
        ${drawCancelButton()}
        <button class="btn btn-primary">${i18n.getSingular('Create {{entityLabel}}', { entityLabel })}</button>
      </footer>
    </form>`;
  }

  #drawTexts(): TemplateResult {
    // The first letter typed after a refusal removes the error. The new name is stored before the
    // redraw, which would otherwise put the old text back.
    const onName = (event: Event): void => {
      this.#name = typedIn(event);
      this.#change(() => (this.#isNameMissing = false));
    };
    // The values are compared with what stands in the fields, not with what was drawn last, so a
    // redraw during typing does not disturb them. Typing a description only stores it, as nothing
    // else on the form depends on it.
    return html`<div class="field">
        <label for="board-create-name">${i18n.getSingular('Name')}</label>
        <input
          id="board-create-name"
          class="input large"
          autocomplete="off"
          dir="auto"
          placeholder=${namePrompt(this.kind)}
          aria-invalid=${this.#isNameMissing}
          .value=${live(this.#name)}
          @input=${onName}
        />
        ${this.#isNameMissing ? html`<p class="error" role="alert">${i18n.getSingular('Please give it a name.')}</p>` : nothing}
      </div>
      <div class="field">
        <label for="board-create-description">${i18n.getSingular('Description')}</label>
        <input
          id="board-create-description"
          class="input"
          autocomplete="off"
          dir="auto"
          placeholder=${descriptionPrompt(this.kind, this.#isTemplate)}
          .value=${live(this.#typedDescription ?? writtenText(this.entityManager, this.#givenDescription))}
          @input=${(event: Event) => (this.#typedDescription = typedIn(event))}
        />
      </div>`;
  }

  /** What it is made from; while that is open, the templates to choose from. */
  #drawSource(): unknown {
    const { entityManager, kind, options } = this;
    // Either id means that the source was settled before the dialog opened, so it is shown and
    // cannot be changed.
    const id = options.templateId ?? options.sourceId;
    const source = findBoard(entityManager, kind, id);
    if (source) {
      const note = options.templateId ? i18n.getSingular('From the template') : i18n.getSingular('A copy of');
      // Somebody who does not administer a map in capture mode is told that the copy will lack the
      // hidden ideas.
      const hasHidden =
        source instanceof Paper && source.get('captureMode') && !source.isUserAdmin(entityManager.user?.id);
      return html`<p class="row template-tile board-source">
        ${drawBoardArt(source)}
        <span class="main">
          <span class="small">${note}</span><strong class="clip"><bdi>${source.getName()}</bdi></strong>
          ${hasHidden ? html`<span class="small">${i18n.getSingular('Without hidden ideas and what hangs on them')}</span>` : nothing}
        </span>
      </p>`;
    }
    // A source that was asked for but is not found shows nothing, rather than a list that would
    // suggest a free choice.
    if (id || this.#isTemplate) return nothing;
    const templates = findTemplates(entityManager, kind);
    if (kind !== 'PAPER') return this.#drawTemplateList(templates);
    // Without any templates the toggle would open onto nothing, so it is left out. The select box
    // for the other kinds is drawn even then, with its empty entry.
    return templates.length ? this.#drawStrip() : nothing;
  }

  /**
   * Closing changes a class only; the strip stays in the page.
   */
  #drawStrip(): TemplateResult {
    return html`<div class="template-toggle">
      <button
        type="button"
        class="btn btn-quiet small"
        aria-expanded=${this.#showsStrip}
        @click=${() => this.#change(() => (this.#showsStrip = !this.#showsStrip))}
      >
        <i class="icon-template"></i>${i18n.getSingular('Start from a template')}<i class="icon-chevron-down"></i>
      </button>
      <div class="collapse ${this.#showsStrip ? 'in' : ''}">${this.slot('strip')}</div>
    </div>`;
  }

  #drawTemplateList(templates: readonly AnyBoard[]): TemplateResult {
    // Redrawn after each pick, because the box for assigning tasks appears only once there is a
    // source.
    const choose = ({ target }: Event): void => {
      if (target instanceof HTMLSelectElement) this.#change(() => (this.#listedTemplateId = target.value));
    };
    // One that has gone meanwhile is chosen no more.
    if (!templates.some((one) => one.id === this.#listedTemplateId && mayUseTemplate(one))) this.#listedTemplateId = '';
    // A template that the person may not use stays in the list, disabled and with the reason as
    // its title. Long names are cut at 200, as an option cannot wrap.
    return html`<div class="field">
      <label for="board-create-template">${i18n.getSingular('Template')}</label>
      <select id="board-create-template" class="input select" @change=${choose}>
        <option value="" .selected=${live(!this.#listedTemplateId)}>${i18n.getSingular('No Template')}</option>
        ${templates.map(
          (one) =>
            html`<option
              value=${one.id}
              dir="auto"
              title=${mayUseTemplate(one) ? nothing : i18n.getSingular('You do not have permission to use this template')}
              ?disabled=${!mayUseTemplate(one)}
              .selected=${live(one.id === this.#listedTemplateId)}
            >
              ${clipPlain(one.getName(), 200)}
            </option>`,
        )}
      </select>
    </div>`;
  }

  #drawTaskChoices(): unknown {
    const { entityManager, options } = this;
    // Written to the user right away, even if the dialog is cancelled later. The listener on the
    // settings then redraws the box.
    const assign = (isOn: boolean): void =>
      updateUser(entityManager, new PatchBuilder().updateObject('settings', assignSetting, isOn).getPatches());
    // Whether completed tasks come along is held in the dialog alone. The question of assigning
    // needs tasks to assign, so it is asked only when a board has a source.
    return [
      options.showIncludeCompletedTasksCheckbox
        ? drawChoice(
            i18n.getSingular('Include completed tasks'),
            this.#includesCompleted,
            (isOn) => (this.#includesCompleted = isOn),
          )
        : nothing,
      !this.#isTemplate && this.#findSource()
        ? drawChoice(
            i18n.getSingular('Assign all tasks to me'),
            entityManager.user?.getSetting(assignSetting) ?? false,
            assign,
          )
        : nothing,
    ];
  }

  #drawTaskBoardChoice(): TemplateResult {
    // Redraws so that the templates below unfold or fold; they stay mounted, and a pick made
    // earlier is kept.
    const want = (isOn: boolean): void => this.#change(() => (this.#wantsTaskBoard = isOn));
    return html`<div>
      ${drawChoice(i18n.getSingular('Also create a Task Board for it'), this.#wantsTaskBoard, want)}
      <div class="collapse ${this.#wantsTaskBoard ? 'in' : ''}">${this.#taskBoardTemplates}</div>
    </div>`;
  }
}

/** An address that is taken when its field is left would move the button away under the pointer. */
const keepFocus = (event: Event): void => event.preventDefault();

/**
 * The box shows what it is given, so the caller has to store the new value: a redraw without that
 * would set the box back.
 */
const drawChoice = (label: string, isOn: boolean, onChange: (isOn: boolean) => unknown): TemplateResult =>
  html`<label class="choice">
    <input
      type="checkbox"
      class="check"
      .checked=${live(isOn)}
      @change=${(event: Event) => onChange(isChecked(event))}
    />
    ${label}
  </label>`;
