/*
 * Creates one task where its opener has put it, with pickers for what the opener left open.
 * `#wanted` keeps the raw picks, and `choices` derives from it what goes with the present board,
 * so nothing is lost when the board changes and changes back. Picks from the menus and the date
 * pickers run through `#choose`, which writes `#wanted` and then calls `chosen()`. `drawPickers`
 * draws from the derived choices, and `#sections` decides which chips show. `announce` stores the
 * board as the user's setting where the opener asks for it, and reports a new board or category.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { endForStart, startForEnd } from '../../../../shared/derive/task_dates';
import { i18n } from '../../../../shared/i18n/current';
import { localTimeZone } from '../../../base/date/today';
import { Events } from '../../../base/halvoran/events';
import type { Project } from '../../../model/project';
import type { Task } from '../../../model/task';
import { storedDate } from '../../../model/task_dates';
import type { DateAttribute } from '../../../model/task_reader';
import { type DateTimeChoice, DateTimePicker, taskDateOptions } from '../date_time_picker';
import { writeSetting } from '../../common/write_setting';
import { drawAssignmentPicker } from './common/assignment_picker';
import { findLivingGroup } from './common/group_tree';
import { drawPlannerPicker } from './common/planner_picker';
import { canCreateTaskOn, drawGroupPicker, drawProjectPicker, mayHaveGroups } from './common/project_group_picker';
import type { TaskChoices } from './task_choices';
import { TaskForm, type TaskFormOptions } from './task_form';

export type Sections = Partial<Record<'project' | 'group' | 'dates' | 'zone', boolean>>;

export interface CreateFormOptions extends TaskFormOptions {
  /** False: the task is for this person, whatever else is chosen. Only boards they are on are offered. */
  canChangeAssignee?: boolean | undefined;
  /** The board that is chosen is the one that the planner offers next time. */
  saveSelectedProject?: boolean | undefined;
  /** Without it: category and dates, and the board where the opener leaves it open. */
  showSections?: Sections | false | undefined;
  /** Shows all sections. */
  forceShowAdditionalDetailsWrapper?: boolean | undefined;
  allowSubCategories?: boolean | undefined;
  /**
   * With it the zone starts empty and the menu offers "Not set"; without it the zone starts as
   * `NOW` and can be changed but not cleared.
   */
  allowAddingZoneless?: boolean | undefined;
  successCallback?: ((task: Task) => void) | undefined;
}

/** Creates one task in the place that its opener has fixed: inside a list, or in a popover. */
export class CreateForm extends TaskForm<CreateFormOptions> {
  /** What was asked for. An assignee or category that doesn't go with the board is left out, and is back with a board that fits. */
  readonly #wanted: TaskChoices;
  /**
   * Made once and kept, because they are views that `drawPickers` updates and places rather than
   * draws anew.
   */
  readonly #datePickers: Record<DateAttribute, DateTimePicker>;

  constructor(options: CreateFormOptions) {
    super(options);
    const { attributes: base = {}, assignedUserId, allowAddingZoneless } = options;
    const { user } = this;
    this.#wanted = {
      projectId: base.projectId ?? this.#firstProjectId(),
      groupId: base.groupId ?? null,
      assignedUserId: assignedUserId || (user.getSetting('alwaysAssignUserToTask') === true ? user.id : null),
      zone: base.zones?.[user.id]?.zone ?? (allowAddingZoneless ? null : 'NOW'),
      startAt: base.startAt ?? null,
      dueAt: base.dueAt ?? null,
      repeats: null,
    };
    const dueLabel = base.milestone ? i18n.getSingular('Date') : i18n.getSingular('Due');
    this.#datePickers = {
      startAt: this.#addDatePicker('startAt', i18n.getSingular('Start'), 'icon-calendar'),
      dueAt: this.#addDatePicker('dueAt', dueLabel, 'icon-due'),
    };
  }

  /**
   * The board passes unchanged; what depends on it is checked on each read. When the board lacks
   * the assignee, the assignee becomes null and so the zone does too.
   */
  get choices(): TaskChoices {
    const { projectId, groupId, assignedUserId, zone } = this.#wanted;
    const assignee = this.#assignableIds().find((id) => id === assignedUserId) ?? null;
    return {
      ...this.#wanted,
      groupId: findLivingGroup(this.entityManager, projectId, groupId)?.id ?? null,
      assignedUserId: assignee,
      // The planner shows only one's own tasks, and none of templates.
      zone: this.#isPlannable(assignee) ? zone : null,
    };
  }

  get enabled(): boolean {
    const { projectId } = this.#wanted;
    // A null board can be submitted, while an id that finds no board can't.
    return projectId === null || canCreateTaskOn(this.findProject(projectId));
  }

  protected get placeholder(): string {
    const { placeholder, attributes } = this.options;
    if (placeholder) return placeholder;
    return attributes?.milestone
      ? i18n.getSingular('Type and Enter to add milestone')
      : i18n.getSingular('Type and Enter to add task');
  }

  protected override getProjects(): readonly Project[] {
    const receiver = this.#receiverId;
    const offered = super.getProjects();
    const given = this.findProject(this.options.attributes?.projectId);
    // A given board outside the usual list is added at its end, so the menu can show it as chosen.
    // An inbox that is allowed isn't added: the picker draws it as "Not set".
    const isListed = !given || offered.includes(given) || (given.isTypeInbox() && this.options.allowAddingToInbox);
    const all = isListed ? offered : [...offered, given];
    // A fixed assignee filters the added board too.
    return receiver ? all.filter((project) => project.isUserMember(receiver)) : all;
  }

  protected override onCreated(task: Task): void {
    this.options.successCallback?.(task);
  }

  protected announce(now: TaskChoices, before: TaskChoices | undefined): void {
    const isOtherBoard = now.projectId !== before?.projectId;
    // The first call has no `before`, so the starting board is remembered as well.
    if (isOtherBoard) this.#rememberProject();
    // A new board is reported even if the category stays null.
    if (isOtherBoard || now.groupId !== before?.groupId) this.trigger('event:select-group', now.groupId);
  }

  protected drawPickers(choices: TaskChoices): TemplateResult {
    const { entityManager, options } = this;
    const { projectId, groupId, assignedUserId, zone } = choices;
    const project = this.findProject(projectId);
    const shown = this.#sections();
    const notSet = i18n.getSingular('Not set');
    const hasNone = options.allowAddingProjectless || options.allowAddingToInbox;
    // Templates may name an assignee whatever the board permits, and without a board there is
    // nothing to ask.
    const canAssign = options.type === 'TEMPLATE' || (project?.checkPermission('project/task/update/assigned') ?? true);
    for (const attribute of ['startAt', 'dueAt'] as const) {
      this.#datePickers[attribute].update(taskDateOptions(choices, attribute));
    }
    // Where both options allow an entry for none, having no board wins over the inbox.
    return html`${
      shown.project
        ? drawProjectPicker({
            label: options.label ?? i18n.getSingular('Task Board'),
            project,
            placeholder: notSet,
            none: hasNone ? { label: notSet, id: options.allowAddingProjectless ? null : this.inboxId } : undefined,
            getProjects: () => this.getProjects(),
            nameOf: (each) => this.nameOf(each),
            onSelect: (id) => this.#choose({ projectId: id }),
          })
        : nothing
    }${
      shown.group && mayHaveGroups(entityManager, project)
        ? drawGroupPicker({
            entityManager,
            projectId,
            groupId,
            allowSubCategories: options.allowSubCategories,
            onSelect: (id) => this.#choose({ groupId: id }),
          })
        : nothing
    }${drawAssignmentPicker({
      entityManager,
      assignedUserId,
      getUsers: () => entityManager.getCollection('USER').filterByIds(this.#assignableIds()),
      selfLabel: i18n.getSingular('Me'),
      isDisabled: options.canChangeAssignee === false || !canAssign,
      onSelect: (id) => this.#choose({ assignedUserId: id }),
    })}${shown.dates && !options.attributes?.milestone ? this.slot('startAt') : nothing}${
      shown.dates ? this.slot('dueAt') : nothing
    }${
      shown.zone && this.#isPlannable(assignedUserId)
        ? drawPlannerPicker({
            zone,
            noneLabel: options.allowAddingZoneless ? notSet : undefined,
            placeholder: notSet,
            onSelect: (chosen) => this.#choose({ zone: chosen }),
          })
        : nothing
    }`;
  }

  #sections(): Sections {
    const { showSections, forceShowAdditionalDetailsWrapper, attributes: base = {} } = this.options;
    if (forceShowAdditionalDetailsWrapper) return { project: true, group: true, dates: true, zone: true };
    const { allowAddingToInbox, allowAddingProjectless } = this.options;
    const asked = showSections || { group: true, dates: true };
    // Example: with a given board and no `showSections`, the board chip shows if the inbox or no
    // board is allowed; with `showSections` of just dates it stays hidden.
    const isBoardOpen = !base.projectId || (!showSections && (allowAddingToInbox || allowAddingProjectless));
    // What the opener has not fixed is never decided unseen.
    return {
      ...asked,
      project: Boolean(asked.project || isBoardOpen),
      zone: asked.zone || !base.zones?.[this.user.id],
    };
  }

  #isPlannable(assignedUserId: string | null): boolean {
    return assignedUserId === this.user.id && this.options.type !== 'TEMPLATE';
  }

  /**
   * Runs before `#wanted` is set, so it must go by the options and settings alone. A remembered
   * board that is no longer offered gives way to the first one offered; with none offered the
   * result is null.
   */
  #firstProjectId(): string | null {
    if (this.options.allowAddingProjectless) return null;
    if (this.options.allowAddingToInbox) return this.inboxId;
    const offered = this.getProjects();
    const remembered = this.user.getSetting('preSelectedProject');
    return (offered.find(({ id }) => id === remembered) ?? offered[0])?.id ?? null;
  }

  /**
   * Set when the assignee may not be changed and one is given. It then narrows the boards offered
   * and is the sole assignable id.
   */
  get #receiverId(): string | undefined {
    const { canChangeAssignee = true, assignedUserId } = this.options;
    return (!canChangeAssignee && assignedUserId) || undefined;
  }

  /**
   * Serves both the menu and the check in `choices`, so whoever can't be picked can't stay
   * assigned. Members of the board count when there is one, else the contacts and the user.
   */
  #assignableIds(): string[] {
    if (this.#receiverId) return [this.#receiverId];
    const project = this.findProject(this.#wanted.projectId);
    if (project) return project.getSortedMemberUserIds();
    return [...this.user.getCurrentContacts().map(({ userId }) => userId), this.user.id];
  }

  #choose(changes: Partial<TaskChoices>): void {
    // Written into the same object and not filtered, so a pick that doesn't fit now can count
    // again later.
    Object.assign(this.#wanted, changes);
    this.chosen();
  }

  #rememberProject(): void {
    const project = this.findProject(this.#wanted.projectId);
    if (!this.options.saveSelectedProject || !project?.isTypeNormal()) return;
    // Spares the write and the event when the setting already has this board.
    if (project.id === this.user.getSetting('preSelectedProject')) return;
    writeSetting(this.entityManager, 'preSelectedProject', project.id);
    Events.trigger('change:preSelectedProject');
  }

  #addDatePicker(attribute: DateAttribute, label: string, icon: string): DateTimePicker {
    const { entityManager } = this;
    const saveLabel = i18n.getSingular('Set date');
    const picker = new DateTimePicker({ entityManager, chip: true, showDeleteCross: true, label, icon, saveLabel });
    // A pick here may change the other date as well, so it goes through `#datesAfter` first.
    picker.on('event:datetimepicker-change', (choice) => this.#choose(this.#datesAfter(attribute, choice)));
    // The name given here is the one that `slot` asks for in `drawPickers`.
    return this.addView(attribute, picker);
  }

  /** The other date follows: due is never before start, and both have a time or neither. */
  #datesAfter(attribute: DateAttribute, choice: DateTimeChoice): Partial<TaskChoices> {
    const date = storedDate(choice);
    const { startAt, dueAt } = this.#wanted;
    const zone = localTimeZone();
    // Without a date the other one stays as it is: clearing the start keeps the due date.
    if (attribute === 'startAt')
      return { startAt: date, dueAt: date && dueAt ? endForStart(date, dueAt, zone) : dueAt };
    // The repeat rule comes with the due date; a pick of the start leaves it untouched.
    return {
      dueAt: date,
      repeats: choice.repeats,
      startAt: date && startAt ? startForEnd(date, startAt, zone) : startAt,
    };
  }
}
