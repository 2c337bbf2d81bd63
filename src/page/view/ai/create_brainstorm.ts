/*
 * Turns a typed topic into a new mind map, or into one more main branch of a given one, and can
 * ask the service for ideas to go with it. Submitting the form and the blank button both lead to
 * #create, which checks the topic, settles on a map and on the item that stands for the topic,
 * queues the request and closes with the board. It doesn't wait for the answer, so a refusal is
 * reported after the dialog has gone.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { Point } from '../../../shared/protocol/fields/entries';
import { Alert } from '../../base/alert/alert';
import { hasPermission } from '../../model/permissions/permissions';
import type { ShellEntityManager } from '../app/contracts';
import { BoardDialog, type FadeOption } from '../board/board_dialog';
import type { AnyBoard } from '../board/kinds';
import { makeBoard } from '../board/make_board';
import { drawCancelButton, drawCloseButton, onSubmit, typedIn } from '../common/dialog_parts';
import { showCreatePaperItemAlert } from '../common/permission_alerts';
import { asLastChild, labelValues } from '../paper/edit/adding';
import { inOneStep } from '../paper/edit/step';
import { aiRefusalText } from './refusal';

interface BrainstormOptions extends FadeOption {
  entityManager: ShellEntityManager;
  title?: string;
  hideBlankBrainstormOption?: boolean;
  /** A map that takes the topic as one more main branch, in place of a new map. */
  boardId?: string;
  /** Of that branch, from the central idea. */
  position?: Point;
}

/** The topic becomes the central idea, which the service takes only within these lengths. */
const topicLength = { least: 5, most: 75 };
const firstBranches = 6;

/** Asks for a topic, and makes a map of it whose first branches the service thinks up. */
export class CreateBrainstorm extends BoardDialog<{ board: AnyBoard; paperId: string }> {
  /**
   * As typed, with its spaces; #create trims it before measuring or storing.
   */
  #topic = '';
  #isTooShort = false;

  constructor(private readonly options: BrainstormOptions) {
    super(options);
  }

  /**
   * The least length counts only when ideas are wanted. " park " trims to 4 characters, fewer than
   * 5, so submitting shows the error, while the blank button takes it, or no topic at all.
   */
  #create(hasIdeas: boolean): void {
    const prompt = this.#topic.trim();
    this.#isTooShort = hasIdeas && prompt.length < topicLength.least;
    // Once the dialog has closed nothing more is made, so a late second submit doesn't add another
    // map.
    if (this.#isTooShort || !this.modal.isOpen) return void this.render();
    const { entityManager, boardId, position: relative = { x: 200, y: 0 } } = this.options;
    // Without a boardId, or with one that the collection doesn't hold, this is undefined and a new
    // map is made.
    const given = entityManager.getCollection('PAPER').get(boardId);
    // Checked before anything is written. On a refusal the alert comes and this dialog isn't
    // closed.
    if (given && !hasPermission('paper/paperItem/create', given.get('permissions')))
      return showCreatePaperItemAlert({ paper: given });
    const board = given ?? makeBoard(entityManager, 'PAPER', { name: prompt || i18n.getSingular('Untitled Mind Map') });
    const items = entityManager.getCollection('PAPER_ITEM');
    // In a new map the central idea itself stands for the topic. In a given map it is the parent
    // of the new branch, and the variable then changes over to that branch, so that the request
    // below names the right item.
    let idea = items.filterByPaperIdAndType(board.id, 'mainidea').first();
    if (given && idea && prompt) {
      const values = {
        type: 'node',
        relative,
        ...labelValues(prompt),
        ...asLastChild({ paperItems: items }, idea),
      } as const;
      idea = inOneStep({ model: given, entityManager }, (step) => step.add(values));
    }
    if (hasIdeas && idea) {
      entityManager.queueCustomMessage({
        messageType: 'AI',
        data: { prompt, generationType: 'IDEAS', entityId: idea.id, quantity: firstBranches },
        // The map or branch stays when the service refuses; the person only gets the reason.
        processedCallback: (result) => result.status !== 200 && Alert.warn(aiRefusalText(result)),
      });
    }
    this.close({ board, paperId: board.id });
  }

  /**
   * The primary button has no handler of its own: it and Enter both submit the form. "Start blank"
   * needs type="button", or it would submit as well and ask for ideas. The upper length is kept by
   * the input's maxlength alone, as #create checks just the lower one.
   */
  protected override template(): TemplateResult {
    const { title = i18n.getSingular('Generate ideas'), hideBlankBrainstormOption } = this.options;
    return html`<form class="modal create-board" @submit=${onSubmit(() => this.#create(true))}>
      <header>
        <h2>${title}</h2>
        ${drawCloseButton()}
      </header>
      <div class="body">
        <div class="field">
          <label for="brainstorm-topic">${i18n.getSingular('What is the map about?')}</label>
          <input
            id="brainstorm-topic"
            class="input large"
            autocomplete="off"
            dir="auto"
            maxlength=${topicLength.most}
            placeholder=${i18n.getSingular('e.g. A street party in June')}
            aria-invalid=${this.#isTooShort}
            @input=${(event: Event) => (this.#topic = typedIn(event))}
          />
          ${
            this.#isTooShort
              ? html`<p class="error" role="alert">${i18n.getSingular('Please make the label more descriptive')}</p>`
              : html`<p class="hint">
                  ${i18n.getSingular('The map opens at once. Its first branches follow in a moment.')}
                </p>`
          }
        </div>
      </div>
      <footer>
        ${
          hideBlankBrainstormOption
            ? nothing
            : html`<button type="button" class="btn btn-quiet start" @click=${() => this.#create(false)}>
                ${i18n.getSingular('Start blank')}
              </button>`
        }
        ${drawCancelButton()}
        <button class="btn btn-primary"><i class="icon-credits"></i>${i18n.getSingular('Generate ideas')}</button>
      </footer>
    </form>`;
  }
}
