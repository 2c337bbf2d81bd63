import { createEvent } from '../../base/analytics/analytics';
import { reportFailure } from '../../base/error_reporting/error_reporting';
import { Events } from '../../base/halvoran/events';
import type { AnyEntity } from '../../collection/entities';
import type { App } from './app';
import { entitySidebarWidth, shiftContent } from './content_shift';
import type { DetailsView } from './contracts';
import { type Details, DetailsNotice, type DetailsOptions } from './details_views';
import { listenForDelete } from './delete_key';
import { motionMs, slide } from './slide';

export interface PanelOpenOptions {
  editorTabId?: string | undefined;
  sidebarAnimationDuration?: number | undefined;
  showStartAtPickerPopover?: boolean;
  showDueAtPickerPopover?: boolean;
}

export interface PanelCloseOptions {
  /** Does not ask whether something unsent would be lost. */
  force?: boolean;
  /** Does not tell the screens. */
  keepSelection?: boolean;
  sidebarAnimationDuration?: number;
}

const usualMs = 300;

/** The panel at the right edge that shows one task, branch or whiteboard element. */
export class EntityPanel {
  #state: 'closed' | 'opening' | 'open' | 'closing' = 'closed';
  #view: DetailsView | undefined;
  /** Ends the wait for the present slide. */
  #dropSlide: (() => void) | undefined;
  #stopKeys: (() => void) | undefined;

  constructor(private readonly app: App) {
    slide(app.regions.taskDetails, 'right', -entitySidebarWidth, 0);
    app.regions.taskDetails.style.width = `${entitySidebarWidth}px`;
    app.regions.taskDetails.inert = true;
    app.own(() => this.#stopKeys?.());
  }

  get view(): DetailsView | undefined {
    return this.#view;
  }

  get isClosing(): boolean {
    return this.#state === 'closing';
  }

  get isOpen(): boolean {
    return this.#state === 'open';
  }

  /** Asked twice, a panel with something unsent lets it go. */
  canClose(): boolean {
    return this.#view?.canClose?.() ?? true;
  }

  open(entity: AnyEntity, options: PanelOpenOptions = {}): void {
    const { app } = this;
    const { taskDetails, contentContainer } = app.regions;
    const entityType = entity.getEntityType();
    const kind = entityType && app.parts.details[entityType];
    if (!kind) return;
    this.#stopKeys ??= listenForDelete(() => this.#view);
    const milliseconds = motionMs(options.sidebarAnimationDuration ?? usualMs);
    this.#state = 'opening';
    taskDetails.inert = false;
    raise(taskDetails, 'opening');
    slide(taskDetails, 'right', 0, milliseconds);
    shiftContent(app.el, app.shown, true, milliseconds);
    this.#afterSlide(milliseconds, () => {
      this.#state = 'open';
      taskDetails.classList.add('open');
      contentContainer.classList.add('task-sidebar-shown');
      this.#refreshScreen();
      if (options.showStartAtPickerPopover) this.#view?.showStartAtPickerPopover?.();
      if (options.showDueAtPickerPopover) this.#view?.showDueAtPickerPopover?.();
      raise(taskDetails, 'opened');
      Events.trigger('entity/details/opened');
    });
    if (!this.#shows(entity, options.editorTabId)) this.#build(kind, entity, options.editorTabId);
  }

  close(options: PanelCloseOptions = {}): void {
    if (this.#state === 'closed' || this.#state === 'closing') return;
    if (!options.force && !this.canClose()) return;
    const { app } = this;
    const { taskDetails, contentContainer, content } = app.regions;
    this.#stopKeys?.();
    this.#stopKeys = undefined;
    const milliseconds = motionMs(options.sidebarAnimationDuration ?? usualMs);
    if (!options.keepSelection) Events.trigger('entity/details/close');
    this.#state = 'closing';
    raise(taskDetails, 'closing');
    if (taskDetails.contains(document.activeElement)) content.focus({ preventScroll: true });
    taskDetails.inert = true;
    slide(taskDetails, 'right', -entitySidebarWidth, milliseconds);
    shiftContent(app.el, app.shown, false, milliseconds);
    this.#afterSlide(milliseconds, () => {
      this.#state = 'closed';
      taskDetails.classList.remove('open');
      contentContainer.classList.remove('task-sidebar-shown');
      this.removeView();
      const someday = app.el.querySelector<HTMLElement>('.someday-tab');
      if (someday && !someday.closest('.open')) slide(someday, 'top', 190, milliseconds);
      this.#refreshScreen();
      raise(taskDetails, 'closed');
      Events.trigger('entity/details/closed');
    });
  }

  /** Other content comes: the details go at once. Where they lay is no address to come back to. */
  leave(): void {
    this.close({ force: true, keepSelection: true });
    this.removeView();
  }

  removeView(): void {
    this.#view = undefined;
    this.app.removeView('entity-details');
  }

  /** The screen that comes next finds its place from its full width. */
  unshift(): void {
    shiftContent(this.app.el, this.app.shown, false, 0);
  }

  maybeUpdateContentPosition(): void {
    if (this.#state === 'open' || this.#state === 'opening') shiftContent(this.app.el, this.app.shown, true, 0);
  }

  #shows(entity: AnyEntity, editorTabId: string | undefined): boolean {
    const view = this.#view;
    if (!view || view.model !== entity) return false;
    if (view instanceof DetailsNotice) return true;
    if (editorTabId && editorTabId !== view.activeTab) return false;
    const { openProject, openPaper, openProjectBoard } = this.app;
    return (
      view.openProject === openProject && view.openPaper === openPaper && view.openProjectBoard === openProjectBoard
    );
  }

  #build(kind: Details, entity: AnyEntity, editorTabId: string | undefined): void {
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
      return kind.make?.(options) ?? new DetailsNotice(options, kind);
    } catch (error) {
      reportFailure('The details could not be shown', error);
      return new DetailsNotice(options, kind);
    }
  }

  /** An opening during a closing, or the other way round, takes its place. */
  #afterSlide(milliseconds: number, run: () => void): void {
    this.#dropSlide?.();
    this.#dropSlide = this.app.after(milliseconds, run);
  }

  #refreshScreen(): void {
    this.app.updateContentWidth();
    this.app.filters?.updateActiveFilters();
    this.app.content?.refreshWaypoints?.();
  }
}

/** Screens listen to the panel itself. */
const raise = (el: HTMLElement, type: 'opening' | 'opened' | 'closing' | 'closed'): void =>
  void el.dispatchEvent(new Event(type));
