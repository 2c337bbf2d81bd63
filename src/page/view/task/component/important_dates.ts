import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../../shared/i18n/current';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { createUserDateFromLocalDate, getMomentDateFromUserDate } from '../../../base/date/util';
import { tellDeletedWhileWriting } from '../../common/lost_words';
import { drawTool } from '../../common/tool_button';
import { DateReminders } from '../../widgets/date_reminders';
import type { DateTimeChoice } from '../../widgets/date_time_choice';
import { DateTimePicker, type DateTimePickerOptions } from '../../widgets/date_time_picker';
import type { TaskContext } from '../context';
import { drawProperty, TaskField } from './field';

const right = 'task/update/importantDates';

function makePicker(context: TaskContext, options: Partial<DateTimePickerOptions>): DateTimePicker {
  const picker = new DateTimePicker({
    entityManager: context.entityManager,
    timePicker: true,
    showNotes: true,
    notesRequired: true,
    notesPlaceholder: i18n.getSingular('Add note here'),
    ...options,
  });
  picker.on('event:trigger-click', () => context.ask(right));
  return picker;
}

/** Further dates of a task, each with a note, perhaps an end, and reminders of its own. */
export class ImportantDates extends TaskField {
  readonly #adder: DateTimePicker;
  /** The start that was chosen, while its end is being asked for. */
  #start: DateTimeChoice | undefined;

  constructor(context: TaskContext) {
    super(context, 'task-important-dates');
    const button = { class: 'add-important-date', label: i18n.getSingular('Add an Important Date') };
    const options = {
      button,
      label: i18n.getSingular('Important Date'),
      showLabel: true,
      deletable: false,
    } as const;
    this.#adder = this.addView('add', makePicker(context, options));
    this.#adder.on('event:trigger-click', () => this.#askFor(undefined));
    this.#adder.on('event:datetimepicker-change', (choice) => this.#take(choice));
  }

  protected override template(): TemplateResult {
    const ids = this.context.task.get('importantDates').map(({ _id }) => _id);
    for (const [id, row] of this.getViews('rows')) {
      if (ids.includes(id)) continue;
      if (row instanceof ImportantDatesListItem) row.handBackNote();
      this.removeView(id, 'rows');
    }
    for (const id of ids) {
      if (!this.hasView(id, 'rows')) this.addView(id, new ImportantDatesListItem(this.context, id), 'rows').render();
    }
    this.#adder.setEditable(this.context.can(right));
    return drawProperty(
      'star',
      i18n.getSingular('Important'),
      html`<ul class="value-rows">
        ${repeat(
          ids,
          (id) => id,
          (id) => html`<li>${this.slot(id, 'rows')}</li>`,
        )}
        <li>${this.slot('add')}</li>
      </ul>`,
    );
  }

  /** Makes the picker ready for a start, or for the end that follows this start. */
  #askFor(start: DateTimeChoice | undefined): void {
    this.#start = start;
    const date =
      start?.date &&
      getMomentDateFromUserDate(createUserDateFromLocalDate({ date: start.date, hasTime: start.hasTime }));
    this.#adder.update({
      date,
      minDateChange: date,
      hasTime: start?.hasTime,
      notes: start?.notes,
      additionalFooterButtons: start
        ? []
        : [{ text: i18n.getSingular('Add End'), type: 'primary', classes: 'add-end-date', onClick: 'save' }],
    });
  }

  #take(choice: DateTimeChoice): void {
    const { task, entityManager } = this.context;
    if (choice.target?.classList.contains('add-end-date')) {
      this.#askFor(choice);
      return this.#adder.showDateTimePickerPopover();
    }
    const dates = this.#start ? { startAt: this.#start, endAt: choice } : { startAt: choice };
    task.addImportantDate({ entityManager, attributes: { ...dates, notes: choice.notes ?? '' } });
  }
}

class ImportantDatesListItem extends TaskField {
  readonly #start: DateTimePicker;
  readonly #end: DateTimePicker;

  constructor(
    context: TaskContext,
    private readonly importantDateId: string,
  ) {
    super(context, 'important-date');
    const { entityManager, task } = context;
    const add = (field: 'startAt' | 'endAt', options: Partial<DateTimePickerOptions>): DateTimePicker =>
      this.addView(field, makePicker(context, { keepsChanges: true, ...options })).on(
        'event:datetimepicker-change',
        (choice) => {
          const { notes, kept } = choice;
          const updates = {
            ...(!kept?.date && { [field]: choice }),
            ...(notes !== undefined && !kept?.notes && { notes }),
          };
          task.updateImportantDate({ entityManager, importantDateId, updates });
        },
      );
    this.#start = add('startAt', { label: i18n.getSingular('Start'), deletable: false, dateChangeLabel: 'end' });
    this.#end = add('endAt', {
      label: i18n.getSingular('End'),
      placeholder: i18n.getSingular('No end date'),
      showDeleteCross: true,
      dateChangeLabel: 'start',
    });
    this.hold(
      'reminders',
      new DateReminders({ entityManager, entity: task, type: 'TASK_IMPORTANT_DATE', importantDateId }),
    );
  }

  /** Somebody else has deleted the date. */
  handBackNote(): void {
    const open = [this.#start, this.#end].find(({ isOpen }) => isOpen);
    if (open) tellDeletedWhileWriting(open.unsavedNote);
  }

  protected override template(): TemplateResult | typeof nothing {
    const { context, importantDateId: _id } = this;
    const entry = context.task.get('importantDates').find((each) => each._id === _id);
    if (!entry) return nothing;
    const { notes, startAt, endAt } = entry;
    const editable = context.can(right);
    const [start, end] = [startAt, endAt].map(getMomentDateFromUserDate);
    this.#start.update({
      editable,
      notes,
      date: start,
      hasTime: startAt.hasTime,
      forceTime: endAt?.hasTime,
      maxDateChange: end,
    });
    this.#end.update({
      editable,
      notes,
      // It belongs to the whole: without an end there is only that to choose here.
      showNotes: Boolean(end),
      date: end,
      hasTime: endAt?.hasTime,
      forceTime: startAt.hasTime,
      minDateChange: start,
    });
    const editNotes = (): unknown => context.ask(right) && this.#start.showDateTimePickerPopover({ focusNotes: true });
    const remove = (): void =>
      context.edit(new PatchBuilder().removeByObject('importantDates', { _id }), 'Remove Important Date');
    return html`<div class="value-line">
        <button type="button" class="value-button" dir="auto" @click=${editNotes}>
          <span class="clip">${notes}</span>
        </button>
        ${editable ? drawTool('delete', i18n.getSingular('Remove'), remove, { removes: 'date' }) : nothing}
      </div>
      <div class="value-line">${this.slot('startAt')}<i class="icon-arrow-right muted"></i>${this.slot('endAt')}</div>
      ${this.slot('reminders')}`;
  }
}
