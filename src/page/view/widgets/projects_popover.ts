/*
 * Lets somebody choose a board and a category for a task and announces the choice as an event. The
 * chosen ids live in #projectId and #groupId; each drawing looks the entities up anew, since they
 * can arrive, change or vanish while the popover is open. The two pickers write back into those
 * fields and draw again. Confirming sends both ids with the event that caused it and then hides
 * the popover.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import type { EntityStore } from '../../collection/entities';
import type { Group } from '../../model/group';
import { hasTaskPermission } from '../../model/permissions/permissions';
import type { Project } from '../../model/project';
import type { Task } from '../../model/task';
import { areGroupsComing, boardEntries, groupEntries, recentBoardEntries } from '../component_kit/entity_entries';
import { type EntityEntry, EntityPicker } from '../component_kit/entity_picker';
import { FormPopover } from './form_popover';
import { findLivingGroup } from './task/common/group_tree';

export interface ProjectsPopoverOptions {
  entityManager: EntityStore;
  model: Task;
  targetEl: Element;
  /** A move when not given. */
  action?: 'move' | 'copy';
  /** The id of a board that is not offered. */
  hideProject?: string;
  /** The task's own category is not offered. */
  hideActiveGroup?: boolean;
}

export interface Destination {
  keyEvent: Event;
  projectId: string;
  groupId: string | null;
}

/** Asks for the board and category to which a task is moved or duplicated. It changes nothing itself. */
export class ProjectsPopover extends FormPopover<{ 'event:projects-popover-confirm': [destination: Destination] }> {
  protected override readonly popoverClass = 'projects-popover';
  protected override readonly label: string;
  readonly #options: ProjectsPopoverOptions;
  /**
   * Both places are made once and put into every drawing, so the pickers mounted in them outlast a
   * change of the template around them.
   */
  readonly #boardPlace = document.createElement('div');
  readonly #groupPlace = document.createElement('div');
  #projectId: string | null;
  #groupId: string | null;

  constructor(options: ProjectsPopoverOptions) {
    super({ attachTo: options.targetEl });
    // Has to come before the label, which reads #isCopy and through it these options.
    this.#options = options;
    const { entityManager, model, hideProject } = options;
    this.label = this.#isCopy ? i18n.getSingular('Duplicate task') : i18n.getSingular('Move task');
    // A board that isn't offered can't be chosen beforehand either; the confirm button then stays
    // disabled until another one is picked.
    this.#projectId = model.get('projectId') === hideProject ? null : model.get('projectId');
    this.#groupId = model.get('groupId');
    this.listenTo(entityManager.getCollection('PROJECT'), 'settled', () => this.requestRender());
    this.listenTo(entityManager.getCollection('GROUP'), 'settled', () => this.requestRender());
    this.listenTo(entityManager.needs, 'changed', () => this.requestRender());
    // If the task changes its category meanwhile, the choice follows as long as the task's own
    // board is selected. Once another board is picked, that choice is left alone.
    this.listenTo(model, 'change:groupId', () => {
      if (model.get('projectId') === this.#projectId) this.#groupId = model.get('groupId');
      this.requestRender();
    });
  }

  protected content(): TemplateResult {
    const { entityManager } = this.#options;
    const cancel = html`<button type="button" class="btn btn-quiet cancel" @click=${() => this.hidePopover()}>
      ${i18n.getSingular('Cancel')}
    </button>`;
    // With nothing to choose from there is only an explanation and a way out, and the pickers
    // aren't mounted.
    if (!this.#offered(boardEntries).length) {
      return html`<h3>${this.label}</h3>
        <p class="muted">${i18n.getSingular('You have no Task Board for this task to go to.')}</p>
        <footer>${cancel}</footer>`;
    }
    const project = entityManager.getCollection('PROJECT').get(this.#projectId);
    // Looked up within the chosen board. If no living category is found, the destination is the
    // board without a category and groupId is sent as null.
    const group = findLivingGroup(entityManager, project?.id, this.#groupId);
    // Checked on each drawing and not just on picking, because the task's own board is chosen from
    // the start without passing through #onProjectSelect().
    const isRefused = project !== undefined && this.#isRefused(project);
    this.#mountPickers(project, group);
    const confirm = (keyEvent: Event): void => {
      if (!project) return;
      this.trigger('event:projects-popover-confirm', { keyEvent, projectId: project.id, groupId: group?.id ?? null });
      this.hidePopover();
    };
    return html`<h3>${this.label}</h3>
      <div class="field"><span class="label">${i18n.getSingular('Task Board')}</span>${this.#boardPlace}</div>
      <div class="field"><span class="label">${i18n.getSingular('Category')}</span>${this.#groupPlace}</div>
      ${isRefused ? html`<p class="form-notice" role="alert">${this.#refusal}</p>` : nothing}
      <footer>
        ${cancel}
        <button type="button" class="btn btn-primary confirm" ?disabled=${!project || isRefused} @click=${confirm}>
          ${this.#isCopy ? i18n.getSingular('Duplicate') : i18n.getSingular('Move')}
        </button>
      </footer>`;
  }

  #mountPickers(project: Project | undefined, group: Group | undefined): void {
    const { entityManager, model, hideProject, hideActiveGroup } = this.#options;
    // The blank option stands for the inbox. It is there only if the task lies in the inbox and
    // the inbox isn't the hidden board.
    const inbox = entityManager.getCollection('PROJECT').findInbox();
    this.renderComponent({
      container: this.#boardPlace,
      component: EntityPicker<Project>,
      props: {
        entityType: 'PROJECT' as const,
        label: i18n.getSingular('Task Board'),
        activeEntity: project,
        inboxId: inbox?.id,
        showBlankOption: inbox !== undefined && inbox.id === model.get('projectId') && inbox.id !== hideProject,
        showRecents: true,
        // Handed over as functions, so the picker gets the boards as they are when it asks, not as
        // they were at this drawing.
        getEntities: () => this.#offered(boardEntries),
        getRecentEntities: () => this.#offered(recentBoardEntries),
        // A blank choice arrives as undefined and is turned into the inbox.
        onEntitySelect: (chosen: Project | undefined) => this.#onProjectSelect(chosen ?? inbox),
      },
    });
    this.renderComponent({
      container: this.#groupPlace,
      component: EntityPicker<Group>,
      props: {
        entityType: 'GROUP' as const,
        label: i18n.getSingular('Category'),
        activeEntity: group,
        showBlankOption: true,
        // With hideActiveGroup the task's present category drops out. For a task without one
        // nothing does, as no entity has null as its id.
        getEntities: () =>
          groupEntries(entityManager, project?.id).filter(
            ({ entity }) => !hideActiveGroup || entity.id !== model.get('groupId'),
          ),
        areMoreComing: () => areGroupsComing(entityManager, project?.id),
        onEntitySelect: (chosen: Group | undefined) => {
          // A blank choice means no category, which is a valid destination.
          this.#groupId = chosen?.id ?? null;
          this.render();
        },
      },
    });
  }

  /**
   * Takes either source of boards, all or recent, and removes the hidden one. Refused boards
   * aren't filtered here: the source is told how to recognise them.
   */
  #offered(list: typeof boardEntries): EntityEntry<Project>[] {
    const { entityManager, hideProject } = this.#options;
    return list(entityManager, (project) => this.#isRefused(project)).filter(({ entity }) => entity.id !== hideProject);
  }

  /**
   * Tells the picker whether the choice was taken. No board, the same board or a refused one gives
   * false and leaves both fields as they were; only a refused one also warns.
   */
  #onProjectSelect(project: Project | undefined): boolean {
    if (!project || project.id === this.#projectId) return false;
    if (this.#isRefused(project)) {
      Alert.warn(this.#refusal);
      return false;
    }
    this.#projectId = project.id;
    // A category belongs to one board, so the earlier one can't come along.
    this.#groupId = null;
    this.render();
    return true;
  }

  /**
   * Moving and duplicating need the same right: to create this task on the board in question.
   */
  #isRefused(project: Project): boolean {
    const { entityManager, model } = this.#options;
    return !hasTaskPermission('task/create', model, project, entityManager.user?.id);
  }

  get #isCopy(): boolean {
    return this.#options.action === 'copy';
  }

  get #refusal(): string {
    return this.#isCopy
      ? i18n.getSingular("You don't have permission to duplicate task to this Task Board")
      : i18n.getSingular("You don't have permission to move task to this Task Board");
  }
}
