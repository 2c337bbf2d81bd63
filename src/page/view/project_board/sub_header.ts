/*
 * Draws the tools above a whiteboard: the way back, the toolbar, undo, selection, sections,
 * presenting, options and sharing. It can be drawn before the board has a canvas; the parts that
 * need one are added on the redraw that follows the host's 'view:rendered'. It keeps hardly any
 * state of its own and reads colour, settings and canvas afresh from the host at each render.
 * Clicks act on the canvas directly or go out as events on the model or the bus.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { clipPlain } from '../../base/text/clip';
import type { SubHeaderEvents } from '../app/contracts';
import { drawTool } from '../common/tool_button';
import { drawBackToBoard, type PreviousBoard } from '../component_kit/back_to_board';
import { BoardOptions } from '../component_kit/board_options';
import { keepHalvesFitting } from '../component_kit/compact_halves';
import { ShareOptions } from '../component_kit/share_options';
import { ViewUndoRedo } from '../component_kit/undo_redo';
import { PresentOptions } from '../slides/present_options';
import type { Canvas } from './canvas/canvas';
import { byReadingOrder } from './canvas/geometry';
import { showMenu } from './canvas/menus';
import { stageOf } from './canvas/stage';
import { plainTextOf } from './elements';
import type { ProjectBoard } from './project_board';
import { drawWordedTool, SubHeaderToolbar } from './sub_header_toolbar';

/**
 * Makes a lasting container. The template inserts the same node at every redraw, so a component
 * rendered into it is kept.
 */
const place = (id: string): HTMLElement => Object.assign(document.createElement('div'), { id, className: 'tray-part' });

/** The strip of tools over a whiteboard. */
export class SubHeader extends View<SubHeaderEvents> {
  readonly #presentOptions = place('component-present-options');
  readonly #boardOptions = place('component-board-options');
  readonly #shareOptions = place('component-share-options');
  #isStarted = false;
  /**
   * What the last render saw, kept to notice when the first section appears or the last one goes.
   */
  #hasSections = false;

  constructor(
    private readonly host: ProjectBoard,
    private readonly previous: PreviousBoard = {},
  ) {
    super();
    const { entityManager, model } = host;
    this.el.className = 'sub-header whiteboard-sub-header';
    this.addView('undo-redo', new ViewUndoRedo({ entityManager })).render();
    const redraw = (): void => this.requestRender();
    this.listenTo(host, 'view:rendered', redraw);
    this.listenTo(model, 'change:backgroundColor', redraw);
    this.listenTo(model, 'change:permissions', redraw);
    this.listenTo(Events, 'projectboard:multiSelectMode:enter', redraw);
    this.listenTo(Events, 'projectboard:multiSelectMode:exit', redraw);
    if (entityManager.user) this.listenTo(entityManager.user, 'change:projectBoardSettings2', redraw);
    // A click leaves the keys with the board, and a menu gives them back to it.
    this.listenToDom(this.el, 'mousedown', (event) => {
      // Only clicks inside a tray are handled; elsewhere on the strip the browser's own behaviour
      // stays.
      if (!(event.target instanceof Element) || !event.target.closest('.tray')) return;
      event.preventDefault();
      host.canvas?.focus();
    });
  }

  override render(): this {
    const { canvas, model: entity, entityManager, backgroundColour, settings } = this.host;
    // True only for the first render with a canvas, so the toolbar, the present options and the
    // listener below are set up once.
    if (canvas && !this.hasView('sub-header-toolbar')) {
      this.addView('sub-header-toolbar', new SubHeaderToolbar(canvas)).render();
      this.renderComponent({
        container: this.#presentOptions,
        component: PresentOptions,
        props: { board: entity, entityManager, stage: stageOf(canvas) },
      });
      // Elements change often, so a redraw is asked for only when the answer flips: from no
      // section to one, but not from one to two. The menu reads the sections when it opens and
      // needs no redraw to be current.
      this.listenTo(canvas, 'elementsChanged', () => this.#findsSections !== this.#hasSections && this.requestRender());
    }
    // Has to be set before super.render(), as the template reads it.
    this.#hasSections = this.#findsSections;
    this.el.style.setProperty('--board-background', backgroundColour);
    this.el.classList.toggle('hides-words', settings.hideToolbarText === true);
    super.render();
    // What follows is set up once and does not wait for the canvas. It comes after super.render(),
    // so the containers are already in the strip.
    if (this.#isStarted) return this;
    this.#isStarted = true;
    const props = { entity, entityManager };

    this.renderComponent({ container: this.#boardOptions, component: BoardOptions, props });
    this.renderComponent({ container: this.#shareOptions, component: ShareOptions, props });
    keepHalvesFitting(this);
    this.initTooltips();
    return this;
  }

  protected override template(): TemplateResult {
    const { canvas, model } = this.host;
    const isSelecting = canvas?.tool === 'marquee';
    // The host listens for this on the model and opens the menu at the button, so the strip does
    // not need to know the menu.
    const showOptions = (button: HTMLElement): unknown => model.trigger('subheader:moreButtonClicked', button);
    return html`<div class="sub-header-left-section">
        ${drawBackToBoard(this.previous)}${this.slot('sub-header-toolbar')}
        <div class="tray">
          ${this.slot('undo-redo')}<span class="divider"></span>
          ${drawTool(
            'select',
            i18n.getSingular('Select several'),
            () => canvas?.setTool(isSelecting ? 'hand' : 'marquee'),
            {
              className: 'multi-select',
              isPressed: isSelecting,
              isDisabled: !canvas,
            },
          )}
        </div>
      </div>
      <div class="sub-header-right-section">
        <div class="tray">
          ${canvas && this.#hasSections ? html`${drawSectionNavigator(canvas)}<span class="divider sub-header-divider"></span>` : nothing}
          ${this.#presentOptions}
          <span id="project-board-more-bar-wrapper" class="tray-part">
            ${drawTool('sliders', i18n.getSingular('Whiteboard options'), showOptions, { className: 'more-bar' })}
          </span>
          ${this.#boardOptions}
        </div>
        ${this.#shareOptions}
      </div>`;
  }

  /**
   * False as well while there is no canvas.
   */
  get #findsSections(): boolean {
    return Boolean(this.host.canvas?.scene.sections.length);
  }
}

/** Leads to a section, which then fills the window. */
function drawSectionNavigator(canvas: Canvas): TemplateResult {
  const label = i18n.getSingular('Sections');
  const open = (button: HTMLElement): void => {
    // toSorted() returns a new array, which leaves the scene's own order untouched.
    const sections = canvas.scene.sections.toSorted((a, b) => byReadingOrder(a.get('position'), b.get('position')));
    // The number is the place in reading order, not a count of the unnamed ones: a section called
    // "Plan" followed by one without text gives "Plan" and "Section 2". Text of blanks only counts
    // as none because of the trim.
    const entries = sections.map((section, index) => ({
      label:
        clipPlain(plainTextOf(section).trim(), 40) || i18n.getSingular('Section {{number}}', { number: index + 1 }),
      onClick: () => Events.trigger('presenter:requestSelection', { ids: [section.id], fit: true, animate: true }),
    }));
    showMenu(canvas, button, label, entries);
  };
  return drawWordedTool('bullets', label, open, 'btn-quiet section-navigator');
}
