import { i18n } from '../../../shared/i18n/current';
import type { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { TaskRight } from '../../../shared/protocol/rights';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import { Listener } from '../../base/halvoran/listener';
import { settle } from '../../base/halvoran/settle';
import type { View } from '../../base/halvoran/view';
import type { Group } from '../../model/group';
import { getTaskPermissionReason, hasTaskPermission } from '../../model/permissions/permissions';
import type { Project } from '../../model/project';
import type { Task } from '../../model/task';
import type { User } from '../../model/user';
import type { ShellEntityManager } from '../app/contracts';
import { templateSentence } from '../common/permission_alerts';
import { editItem, reportTaskEdit } from '../entity/item';
import { allThemes, hueClassOf, themeClassOf } from '../list/task_look';

type Host = Pick<View, 'listenTo' | 'own'>;

/** Where a field stands. The few rules that differ between the two say so where they stand. */
export type Layout = 'sidebar' | 'panel';

export const warnReadOnly = (): void => Alert.warn(i18n.getSingular("This task is read only and can't be edited"));

const contexts = new WeakMap<Task, TaskContext>();

/** A task with its board, colour and rights as they are now. There is one for each task; it listens only while it is followed. */
export class TaskContext extends Listener<{ change: [] }> {
  #followers = 0;

  static of(entityManager: ShellEntityManager, task: Task): TaskContext {
    const context = contexts.get(task) ?? new TaskContext(entityManager, task);
    contexts.set(task, context);
    return context;
  }

  private constructor(
    readonly entityManager: ShellEntityManager,
    readonly task: Task,
  ) {
    super();
  }

  get board(): Project | undefined {
    return this.task.getProject(this.task.get('projectId'), this.entityManager);
  }

  get group(): Group | undefined {
    return this.entityManager.getCollection('GROUP').get(this.task.get('groupId'));
  }

  get userId(): string {
    return this.entityManager.user?.id ?? '';
  }

  get isTemplate(): boolean {
    return this.board?.isTypeTemplate() ?? false;
  }

  get isInbox(): boolean {
    return this.board?.isTypeInbox() ?? false;
  }

  get isReadOnly(): boolean {
    const { board } = this;
    return board !== undefined && (board.isArchived() || board.getUserPermission(this.userId) === 'READ_ONLY');
  }

  /** The class that colours like its top category. */
  get hue(): string {
    return hueClassOf(this.entityManager, this.task.get('groupId'));
  }

  get theme(): string {
    return themeClassOf(this.entityManager, this.task.get('projectId'), allThemes);
  }

  /** Whether done tasks go straight to the archive. */
  get isArchivedWhenDone(): boolean {
    return this.entityManager.user?.getSetting('autoArchiveTasks') === true;
  }

  /** Those of them who are known here, in the given order. */
  findUsers(ids: readonly string[]): User[] {
    return ids.flatMap((id) => this.entityManager.getCollection('USER').get(id) ?? []);
  }

  /** `path` is such as "task/update/status" or "reminder/create". */
  can(path: TaskRight): boolean {
    return hasTaskPermission(path, this.task, this.board, this.userId);
  }

  /** The same, and says why not: the texts are for a template and for any other reason. */
  ask(path: TaskRight, texts: { onTemplate?: string; otherwise?: string } = {}): boolean {
    if (this.can(path)) return true;
    const reason = getTaskPermissionReason(path, this.task, this.board);
    const onTemplate = texts.onTemplate ?? templateSentence(path, reason);
    const text = (reason === 'PROJECT_TYPE' ? onTemplate : undefined) ?? texts.otherwise;
    if (text) Alert.warn(text);
    else warnReadOnly();
    return false;
  }

  /** One update; `action` is its name among the usage events. */
  edit(builder: PatchBuilder, action?: string): void {
    if (this.task.isDeleted()) return;
    if (action) this.report(action);
    settle(() => editItem(this.entityManager, this.task, builder));
  }

  report(action: string, label?: string): void {
    reportTaskEdit(this.board, action, label);
  }

  /** Runs after each round of changes that may show on the task, for as long as the host lives. */
  follow(host: Host, run: () => void): void {
    if (!this.#followers++) this.#listen();
    host.listenTo(this as TaskContext, 'change', run);
    host.own(() => --this.#followers || this.stopListening());
  }

  #listen(): void {
    const { entityManager, task } = this;
    const speak = (): void => void this.trigger('change');
    this.listenTo(entityManager.getCollection('TASK'), 'settled', ({ changed }) => changed.includes(task) && speak());
    this.listenTo(entityManager.getCollection('PROJECT'), 'settled', ({ added, changed, removed }) => {
      if ([added, changed, removed].some((boards) => boards.some(({ id }) => id === task.get('projectId')))) speak();
    });
    this.listenTo(entityManager.getCollection('GROUP'), 'settled', () => task.hasParent() && speak());
    this.listenTo(entityManager.getCollection('USER'), 'settled', speak);
    this.listenTo(entityManager.needs, 'changed', speak);
    // Dates that give way to another task's are written silently.
    this.listenTo(Events, 'dependantTasksUpdated', (ids) => ids.includes(task.id) && speak());
    this.listenTo(Events, 'day:changed', speak);
  }
}
