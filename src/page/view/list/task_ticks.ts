import { html } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { Status } from '../../../shared/protocol/fields/task';
import { Events } from '../../base/halvoran/events';
import { settle } from '../../base/halvoran/settle';
import { singularMarkup } from '../../base/i18n/markup';
import { ManualTooltip } from '../../base/overlay/tooltip';
import type { EntityStore } from '../../collection/entities';
import type { Task } from '../../model/task';
import type { CardHost } from './task';
import { mayOnTask, templateSentenceOf } from './task_rights';

export const tickDelayMs = 700;
const refusalMs = 3000;

interface Tick {
  isDone: boolean;
  /** Drops the write. */
  cancel: () => void;
  write: () => void;
}

/** The checkboxes of one list. A tick shows at once; for a moment a second click can take it back, then it is written. */
export class Ticks {
  readonly #waiting = new Map<string, Tick>();
  #refusal: ManualTooltip | undefined;

  constructor(
    private readonly host: CardHost,
    private readonly store: EntityStore,
    private readonly redraw: (task: Task) => void,
    private readonly isTicked = (task: Task): boolean => task.isCompleted(),
  ) {
    host.own(() => this.#refusal?.hide());
    host.listenTo(Events, 'app:closing', () => this.#waiting.forEach((tick) => tick.write()));
  }

  /** What was asked for and is not written yet. */
  find(task: Task): boolean | undefined {
    return this.#waiting.get(task.id)?.isDone;
  }

  mayTick(task: Task): boolean {
    return mayOnTask(this.store, task, 'task/update/status');
  }

  toggle(task: Task, checkbox: Element): void {
    if (!this.mayTick(task)) return this.#refuse(task, checkbox);
    const isDone = !(this.find(task) ?? this.isTicked(task));
    this.#forget(task);
    if (isDone === this.isTicked(task)) return;
    const seen = task.get('status');
    const write = (): void => {
      this.#forget(task);
      // What others have made of it meanwhile stands.
      const isOvertaken = task.get('status') !== seen && (!isDone || task.isCompleted() || task.isArchived());
      if (!isOvertaken) this.setStatus(task, isDone ? this.#doneStatus() : 'NOT_STARTED');
    };
    this.#waiting.set(task.id, { isDone, write, cancel: this.host.after(tickDelayMs, write, 'run') });
  }

  setStatus(task: Task, status: Status): void {
    if (!task.isDeleted() && this.mayTick(task)) settle(() => task.updateStatus(this.store, status));
  }

  #doneStatus(): Status {
    return this.store.user?.getSetting('autoArchiveTasks') === true ? 'ARCHIVED' : 'COMPLETED';
  }

  #forget(task: Task): void {
    this.#waiting.get(task.id)?.cancel();
    this.#waiting.delete(task.id);
    this.redraw(task);
  }

  #refuse(task: Task, checkbox: Element): void {
    this.#refusal?.hide();
    this.#refusal = new ManualTooltip(checkbox.closest('.percentage-circle') ?? checkbox, { placement: 'bottom' });
    const why = singularMarkup('This task is <strong>Read-Only</strong>.');
    const readOnly = html`${why}<br />${i18n.getSingular('You cannot complete or uncomplete this task.')}`;
    this.#refusal.show(templateSentenceOf(this.store, task, 'task/update/status') ?? readOnly, refusalMs);
  }
}
