/*
 * Shows a given list of tasks as cards and keeps what was asked for apart from what is on screen.
 * `show` stores the tasks and renders; `render` takes them over, without the deleted ones, only
 * when the rows may move.
 */
import { View } from '../../base/halvoran/view';
import { RowList } from '../../kit/row_list';
import { areRowsStill } from '../../kit/still_rows';
import type { Task } from '../../model/task';
import type { UploadStore } from '../../sync/upload/attachments';
import { TaskCards } from './task';
import type { CardOptions } from './task_look';

/** Cards of the tasks that it is given, without dragging or entry. They follow their tasks; a deleted one goes. */
export class TaskList extends View {
  readonly cards: TaskCards;
  readonly #rows: RowList<Task>;
  #tasks: readonly Task[] = [];
  /**
   * Lags behind `#tasks` while the rows stand still: the cards are then drawn again with the same
   * tasks in the same order.
   */
  #shown: readonly Task[] = [];

  constructor({ entityManager, ...options }: CardOptions & { entityManager: UploadStore }) {
    super();
    this.#rows = new RowList<Task>(
      ({ id }) => id,
      (task) => this.cards.template(task),
      (row, task) => this.cards.dress(row, task),
    );
    // Needs the element of `#rows`, so it comes second. The callbacks above read `this.cards` only
    // when they are called, which must not happen before this line.
    this.cards = new TaskCards(this, this.#rows.el, entityManager, options);
    this.el.append(this.#rows.el);
    this.listenTo(
      entityManager.getCollection('TASK'),
      'settled',
      ({ removed }) => removed.length && this.requestRender(),
    );
  }

  show(tasks: readonly Task[]): this {
    this.#tasks = tasks;
    return this.render();
  }

  override render(): this {
    // It asks again for when they may move.
    if (areRowsStill(this.el)) this.requestRender();
    else this.#shown = this.#tasks.filter((task) => !task.isDeleted());
    this.cards.drawing((isStale) => this.#rows.show(this.#shown, isStale));
    return super.render();
  }
}
