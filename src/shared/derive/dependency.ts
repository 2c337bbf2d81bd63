/*
 * Builds a graph of tasks from the links and the new one, and splits it into strongly connected
 * components, in which each task can be reached from each other one.
 */
import type { DependencyFields } from '../protocol/fields/dependency';
import { tarjan } from '../tarjan/tarjan';

type Link = Readonly<Pick<DependencyFields, 'predecessorTaskId' | 'successorTaskId'>>;

interface TaskVertex {
  taskId: string;
  successors: TaskVertex[];
}

/** Whether a task would depend on itself through the new link. Loops that are there without it don't count. */
export function closesLoop(links: Iterable<Link>, added: Link): boolean {
  const { predecessorTaskId, successorTaskId } = added;
  if (predecessorTaskId === successorTaskId) return true;
  const vertices = new Map<string, TaskVertex>();
  const vertexOf = (taskId: string): TaskVertex => {
    const held = vertices.get(taskId);
    // One vertex object for each id: `includes` below compares by identity.
    if (held) return held;
    const vertex = { taskId, successors: [] };
    vertices.set(taskId, vertex);
    return vertex;
  };
  for (const link of [...links, added]) {
    vertexOf(link.predecessorTaskId).successors.push(vertexOf(link.successorTaskId));
  }
  const ends = [vertexOf(predecessorTaskId), vertexOf(successorTaskId)];
  // The new link leads from its predecessor to its successor, so both share a component just when
  // a way leads back.
  return tarjan([...vertices.values()]).some((component) => ends.every((end) => component.includes(end)));
}
