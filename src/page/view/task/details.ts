// In no screen of the program.
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { TaskRight } from '../../../shared/protocol/rights';
import type { DateAttribute } from '../../model/task_reader';
import { TaskMembers } from './component/assigned/assigned';
import { TaskAttachments } from './component/attachments';
import { TaskCompleted } from './component/completed';
import { TaskDate } from './component/dates';
import { TaskEvernote } from './component/evernote';
import { TaskField } from './component/field';
import { ImportantDates } from './component/important_dates';
import { drawEffort, drawImportance, drawPlanner, drawUrgency } from './component/levels';
import { TaskLocation } from './component/location';
import { MapLinks } from './component/map_links';
import { TaskNotes } from './component/notes';
import { TaskReminders } from './component/reminders';
import { TaskProgress } from './component/status';
import { Checklist } from './component/subtasks';
import { TaskTags } from './component/tags';
import type { TaskContext } from './context';
import type { OpenBoards } from './sidebar/info';

/** All fields of a task in one column, for the panel. Tags, checklist and notes stay away until there are some. */
export class Details extends TaskField {
  /**
   * Open to whoever holds this view, while tags and checklist are reached only through showTags
   * and showSubtasks.
   */
  readonly dates: Record<DateAttribute, TaskDate>;
  readonly notes: TaskNotes;
  /**
   * Kept as a field, like the checklist, because the template asks it whether it is in use.
   */
  readonly #tags: TaskTags;
  readonly #checklist: Checklist;
  /** Shown although it is empty, until its field has taken the focus. */
  #wanted: TaskTags | Checklist | undefined;

  /**
   * Builds each field once and holds it under a name, and the template places it by that same
   * name, so the two must agree. Fields that are not shown at the moment are built as well and
   * keep their state.
   */
  constructor(context: TaskContext, { openProject, openPaper }: OpenBoards) {
    super(context, 'task-fields');
    const redraw = (): void => this.requestRender();
    // Both dates exist for a milestone too; the template merely leaves the start out.
    this.dates = {
      startAt: this.hold('start', new TaskDate(context, 'startAt', 'panel')),
      dueAt: this.hold('due', new TaskDate(context, 'dueAt', 'panel')),
    };
    // The section around the notes is shown or hidden by notes.isInUse, so it has to be drawn
    // again when they are toggled.
    this.notes = this.hold('notes', new TaskNotes(context)).on('event:toggled', () => this.render());
    // While the field has the focus it counts as in use. On blur that may end, and the redraw then
    // hides a field that was left empty; the same goes for the checklist below.
    this.#tags = this.hold('tags', new TaskTags(context, 'panel')).on('event:token-input-blur', redraw);
    this.#checklist = this.hold('checklist', new Checklist(context, 'panel')).on('event:add-subtask-blur', redraw);
    this.hold('progress', new TaskProgress(context, 'panel'));
    this.hold('completed', new TaskCompleted(context, 'panel'));
    this.hold('members', new TaskMembers(context, 'panel'));
    this.hold('location', new TaskLocation(context, 'panel', openProject));
    this.hold('maps', new MapLinks(context, openPaper));
    this.hold('important', new ImportantDates(context));
    this.hold('reminders', new TaskReminders(context, 'panel'));
    this.hold('evernote', new TaskEvernote(context));
    this.hold('attachments', new TaskAttachments(context));
  }

  showTags(): void {
    this.#open(this.#tags, 'task/update/tags/add');
  }

  showSubtasks(): void {
    this.#open(this.#checklist, 'task/update/subtasks/add');
  }

  protected override template(): TemplateResult {
    const { context } = this;
    const { task } = context;
    // With no tags and no draft the tags are hidden. They appear when showTags makes them the
    // wanted field, and stay for as long as they have the focus or some text.
    const isAway = (field: TaskTags | Checklist): boolean => !field.isInUse && field !== this.#wanted;
    // A task without a board still gets the planner if the user may change its zones.
    const isPlanned = task.get('projectId') !== null || context.can('task/update/zones');
    // Tags, checklist, notes and attachments are hidden by attribute and not left out, so their
    // elements stay in the document and need only be uncovered.
    return html`<section>
        ${this.slot('completed')}${this.slot('progress')}${this.slot('members')}${this.slot('location')}${this.slot('maps')}
      </section>
      <section>
        ${task.isMilestone() ? nothing : this.slot('start')}${this.slot('due')}${this.slot('important')}${this.slot('reminders')}
      </section>
      <section>
        ${drawImportance(context)}${drawUrgency(context)}${drawEffort(context)}${isPlanned ? drawPlanner(context) : nothing}
        <div ?hidden=${isAway(this.#tags)}>${this.slot('tags')}</div>
        ${this.slot('evernote')}
      </section>
      <section ?hidden=${isAway(this.#checklist)}>
        <h3>${i18n.getSingular('Checklist')}</h3>
        ${this.slot('checklist')}
      </section>
      <section ?hidden=${!this.notes.isInUse}>
        <h3>${i18n.getSingular('Notes')}</h3>
        ${this.slot('notes')}
      </section>
      <section ?hidden=${!task.hasAttachments() && !context.can('task/update/attachments/add')}>
        <h3>${i18n.getSingular('Attachments')}</h3>
        ${this.slot('attachments')}
      </section>`;
  }

  /**
   * Uncovers an empty field and puts the focus in it. The right is asked first, so a refusal shows
   * its reason and leaves the panel as it was.
   */
  #open(field: TaskTags | Checklist, right: TaskRight): void {
    if (!this.context.ask(right)) return;
    this.#wanted = field;
    // Drawn at once and not by request, because an element inside a hidden section cannot take the
    // focus.
    this.render();
    field.focus();
    // Needed only to get past the drawing above: once the field has the focus, its own isInUse
    // keeps it shown. Left set, it would keep an empty field in view after the blur.
    this.#wanted = undefined;
  }
}
