/*
 * Draws the reminders of one date of a task as editable rows and adds, changes or deletes them
 * through the entity store. The view holds no copy of them: each render filters the store's
 * collection again by task, date type and important date, and each control writes one field back
 * as a patch. Store and task events then ask for the next render. Permission is checked when the
 * controls are drawn and again before anything is written.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { isRemindedByTime, remindedDate } from '../../../shared/derive/date_reminder';
import { i18n } from '../../../shared/i18n/current';
import {
  type DateReminderData,
  type DateReminderFields,
  type DateReminderType,
  type RemindBeforeType,
  RemindBeforeTypes,
} from '../../../shared/protocol/fields/date_reminder';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Alert } from '../../base/alert/alert';
import { twoDigits } from '../../base/date/today';
import { View } from '../../base/halvoran/view';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import type { EntityStore } from '../../collection/entities';
import { DateReminder } from '../../model/date_reminder';
import { generateAttributes } from '../../model/date_reminder/util';
import { hasTaskPermission } from '../../model/permissions/permissions';
import type { Task } from '../../model/task';
import { drawSelect } from './select_template';
import { drawTime } from './time_template';

export interface DateRemindersOptions {
  entityManager: EntityStore;
  type: DateReminderType;
  entity: Task;
  /**
   * Narrows the list to one important date, and is also put into the data of reminders added here.
   */
  importantDateId?: string | undefined;
  addControl?: 'icon' | 'text';
}

/**
 * The choices run from 0 to 60, both included.
 */
const durations = Array.from({ length: 61 }, (_, count) => count);

/**
 * The keys are the only fields that `#write` accepts; the values are the action names sent to
 * analytics.
 */
const actions = {
  remindBeforeDuration: 'Edit Remind Before Duration',
  remindBeforeType: 'Edit Remind Before Type',
  remindBeforeAtTime: 'Edit Remind Before At Time',
  deleted: 'Delete',
} as const;

/** The reminders of one date of a task: how long before it each one comes. */
export class DateReminders extends View {
  constructor(private readonly options: DateRemindersOptions) {
    super();
    this.el.className = 'date-reminders';
    const { entityManager, entity } = options;
    this.listenTo(entityManager.getCollection('DATE_REMINDER'), 'settled', () => this.requestRender());
    // Permission is worked out from the task's project, so a change there can show or hide
    // controls.
    this.listenTo(entityManager.getCollection('PROJECT'), 'settled', () => this.requestRender());
    this.listenTo(entity, 'change', () => this.requestRender());
  }

  /**
   * Looks up the project and the user on each call, so the answer follows a task that moves to
   * another project. Without a signed-in user the id is passed on as undefined.
   */
  hasPermission(action: 'create' | 'update' | 'update/deleted' = 'create'): boolean {
    const { entityManager, entity } = this.options;
    const board = entity.getProject(entity.get('projectId'), entityManager);
    return hasTaskPermission(`dateReminder/${action}`, entity, board, entityManager.user?.id);
  }

  protected override template(): TemplateResult | typeof nothing {
    const { entityManager, entity, addControl = 'icon' } = this.options;
    const type = this.#type;
    const date = remindedDate(entity.attributes, type, this.#data);
    // Without a date to count back from, neither the list nor the add button is drawn.
    if (!date) return nothing;
    const all = entityManager.getCollection('DATE_REMINDER');
    const reminders = all.filterByEntityId(entity.id).filterByType(type).filterByData(this.#data).models;
    const label = i18n.getSingular('Add reminder');
    const add =
      addControl === 'icon'
        ? html`<button
            type="button"
            class="btn btn-quiet btn-icon small add-reminder"
            title=${label}
            aria-label=${label}
            @click=${this.#onAdd}
          >
            <i class="icon-reminder"></i>
          </button>`
        : html`<button type="button" class="btn btn-quiet small add-reminder" @click=${this.#onAdd}>
            <i class="icon-plus"></i>${i18n.getSingular('Add Reminder')}
          </button>`;
    // Rows are keyed by reminder id, so each keeps its own DOM elements when another is added or
    // removed.
    return html`<ul class="reminders-list">
        ${repeat(
          reminders,
          ({ id }) => id,
          (reminder) => this.#drawItem(reminder, isRemindedByTime(date)),
        )}
      </ul>
      ${this.hasPermission('create') ? add : nothing}`;
  }

  /** The date of a milestone may still be the start that it has kept. */
  get #type(): DateReminderType {
    const { entity, type } = this.options;
    // Only a milestone without a due date switches from due to start. Both the list and `#onAdd`
    // use this getter, so a new reminder gets the type that the list filters by.
    return type === 'TASK_DUE' && entity.isMilestone() && !entity.hasDueAt() ? 'TASK_START' : type;
  }

  get #data(): DateReminderData {
    const { importantDateId } = this.options;
    return importantDateId ? { importantDateId } : {};
  }

  #drawItem(reminder: DateReminder, hasTime: boolean): TemplateResult {
    const { remindBeforeDuration, remindBeforeType, remindBeforeAtTime } = reminder.attributes;
    // A stored "14:30" gives 14 and 30. With no stored time the array is empty and the defaults
    // make it 9:00.
    const [hour = 9, minute = 0] = remindBeforeAtTime?.split(':').map(Number) ?? [];
    // Stays undefined when editing is allowed; otherwise both selects and the time control receive
    // this handler, which shows the warning.
    const onRefused = this.hasPermission('update')
      ? undefined
      : () => Alert.warn(i18n.getSingular("This task is read only and can't be edited"));
    const remove = i18n.getSingular('Remove reminder');
    // Moves the focus before the delete, because the pressed button disappears with its row. A
    // click from the keyboard has a detail of 0, so the page may then scroll to the add button.
    // That button is missing without permission to create, and the focus is then not moved.
    const onRemove = (event: MouseEvent): void => {
      this.closeTooltip(event);
      // With the mouse, the next one is where this one was.
      this.el.querySelector<HTMLElement>('.add-reminder')?.focus({ preventScroll: event.detail > 0 });
      this.#write(reminder, 'deleted', true);
    };
    // A date with a time reads as amount, unit and "before". One without reads like "2 days before
    // at 09:00": the unit is fixed to days whatever is stored, and the time of day can be chosen.
    return html`<li class="reminder-item">
      ${drawSelect({
        label: i18n.getSingular('How long before'),
        value: remindBeforeDuration,
        values: durations,
        onChange: (value) => this.#write(reminder, 'remindBeforeDuration', value),
        onRefused,
      })}
      ${drawSelect<RemindBeforeType>({
        label: i18n.getSingular('Unit'),
        value: hasTime ? remindBeforeType : 'DAYS',
        values: hasTime ? Object.values(RemindBeforeTypes) : ['DAYS'],
        textOf: (unit) => DateReminder.RemindTypeStrings[unit],
        onChange: (value) => this.#write(reminder, 'remindBeforeType', value),
        onRefused,
      })}
      <span class="before">${hasTime ? i18n.getSingular('before') : i18n.getSingular('before at')}</span>
      ${
        hasTime
          ? nothing
          : drawTime(
              { hour, minute },
              (time) =>
                this.#write(reminder, 'remindBeforeAtTime', `${twoDigits(time.hour)}:${twoDigits(time.minute)}`),
              onRefused,
            )
      }
      ${
        this.hasPermission('update/deleted')
          ? html`<button
              type="button"
              class="btn btn-quiet btn-icon small"
              data-removes="reminder"
              title=${remove}
              aria-label=${remove}
              @click=${onRemove}
            >
              <i class="icon-close"></i>
            </button>`
          : nothing
      }
    </li>`;
  }

  /**
   * The type parameter ties the value to the field, so a duration can't be written as a unit, and
   * `deleted` can only be set to true.
   */
  #write<K extends keyof typeof actions>(
    reminder: DateReminder,
    name: K,
    value: (DateReminderFields & { deleted: true })[K],
  ): void {
    // Puts a refused choice back.
    this.requestRender();
    // Asked again here because permission may have changed since the row was drawn. Deleting has a
    // permission of its own, separate from editing.
    if (!this.hasPermission(name === 'deleted' ? 'update/deleted' : 'update')) return;
    // The patch names a single field, so the reminder's other fields are not part of the update.
    const patches = new PatchBuilder().update(name, value).getPatches();
    this.options.entityManager.updateEntity({ entity: reminder, patches });
    sendWebEvent('Date Reminder', actions[name]);
  }

  /**
   * An arrow function in a field keeps `this` when the template passes it as a bare click
   * listener.
   */
  readonly #onAdd = (): void => {
    const { entityManager, entity } = this.options;
    const { user } = entityManager;
    if (!user || !this.hasPermission('create')) return;
    const type = this.#type;
    const attributes = generateAttributes({ entityManager, type, entityId: entity.id, user, data: this.#data });
    // Nothing is added when no attributes could be generated. No render is requested here; that is
    // left to the listeners set up in the constructor.
    if (attributes) entityManager.addEntity({ entityType: 'DATE_REMINDER', attributes });
  };
}
