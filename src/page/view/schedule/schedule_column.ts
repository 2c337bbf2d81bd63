import { html, nothing, render } from 'lit-html';
import { addDays } from '../../../shared/days';
import { today } from '../../base/date/today';
import { View } from '../../base/halvoran/view';
import { showCardInStrip } from '../column/util';
import { ScheduleColumnGroup, type ScheduleSource } from './schedule_column_group';
import { weekOf } from './weeks';

/** About what fills a window: the days below draw their cards when they come near. */
const cardsInSight = 12;

/** One week: a list for each day that is still to come. Drawing adds and removes lists, and leaves alone those that stay. */
export class ScheduleColumn extends View {
  readonly #lists = new Map<string, ScheduleColumnGroup>();
  readonly #body = Object.assign(document.createElement('div'), { className: 'column-body' });
  #header: { el: HTMLElement; day: string } | undefined;

  constructor(
    private readonly source: ScheduleSource,
    private readonly monday: string,
    /** It starts beyond the window. */
    private readonly isFar: boolean,
  ) {
    super(document.createElement('section'));
    this.el.append(this.#body);
  }

  get lists(): ScheduleColumnGroup[] {
    return [...this.#lists.values()];
  }

  override render(): this {
    const now = today();
    const { type, days, title, span } = weekOf(this.monday, now);
    const yesterday = addDays(now, -1);
    const isOverdueInUse = this.source.tasksOn(yesterday).length > 0 || this.#lists.get(yesterday)?.entry.isOpen;
    const hasOverdue = type === 'THIS_WEEK' && this.source.viewBy === 'dueAt' && isOverdueInUse;
    this.el.className = `schedule-column ${type.toLowerCase().replace('_', '-')}`;
    this.#showLists(hasOverdue ? [yesterday, ...days] : days);
    const header = this.#headerFor(days[0] ?? now);
    render(
      html`<h2>${title}</h2>
        ${span ? html`<span class="small muted">${span}</span>` : nothing}`,
      header,
    );
    return super.render();
  }

  #showLists(days: readonly string[]): void {
    for (const day of this.#lists.keys()) {
      if (days.includes(day)) continue;
      this.#lists.delete(day);
      this.removeView(day);
    }
    for (const [at, day] of days.entries()) {
      if (this.#lists.has(day)) continue;
      const list = this.addView(day, new ScheduleColumnGroup(this.source, day));
      this.#lists.set(day, list);
      list.on('event:scrollToTask', ({ taskEl }) => showCardInStrip(taskEl, this.el));
      this.#body.insertBefore(list.el, this.#body.children[at] ?? null);
      const cardsAbove = days.slice(0, at).reduce((sum, above) => sum + this.source.tasksOn(above).length, 0);
      if (this.isFar || cardsAbove >= cardsInSight) list.waitUntilNear();
      list.render();
    }
  }

  /** The header stands for the first day, never for the overdue list; another first day gets another one. */
  #headerFor(day: string): HTMLElement {
    if (this.#header?.day === day) return this.#header.el;
    const el = Object.assign(document.createElement('div'), { className: 'column-header' });
    this.#header?.el.remove();
    this.#header = { el, day };
    this.#lists.get(day)?.takeHeader(el);
    this.el.prepend(el);
    return el;
  }
}
