/** The successor cannot begin before the predecessor has ended. */
export interface DependencyFields {
  createdBy: string;
  projectId: string;
  predecessorTaskId: string;
  successorTaskId: string;
}
