/*
 * Finds the links between tasks by project or by task through indexes, and tells whether a new
 * link would close a loop. The loop check takes its links from the index by project, so it sees
 * those of one project only.
 */
import { closesLoop } from '../../shared/derive/dependency';
import { Collection } from '../base/halvoran/collection';
import type { Dependency } from '../model/dependency';

export class CollectionDependency extends Collection<Dependency> {
  protected override get indexRules() {
    return indexRules;
  }

  filterByProjectId(projectId: string): this {
    return this.result(this.indexed('projectId', projectId));
  }

  filterByPredecessorTaskId(taskId: string): this {
    return this.result(this.indexed('predecessorTaskId', taskId));
  }

  filterBySuccessorTaskId(taskId: string): this {
    return this.result(this.indexed('successorTaskId', taskId));
  }

  /** The links at either end of which the task stands. */
  filterByStartOrEndTask(taskId: string): this {
    return this.result(this.indexed('task', taskId));
  }

  /** Whether the link would make a task of the board depend on itself. A link that is to be replaced can be set aside. */
  checkCreatingCyclicDependency({
    predecessorTaskId,
    successorTaskId,
    projectId,
    ignoreDependencyId,
  }: {
    predecessorTaskId: string;
    successorTaskId: string;
    projectId: string | null;
    ignoreDependencyId?: string;
  }): boolean {
    // Without a project there are no held links to compare with, and the new one is judged alone.
    const held = projectId === null ? [] : this.indexed('projectId', projectId);
    // When a link from B to A is to be turned into one from A to B, the old one has to be left
    // out, or the two would form a loop.
    const links = held.filter(({ id }) => id !== ignoreDependencyId).map(({ attributes }) => attributes);
    return closesLoop(links, { predecessorTaskId, successorTaskId });
  }
}

type Attributes = Dependency['attributes'];

const indexRules = {
  projectId: { reads: ['projectId'], keysOf: ({ projectId }: Attributes) => [projectId] },
  predecessorTaskId: {
    reads: ['predecessorTaskId'],
    keysOf: ({ predecessorTaskId }: Attributes) => [predecessorTaskId],
  },
  successorTaskId: { reads: ['successorTaskId'], keysOf: ({ successorTaskId }: Attributes) => [successorTaskId] },
  task: {
    reads: ['predecessorTaskId', 'successorTaskId'],
    // A link from A to B is filed under both tasks, so one lookup of A or of B finds it.
    keysOf: ({ predecessorTaskId, successorTaskId }: Attributes) => [predecessorTaskId, successorTaskId],
  },
} as const;
