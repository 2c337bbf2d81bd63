/*
 * Lets the user create a task whose assignee, board, category and planner zone depend on one
 * another. `#wanted` holds the picks, and the `choices` getter applies the rules: a board the
 * assignee can't use falls away, the category goes with it, and a zone stays just for one's own
 * tasks. Menu picks run through `#choose`, which stores the ruled result before it calls
 * `chosen()`. The form may start minimal, with a button in place of the pickers, until `#showMore`
 * opens them. `announce` tells listeners when the board, the assignee or the ability to create
 * changes.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { Alert } from '../../../base/alert/alert';
import { prettyJoin } from '../../../base/text/util';
import type { Project } from '../../../model/project';
import type { Task } from '../../../model/task';
import { GetUnscheduledZoneLabel } from '../../../model/task_labels';
import type { User } from '../../../model/user';
import { drawAssignmentPicker } from './common/assignment_picker';
import { findLivingGroup } from './common/group_tree';
import { drawPlannerPicker } from './common/planner_picker';
import { canCreateTaskOn, drawGroupPicker, drawProjectPicker } from './common/project_group_picker';
import type { TaskChoices } from './task_choices';
import { TaskForm, type TaskFormOptions } from './task_form';

export interface ConditionalCreateFormOptions extends TaskFormOptions {
  /** A task whose board and category the form begins with. */
  model?: Task | undefined;
  /** With anything here the pickers show at once; else they wait behind "More options". */
  showSections?: object | boolean | undefined;
  hideSections?: Partial<Record<'input' | 'assignment' | 'planner' | 'projectAndGroup' | 'actionButtons', boolean>>;
  /** A mind map: boards that lack one of its members are refused. */
  restrictToPaperIdMembers?: string | false | undefined;
  minimalPlaceholder?: string | undefined;
}

/** The create form in which the assignee decides on the boards and the planner, and the board on the categories. */
export class ConditionalCreateForm extends TaskForm<ConditionalCreateFormOptions> {
  #wanted: TaskChoices;
  #isMinimal: boolean;
  #isMoreHidden = false;
  /**
   * Undefined equals neither boolean, so after `maybeUpdateFormState` clears it the next
   * `announce` reports the state even if nothing changed.
   */
  #wasEnabled: boolean | undefined;

  constructor(options: ConditionalCreateFormOptions) {
    super(options);
    const { attributes: base = {}, model, assignedUserId, showSections } = options;
    // A model supplies the board and category alone; zone and dates still come from `attributes`.
    const place = model?.attributes ?? base;
    this.#isMinimal = !showSections;
    // While the pickers are hidden nobody could set an assignee, so the task starts as the user's
    // own; with open pickers that needs the setting to be exactly true.
    const isMine = this.#isMinimal || this.user.getSetting('alwaysAssignUserToTask') === true;
    this.#wanted = {
      projectId: place.projectId ?? null,
      groupId: place.groupId ?? null,
      assignedUserId: assignedUserId || (isMine ? this.user.id : null),
      zone: base.zones?.[this.user.id]?.zone ?? null,
      startAt: base.startAt ?? null,
      dueAt: base.dueAt ?? null,
      repeats: null,
    };
    this.el.classList.toggle('frameless', options.hideSections?.input === true);
    // Someone who is no longer a contact can't stay assignee. The user heads the list of
    // `#getUsers`, so their own assignment survives this.
    this.listenTo(this.user, 'change:contacts', () => {
      if (this.#getUsers().every(({ id }) => id !== this.#wanted.assignedUserId))
        this.#change({ assignedUserId: null });
    });
  }

  get choices(): TaskChoices {
    const { assignedUserId, groupId, zone } = this.#wanted;
    const isMine = assignedUserId === this.user.id;
    const project = this.findProject(this.#wanted.projectId);
    // The inbox takes the user's own tasks alone; another board must have the assignee as a
    // member. With no assignee a board stays but the inbox is dropped. An id that `findProject`
    // doesn't know is kept.
    const isDropped = project?.isTypeInbox()
      ? !isMine
      : project && assignedUserId && !project.isUserMember(assignedUserId);
    // Example: a colleague is picked who isn't on board P, so `projectId` becomes null, and with
    // it `groupId` and `zone`. For oneself the same drop ends in the inbox, unless tasks without a
    // board are allowed.
    const fallback = isMine && !this.options.allowAddingProjectless ? this.inboxId : null;
    const projectId = (isDropped ? null : this.#wanted.projectId) ?? fallback;
    return {
      ...this.#wanted,
      projectId,
      groupId: findLivingGroup(this.entityManager, projectId, groupId)?.id ?? null,
      zone: isMine ? zone : null,
    };
  }

  /**
   * Without a board somebody must be assigned. The inbox needs `allowAddingToInbox`, although
   * `choices` may fall back to it: one's own task with neither option set stands in the inbox and
   * can't be created.
   */
  get enabled(): boolean {
    const { projectId, assignedUserId } = this.choices;
    if (projectId === null) return assignedUserId !== null;
    const project = this.findProject(projectId);
    return canCreateTaskOn(project) && (this.options.allowAddingToInbox === true || !project?.isTypeInbox());
  }

  maybeUpdateFormState(): void {
    this.#wasEnabled = undefined;
    this.render();
  }

  hideMoreButton(): void {
    this.#isMoreHidden = true;
    this.requestRender();
  }

  showMoreButton(): void {
    this.#isMoreHidden = false;
    this.requestRender();
  }

  override focusNameInput(): void {
    super.focusNameInput();
    if (this.options.value && this.nameInput.value === this.options.value) this.nameInput.select();
  }

  protected get placeholder(): string {
    const { placeholder, minimalPlaceholder, attributes } = this.options;
    const usual = attributes?.milestone
      ? i18n.getSingular('Enter milestone name here')
      : i18n.getSingular('Enter task name here');
    return (this.#isMinimal && minimalPlaceholder) || placeholder || usual;
  }

  protected override get layout(): { hasName: boolean; hasButtons: boolean; hasCancel: boolean } {
    const { hideSections = {}, showSections } = this.options;
    // Goes by the option, not by `#isMinimal`, so the cancel button stays after "More options" was
    // pressed.
    return { hasName: !hideSections.input, hasButtons: !hideSections.actionButtons, hasCancel: !showSections };
  }

  /**
   * On the first call `before` is undefined, which differs even from a null board, so both events
   * go out. A change of category alone triggers neither unless `enabled` turns.
   */
  protected announce(now: TaskChoices, before: TaskChoices | undefined): void {
    const { enabled } = this;
    const isOtherBoard = now.projectId !== before?.projectId;
    // Also for what only changes the form's size: holders measure it then.
    const isNews = enabled !== this.#wasEnabled || isOtherBoard || now.assignedUserId !== before?.assignedUserId;
    this.#wasEnabled = enabled;
    if (isNews) this.trigger('event:form-state-updated', enabled);
    if (isOtherBoard) this.trigger('event:select-project', now.projectId);
  }

  protected drawPickers(choices: TaskChoices): TemplateResult | typeof nothing {
    if (this.#isMinimal) {
      if (this.#isMoreHidden) return nothing;
      return html`<button type="button" class="btn btn-quiet small more-options" @click=${() => this.#showMore()}>
        ${i18n.getSingular('More options')}
      </button>`;
    }
    const { hideSections = {} } = this.options;
    const { assignedUserId, zone } = choices;
    return html`${
      hideSections.assignment
        ? nothing
        : drawAssignmentPicker({
            entityManager: this.entityManager,
            assignedUserId,
            getUsers: () => this.#getUsers(),
            selfLabel: i18n.getSingular('Myself'),
            onSelect: (id) => this.#choose({ assignedUserId: id }),
          })
    }${
      hideSections.planner || assignedUserId !== this.user.id
        ? nothing
        : drawPlannerPicker({
            zone,
            noneLabel: GetUnscheduledZoneLabel(),
            placeholder: i18n.getSingular('Plan this'),
            onSelect: (chosen) => this.#choose({ zone: chosen }),
          })
    }${hideSections.projectAndGroup ? nothing : this.#drawPlace(choices)}`;
  }

  #drawPlace({ projectId, groupId, assignedUserId }: TaskChoices): TemplateResult {
    const { entityManager, options } = this;
    const project = this.findProject(projectId);
    const isMine = assignedUserId === this.user.id;
    const noBoard = i18n.getSingular('No Task Board');
    // Where the inbox is not allowed but no board is, the entry must not lead to a form that can't create.
    const isInbox = isMine && (options.allowAddingToInbox || !options.allowAddingProjectless);
    // The boards on offer are unfiltered for oneself or nobody, else those the assignee is on. "No
    // Task Board" needs an assignee, since a task with neither couldn't be created.
    return html`${drawProjectPicker({
      label: options.label ?? i18n.getSingular('Task Board'),
      project,
      placeholder: assignedUserId ? noBoard : i18n.getSingular('Set Task Board'),
      none: assignedUserId ? { label: noBoard, id: isInbox ? this.inboxId : null } : undefined,
      getProjects: () =>
        this.getProjects().filter((each) => !assignedUserId || isMine || each.isUserMember(assignedUserId)),
      nameOf: (each) => this.nameOf(each),
      isRefused: (each) => this.#missingMemberIds(each).length > 0,
      onSelect: (id) => this.#chooseProject(id),
    })}${
      project && !project.isTypeInbox()
        ? drawGroupPicker({ entityManager, projectId, groupId, onSelect: (id) => this.#choose({ groupId: id }) })
        : nothing
    }`;
  }

  #getUsers(): User[] {
    const ids = this.user.getCurrentContacts().map(({ userId }) => userId);
    const contacts = this.entityManager.getCollection('USER').getByIds(ids).excludeUser(this.user.id);
    return [this.user, ...contacts.orderByFullname().models];
  }

  /**
   * Members of the mind map that the board lacks: with map members a, b, c and board members a, b
   * it gives c. A false or unknown map id restricts nothing.
   */
  #missingMemberIds(project: Project): string[] {
    const paper = this.entityManager.getCollection('PAPER').get(this.options.restrictToPaperIdMembers || undefined);
    return paper?.getMemberUserIds().filter((id) => !project.isUserMember(id)) ?? [];
  }

  #chooseProject(projectId: string | null): void {
    const project = this.findProject(projectId);
    const missing = project && !project.isTypeInbox() ? this.#missingMemberIds(project) : [];
    // A refused board leaves `#wanted` as it was; the user just sees who is missing. The inbox and
    // no board skip the check.
    if (!missing.length) return this.#choose({ projectId });
    const users = this.entityManager.getCollection('USER');
    const names = missing.map((id) => users.get(id)?.get('fullname') ?? i18n.getSingular('Somebody'));
    Alert.warn(
      i18n.getPlural(
        "You cannot create Tasks on this Task Board because {{userName}} isn't a member of this Task Board",
        "You cannot create Tasks on this Task Board because {{userNames}} aren't members of this Task Board",
        { count: names.length, userName: prettyJoin(names), userNames: prettyJoin(names) },
      ),
    );
  }

  /** What a choice rules out is gone for good. */
  #change(changes: Partial<TaskChoices>): void {
    this.#wanted = { ...this.#wanted, ...changes };
    // `choices` reads `#wanted`, so the merge must come first. Example: board P is lost when
    // someone outside it is assigned, and assigning oneself again doesn't bring it back.
    this.#wanted = this.choices;
  }

  #choose(changes: Partial<TaskChoices>): void {
    this.#change(changes);
    this.chosen();
  }

  #showMore(): void {
    this.#isMinimal = false;
    // The minimal form may have assigned the user unseen. A setting of exactly false takes that
    // back, and an inbox board and the zone go with it, as both need one's own task.
    if (this.user.getSetting('alwaysAssignUserToTask') === false) this.#change({ assignedUserId: null });
    this.chosen();
    this.trigger('event:more');
  }
}
