import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../../shared/i18n/current';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { localNow } from '../../../base/date/util';
import { drawLongText } from '../../../base/text/draw_html';
import { increment, track } from '../../../base/tracking/tracking';
import { sendWebEvent } from '../../../base/tracking/web_analytics';
import { openPopover } from '../../../kit/popover';
import type { Reminder } from '../../../model/reminder';
import type { DateTimeChoice } from '../../widgets/date_time_choice';
import { DateTimePicker, type DateTimePickerOptions } from '../../widgets/date_time_picker';
import type { Layout, TaskContext } from '../context';
import { drawProperty, TaskField } from './field';

/** The earliest day is read when the picker opens: the details may have stood open over midnight. */
function makePicker({ entityManager }: TaskContext, options: Partial<DateTimePickerOptions>): DateTimePicker {
  const picker = new DateTimePicker({
    entityManager,
    label: i18n.getSingular('Reminder'),
    placeholder: i18n.getSingular('No reminder'),
    reminder: true,
    timePicker: true,
    timeRequired: true,
    showNotes: true,
    ...options,
  });
  picker.on('event:trigger-click', () => picker.update({ minDate: localNow().startOf('day') }));
  return picker;
}

/** A button that adds one more reminder each time; `look` holds the options that give it its face. */
export function makeReminderAdder(context: TaskContext, look: Partial<DateTimePickerOptions>): DateTimePicker {
  const { entityManager, task, userId } = context;
  const ask = (): boolean =>
    context.ask('reminder/create', { onTemplate: i18n.getSingular('You cannot add reminders to template tasks') });
  const picker = makePicker(context, { ...look, editable: context.can('reminder/create') });
  context.follow(picker, () => picker.setEditable(context.can('reminder/create')));
  picker.on('event:trigger-click', ask);
  picker.on('event:datetimepicker-change', ({ date, notes = '' }) => {
    if (!date || !ask()) return;
    const remindAt = { date: date.toISOString(), hasTime: true };
    const attributes = { taskId: task.id, userId, createdBy: userId, remindAt, notes: notes.trim() };
    entityManager.addEntity({ entityType: 'REMINDER', attributes });
    sendWebEvent('Task', 'Add Reminder');
    track('reminders created');
    increment('#reminders created');
  });
  return picker;
}

/** The moments at which people want to be reminded of the task, in the order of time. */
export class TaskReminders extends TaskField {
  readonly #pickers = new Map<Reminder, DateTimePicker>();

  constructor(
    context: TaskContext,
    private readonly layout: Layout,
  ) {
    super(context, 'task-reminders');
    this.hold(
      'add',
      makeReminderAdder(context, {
        button: { class: 'add-reminder', label: i18n.getSingular('Add a Reminder') },
        showLabel: true,
        ...this.#saveLabel,
      }),
    );
    this.listenTo(context.entityManager.getCollection('REMINDER'), 'settled', () => this.requestRender());
  }

  protected override template(): TemplateResult {
    const { entityManager, task } = this.context;
    const { models } = entityManager
      .getCollection('REMINDER')
      .filterByTaskId(task.id)
      .orderByCreatedAt()
      .orderByRemindAt();
    for (const reminder of this.#pickers.keys()) {
      if (models.includes(reminder)) continue;
      this.#pickers.delete(reminder);
      this.removeView(reminder.id);
    }
    return drawProperty(
      'reminder',
      i18n.getSingular('Reminders'),
      html`<ul class="value-rows">
        ${repeat(
          models,
          ({ id }) => id,
          (reminder, index) => this.#drawRow(reminder, index),
        )}
        <li>${this.slot('add')}</li>
      </ul>`,
    );
  }

  #drawRow(reminder: Reminder, index: number): TemplateResult {
    const { notes, remindAt } = reminder.attributes;
    const picker = this.#pickers.get(reminder) ?? this.#addPicker(reminder);
    picker.update({
      date: reminder.getRemindAt(),
      hasTime: remindAt?.hasTime,
      notes,
      editable: this.#canEdit,
      reminderCount: index + 1,
      showLabel: this.layout === 'panel',
    });
    return html`<li>
      ${this.slot(reminder.id)}${notes ? html`<p class="value-note" dir="auto">${drawLongText(notes)}</p>` : nothing}
    </li>`;
  }

  get #saveLabel(): Partial<DateTimePickerOptions> {
    return this.layout === 'sidebar' ? { saveLabel: i18n.getSingular('Set Reminder') } : {};
  }

  get #canEdit(): boolean {
    return this.context.can('reminder/update/remindAt');
  }

  #addPicker(reminder: Reminder): DateTimePicker {
    const options = { showDeleteCross: true, keepsChanges: true, ...this.#saveLabel };
    const picker = this.addView(reminder.id, makePicker(this.context, options));
    this.#pickers.set(reminder, picker);
    picker.on('event:datetimepicker-change', (choice) => this.#write(reminder, choice));
    picker.on('event:trigger-click', () => {
      if (this.#canEdit) return;
      const notes = reminder.get('notes') || i18n.getSingular('There are no notes for this reminder');
      openPopover(html`<p dir="auto">${drawLongText(notes)}</p>`, {
        anchor: picker.el,
        className: 'reminder-notes',
        label: i18n.getSingular('Notes'),
      });
    });
    return picker;
  }

  #write(reminder: Reminder, { date, notes = '', kept }: DateTimeChoice): void {
    const builder = new PatchBuilder();
    if (!date) builder.update('deleted', true);
    else {
      const instant = date.toISOString();
      if (!kept?.date && instant !== reminder.get('remindAt')?.date)
        builder.update('remindAt', { date: instant, hasTime: true });
      const before = reminder.get('notes');
      if (!kept?.notes && notes.trim() !== before) builder.rewrite('notes', notes.trim(), before);
    }
    const patches = builder.getPatches();
    if (!patches.length) return;
    sendWebEvent('Task', 'Edit Reminder');
    this.context.entityManager.updateEntity({ entity: reminder, patches });
  }
}
