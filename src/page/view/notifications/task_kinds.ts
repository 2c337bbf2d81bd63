/*
 * Draws the notifications about tasks: what happened to one task, the tasks whose dates gave way
 * to another's, and a task that waits in the inbox. The first two bundle records by id. They share
 * a base that looks the ids up among the held feed items, draws again when one of them comes or
 * goes, and folds what goes beyond the first few. Loading prepares what drawing needs, so details
 * that can't be drawn yet are left out until a later render. The inbox kind has no records and
 * gives its place for an action to a view that moves the task.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../shared/i18n/current';
import { getEntityXml } from '../../base/i18n/util';
import { findElements, parseEntityMarkup, textOfMarkup } from '../../base/text/entity_markup';
import { motionMs } from '../../kit/slide';
import type { Task } from '../../model/task';
import type { TaskFeedItem } from '../../model/task_feed_item';
import { Thumbnails } from '../entity/attachments/thumbnails';
import { TaskContext } from '../task/context';
import { FeedItem, type FeedItemOptions } from '../task/feed/feed_item';
import { MoveTask } from './action/move_task';
import { mayPlan, UpdateActionZone } from './action/update_action_zone';
import { type NotificationOptions, ViewNotification } from './notification';

const uncollapsedCount = 2;
const unfoldingMs = 500;
const recordsNamespace = 'feed-items';

/** A notification that bundles records from the histories of tasks. */
abstract class RecordsNotification extends ViewNotification {
  #isExpanded = false;

  constructor(options: NotificationOptions) {
    super(options);
    // The service's message may name a record before it brings it.
    this.listenTo(options.entityManager.getCollection('TASK_FEED_ITEM'), 'settled', ({ added, removed }) => {
      const ids = new Set(this.recordIds);
      if ([...added, ...removed].some(({ id }) => ids.has(id))) this.requestRender();
    });
  }

  /**
   * Each id comes once, in the order of its first mention, since an id is also the key under which
   * its view is kept. Without any items in the data the list is empty.
   */
  protected get recordIds(): string[] {
    return [...new Set(this.model.get('data').taskFeedItems?.map(({ taskFeedItemId }) => taskFeedItemId))];
  }

  /** Those that are held here, the latest last. */
  protected get records(): TaskFeedItem[] {
    return this.recordIds.flatMap((id) => this.entityManager.getCollection('TASK_FEED_ITEM').get(id) ?? []);
  }

  /**
   * The view of a record is made at its first drawing and then reused, so the options given in
   * later calls have no effect on it.
   */
  protected drawRecord(model: TaskFeedItem, options: Omit<FeedItemOptions, 'entityManager' | 'model'>): unknown {
    const { entityManager } = this;
    if (!this.hasView(model.id, recordsNamespace)) {
      this.addView(model.id, new FeedItem({ entityManager, model, ...options }), recordsNamespace);
    }
    this.renderView(model.id, recordsNamespace);
    return this.slot(model.id, recordsNamespace);
  }

  /** The first few, and the others when they are asked for. What has been shown stays: a reply may be half written in it. */
  protected drawFolded<T extends { id: string }>(all: readonly T[], draw: (item: T) => unknown): TemplateResult {
    // Of five records two are shown and the button says "+3 more". If a newer one then comes in on
    // top, it is shown together with the two that already have a view: three of six, and again "+3
    // more".
    const shown = all.filter(
      ({ id }, at) => this.#isExpanded || at < uncollapsedCount || this.hasView(id, recordsNamespace),
    );
    const count = all.length - shown.length;
    const expand = (): void => {
      // The height is taken before and after a render that runs at once. A requested render would
      // come later, and both measurements would be the same. The focus moves to the records
      // because the button goes away.
      const from = this.el.offsetHeight;
      this.#isExpanded = true;
      this.render();
      this.el.querySelector<HTMLElement>('.records')?.focus({ preventScroll: true });
      const height = [`${from}px`, `${this.el.offsetHeight}px`];
      this.el.animate({ height, overflow: ['clip', 'clip'] }, { duration: motionMs(unfoldingMs), easing: 'ease' });
    };
    const more = html`<button type="button" class="link more-updates" @click=${expand}>
      ${i18n.getSingular('+{{count}} more', { count })}
    </button>`;
    return html`<div class="records" tabindex="-1">${repeat(shown, ({ id }) => id, draw)}</div>
      ${count ? more : nothing}`;
  }
}

/** What happened to a task, the latest first; of a mention only the comment. */
export class ViewNotificationTask extends RecordsNotification {
  #thumbnails: Thumbnails | undefined;

  protected override async load(): Promise<void> {
    await super.load();
    const task = this.context?.task;
    // The context is read after the wait, in which the entry may also have been removed.
    if (!task || this.isRemoved) return;
    // Made once, even if loading runs again. Until it is there, no details are drawn.
    this.#thumbnails ??= new Thumbnails(this, this.entityManager, task);
    if (this.records.some((record) => record.isComment())) this.#thumbnails.load(task.get('attachments'));
  }

  /** The records say who did what: the headline is the task alone. */
  protected override getText(): string {
    const text = super.getText();
    const { taskId } = this.model.get('data');
    // Of "Ben wrote on Weeding." only the link "Weeding" is left, with the name that the text gave
    // it. If the text doesn't name the task, or no record is held, the whole sentence stays, as
    // nothing else would tell what happened.
    const named = findElements(parseEntityMarkup(text, new Set(['entity'])), 'entity');
    const task = named.findLast(({ attributes }) => attributes['id'] === taskId);
    if (!task || !this.#hasRecords) return text;
    return getEntityXml('TASK', taskId, textOfMarkup(task.children), task.attributes['dynamiccontenttype']);
  }

  /**
   * The headline and the time both depend on this, so they give way to the records together. When
   * the subject is gone or can't be reached, both stay.
   */
  get #hasRecords(): boolean {
    const { kind } = this.state;
    return kind !== 'gone' && kind !== 'unreachable' && this.records.length > 0;
  }

  protected override drawDetails(): unknown {
    const [task, thumbnails] = [this.context?.task, this.#thumbnails];
    if (!task || !thumbnails) return nothing;
    // The records are held latest last, so they are turned round. A mention keeps the first after
    // that, the latest one; an end of undefined keeps them all.
    const records = this.records.toReversed().slice(0, this.model.isTypeMention() ? 1 : undefined);
    const options = {
      task,
      thumbnails,
      hideReply: false,
      showCommentSuccessConfirmation: true,
      showAvatarSpeechBubbles: true,
      isGlimpse: true,
    };
    return this.drawFolded(records, (record) => this.drawRecord(record, options));
  }

  /** Each record has its own. */
  protected override drawTime(): unknown {
    return this.#hasRecords ? nothing : super.drawTime();
  }

  protected override drawAction(): unknown {
    const { context } = this;
    if (!context || this.state.kind === 'gone' || !mayPlan(context)) return nothing;
    // Made when it is first needed and kept under its name, so later renders use the same picker.
    if (!this.hasView('action-zone-picker')) this.addView('action-zone-picker', new UpdateActionZone(context));
    return this.slot('action-zone-picker');
  }
}

/** The tasks whose dates gave way to another one's, each with what happened to it. */
export class ViewNotificationDependantTasks extends RecordsNotification {
  constructor(options: NotificationOptions) {
    super(options);
    // Drawing the details also asks for the tasks they lack. This draws again when that has
    // changed.
    this.listenTo(options.entityManager.needs, 'changed', () => this.requestRender());
  }

  /** What can't be had is left out. */
  protected override async load(): Promise<void> {
    await super.load();
    const { entityManager } = this;
    const missing = this.recordIds.filter((id) => !entityManager.getCollection('TASK_FEED_ITEM').has(id));
    if (!missing.length || this.isRemoved || this.state.kind === 'gone') return;
    // Any answer ends the wait, a failed one too. Otherwise loading would never finish, and the
    // records that are held would wait for those that can't be had.
    await new Promise<void>((resolve) => {
      const request = entityManager.getAPI().getTaskFeedItemsByIds(missing, ({ status, body }) => {
        if (status === 200 && body && !this.isRemoved) entityManager.loadEntities({ data: body });
        resolve();
      });
      this.own(() => request.abort());
    });
  }

  protected override drawDetails(): unknown {
    // A task is drawn once, however many records it has: records of the tasks a, b and a give two
    // sections, the first with two records.
    const ids = [...new Set(this.records.flatMap((record) => record.get('taskId') ?? []))];
    this.entityManager.needs.tasks(ids);
    // A task that isn't held yet is skipped for now, though it has just been asked for.
    const tasks = ids.flatMap((id) => this.entityManager.getCollection('TASK').get(id) ?? []);
    return this.drawFolded(tasks, (task) => this.#drawTask(task));
  }

  #drawTask(task: Task): TemplateResult {
    const { hue, theme } = TaskContext.of(this.entityManager, task);
    const records = this.records.filter((record) => record.get('taskId') === task.id);
    return html`<section class="dependant-task ${hue} ${theme}">
      <p class="sentence" dir="auto">${this.drawMarkup(getEntityXml('TASK', task.id, task.get('name')))}</p>
      ${records.map((record) => this.drawRecord(record, { task }))}
    </section>`;
  }
}

/** A task that came from outside waits for its place. */
export class ViewNotificationInboxTask extends ViewNotification {
  constructor(options: NotificationOptions) {
    super(options);
    const { entityManager, model } = options;
    const { taskId } = model.get('data');
    // A notification that has been dismissed, or that names no task, gets no view for moving.
    if (model.isDismissed() || !taskId) return;
    // The move settles the matter, so the notification is dismissed by the event and needs no
    // press of its own.
    this.addView('move-task', new MoveTask(entityManager, taskId))
      .render()
      .on('event:task-moved', () => this.dismiss());
  }

  protected override drawAction(): unknown {
    return this.state.kind === 'gone' ? nothing : this.slot('move-task');
  }
}
