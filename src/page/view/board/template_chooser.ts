/*
 * Shows the usable 'PAPER' templates in one scrolling row with an arrow at each end. Picking one
 * triggers 'event:create-map' with its id, either straight from the tile or after the information
 * dialog was confirmed. The arrows depend on measured sizes, so the row renders again on resize
 * and at the end of a scroll, besides when the collection settles.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { openDialog } from '../../base/overlay/dialog';
import type { EntityStore } from '../../collection/entities';
import { drawTool } from '../common/tool_button';
import { drawBoardArt } from './board_art';
import type { AnyBoard } from './kinds';
import { TemplateInformation } from './template_information';
import { findTemplates, mayUseTemplate } from './templates';

/** One row of map templates. It scrolls by itself and comes to rest at a template; the arrows move it by a page. */
export class TemplateChooser extends View<{ 'event:create-map': [templateId: string] }> {
  constructor(private readonly store: EntityStore) {
    super();
    this.el.className = 'template-chooser';
    this.listenTo(store.getCollection('PAPER'), 'settled', () => this.requestRender());
    // Observing an element also reports its first size, which brings the render that corrects the
    // arrows once the row is laid out. The observer is disconnected together with the view.
    const sizes = new ResizeObserver(() => this.requestRender());
    sizes.observe(this.el);
    this.own(() => sizes.disconnect());
  }

  get #list(): HTMLElement | null {
    return this.el.querySelector('.template-list');
  }

  /**
   * Moves by as many whole items as fit. With items of 200 pixels, a list 650 wide moves by 600,
   * and one 150 wide still moves by 200. An empty list, or an item without width, does not move.
   */
  #scrollByPage(direction: 1 | -1): void {
    const list = this.#list;
    const item = list?.firstElementChild?.getBoundingClientRect().width;
    if (list && item) list.scrollBy({ left: direction * item * Math.max(1, Math.floor(list.clientWidth / item)) });
  }

  async #inform(template: AnyBoard): Promise<void> {
    const result = await openDialog(this.replaceView('information', new TemplateInformation(this.store, template)));
    // Closing the dialog without a pick gives no result. The chooser can also be removed while the
    // dialog is open, and then nothing is triggered.
    if (result && !this.isRemoved) this.trigger('event:create-map', template.id);
  }

  protected override template(): TemplateResult {
    // Measures the list as the previous render left it. At the first render there is none, so all
    // values are 0 and both arrows are disabled.
    const { scrollLeft = 0, scrollWidth = 0, clientWidth = 0 } = this.#list ?? {};
    // Zoomed windows scroll by fractions of a pixel.
    const isAtStart = scrollLeft <= 1;
    // With a scroll width of 1000, a position of 349.5 and a visible width of 650, half a pixel
    // remains and counts as the end.
    const isAtEnd = scrollWidth - scrollLeft - clientWidth <= 1;
    return html`${drawTool('chevron-left', i18n.getSingular('Previous'), () => this.#scrollByPage(-1), { isDisabled: isAtStart })}
      <ul class="template-list" @scrollend=${() => this.render()}>
        ${findTemplates(this.store, 'PAPER')
          .filter(mayUseTemplate)
          .map((template) => this.#drawItem(template))}
      </ul>
      ${drawTool('chevron-right', i18n.getSingular('Next'), () => this.#scrollByPage(1), { isDisabled: isAtEnd })}`;
  }

  #drawItem(template: AnyBoard): TemplateResult {
    const name = template.getName();
    return html`<li class="template-item">
      <button type="button" class="pick" title=${name} @click=${() => this.trigger('event:create-map', template.id)}>
        ${drawBoardArt(template)}<bdi class="clip label">${name}</bdi>
      </button>
      ${
        template.isZuvoTemplate()
          ? drawTool('info', i18n.getSingular('About this template'), () => this.#inform(template), {
              className: 'small template-information',
            })
          : nothing
      }
    </li>`;
  }
}
