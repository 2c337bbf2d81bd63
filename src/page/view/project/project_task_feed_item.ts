/*
 * Draws a run of records under a heading for their task, or without a heading when there is no
 * task. The owner calls show with the full list each time, which stores it and renders at once.
 * Views for the records are made when first drawn and kept by record id, and the open state
 * outlasts later calls of show.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { singularMarkup } from '../../base/i18n/markup';
import type { Task } from '../../model/task';
import type { TaskFeedItem } from '../../model/task_feed_item';
import type { ShellEntityManager } from '../app/contracts';
import { hueClassOf } from '../list/task_look';
import { clipPlain } from '../../base/text/clip';
import { FeedItem } from '../task/feed/feed_item';

const uncollapsedCount = 2;
const maxNameLength = 130;

/** One block of a board's history: changes to one task under its name, or without a task one change to the board itself. */
export class ProjectTaskFeedItem extends View {
  #items: readonly TaskFeedItem[] = [];
  #isOpen = false;

  constructor(
    private readonly entityManager: ShellEntityManager,
    private readonly task: Task | undefined,
  ) {
    super(document.createElement('section'));
  }

  /** Also after a change of its task or of a category. */
  show(items: readonly TaskFeedItem[]): void {
    this.#items = items;
    this.render();
  }

  protected override template(): TemplateResult {
    const { task, entityManager } = this;
    const shown = this.#isOpen ? this.#items : this.#items.slice(0, uncollapsedCount);
    // Three records in a closed block show two and give "+1 more". In an open block, or with two
    // records or fewer, this is 0 and the button is left out.
    const count = this.#items.length - shown.length;
    const more = html`<button type="button" class="link more-updates" @click=${() => this.#open()}>
      ${i18n.getSingular('+{{count}} more', { count })}
    </button>`;
    // The root element lies outside the template, so its class is set by hand. Doing it at each
    // render lets the hue follow the task into another group.
    this.el.className = task
      ? `project-task-feed-item ${hueClassOf(entityManager, task.get('groupId'))}`
      : 'project-feed-item';
    return html`${task ? html`<h3 tabindex="-1">${this.#drawHeader(task)}</h3>` : nothing}${shown.map((item) => this.#drawItem(item))}${count ? more : nothing}`;
  }

  #drawHeader({ id: taskId }: Task): unknown {
    // Looks in the collection and does not rely on the given task, which may be one that the
    // collection does not hold. Then there is neither a name nor a link.
    const held = this.entityManager.getCollection('TASK').get(taskId);
    if (!held) return i18n.getSingular("Updates to a task you don't have access to");
    const open = (): unknown =>
      Events.trigger('controller/load/view', 'task', { taskId, ensureEntityParentLoaded: false });
    const name = held.getName();
    // A name of more than 130 characters is clipped in the link, so the title carries it in full.
    const title = name.length > maxNameLength ? name : nothing;
    const taskLink = html`<button
      type="button"
      class="link task-link"
      dir="auto"
      title=${title}
      data-keeps-details
      @click=${open}
    >
      ${clipPlain(name, maxNameLength)}
    </button>`;
    return singularMarkup('Updates to <strong>{{taskLink}}</strong>', { taskLink });
  }

  #drawItem(model: TaskFeedItem): unknown {
    const { entityManager, task } = this;
    // Made once for each record; later renders only put the same view back in its slot.
    if (!this.hasView(model.id)) this.addView(model.id, new FeedItem({ entityManager, model, task })).render();
    return this.slot(model.id);
  }

  /**
   * Focus has to move before the render takes away the button that had it. The heading can receive
   * it through its tabindex of -1; a block without a task has no heading and skips this.
   */
  #open(): void {
    this.#isOpen = true;
    // The button goes.
    this.el.querySelector('h3')?.focus({ preventScroll: true });
    this.render();
  }
}
