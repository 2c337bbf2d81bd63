/*
 * Takes out of the local collections what hangs on a board, discussion or task that is gone, and
 * spares tasks of a project that a branch still links to. `clearAwayAfter` chooses the path by the
 * entity's class; the other public methods can also be called by themselves. A removal looks up
 * the dependents by the id of what is gone and hands their ids to `removeEntities`. The three
 * kinds of board share the steps for discussion, folder and meetings. Changes go through the
 * store; this class keeps nothing of its own between calls.
 */
import { isRecord } from '../../shared/json';
import type { EntityKind } from '../../shared/protocol/kinds';
import type { Attributes } from '../../shared/protocol/patch';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { settle } from '../base/halvoran/settle';
import type { EntityStore } from '../collection/entities';
import { Discussion } from '../model/discussion';
import { Paper } from '../model/paper';
import { Project } from '../model/project';
import { ProjectBoard } from '../model/project_board';
import { Task } from '../model/task';

export interface CascadeStore extends EntityStore {
  /**
   * While this is true, a link counts in `#outlasts` even if the service hasn't confirmed it.
   */
  readonly isWithinOwnEdit: boolean;
  removeEntities(kind: EntityKind, ids: readonly string[]): void;
}

type BoardKind = 'PROJECT' | 'PAPER' | 'PROJECT_BOARD';

const idsOf = (models: Iterable<{ readonly id: string }>): string[] => Array.from(models, ({ id }) => id);

/** Clears away on this client what depends on an entity that has left its collection. Nothing of it is sent. */
export class CascadeRemoval {
  constructor(
    private readonly store: CascadeStore,
    /** The branch as the service knows it. */
    private readonly confirmedBranch: (id: string) => Attributes | undefined,
  ) {}

  /** Whatever the entity is. Its own removal has told of most of this; the rest arrived while an own edit hid it. */
  clearAwayAfter(entity: object): void {
    // A project needs both steps: the first leaves linked tasks in place, still naming the gone
    // board, and the second clears that name. Both rely on `#outlasts` giving the same answer for
    // a task.
    if (entity instanceof Project) {
      this.removeProjectRelatedEntities(entity);
      this.updateLinkedEntityTasks(entity);
    } else if (entity instanceof Paper) this.removePaperRelatedEntities(entity);
    else if (entity instanceof ProjectBoard) this.removeProjectBoardRelatedEntities(entity);
    else if (entity instanceof Discussion) this.removeDiscussionRelatedEntities(entity);
    else if (entity instanceof Task) this.#removeLostDependencies(entity);
  }

  /** On its board a dependency waits for the return of its tasks. Without a board and a task nobody hears of it any more. */
  #removeLostDependencies({ id }: Task): void {
    const [tasks, projects] = [this.store.getCollection('TASK'), this.store.getCollection('PROJECT')];
    // The task must have left its collection by now, since one end found there keeps the
    // dependency. With A gone, A→B stays as long as B or the project is there.
    const lost = [...this.store.getCollection('DEPENDENCY').filterByStartOrEndTask(id)].filter(
      ({ attributes: { projectId, predecessorTaskId, successorTaskId } }) =>
        !projects.get(projectId ?? '') && !tasks.get(predecessorTaskId) && !tasks.get(successorTaskId),
    );
    this.store.removeEntities('DEPENDENCY', idsOf(lost));
  }

  removeProjectBoardRelatedEntities(projectBoard: ProjectBoard): void {
    settle(() => {
      const items = this.store.getCollection('PROJECT_BOARD_ITEM').filterByProjectBoardId(projectBoard.id);
      this.store.removeEntities('PROJECT_BOARD_ITEM', idsOf(items));
      this.#removeBoardBelongings('PROJECT_BOARD', projectBoard, 'removeProjectBoardRelatedEntities');
    });
    console.log('EM: cleaned all project board related entities');
  }

  /** Some tasks stay; `updateLinkedEntityTasks` takes them off the board. */
  removeProjectRelatedEntities(project: Project): void {
    settle(() => {
      const groupIds = idsOf(this.store.getCollection('GROUP').filterByProjectId(project.id));
      console.log('EM: removeProjectRelatedEntities', { groupIds });
      this.store.removeEntities('GROUP', groupIds);
      const taskIds = idsOf(this.store.getCollection('TASK').filterByProjectId(project.id)).filter(
        (id) => !this.#outlasts(id, project),
      );
      console.log('EM: removeProjectRelatedEntities', { taskIds });
      this.store.removeEntities('TASK', taskIds);
      // The tasks have been taken out by now, which does no harm: what belongs to them is looked
      // up by id.
      this.removeTaskRelatedEntities({ taskIds });
      // Without their board nobody hears of them any more, whatever has become of their tasks.
      const dependencies = this.store.getCollection('DEPENDENCY').filterByProjectId(project.id);
      this.store.removeEntities('DEPENDENCY', idsOf(dependencies));
      this.#removeBoardBelongings('PROJECT', project, 'removeProjectRelatedEntities');
    });
    console.log('EM: cleaned all project related entities');
  }

  updateLinkedEntityTasks(project: Project): void {
    // The group is cleared too, since the board's groups are removed with it and the task would
    // name one that is gone.
    const patches = new PatchBuilder().update('projectId', null).update('groupId', null).getPatches();
    settle(() => {
      for (const entity of this.store.getCollection('TASK').filterByProjectId(project.id)) {
        if (this.#outlasts(entity.id, project)) this.store.updateEntity({ entity, patches, sendToServer: false });
      }
    });
  }

  removePaperRelatedEntities(paper: Paper): void {
    settle(() => {
      this.store.removeEntities('PAPER_ITEM', idsOf(this.store.getCollection('PAPER_ITEM').filterByPaperId(paper.id)));
      this.#removeBoardBelongings('PAPER', paper, 'removePaperRelatedEntities');
      const project = this.store.getCollection('PROJECT').getByParentBoardId(paper.id);
      // Leaves the callback, not the method: the closing log line is still written.
      if (!project) return;
      console.log('EM: removePaperRelatedEntities', { projectId: project.id });
      this.store.removeEntities('PROJECT', [project.id]);
    });
    console.log('EM: cleaned all paper related entities');
  }

  removeDiscussionRelatedEntities(discussion: Discussion): void {
    settle(() => {
      this.#removeMessages(discussion, 'removeDiscussionRelatedEntities');
      this.#removeMeetings('DISCUSSION', discussion.id, 'removeDiscussionRelatedEntities');
    });
    console.log('EM: cleaned all discussion related entities');
  }

  /**
   * The id of `task` is joined to `taskIds` when both are given. `done` is called last, also when
   * nothing was found to remove.
   */
  removeTaskRelatedEntities(
    { task, taskIds = [] }: { task?: Task; taskIds?: readonly string[] },
    done?: () => void,
  ): void {
    const ids = task ? [...taskIds, task.id] : [...taskIds];
    const gone = new Set(ids);
    const tasks = this.store.getCollection('TASK');
    // A task named in the call doesn't count as staying even if the collection still holds it, so
    // the call works before and after the removal of the tasks. With A given, A→B is kept while B
    // is in the collection, and goes when B is given too or isn't there.
    const stays = (id: string): boolean => !gone.has(id) && tasks.get(id) !== undefined;
    const dependencies = [...this.store.getCollection('DEPENDENCY')].filter(({ attributes }) => {
      const ends = [attributes.predecessorTaskId, attributes.successorTaskId];
      return ends.some((id) => gone.has(id)) && !ends.some(stays);
    });
    // The ids are gathered before the first removal, so no list depends on what an earlier step
    // took out. The inner names serve the log; `Object.values(...).flat()` turns `{ reminderIds:
    // ['r1', 'r2'] }` back into `['r1', 'r2']`.
    const related = {
      REMINDER: { reminderIds: idsOf(this.store.getCollection('REMINDER').filterByTaskIds(ids)) },
      DATE_REMINDER: { dateReminderIds: idsOf(this.store.getCollection('DATE_REMINDER').filterByEntityIds(ids)) },
      DEPENDENCY: { dependencyIds: idsOf(dependencies) },
      USER_TASK_DATA: { userTaskDataIds: idsOf(this.store.getCollection('USER_TASK_DATA').filterByTaskIds(ids)) },
    } as const;
    settle(() => {
      for (const kind of ['REMINDER', 'DATE_REMINDER', 'DEPENDENCY', 'USER_TASK_DATA'] as const) {
        console.log('EM: removeTaskRelatedEntities', related[kind]);
        this.store.removeEntities(kind, Object.values(related[kind]).flat());
      }
    });
    console.log('EM: cleaned all task related entities');
    done?.();
  }

  /**
   * Messages are found by the discussion's id and go before the discussion itself. A board without
   * a discussion still goes on to its folder and meetings.
   */
  #removeBoardBelongings(kind: BoardKind, board: ProjectBoard | Project | Paper, operation: string): void {
    const discussion = this.store.getCollection('DISCUSSION').getByParentId(board.id);
    console.log(`EM: ${operation}`, { discussionId: discussion?.id });
    if (discussion) {
      this.#removeMessages(discussion, operation);
      this.store.removeEntities('DISCUSSION', [discussion.id]);
    }
    const folder = this.store.getCollection('FOLDER').findByDocument(board);
    folder?.removeDocument(this.store, kind, board.id, false);
    this.#removeMeetings(kind, board.id, operation);
  }

  #removeMessages(discussion: Discussion, operation: string): void {
    const messages = this.store.getCollection('DISCUSSION_MESSAGE').filterByDiscussion(discussion.id);
    const discussionMessageIds = idsOf(messages);
    console.log(`EM: ${operation}`, { discussionMessageIds });
    this.store.removeEntities('DISCUSSION_MESSAGE', discussionMessageIds);
  }

  /**
   * The kind is matched along with the id, so the meetings of a board and those of its discussion
   * are separate lookups.
   */
  #removeMeetings(kind: BoardKind | 'DISCUSSION', id: string, operation: string): void {
    const meetings = this.store.getCollection('VIDEO_MEETING').filterByEntityTypeAndId(kind, id);
    const videoMeetingIds = idsOf(meetings);
    console.log(`EM: ${operation}`, { videoMeetingIds });
    this.store.removeEntities('VIDEO_MEETING', videoMeetingIds);
  }

  /** A deleted board leaves its members the tasks that a branch links to. Whoever was taken off it sees none any more. */
  #outlasts(taskId: string, project: Project): boolean {
    // Membership comes first: for someone who is off the board, a link doesn't save the task. With
    // no user in the store this check is passed over and the links alone decide.
    const { user } = this.store;
    if (user && !project.isUserMember(user.id)) return false;
    const branches = this.store.getCollection('PAPER_ITEM').filterByLinkedTaskId(taskId).models;
    // A link that was still on its way when somebody else deleted the board has come too late.
    return branches.some(({ id }) => this.store.isWithinOwnEdit || this.#isLinkConfirmed(id, taskId));
  }

  /**
   * Looks at the branch as confirmed, not as shown: the branch may have been found by a link that
   * was added here a moment ago. A branch without a confirmed record, or whose `linkedEntities` is
   * no list, confirms nothing.
   */
  #isLinkConfirmed(branchId: string, taskId: string): boolean {
    const links: unknown = this.confirmedBranch(branchId)?.['linkedEntities'];
    return Array.isArray(links) && links.some((link) => isRecord(link) && link['entityId'] === taskId);
  }
}
