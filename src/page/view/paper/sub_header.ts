import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { createEvent } from '../../base/analytics/analytics';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { closePopupOf } from '../../kit/popover';
import type { Paper } from '../../model/paper';
import type { ShellEntityManager, SubHeaderEvents } from '../app/contracts';
import { drawTool } from '../common/tool_button';
import { drawBackToBoard, type PreviousBoard } from '../component_kit/back_to_board';
import { BoardOptions } from '../component_kit/board_options';
import { keepHalvesFitting } from '../component_kit/compact_halves';
import { ContextMenu } from '../component_kit/context_menu';
import { ShareOptions } from '../component_kit/share_options';
import { ViewUndoRedo } from '../component_kit/undo_redo';
import { PresentOptions } from '../slides/present_options';
import { TaskBarV2 } from '../task_bar/task_bar';
import { categoryEntries, findCategories } from './header/category';
import { SubheaderToolbar } from './header/subheader_toolbar';
import { drawPaperDisplayOptions, drawPaperDrawToolSwitcher, drawPaperViewSwitcher } from './header/switchers';
import type { PaperView } from './paper';
import { stageOf } from './present/slides';

export interface SubHeaderOptions extends PreviousBoard {
  model: Paper;
  entityManager: ShellEntityManager;
  /** Its view is replaced when the map gets another face. */
  paperWrapper: { readonly mapView: PaperView | undefined };
}

/** The strip of tools over a mind map. */
export class SubHeader extends View<SubHeaderEvents> {
  readonly #options: SubHeaderOptions;
  #map: PaperView | undefined;
  readonly #presentEl = Object.assign(document.createElement('div'), { className: 'tray-part' });
  #hasCategories = false;
  #isShiftHeld = false;
  #isStarted = false;

  constructor(options: SubHeaderOptions) {
    super();
    const { entityManager, model } = options;
    if (!entityManager) throw new Error('entityManager is required');
    this.#options = options;
    this.el.className = 'sub-header map-sub-header';
    this.el.dataset['keepsDetails'] = '';
    this.addView('undo-redo', new ViewUndoRedo({ entityManager })).render();

    const redraw = (): void => this.requestRender();
    this.listenTo(model, 'change', redraw);
    this.listenTo(Events, 'paper:viewLoaded', redraw);
    if (entityManager.user) this.listenTo(entityManager.user, 'change:paperSettings2', redraw);
    this.listenTo(entityManager.getCollection('PAPER_ITEM'), 'settled', ({ added, removed, changed }) => {
      if (added.length || removed.length || changed.some((item) => item.getType() === 'category'))
        this.#findCategories();
    });
    for (const [step, isHeld] of [
      ['enter', true],
      ['exit', false],
    ] as const) {
      this.listenTo(Events, `paper:multiSelectMode:${step}`, () => {
        if (isHeld !== this.#isShiftHeld) redraw();
        this.#isShiftHeld = isHeld;
      });
    }
    // A click leaves the keys with the map, and a menu gives them back to it.
    this.listenToDom(this.el, 'mousedown', (event) => {
      if (event.target instanceof Element && event.target.closest('.tray')) event.preventDefault();
    });
  }

  override render(): this {
    this.#followMapView();
    this.el.style.setProperty('--map-background', this.#map?.backgroundColour ?? null);
    super.render();
    if (this.#isStarted) return this;
    this.#isStarted = true;
    const props = { entity: this.#options.model, entityManager: this.#options.entityManager };
    this.renderComponent({ container: this.#place('component-board-options'), component: BoardOptions, props });
    this.renderComponent({ container: this.#place('component-share-options'), component: ShareOptions, props });
    const ofTasks = { parentBoard: props.entity, entityManager: props.entityManager };
    this.renderComponent({ container: this.#place('component-task-bar'), component: TaskBarV2, props: ofTasks });
    keepHalvesFitting(this);
    this.initTooltips();
    return this;
  }

  protected override template(): TemplateResult {
    const map = this.#map;
    const { model, entityManager } = this.#options;
    const isMember = model.isUserMember(entityManager.user?.id);
    return html`<div class="sub-header-left-section">
        ${drawBackToBoard(this.#options)}
        <div class="tray">${this.slot('undo-redo')}${map ? this.#drawMapTools(map, isMember) : nothing}</div>
        ${this.slot('subheader-toolbar')}
      </div>
      <div class="sub-header-right-section">
        <div class="tray">
          ${map && isMember ? html`${drawPaperViewSwitcher(map)}${drawPaperDrawToolSwitcher(map)}` : nothing}
          ${map ? drawPaperDisplayOptions(map) : nothing}
          ${map && isMember ? html`<span class="divider"></span>` : nothing}
          <div id="component-task-bar" class="tray-part"></div>
          ${this.#presentEl}
          <div id="component-board-options" class="tray-part"></div>
        </div>
        <div id="component-share-options"></div>
      </div>`;
  }

  #drawMapTools(map: PaperView, isMember: boolean): unknown {
    const { toggleIdeaBank } = map.commands;
    const openIdeaBank = (button: HTMLElement): void => {
      createEvent({ type: 'OPEN_IDEA_BANK' });
      toggleIdeaBank?.(button);
    };
    const categories = i18n.getSingular('Categories');
    const chooseCategory = (position: HTMLElement): void => {
      if (closePopupOf(position)) return;
      this.replaceView(
        'category-chooser',
        new ContextMenu({ items: categoryEntries(map), position, label: categories }),
      ).render();
    };
    const tools = [
      !map.model.isCaptureTheme() &&
        drawTool('select', i18n.getSingular('Select several'), () => map.setMultiSelectMode(!map.multiSelectMode), {
          className: 'multi-select',
          isPressed: map.multiSelectMode || this.#isShiftHeld,
        }),
      toggleIdeaBank &&
        map.settings.showIdeaBank &&
        drawTool('idea-bank', i18n.getSingular('Idea bank'), openIdeaBank, {
          className: 'paper-quick-capture-bar',
          isPressed: map.hasView('quick-capture'),
        }),
      isMember &&
        this.#hasCategories &&
        drawTool('category', categories, chooseCategory, { className: 'paper-category-bar' }),
    ];
    return tools.some(Boolean) ? html`<span class="divider"></span>${tools.map((tool) => tool || nothing)}` : nothing;
  }

  #place(id: string): HTMLElement {
    const el = this.el.querySelector<HTMLElement>(`#${id}`);
    if (!el) throw new Error(`The sub-header has no place named ${id}`);
    return el;
  }

  /** The tools of a view are there once it has loaded: only then does it know its commands. */
  #followMapView(): void {
    const { mapView } = this.#options.paperWrapper;
    const map = mapView?.modelLoaded ? mapView : undefined;
    if (map === this.#map) return;
    if (this.#map) this.stopListening(this.#map);
    this.removeView('subheader-toolbar');
    this.unmountComponent({ container: this.#presentEl });
    this.#map = map;
    if (!map) return;
    this.addView('subheader-toolbar', new SubheaderToolbar(map)).render();
    this.listenTo(map, 'multiSelectModeChanged', () => this.requestRender());
    this.listenTo(map, 'ideaBankToggled', () => this.requestRender());
    const props = { board: map.model, entityManager: map.entityManager, stage: stageOf(map) };
    this.renderComponent({ container: this.#presentEl, component: PresentOptions, props });
    this.#findCategories();
  }

  #findCategories(): void {
    const had = this.#hasCategories;
    this.#hasCategories = this.#map !== undefined && findCategories(this.#map).length > 0;
    if (had !== this.#hasCategories) this.requestRender();
  }
}
