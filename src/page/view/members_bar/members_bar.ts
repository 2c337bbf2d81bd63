/*
 * Shows the faces of a board's members beside a button to add people, and redraws when the board
 * or the faces change. Adding can start from the button, from a global event or from a request of
 * the tour, and all three end in one guarded method. The tour is told of a click and of the closed
 * dialog over the same event on which its requests arrive.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { ShellEntityManager } from '../app/contracts';
import type { AvatarViewType } from '../avatar/avatar';
import { followFaces } from '../avatar/face_template';
import { addPeople } from '../board/actions';
import { type AnyBoard, followBoard, kindLabel, kindOf } from '../board/kinds';
import type { TourRequest } from './bus_events';
import { drawMemberFaces } from './faces_template';

export interface MembersBarOptions {
  entityManager: ShellEntityManager;
  model: AnyBoard;
  hideAddButton?: boolean;
  viewType?: AvatarViewType;
  /** Of the faces, in pixels. */
  size?: number;
}

const clickEvents = {
  PAPER: 'paper:add:member:click',
  PROJECT: 'project:add:member:click',
  PROJECT_BOARD: 'project_board:add:member:click',
} as const;

/** Who is on a board, and the way to bring in more. */
export class MembersBar extends View {
  /**
   * Starts as the option but can be changed later by updateViewType, so drawing reads this field
   * and not the options.
   */
  #viewType: AvatarViewType;
  /**
   * True while the dialog for adding is open, so that a second click or a tour request does not
   * open another.
   */
  #isAdding = false;

  constructor(private readonly options: MembersBarOptions) {
    super();
    const { entityManager, model, viewType = 'visual' } = options;
    this.#viewType = viewType;
    this.el.className = 'members-bar';
    const changed = (): void => this.requestRender();
    followBoard(this, entityManager, model, { changed });
    followFaces(this, entityManager, changed);
    this.listenTo(Events, 'paper:trigger:add:member:click', () => this.#onClickAddMember());
    this.listenTo(Events, 'event:onboarding', (request) => this.#serveTour(request));
  }

  /** Faces are dragged in another way on a canvas than in columns and lists. */
  updateViewType(viewType: AvatarViewType): void {
    this.#viewType = viewType;
    this.requestRender();
  }

  /**
   * The bar hears its own message, since it listens to the same event. #serveTour drops it because
   * neither action sent from here is add:member:click.
   */
  #tellTour(action: string): void {
    Events.trigger('event:onboarding', { event: { type: kindOf(this.options.model), action } });
  }

  /**
   * Answers only requests for its own kind of board. The dialog opens in a later turn, and the
   * callback runs on its own timer, 0 ms if no delay is given, without waiting for the dialog to
   * close.
   */
  #serveTour({ event, cb }: TourRequest): void {
    if (event.type !== kindOf(this.options.model) || event.action !== 'add:member:click') return;
    this.after(0, () => void this.#addPeople());
    if (cb) this.after(event.callbackDelay ?? 0, cb);
  }

  #onClickAddMember(): void {
    Events.trigger(clickEvents[kindOf(this.options.model)]);
    this.#tellTour('on:click:add:member');
    void this.#addPeople();
  }

  /**
   * Does nothing while a dialog is open or without the permission, and then the tour hears of no
   * closing either. A click has been announced before this check.
   */
  async #addPeople(): Promise<void> {
    const { entityManager, model } = this.options;
    if (this.#isAdding || !model.hasMemberAddPermission()) return;
    this.#isAdding = true;
    // The flag is cleared even if adding fails, or the button would stay dead. The closing is told
    // only when it succeeds.
    await addPeople(entityManager, model).finally(() => (this.#isAdding = false));
    this.#tellTour('on:members:modal:closed');
  }

  protected override template(): TemplateResult {
    const { entityManager, model, hideAddButton, size = 30 } = this.options;
    const entityLabel = kindLabel(kindOf(model));
    const title = model.isTypeTemplate()
      ? i18n.getSingular('Share {{entityLabel}} Template', { entityLabel })
      : i18n.getSingular('Add people to {{entityLabel}}', { entityLabel });
    return html`${drawMemberFaces(entityManager, model, { size, viewType: this.#viewType })}
    ${
      hideAddButton || !model.hasMemberAddPermission()
        ? nothing
        : html`<button type="button" class="btn add-member" title=${title} @click=${() => this.#onClickAddMember()}>
            <i class="icon-add-user"></i><span class="tool-label">${i18n.getSingular('Share')}</span>
          </button>`
    }`;
  }
}
