import { html } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { Status } from '../../../shared/protocol/fields/task';
import { Events } from '../../base/halvoran/events';
import { settle } from '../../base/halvoran/settle';
import { singularMarkup } from '../../base/i18n/markup';
import { ManualTooltip } from '../../base/overlay/tooltip';
import type { EntityStore } from '../../collection/entities';
import { whenRowsMove } from '../../kit/still_rows';
import type { Task } from '../../model/task';
import type { CardHost } from './task';
import { mayOnTask, templateSentenceOf } from './task_rights';

export const tickDelayMs = 700;
const refusalMs = 3000;
/** Nobody sees a tick, understands it and wants to take it back in less. */
const reactionMs = 1000;

interface Tick {
  isDone: boolean;
  /** Before the first click. */
  wasDone: boolean;
  /** None when there is nothing to write, or no longer. */
  write?: (() => void) | undefined;
  /** Drops the write. */
  cancel?: () => void;
}

/**
 * The checkboxes of one list. A tick shows at once; for a moment a second click can take it back, then it is written. It is shown as a
 * tick for as long as the rows stand still: its card must not change its height.
 */
export class Ticks {
  readonly #ticks = new Map<string, Tick>();
  /** Ticked by others a moment ago: whoever clicks there now has meant to do the same. */
  readonly #justDone = new Set<Task>();
  #refusal: ManualTooltip | undefined;

  constructor(
    private readonly host: CardHost,
    private readonly store: EntityStore,
    private readonly redraw: (task: Task) => void,
  ) {
    host.own(() => this.#refusal?.hide());
    host.listenTo(Events, 'app:closing', () => this.#ticks.forEach((tick) => tick.write?.()));
    host.listenTo(store.getCollection('TASK'), 'settled', (news) => {
      if (news.origin === 'own') return;
      const done = news.changed.filter((task) => task.isCompleted() && news.hasChanged(task, 'status'));
      for (const task of done) this.#justDone.add(task);
      if (done.length) host.after(reactionMs, () => done.forEach((task) => this.#justDone.delete(task)));
    });
  }

  /** What was asked for and is not settled yet. */
  find(task: Task): boolean | undefined {
    return this.#ticks.get(task.id)?.isDone;
  }

  /** Until that is settled: what was there before. */
  findFormer(task: Task): boolean | undefined {
    return this.#ticks.get(task.id)?.wasDone;
  }

  /** Where a tick archives, an archived task has one, which can be taken back. */
  isTicked(task: Task): boolean {
    return task.isCompleted() || (task.isArchived() && this.#doneStatus() === 'ARCHIVED');
  }

  mayTick(task: Task): boolean {
    return mayOnTask(this.store, task, 'task/update/status');
  }

  toggle(task: Task, checkbox: Element): void {
    if (!this.mayTick(task)) return this.#refuse(task, checkbox);
    const shown = this.#ticks.get(task.id);
    shown?.cancel?.();
    // Others may have archived it since.
    const isStored = this.isTicked(task) || (shown !== undefined && task.isArchived());
    // While the rows stand still, what others have made of it doesn't show.
    const isUnseen = isStored
      ? checkbox.ariaChecked === 'false'
      : checkbox.ariaChecked === 'true' && !task.isArchived();
    const wasSeen = isStored !== isUnseen;
    const isMeantToo = !shown && this.#justDone.has(task);
    const isDone = isMeantToo || !(shown?.isDone ?? wasSeen);
    const tick: Tick = { isDone, wasDone: shown?.wasDone ?? wasSeen };
    this.#ticks.set(task.id, tick);
    this.redraw(task);
    if (isDone === isStored) return this.#settle(task, tick);
    const seen = task.get('status');
    tick.write = () => {
      tick.cancel?.();
      tick.write = undefined;
      this.#settle(task, tick);
      // What others have made of it meanwhile stands.
      const isOvertaken = task.get('status') !== seen && (!isDone || task.isCompleted() || task.isArchived());
      if (!isOvertaken) this.setStatus(task, isDone ? this.#doneStatus() : undefined);
    };
    tick.cancel = this.host.after(tickDelayMs, tick.write, 'run');
  }

  #settle(task: Task, tick: Tick): void {
    whenRowsMove(this.host.el, () => {
      if (this.#ticks.get(task.id) !== tick) return;
      this.#ticks.delete(task.id);
      this.redraw(task);
    });
  }

  /** Without a status it is open again. */
  setStatus(task: Task, status: Status | undefined): void {
    if (task.isDeleted() || !this.mayTick(task)) return;
    settle(() => (status ? task.updateStatus(this.store, status) : task.reopen(this.store)));
  }

  #doneStatus(): Status {
    return this.store.user?.getSetting('autoArchiveTasks') === true ? 'ARCHIVED' : 'COMPLETED';
  }

  #refuse(task: Task, checkbox: Element): void {
    this.#refusal?.hide();
    this.#refusal = new ManualTooltip(checkbox.closest('.percentage-circle') ?? checkbox, { placement: 'bottom' });
    const why = singularMarkup('This task is <strong>Read-Only</strong>.');
    const readOnly = html`${why}<br />${i18n.getSingular('You cannot complete or uncomplete this task.')}`;
    this.#refusal.show(templateSentenceOf(this.store, task, 'task/update/status') ?? readOnly, refusalMs);
  }
}
