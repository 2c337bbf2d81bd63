/** A task that its owner named as the most important one to get done. */
export interface FrogFields {
  taskId?: string;
  completedAt: string | null;
  /** May be another user than the owner. */
  completedBy: string | null;
  createdBy?: string;
}
