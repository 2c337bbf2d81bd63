/*
 * Runs the task tabs of a person's overview around one column at a time. updateContent notes the
 * way, starts a fetch if chats still lack their tasks, records the visit and builds a new column;
 * the archive button builds one too. Changes in the store take another path: they drop the cached
 * counts, refresh the column in place and announce 'event:updateTasksCount', upon which a listener
 * can read `counts` again.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { touches } from '../../../base/halvoran/collection';
import { Events } from '../../../base/halvoran/events';
import { View } from '../../../base/halvoran/view';
import { track } from '../../../base/tracking/tracking';
import type { RequestHandle } from '../../../sync/service_types';
import { signedInUser } from '../../common/signed_in';
import type { PersonOptions } from '../sidebar/direct_chat_content';
import type { TaskCounts } from '../sidebar/list_rules';
import { PersonOverviewTasksColumn } from '../tasks_column';
import { loadPeopleTasks } from './load';
import { type Exchange, peopleViewOf } from './periods';

interface TasksContentEvents {
  'event:updateTasksCount': [];
  'event:toggleArchivedTasks': [];
}

/** The tasks between the user and a person: it fetches and counts them, and shows those of one way, current or archived. */
export class PersonOverviewTasksContent extends View<TasksContentEvents> {
  #exchange: Exchange | undefined;
  #column: PersonOverviewTasksColumn | undefined;
  #isArchived = false;
  /**
   * Worked out on first reading and kept until refresh empties it.
   */
  #counts: TaskCounts | undefined;
  /**
   * Doubles as the loading state: it is set exactly while an answer is awaited, and the column
   * reads it through isLoading.
   */
  #request: RequestHandle | undefined;

  constructor(private readonly options: PersonOptions) {
    super();
    const { entityManager: store } = options;
    this.el.className = 'person-tasks';
    const refresh = (): void => {
      // Has to go before the event is triggered, or a listener reading `counts` would get the old
      // numbers.
      this.#counts = undefined;
      this.#column?.refresh();
      this.trigger('event:updateTasksCount');
    };
    // Only attributes that can move a task into, out of or within these lists matter. Other edits
    // leave column and counts alone.
    this.listenTo(
      store.getCollection('TASK'),
      'settled',
      (news) => touches(news, 'assigned', 'status', 'completedAt', 'archivedAt', 'projectId', 'groupId') && refresh(),
    );
    this.listenTo(store.getCollection('GROUP'), 'settled', (news) => touches(news, 'archived') && refresh());
    this.listenTo(store.getCollection('PROJECT'), 'settled', (news) => touches(news, 'archived') && refresh());
    this.listenTo(signedInUser(store), 'change:contacts', refresh);
    // Periods are reckoned from today, so at a new day tasks may belong under another heading
    // though none of them changed.
    this.listenTo(Events, 'day:changed', refresh);
    this.own(() => this.#request?.abort());
  }

  get counts(): TaskCounts {
    const { entityManager, person } = this.options;
    const count = (exchange: Exchange): number =>
      entityManager
        .getCollection('TASK')
        .getPeopleTasks({ ...peopleViewOf(signedInUser(entityManager), person, exchange), entityManager }).length;
    return (this.#counts ??= { received: count('received'), sent: count('sent') });
  }

  /** Without a way it shows nothing: the chat stands in its place. */
  updateContent(exchange: Exchange | undefined): void {
    const { entityManager, person } = this.options;
    const user = signedInUser(entityManager);
    this.#exchange = exchange;
    // Going from received to sent keeps the archive open; going back to the chat, where the way is
    // undefined, returns to the current tasks.
    this.#isArchived &&= exchange !== undefined;
    // Comes before #showColumn, so that the new column finds the request on its first draw and
    // shows a spinner instead of the words for an empty list.
    this.#load();
    if (exchange) user.updateLastViewedAt(entityManager, person === user ? undefined : person.id, [exchange]);
    this.#showColumn();
  }

  renderInlineAddTaskAtStart(): void {
    // An archive column has no form for a new task. Switching back replaces #column, and the next
    // line then speaks to the new one.
    if (this.#isArchived) this.#toggleArchived();
    this.#column?.renderInlineAddTaskAtStart();
  }

  protected override template(): TemplateResult {
    return html`${this.slot('column')}
      <footer>
        <button type="button" class="btn btn-quiet small toggle-show-archived" @click=${() => this.#toggleArchived()}>
          <i class="icon-${this.#isArchived ? 'arrow-left' : 'archive'}"></i>
          ${this.#isArchived ? i18n.getSingular('Show current tasks') : i18n.getSingular('Show archived tasks')}
        </button>
        ${
          this.#column?.canAdd
            ? html`<button type="button" class="btn small add-task" @click=${() => this.renderInlineAddTaskAtStart()}>
                <i class="icon-plus"></i>${i18n.getSingular('Send task')}
              </button>`
            : nothing
        }
      </footer>`;
  }

  /** After a failure the lists show what is held here, and the next tab asks again. */
  #load(): void {
    const { entityManager: store, person, model } = this.options;
    const chats =
      person === store.user
        ? store.getCollection('DISCUSSION').filterByChatSidebarChats(store).filterByOpen(store).models
        : [model];
    // While a request is running, a change of tab starts no second one. If nothing needs fetching
    // the result is undefined, which also reads as not loading.
    this.#request ??= loadPeopleTasks(store, chats, () => {
      this.#request = undefined;
      this.#column?.requestRender();
    });
  }

  #toggleArchived(): void {
    this.#isArchived = !this.#isArchived;
    track(`archived ${this.#exchange} ${this.#isArchived ? 'tasks shown' : 'tasks hidden'}`);
    this.trigger('event:toggleArchivedTasks');
    this.#showColumn();
  }

  #showColumn(): void {
    const exchange = this.#exchange;
    // A function rather than a value, because the column outlives the request and must see it end.
    const isLoading = (): boolean => this.#request !== undefined;
    this.removeView('column');
    this.#column =
      exchange &&
      this.addView(
        'column',
        new PersonOverviewTasksColumn({ ...this.options, exchange, isArchived: this.#isArchived, isLoading }),
      );
    this.el.hidden = !exchange;
    // #column is assigned before this, as the footer reads its canAdd to decide on the button. The
    // column itself is drawn last, once its slot is in place.
    this.render();
    this.#column?.render();
  }
}
