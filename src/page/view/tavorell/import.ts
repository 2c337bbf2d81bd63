/*
 * Draws a modal form that asks whether a map goes into a new task board or an existing one. The
 * radio buttons and the list write to two private fields; the template reads them back on render,
 * where it also settles which project counts as selected and whether it may take tasks. Submitting
 * hands over the wish for a new board, or closes the dialog with the id of the existing one.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { i18n } from '../../../shared/i18n/current';
import { clipPlain } from '../../base/text/clip';
import type { Project } from '../../model/project';
import type { ShellEntityManager } from '../app/contracts';
import { BoardDialog, type FadeOption } from '../board/board_dialog';
import { drawCancelButton, drawCloseButton, onSubmit } from '../common/dialog_parts';
import { signedInUser } from '../common/signed_in';

/**
 * Applies to the names in the list; the notice about a missing permission shows the name
 * unclipped.
 */
const longestName = 75;

/** Asks which task board is to take a map that was sent from Tavorell. */
export class Import extends BoardDialog<{ createNewProject: boolean; existingProject?: string }> {
  readonly #entityManager: ShellEntityManager;
  #choice: 'NEW' | 'EXISTING' = 'NEW';
  #projectId: string | undefined;

  constructor(options: FadeOption & { entityManager: ShellEntityManager }) {
    super(options);
    this.#entityManager = options.entityManager;
    // Projects may settle after the dialog has opened, and the choice of an existing board is
    // drawn only once there is one to select.
    this.listenTo(options.entityManager.getCollection('PROJECT'), 'settled', () => this.requestRender());
  }

  protected override template(): TemplateResult {
    const projects = this.#entityManager
      .getCollection('PROJECT')
      .getActiveProjects(signedInUser(this.#entityManager)).models;
    // A stored id that is not among the active projects gives way to the first one: with A and B
    // in the list and C stored, A is selected and the next line stores it. An empty list leaves
    // both undefined.
    const selected = projects.find(({ id }) => id === this.#projectId) ?? projects[0];
    this.#projectId = selected?.id;
    const isExisting = this.#choice === 'EXISTING';
    // With no project left to select, the missing answer counts as a refusal too, which keeps the
    // button disabled.
    const isRefused = isExisting && !selected?.checkPermission('project/task/create');
    const submit = (): void => {
      if (!isExisting) this.handOver({ createNewProject: true });
      else if (selected && !isRefused) this.close({ createNewProject: false, existingProject: selected.id });
    };
    const notice = (name: string): TemplateResult =>
      html`<p class="messages error" role="alert">
        ${i18n.getSingular("You don't have the permission to add tasks to {{name}}.", { name })}
      </p>`;
    return html`<form class="modal import-received" @submit=${onSubmit(submit)}>
      <header>
        <h2>${i18n.getSingular('Where should your map go?')}</h2>
        ${drawCloseButton()}
      </header>
      <div class="body">
        <div class="choices" role="radiogroup" aria-label=${i18n.getSingular('Task Board')}>
          ${this.#drawChoice('NEW', i18n.getSingular('Into a new Task Board'))}
          ${selected ? html`${this.#drawChoice('EXISTING', i18n.getSingular('Into an existing Task Board'))}${this.#drawList(projects)}` : nothing}
        </div>
        ${isRefused && selected ? notice(selected.getName()) : nothing}
      </div>
      <footer>
        ${drawCancelButton()}
        <button type="submit" class="btn btn-primary" ?disabled=${isRefused}>
          ${isExisting ? i18n.getSingular('Done') : i18n.getSingular('Next')}
        </button>
      </footer>
    </form>`;
  }

  /**
   * A click changes the checked state in the browser by itself, so live compares with the element
   * and not with the value drawn last.
   */
  #drawChoice(value: 'NEW' | 'EXISTING', label: string): TemplateResult {
    const choose = (): void => {
      this.#choice = value;
      this.render();
    };
    return html`<label class="choice">
      <input
        type="radio"
        class="radio"
        name="project"
        value=${value}
        .checked=${live(value === this.#choice)}
        @change=${choose}
      />
      ${label}
    </label>`;
  }

  /**
   * The left-to-right mark is the first strong character of the option, so its automatic direction
   * resolves to left to right even for a Hebrew name. It is added after clipping and takes nothing
   * from the limit.
   */
  #drawList(projects: readonly Project[]): TemplateResult {
    const choose = ({ target }: Event): void => {
      if (target instanceof HTMLSelectElement) this.#projectId = target.value;
      this.render();
    };
    return html`<select
      class="input select"
      aria-label=${i18n.getSingular('Task Board')}
      ?disabled=${this.#choice === 'NEW'}
      @change=${choose}
    >
      ${projects.map(
        (project) =>
          html`<option value=${project.id} dir="auto" .selected=${live(project.id === this.#projectId)}>
            ${`\u200E${clipPlain(project.getName(), longestName)}`}
          </option>`,
      )}
    </select>`;
  }
}
