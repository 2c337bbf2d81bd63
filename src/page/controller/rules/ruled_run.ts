import type { EntityManager } from '../../sync/entity_manager';

/** What the rules need of a signed-in run. */
export interface RuledRun {
  readonly entityManager: EntityManager;
  readonly hasEnded: boolean;
  /** Runs at the end of the run. */
  own(end: () => void): unknown;
  /** Loads everything anew. */
  reInit(): void;
}
