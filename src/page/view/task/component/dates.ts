import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { DateAttribute } from '../../../model/task_reader';
import { DateReminders } from '../../widgets/date_reminders';
import { DateTimePicker, taskDateOptions } from '../../widgets/date_time_picker';
import type { TaskContext } from '../context';
import { type Layout } from '../context';
import { drawProperty, TaskField } from './field';

/** The start or the due date with the reminders before it. The due date of a milestone is its only one. */
export class TaskDate extends TaskField {
  readonly #picker: DateTimePicker;

  constructor(
    context: TaskContext,
    private readonly attribute: DateAttribute,
    private readonly layout: Layout,
  ) {
    super(context, 'task-date');
    const { entityManager, task } = context;
    const right = `task/update/${attribute}`;
    const picker = this.addView('picker', new DateTimePicker({ entityManager, showDeleteCross: true }));
    this.#picker = picker;
    picker.on('event:trigger-click', () => context.ask(right));
    picker.on('event:datetimepicker-change', (choice) => {
      if (!context.ask(right)) return;
      if (attribute === 'startAt') task.updateStartAt({ startAt: choice, entityManager });
      else task.updateDueAt({ dueAt: choice, entityManager });
    });
    const type = attribute === 'startAt' ? 'TASK_START' : 'TASK_DUE';
    this.hold(
      'reminders',
      new DateReminders({ entityManager, entity: task, type, addControl: layout === 'panel' ? 'text' : 'icon' }),
    );
  }

  override render(): this {
    const { context, attribute } = this;
    const { label, empty, save } = this.#texts;
    this.#picker.update({
      ...taskDateOptions(context.task.attributes, attribute),
      label,
      placeholder: empty,
      saveLabel: save,
      editable: context.can(`task/update/${attribute}`),
    });
    this.el.classList.toggle('is-milestone', context.task.isMilestone());
    return super.render();
  }

  showPickerPopover(): void {
    this.el.scrollIntoView({ block: 'nearest' });
    this.#picker.showDateTimePickerPopover();
  }

  protected override template(): TemplateResult {
    const { icon, label } = this.#texts;
    return drawProperty(icon, label, html`${this.slot('picker')}${this.slot('reminders')}`);
  }

  get #texts(): { icon: string; label: string; empty: string; save: string } {
    const isPanel = this.layout === 'panel';
    if (this.attribute === 'startAt') {
      const save = i18n.getSingular('Set start date');
      return {
        icon: 'calendar',
        label: i18n.getSingular('Start'),
        empty: isPanel ? i18n.getSingular('No start date') : save,
        save,
      };
    }
    if (this.context.task.isMilestone())
      return {
        icon: 'milestone',
        label: i18n.getSingular('Milestone'),
        empty: i18n.getSingular('No date'),
        save: i18n.getSingular('Set Date'),
      };
    const save = i18n.getSingular('Set due date');
    return {
      icon: 'due',
      label: i18n.getSingular('Due'),
      empty: isPanel ? i18n.getSingular('No due date') : save,
      save,
    };
  }
}
