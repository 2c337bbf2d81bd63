/*
 * Builds the line of small facts on a card, from dates and status to attachments and tags. Each
 * drawing function returns `undefined` when it has nothing to tell; `drawMeta` drops these and
 * draws no line at all if none is left. Facts made of an icon with a text share the markup of
 * `fact`, while dates, status and a running upload bring their own. Nothing is stored here: all
 * comes from the task, the card's state and the list's options.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { daysBetween } from '../../../shared/days';
import { shownDates } from '../../../shared/derive/task_dates';
import { i18n } from '../../../shared/i18n/current';
import type { UserDate } from '../../../shared/protocol/fields/user_date';
import { localDayOf, today } from '../../base/date/today';
import { formatUserDate } from '../../base/date/util';
import { singularMarkup } from '../../base/i18n/markup';
import { serverNow } from '../../base/server_time/server_time';
import { clipPlain } from '../../base/text/clip';
import type { EntityStore } from '../../collection/entities';
import { Task } from '../../model/task';
import type { CardOptions } from './task_look';
import type { CardState } from './task_template';

const maxTagLength = 20;

/** The line of small facts under a task's name. */
export function drawMeta(task: Task, state: CardState, options: CardOptions, store: EntityStore): unknown {
  const { showZone = true, viewBy } = options;
  const facts = [
    drawDates(task, state.isDone),
    drawStatus(task),
    viewBy === 'list' ? undefined : drawUrgency(task),
    drawImportance(task),
    showZone && store.user ? drawZone(task, store.user.id) : undefined,
    hasNotes(task) ? fact('notes', 'note', i18n.getSingular('Notes')) : undefined,
    drawAttachments(task, state.isUploading),
    drawSubtasks(task),
    drawTags(task.get('tags')),
  ].filter((drawn) => drawn !== undefined);
  return facts.length ? html`<div class="meta">${facts}</div>` : nothing;
}

type Fact = TemplateResult | undefined;

/**
 * `colour` is a hex value without its `#`. When it is missing, `--mark` is undefined and
 * `styleMap` leaves it out. The icon carries the name as label and tooltip, since a text such as
 * "3" doesn't say what it counts.
 */
const fact = (kind: string, icon: string, name: string, text: unknown = nothing, colour?: string): TemplateResult =>
  html`<span class="${kind} ${colour ? 'has-colour' : ''}" style=${styleMap({ '--mark': colour && `#${colour}` })}
    ><i class="icon-${icon}" role="img" aria-label=${name} title=${name}></i>${text}</span
  >`;

export function getDueDateClass({ date, hasTime }: UserDate): 'late' | 'soon' | '' {
  // A date with a time is a moment, so the local day it falls on counts. One without is a calendar
  // day: its first ten characters are taken as they stand, and no time zone can shift it.
  const days = daysBetween(today(), hasTime ? localDayOf(date) : date.slice(0, 10));
  // With a time, a task due today is late as soon as the server's clock has passed it, though
  // `days` is still 0. Without one it stays "soon" all day. Tomorrow gives 1 and is "soon" too; 2
  // gives no mark.
  if (days < 0 || (hasTime && date < serverNow())) return 'late';
  return days <= 1 ? 'soon' : '';
}

function drawDates(task: Task, isDone: boolean): Fact {
  const { startAt, dueAt } = shownDates(task.attributes);
  const start = startAt && formatUserDate(startAt, true);
  // With no due date only the start is told, and with neither the fact is left out.
  if (!dueAt) {
    const text = start && i18n.getSingular('Start {{date}}', { date: start });
    return text ? html`<span class="dates"><i class="icon-hv_schedule-start"></i>${text}</span>` : undefined;
  }
  const date = formatUserDate(dueAt, true);
  // A done task is not marked as late or soon, whatever its date.
  const mark = isDone ? '' : getDueDateClass(dueAt);
  if (!start) {
    return html`<span class="dates ${mark}"
      ><i class="icon-due"></i>${i18n.getSingular('Due {{date}}', { date })}</span
    >`;
  }
  // In a range only the end gets the mark, as lateness says nothing about the start. A due date
  // that stands alone has it on the whole fact.
  const endDate = html`<span class=${mark}>${date}</span>`;
  const range = singularMarkup('{{startDate}} - {{endDate}}', { startDate: start, endDate });
  return html`<span class="dates"><i class="icon-due"></i><span>${range}</span></span>`;
}

/** Progress speaks for a task in progress. */
function drawStatus(task: Task): Fact {
  // At 40 percent a task in progress gets no status here; at 0 it does, as there is no bar to tell
  // it. A task on hold shows its status at any percentage.
  const isToldByProgress = task.isInProgress() && task.get('percentComplete') > 0;
  if (isToldByProgress || !(task.isInProgress() || task.isOnHold())) return undefined;
  const icon = task.isOnHold() ? 'on-hold' : 'in-progress';
  return html`<span class="status"><i class="icon-${icon}"></i>${Task.GetStatusLabel(task.get('status'))}</span>`;
}

function drawUrgency({ attributes: { urgency } }: Task): Fact {
  // The normal level has no colour, and without a colour the whole fact is left out.
  // `drawImportance` works the same way.
  const colour = urgency === 'NORMAL' ? undefined : Task.GetUrgencyColor(urgency);
  const name = i18n.getSingular('Urgency');
  return colour && fact('urgency hot', 'hv_urgent', name, Task.GetUrgencyLabel(urgency), colour.stroke);
}

function drawImportance({ attributes: { importance } }: Task): Fact {
  const colour = importance === 'NORMAL' ? undefined : Task.GetImportanceColor(importance);
  const name = i18n.getSingular('Importance');
  return colour && fact('importance hot', 'hv_flag', name, Task.GetImportanceLabel(importance), colour.stroke);
}

function drawZone(task: Task, userId: string): Fact {
  const zone = task.getZones(userId)?.zone;
  const name = i18n.getSingular('My Planner');
  return zone && fact('zone-label', 'planner', name, task.getFriendlyZoneName(zone), Task.GetZoneColor(zone));
}

/** An editor that was emptied leaves an empty paragraph. */
const hasNotes = (task: Task): boolean => /<img|(?:^|>)\s*[^<\s]/.test(task.getRichNotes());

function drawAttachments(task: Task, isUploading: boolean): Fact {
  // The spinner takes the place of the count, even when the task has attachments already.
  if (isUploading)
    return html`<span class="uploading"><i class="spinner small"></i>${i18n.getSingular('Uploading...')}</span>`;
  const count = task.hasAttachments() ? task.getAttachmentsCount() : 0;
  return count ? fact('attachments-count', 'hv_attachments', i18n.getSingular('Attachments'), count) : undefined;
}

function drawSubtasks(task: Task): Fact {
  if (!task.hasSubtasks()) return undefined;
  const counts = { count: task.getCompletedSubtask().length, totalCount: task.get('subtasks').length };
  const text = i18n.getSingular('{{count}}/{{totalCount}}', counts);
  return fact('subtasks-count', 'hv_checklist', i18n.getSingular('Checklist'), text);
}

function drawTags(tags: readonly string[]): Fact {
  const [first] = tags;
  if (first === undefined) return undefined;
  const clipped = clipPlain(first, maxTagLength);
  // Each tag is wrapped in Unicode isolates, so that one written from right to left can't reorder
  // the joined tooltip; an attribute has no room for a `bdi`. The filter drops repeats of the
  // first tag as well: "a", "b", "a" shows "a" and +1.
  const others = tags.filter((tag) => tag !== first).map((tag) => `\u2068${clipPlain(tag, maxTagLength)}\u2069`);
  const more = others.length ? html`<span title=${others.join(', ')}>+${others.length}</span>` : nothing;
  // The full tag is given as a tooltip only when clipping has changed it.
  const text = html`<bdi title=${clipped === first ? nothing : first}>${clipped}</bdi>${more}`;
  return fact('first-tag', 'hv_tags', i18n.getSingular('Tags'), text);
}
