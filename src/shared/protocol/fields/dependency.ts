/** The successor cannot begin before the predecessor has ended. */
export interface DependencyFields {
  createdBy: string;
  /** The board of the predecessor. */
  projectId: string;
  predecessorTaskId: string;
  successorTaskId: string;
}
