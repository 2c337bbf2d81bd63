import type { DataFault } from './data_faults';

/** What the service prints for the program that has started it: each line is one of these in JSON. */
export type ServiceReport =
  | DataFault
  /** A portion of an earlier version's data has been carried over, and more is to come before it listens. */
  | { isUpgrading: true }
  /** It listens. */
  | { port: number };
