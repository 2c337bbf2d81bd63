/*
 * Draws the bar above an open board, with its folder and name, its chips and the button to copy a
 * template, and redraws when the board or the folders change. It also answers the board's events
 * for duplicating and saving as a template. After each drawing it fills the board picker and then
 * compares the drawn limit with a flag in the user's settings, to decide whether the explanation
 * should open by itself. That order matters, since the last step looks for the label in the
 * finished markup.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { View } from '../../base/halvoran/view';
import { setTooltip, showTooltipNow } from '../../base/overlay/tooltip';
import { Paper } from '../../model/paper';
import { placesOf } from '../../model/user_boards';
import type { ShellEntityManager } from '../app/contracts';
import type { Place } from '../app/screens';
import { copyTemplate, duplicateBoard, saveAsTemplate } from '../board/actions';
import { type AnyBoard, kindOf, openBoard } from '../board/kinds';
import { BoardPicker } from '../component_kit/board_picker';
import { findLimitedAccess, type LimitedAccess } from '../component_kit/limited_access';
import { drawPresenterModeButton } from '../presentation/presenter_mode_button';
import { drawBreadcrumbs, folderItems } from './breadcrumbs';

/**
 * The wait, in milliseconds, between storing that the limit was explained and opening the tooltip.
 */
const explainAfterMs = 300;

/** What the header bar holds while a mind map, task board or whiteboard is open: where it lives and what may be done with it. */
export class BoardHeader extends View {
  readonly model: AnyBoard;
  readonly #entityManager: ShellEntityManager;
  /**
   * Made once and put into the template as the label of the last breadcrumb, so the picker keeps
   * its element through the redraws.
   */
  readonly #pickerEl = document.createElement('div');
  /**
   * The label that carries the tooltip now, with the call that takes the tooltip off again.
   */
  #explained: { label: HTMLElement; end: () => void } | undefined;

  constructor({ model, entityManager }: { model: AnyBoard; entityManager: ShellEntityManager }) {
    super();
    if (!entityManager) throw new Error('entityManager is required');
    this.model = model;
    this.#entityManager = entityManager;
    this.el.className = 'board-header';
    this.listenTo(model, 'change', () => this.requestRender());
    this.listenTo(entityManager.getCollection('FOLDER'), 'settled', () => this.requestRender());
    // The events arrive on the model, so whoever triggers them needs no link to this header. The
    // result is not waited for.
    this.listenTo(model, 'boardOptions:duplicate', () => void duplicateBoard(entityManager, model));
    this.listenTo(model, 'boardOptions:saveAsTemplate', () => void saveAsTemplate(entityManager, model));
  }

  get #limit(): LimitedAccess | undefined {
    return findLimitedAccess(this.model, this.#entityManager.user?.id);
  }

  override render(): this {
    super.render();
    // The picker is rendered again at every drawing, also while its element is left out of the
    // page for an anonymous user.
    const props = { activeEntity: this.model, entityManager: this.#entityManager, onEntitySelect: openBoard };
    this.renderComponent({ container: this.#pickerEl, component: BoardPicker, props });
    this.#explainLimit();
    return this;
  }

  protected override template(): TemplateResult {
    const { model } = this;
    const { user } = this.#entityManager;
    // An anonymous or missing user gets the plain name, without the picker, the way home or the
    // copy button.
    const isKnown = user !== undefined && !user.isAnonUser();
    const here = { class: 'board-name', label: isKnown ? this.#pickerEl : model.getName() };
    const limit = this.#limit;
    return html`<h1 class="screen-reader-only">${model.getName()}</h1>
      ${drawBreadcrumbs({ items: [...folderItems(model.getFolder(this.#entityManager)), here], showHome: isKnown })}
      ${
        model instanceof Paper && model.get('captureMode')
          ? html`<span class="chip limited-access capture-mode">${i18n.getSingular('Brainstorm Solo Mode On')}</span>`
          : nothing
      }
      ${isKnown && model.isTypeTemplate() && !model.isUserAdmin(user.id) ? this.#drawCopyButton() : nothing}
      ${
        limit
          ? html`<span class="chip limited-access role" role="note" tabindex="0"
              ><i class="icon-lock"></i>${limit.label}</span
            >`
          : nothing
      }
      ${
        model.attributes.type === 'TEMPLATE'
          ? html`<span class="chip template-label"><i class="icon-template"></i>${i18n.getSingular('Template')}</span>`
          : nothing
      }
      ${drawPresenterModeButton(model, this.#entityManager)}`;
  }

  /**
   * Offered to known users who are not admins of the template; the kind of template decides the
   * wording alone, as both take the same action.
   */
  #drawCopyButton(): TemplateResult {
    return html`<button
      type="button"
      class="btn btn-primary small import-template"
      @click=${() => void copyTemplate(this.#entityManager, this.model)}
    >
      ${this.model.isZuvoTemplate() ? i18n.getSingular('Use this template') : i18n.getSingular('Save to my templates')}
    </button>`;
  }

  /** The explanation opens by itself once each time the rights fall. */
  #explainLimit(): void {
    const label = this.el.querySelector<HTMLElement>('.role');
    // querySelector gives null where no limit is drawn, so a missing entry is turned into null as
    // well. Otherwise "none before, none now" would look like a change.
    if (label !== (this.#explained?.label ?? null)) {
      this.#explained?.end();
      // A function, so the text comes from the limit at the time of the call. The label may stay
      // the same element while the limit behind it changes.
      const content = (): LimitedAccess['explanation'] => this.#limit?.explanation ?? '';
      this.#explained = label
        ? { label, end: this.own(setTooltip(label, { content, placement: 'bottom' })) }
        : undefined;
    }

    const { model } = this;
    const { user } = this.#entityManager;
    const kind = kindOf(model);
    const wasShown = user?.getBoardSettings(kind, model.id)?.hasAutoShownLimitedAccessTooltip ?? false;
    // The flag should equal "a limit is on show". Limit and false: store true and explain. No
    // limit and true: store false, ready for the next fall. When both agree there is nothing to
    // do, which also ends the round of redraws. Without a user nothing can be stored.
    if (!user || wasShown === Boolean(label)) return;
    // Past the check above the flag differs from the label, so turning it over brings the two
    // together.
    const patches = new PatchBuilder()
      .updateByKey(placesOf(kind).settings, model.id, 'hasAutoShownLimitedAccessTooltip', !wasShown)
      .getPatches();
    this.#entityManager.updateEntity({ entity: user, patches });
    // The flag is stored before the wait begins, so a drawing that finds it set in the meantime
    // starts no second explanation.
    if (label) this.after(explainAfterMs, () => this.#pointOut(label));
  }

  /**
   * The label takes the focus unless the person is in a text field or a modal; the tooltip opens
   * in either case.
   */
  #pointOut(label: HTMLElement): void {
    // Whoever is writing somewhere keeps the caret.
    if (!document.activeElement?.matches('input, textarea, [contenteditable], .modal *')) label.focus();
    showTooltipNow(label);
  }
}

/**
 * Builds the header from a place, whose model may be absent; without one it throws, as there is no
 * board to name.
 */
export function makeBoardHeader({ model, entityManager }: Place): BoardHeader {
  if (!model) throw new Error('There is no board to make a header for');
  return new BoardHeader({ model, entityManager });
}
