/** One person's emoji on an entity. */
export interface ReactionEntry {
  addedBy: string;
  emoji: string;
  addedAt: string;
}
