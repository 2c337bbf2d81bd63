import { createEvent } from '../../base/analytics/analytics';
import { reportFailure } from '../../base/error_reporting/error_reporting';
import type { EntityTab } from '../../base/entity_tab';
import { Events } from '../../base/halvoran/events';
import { whenLoaded } from '../../base/lazy';
import type { AnyEntity } from '../../collection/entities';
import { onScreen, tellOnScreen } from '../../base/on_screen';
import { slide } from '../../kit/slide';
import type { App } from './app';
import type { DetailsView } from './contracts';
import { type Details, DetailsNotice, type DetailsOptions } from './details_views';
import { listenForDelete } from './delete_key';
import { EdgePanel } from './edge_panel';

export interface PanelOpenOptions {
  editorTabId?: EntityTab | undefined;
  sidebarAnimationDuration?: number | undefined;
  /**
   * Opened by a person, it takes the focus, unless a press on the screen asked for no tab. True: in any case, for the keyboard has
   * opened it. False: it follows a selection or somebody else, and takes nothing.
   */
  takesFocus?: boolean | undefined;
  showStartAtPickerPopover?: boolean | undefined;
  showDueAtPickerPopover?: boolean | undefined;
}

export interface PanelCloseOptions {
  /** Does not ask whether something unsent would be lost. */
  force?: boolean;
  /** Does not tell the screens. */
  keepSelection?: boolean;
  sidebarAnimationDuration?: number;
}

const entitySidebarWidth = 408;

/** The panel at the right edge that shows one task, branch or whiteboard element. */
export class EntityPanel {
  readonly #edge: EdgePanel;
  #view: DetailsView | undefined;
  /** What is to be shown once its code is there. */
  #wanted: AnyEntity | undefined;
  #stopKeys: (() => void) | undefined;

  constructor(private readonly app: App) {
    this.#edge = new EdgePanel(app, app.regions.taskDetails, entitySidebarWidth);
    app.own(() => this.#stopKeys?.());
    app.own(() => document.body.classList.remove('details-shown'));
  }

  get view(): DetailsView | undefined {
    return this.#view;
  }

  get isClosing(): boolean {
    return this.#edge.state === 'closing';
  }

  get isOpen(): boolean {
    return this.#edge.state === 'open';
  }

  /** Asked twice, a panel with something unsent lets it go. */
  canClose(): boolean {
    return this.#view?.canClose?.() ?? true;
  }

  open(entity: AnyEntity, options: PanelOpenOptions = {}): void {
    const kind = this.app.parts.details[entity.getEntityType()];
    if (!kind) return;
    this.#wanted = entity;
    whenLoaded(kind.code, () => this.#wanted === entity && !this.app.isRemoved && this.#open(kind, entity, options));
  }

  #open(kind: Details, entity: AnyEntity, options: PanelOpenOptions): void {
    const { taskDetails, contentContainer } = this.app.regions;
    this.#stopKeys ??= listenForDelete(() => this.#view);
    const milliseconds = this.#edge.open(() => {
      taskDetails.classList.add('open');
      contentContainer.classList.add('task-sidebar-shown');
      this.#refreshScreen();
      if (options.showStartAtPickerPopover) this.#view?.showStartAtPickerPopover?.();
      if (options.showDueAtPickerPopover) this.#view?.showDueAtPickerPopover?.();
      raise(taskDetails, 'opened');
      Events.trigger('entity/details/opened');
    }, options.sidebarAnimationDuration);
    document.body.classList.add('details-shown');
    raise(taskDetails, 'opening');
    this.#shiftContent(true, milliseconds);
    if (!this.#shows(entity, options.editorTabId)) this.#build(kind, entity, options.editorTabId);
    this.#tell();
    const { takesFocus, editorTabId } = options;
    if (takesFocus !== false) this.app.focus.enter(taskDetails, () => this.#view, takesFocus ?? Boolean(editorTabId));
    // It stands at the same edge, and would lie over the details. With the keys still in it, it would give them to the map, where Delete means
    // the branch: so it goes last.
    this.app.removeSidebar();
  }

  close(options: PanelCloseOptions = {}): void {
    this.#wanted = undefined;
    if (!this.#edge.isShown || (!options.force && !this.canClose())) return;
    const { taskDetails, contentContainer } = this.app.regions;
    this.#stopKeys?.();
    this.#stopKeys = undefined;
    tellOnScreen({ details: undefined });
    const milliseconds = this.#edge.close(() => {
      taskDetails.classList.remove('open');
      contentContainer.classList.remove('task-sidebar-shown');
      this.removeView();
      this.#refreshScreen();
      raise(taskDetails, 'closed');
      Events.trigger('entity/details/closed');
    }, options.sidebarAnimationDuration);
    if (!options.keepSelection) Events.trigger('entity/details/close');
    document.body.classList.remove('details-shown');
    raise(taskDetails, 'closing');
    this.#shiftContent(false, milliseconds);
  }

  /** Other content comes: the details go at once. Where they lay is no address to come back to. */
  leave(): void {
    this.close({ force: true, keepSelection: true });
    this.removeView();
  }

  #tell(): void {
    const view = this.#view;
    if (!view || onScreen.details?.entity === view.model) return;
    const shown = {
      entity: view.model,
      get tab() {
        return view.activeTab;
      },
    };
    tellOnScreen({ details: shown });
  }

  removeView(): void {
    this.#view = undefined;
    this.app.removeView('entity-details');
  }

  /** The screen that comes next finds its place from its full width. */
  unshift(): void {
    this.#shiftContent(false, 0);
  }

  maybeUpdateContentPosition(): void {
    if (this.#edge.isShown) this.#shiftContent(true, 0);
  }

  /** The screen gives way to the panel, unless it says that it stays under it. */
  #shiftContent(isOpen: boolean, milliseconds: number): void {
    const stays = this.app.content?.el.hasAttribute('data-stays-under-details');
    slide(this.app.regions.contentWrapper, 'marginRight', isOpen && !stays ? entitySidebarWidth : 0, milliseconds);
  }

  #shows(entity: AnyEntity, editorTabId: EntityTab | undefined): boolean {
    const view = this.#view;
    if (!view || view.model !== entity) return false;
    if (view instanceof DetailsNotice) return false;
    if (editorTabId && editorTabId !== view.activeTab) return false;
    const { openProject, openPaper, openProjectBoard } = this.app;
    return (
      view.openProject === openProject && view.openPaper === openPaper && view.openProjectBoard === openProjectBoard
    );
  }

  #build(kind: Details, entity: AnyEntity, editorTabId: EntityTab | undefined): void {
    const { app } = this;
    this.removeView();
    if (kind.usageEvent) createEvent({ type: kind.usageEvent });
    const { entityManager, openProject, openPaper, openProjectBoard } = app;
    const options = { model: entity, entityManager, openProject, openPaper, openProjectBoard, editorTabId };
    const view = this.#make(kind, options);
    this.#view = app.addView('entity-details', view);
    view.on('view:closed', (closing) => this.close(closing));
    app.regions.taskDetails.classList.add('task-details-sidebar');
    app.regions.taskDetails.append(app.renderView('entity-details'));
  }

  #make(kind: Details, options: DetailsOptions): DetailsView {
    try {
      return kind.make(options);
    } catch (error) {
      reportFailure('The details could not be shown', error);
      return new DetailsNotice(options, kind, () => this.open(options.model, options));
    }
  }

  #refreshScreen(): void {
    this.app.filters.updateActiveFilters();
    this.app.content?.refreshWaypoints?.();
  }
}

/** Screens listen to the panel itself. */
const raise = (el: HTMLElement, type: 'opening' | 'opened' | 'closing' | 'closed'): void =>
  void el.dispatchEvent(new Event(type));
