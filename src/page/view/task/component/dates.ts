import { html, type TemplateResult } from 'lit-html';
import { shownDates } from '../../../../shared/derive/task_dates';
import { i18n } from '../../../../shared/i18n/current';
import type { DateAttribute } from '../../../model/task_reader';
import { DateReminders } from '../../widgets/date_reminders';
import { DateTimePicker, taskDateOptions } from '../../widgets/date_time_picker';
import type { Layout, TaskContext } from '../context';
import { drawProperty, TaskField } from './field';

/** The start or the due date with the reminders before it. The due date of a milestone is its only one. */
export class TaskDate extends TaskField {
  readonly #picker: DateTimePicker;

  constructor(
    context: TaskContext,
    private readonly attribute: DateAttribute,
    /** In a toolbar it is only a link that opens the calendar. */
    private readonly layout: Layout | 'toolbar',
  ) {
    super(context, 'task-date');
    const { entityManager, task } = context;
    const right = `task/update/${attribute}` as const;
    const picker = this.addView(
      'picker',
      new DateTimePicker({ entityManager, showDeleteCross: true, toolbar: layout === 'toolbar' }),
    );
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
    const { context, attribute, layout } = this;
    const long = attribute === 'startAt' ? i18n.getSingular('Start Date') : i18n.getSingular('Due Date');
    const { label, empty, save } = this.#texts;
    const { attributes } = context.task;
    this.#picker.update({
      ...taskDateOptions({ ...attributes, ...shownDates(attributes) }, attribute),
      label: layout === 'toolbar' ? long : label,
      placeholder: empty,
      ...(layout === 'sidebar' && { saveLabel: save }),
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
    if (this.layout === 'toolbar') return html`${this.slot('picker')}`;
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
