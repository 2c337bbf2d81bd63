import { html } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { ProjectBoard } from '../../model/project_board';
import type { ShellEntityManager } from '../app/contracts';
import { typedIn } from '../common/dialog_parts';
import { ExportBase, type Step } from './export';

export interface ProjectBoardExporterOptions {
  entityManager: ShellEntityManager;
  projectBoard: ProjectBoard;
  entityType: 'PROJECT' | 'PAPER';
  /** The ids of the elements. */
  selection: readonly string[];
}

/** Makes a new task board or mind map out of elements of a whiteboard. */
export class ProjectBoardExporter extends ExportBase {
  #name: string;

  constructor(private readonly options: ProjectBoardExporterOptions) {
    super(options.entityManager);
    this.#name = options.projectBoard.getName();
  }

  protected step(): Step {
    const { projectBoard, entityType, selection } = this.options;
    const count = selection.length;
    const [title, text] =
      entityType === 'PAPER'
        ? [
            i18n.getSingular('Export to a new Mind Map'),
            i18n.getSingular(
              'The {{count}} selected elements become branches, with what their sections and lists hold.',
              { count },
            ),
          ]
        : [
            i18n.getSingular('Export to a new Task Board'),
            i18n.getSingular('The {{count}} selected elements become tasks; sections and lists become categories.', {
              count,
            }),
          ];
    const request = { projectBoardId: projectBoard.id, projectBoardItemIds: [...selection], entityType };
    return {
      title,
      body: html`<p class="muted">${text} ${i18n.getSingular('The Whiteboard stays as it is.')}</p>
        <label class="field">
          <span class="label">${i18n.getSingular('Name')}</span>
          <input
            class="input"
            name="name"
            autocomplete="off"
            dir="auto"
            maxlength="127"
            value=${this.#name}
            placeholder=${projectBoard.getName()}
            @input=${(event: Event) => (this.#name = typedIn(event))}
          />
        </label>`,
      submit: () => this.send('exportProjectBoard', { ...request, name: this.#name.trim() }),
    };
  }
}
