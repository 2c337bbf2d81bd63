import type { HostBridge } from '../../shared/bridge/host_bridge';

/*
 * What stands between the simulation and one evaluation of the engine. Nothing of the page is imported here, so that the
 * programs outside it can read these types.
 */

export type StoreBridge = Pick<
  HostBridge,
  | 'storeLoad'
  | 'storeRead'
  | 'storeFind'
  | 'storeFindOne'
  | 'storeUpdate'
  | 'storeInsert'
  | 'storeRemove'
  | 'protectText'
  | 'unprotectText'
>;

/** One database of a machine's disk: it outlives the program that wrote it. */
export interface MemoryDisk extends StoreBridge {
  documents(name: string): Record<string, unknown>[];
}

export interface HeldRecord {
  kind: string;
  record: Readonly<Record<string, unknown>>;
}

/** One start of the program, without its screens. */
export interface SimulatedClient {
  /** From the stores and the service to a run that goes on by itself. Signs in with the token when nobody is. */
  start(token: string): Promise<void>;
  /** Makes one random edit. Answers what it was, or nothing when there was nothing to do it with. */
  edit(): string | undefined;
  /** Takes back a deletion of all members of a category. Answers the ids that must be there afterwards. */
  emptyCategory(): string[];
  /** Everything that is shown. */
  held(): HeldRecord[];
  /** What still waits; empty once this client is in step. */
  waiting(): string[];
  /** The boards that are held in full. */
  loadedBoards(): { projectIds: string[]; paperIds: string[]; projectBoardIds: string[] };
  /** The person is signed out without having asked for it, and signs in again. */
  signInAgain(token: string): Promise<void>;
  /** Ends as the program does when its window is closed. */
  close(): Promise<void>;
}

export interface Engine {
  createClient(random: () => number): SimulatedClient;
  /** Each request is carried out by a step; it may be told to fail. */
  createDisk(
    later: (step: () => void) => void,
    failureOf: (operation: keyof StoreBridge) => Error | undefined,
  ): MemoryDisk;
  /** The attributes that a client gives an entity with this record. */
  shownAs(kind: string, record: object): Record<string, unknown>;
}
