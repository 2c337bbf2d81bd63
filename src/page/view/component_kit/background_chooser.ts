/*
 * Lets a person pick the background of a board from a fixed list of pale colours or with the
 * browser's own colour input. Both ways end in one method that patches the board, and no choice is
 * kept here: the current colour is read from the model at each draw. The dialog draws again at the
 * model's change event, so a change made elsewhere moves the tick as well.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { styleMap } from 'lit-html/directives/style-map.js';
import { updatePatch } from '../../../shared/derive/change';
import { i18n } from '../../../shared/i18n/current';
import { Dialog } from '../../base/overlay/dialog';
import type { EntityStore } from '../../collection/entities';
import type { Paper } from '../../model/paper';
import type { ProjectBoard } from '../../model/project_board';
import { drawCloseButton } from '../common/dialog_parts';

/** Pale enough for every branch colour and for dark words. */
const papers = (): readonly [colour: string, name: string][] => [
  ['#ffffff', i18n.getSingular('White')],
  ['#f4f5f7', i18n.getSingular('Mist')],
  ['#e6e9ed', i18n.getSingular('Stone')],
  ['#faf5ea', i18n.getSingular('Paper')],
  ['#fff9db', i18n.getSingular('Lemon')],
  ['#ffefe0', i18n.getSingular('Peach')],
  ['#ffecee', i18n.getSingular('Rose')],
  ['#f4edff', i18n.getSingular('Lilac')],
  ['#e8f2ff', i18n.getSingular('Sky')],
  ['#e2f7f5', i18n.getSingular('Mint')],
  ['#edf8e4', i18n.getSingular('Meadow')],
];

export interface BackgroundChooserOptions {
  model: Paper | ProjectBoard;
  entityManager: EntityStore;
}

/** The colour behind a mind map or a whiteboard. A choice counts at once, so that it can be judged on the board itself. */
export class BackgroundChooser extends Dialog {
  constructor(private readonly options: BackgroundChooserOptions) {
    super();
    this.listenTo(options.model, 'change:backgroundColor', () => this.requestRender());
  }

  /**
   * The offered colours and the values of a colour input are in lower case, so a stored #FFF9DB
   * has to be lowered to match #fff9db.
   */
  get #colour(): string {
    return this.options.model.attributes.backgroundColor.toLowerCase();
  }

  protected override template(): TemplateResult {
    const title = i18n.getSingular('Background color');
    // Built at each draw, so that the names are looked up then and not at import.
    const offered = papers();
    // True for a colour outside the list, such as #123456: the last label then gets the tick and
    // shows that colour as its sample, instead of a plus.
    const isOwn = offered.every(([colour]) => colour !== this.#colour);
    // With live, the input's value is compared with what it holds in the page and not with the
    // last draw, because the person changes it directly.
    return html`<div class="modal" id="background-chooser">
      <header>
        <h2>${title}</h2>
        ${drawCloseButton()}
      </header>
      <div class="body" role="group" aria-label=${title}>
        ${offered.map(([colour, name]) => {
          const isChosen = colour === this.#colour;
          return html`<button type="button" class="paper" aria-pressed=${isChosen} @click=${() => this.#choose(colour)}>
            ${drawSample(colour, isChosen && 'check')}${name}
          </button>`;
        })}
        <label class="paper ${isOwn ? 'chosen' : ''}">
          ${drawSample(isOwn ? this.#colour : '', isOwn ? 'check' : 'plus')}${i18n.getSingular('Other')}
          <input
            type="color"
            .value=${live(this.#colour)}
            @change=${({ target }: Event) => target instanceof HTMLInputElement && this.#choose(target.value)}
          />
        </label>
      </div>
      <footer><button class="btn btn-primary close-button">${i18n.getSingular('Done')}</button></footer>
    </div>`;
  }

  #choose(colour: string): void {
    const { model: entity, entityManager } = this.options;
    // Pressing the chosen colour again writes no patch.
    if (colour === this.#colour) return;
    entityManager.updateEntity({ entity, patches: [updatePatch('backgroundColor', colour)] });
  }
}

const drawSample = (colour: string, icon: string | false): TemplateResult =>
  html`<span class="sample" style=${styleMap({ 'background-color': colour })}
    >${icon ? html`<i class="icon-${icon}"></i>` : nothing}</span
  >`;
