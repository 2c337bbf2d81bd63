import { endForStart, startForEnd } from '../../shared/derive/task_dates';
import { randomId } from '../../shared/ids';
import { isEqual } from '../../shared/json';
import type { ImportantDateEntry } from '../../shared/protocol/fields/task';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { localTimeZone } from '../base/date/today';
import { sendWebEvent } from '../base/tracking/web_analytics';
import type { EntityStore } from '../collection/entities';
import { type NewReminder, updateWithReminders } from './date_reminder/batch';
import type { Task } from './task';
import { type PickedDate, storedDate } from './task_dates';

interface ImportantDateInput {
  id?: string;
  notes?: string;
  startAt: PickedDate;
  endAt?: PickedDate | null;
}

export interface NewImportantDate {
  entityManager: EntityStore;
  attributes: ImportantDateInput;
}

export interface ImportantDateChange {
  entityManager: EntityStore;
  importantDateId: string;
  updates: Partial<Omit<ImportantDateInput, 'id'>>;
}

export function addImportantDate(task: Task, { entityManager, attributes }: NewImportantDate): void {
  const start = storedDate(attributes.startAt);
  if (!start) return;
  const endAt = storedDate(attributes.endAt);
  const entry: ImportantDateEntry = {
    _id: attributes.id ?? randomId(),
    notes: attributes.notes?.trim() ?? '',
    startAt: endAt ? startForEnd(endAt, start, localTimeZone()) : start,
    endAt,
  };
  sendWebEvent('Task', 'Add Important Date');
  const patches = new PatchBuilder().add('importantDates', entry).getPatches();
  const reminder: NewReminder = { type: 'TASK_IMPORTANT_DATE', data: { importantDateId: entry._id } };
  updateWithReminders({ task, patches, newReminders: [reminder], entityManager });
}

/** Replaces the start, the end or the notes of an entry. The end is taken away by one without a date. */
export function updateImportantDate(
  task: Task,
  { entityManager, importantDateId, updates }: ImportantDateChange,
): void {
  const entry = task.get('importantDates').find(({ _id }) => _id === importantDateId);
  if (!entry) return;
  const next = { ...entry };
  if (updates.notes !== undefined) next.notes = updates.notes.trim();
  const start = storedDate(updates.startAt);
  if (start) {
    next.startAt = start;
    next.endAt &&= endForStart(start, next.endAt, localTimeZone());
  }
  if (updates.endAt !== undefined) {
    next.endAt = storedDate(updates.endAt);
    if (next.endAt) next.startAt = startForEnd(next.endAt, next.startAt, localTimeZone());
  }
  const builder = new PatchBuilder();
  for (const field of ['startAt', 'endAt', 'notes'] as const) {
    if (!isEqual(next[field], entry[field])) {
      builder.updateByObject('importantDates', { _id: importantDateId }, field, next[field]);
    }
  }
  const patches = builder.getPatches();
  if (!patches.length) return;
  sendWebEvent('Task', 'Edit Important Date');
  updateWithReminders({ task, patches, newReminders: [], entityManager });
}
