import type { Engine } from '../../src/page/simulation/machine';
import type { Held } from '../../src/service/core/entity';
import { seenBy } from '../../src/service/core/presented';
import { readersOf, sightOf } from '../../src/service/core/sight';
import type { Work } from '../../src/service/core/work';
import { isEqual, isRecord } from '../../src/shared/json';
import { entityKinds, payloadKeys } from '../../src/shared/protocol/kinds';
import type { Machine } from './machine';
import type { SimulatedService } from './service';

/** People are known from many places, and what happened to a task stays known to those who were told. */
function maySee(work: Work, one: Held, userId: string): boolean {
  if (one.kind === 'USER' || one.kind === 'TASK_FEED_ITEM') return true;
  return sightOf(work, one, userId) === 'yes';
}

/** Nobody is told what changes in the history of a task that they don't see at that time, even if they see it again. */
const hasHeardOf = ({ told }: SimulatedService, userId: string, { _id, version }: Held['entity']): boolean =>
  version === 1 ||
  told.some(
    (one) => one.userId === userId && one.text.includes(`"id":"${_id}"`) && one.text.includes(`"version":${version}`),
  );

type Entry = Readonly<Record<string, unknown>>;
type Entities = Map<string, { kind: string; record: Entry }>;

/** What the service doesn't tell to everybody alike, and what a client notes only in memory. */
const uncompared = new Set(['permissions', 'updatedBy', 'schedule']);
/** Of a board that somebody only knows by a task on a map. */
const untoldByMap = ['lastUpdatedAt', 'lastUpdatedBy'];
const contactStamps = [
  'lastInteractedAt',
  'receivedLastUpdatedAt',
  'receivedLastViewedAt',
  'sentLastUpdatedAt',
  'sentLastViewedAt',
];

const comesWithTasks = new Set(['TASK', 'GROUP', 'PROJECT', 'REMINDER', 'DATE_REMINDER', 'DEPENDENCY']);

/** Whose reminder or dependency it is. */
const tasksOf = ({ taskId, entityId, predecessorTaskId, successorTaskId }: Entry): string[] =>
  [taskId, entityId, predecessorTaskId, successorTaskId].filter((id) => typeof id === 'string');

/** Where a client that is in step holds something else than the service, in memory or on its disk. */
export function differences(machine: Machine, service: SimulatedService, engine: Engine): string[] {
  const { client, userId, name } = machine;
  if (!client) return [`${name} does not run`];
  const faults: string[] = [];
  const { core } = service;
  const work = core.work({ userId });
  const shown: Entities = new Map(client.held().map(({ kind, record }) => [String(record['_id']), { kind, record }]));

  const boards = client.loadedBoards();
  const given = entitiesIn(core.init({ userId }, boards).join(''));
  const givenBesideMaps = entitiesIn(core.init({ userId }, { ...boards, paperIds: [] }).join(''));
  for (const [id, { kind, record }] of given) {
    // Screens ask for the history that they lack, and for tasks on a map that stand on a board of others, with what comes with these.
    const isAskedFor =
      kind === 'TASK_FEED_ITEM' ||
      (comesWithTasks.has(kind) && !givenBesideMaps.has(id) && !tasksOf(record).some((task) => shown.has(task)));
    if (!shown.has(id) && !isAskedFor) faults.push(`${name} lacks ${kind} ${id}`);
  }
  for (const [id, { kind, record }] of shown) {
    const one = work.get(id);
    if (!one || one.entity.deleted) faults.push(`${name} still shows ${kind} ${id}`);
    else if (!given.has(id) && !maySee(work, one, userId)) faults.push(`${name} may not see ${kind} ${id}`);
    else if (one.kind === 'TASK_FEED_ITEM' && !hasHeardOf(service, userId, one.entity)) continue;
    // Of somebody whom the person no longer knows, or never did, no changes are told.
    else if (one.kind === 'USER' && id !== userId && !given.get(id)?.record['email']) continue;
    else {
      const untold = one.kind === 'PROJECT' && !readersOf(work, one).includes(userId) ? untoldByMap : [];
      const truth = compared(engine.shownAs(kind, seenBy(work, one, userId)), untold);
      faults.push(...between(`${name} ${kind} ${id}`, compared(record, untold), truth));
    }
  }
  for (const kind of machine.disk.isTrusted ? entityKinds : []) {
    const stored = new Map(machine.disk.documents(kind).map((record) => [String(record['_id']), record]));
    for (const id of stored.keys()) if (!shown.has(id)) faults.push(`${name} has ${kind} ${id} on disk only`);
    for (const [id, { record, kind: shownKind }] of shown) {
      if (shownKind !== kind) continue;
      const onDisk = stored.get(id);
      if (!onDisk) faults.push(`${name} has ${kind} ${id} not on disk`);
      else
        faults.push(...between(`${name} disk ${kind} ${id}`, compared(engine.shownAs(kind, onDisk)), compared(record)));
    }
  }
  return faults;
}

function between(what: string, has: Entry, should: Entry): string[] {
  return [...new Set([...Object.keys(has), ...Object.keys(should)])]
    .filter((name) => !isEqual(has[name], should[name]))
    .map((name) => `${what} ${name}: ${JSON.stringify(has[name])} instead of ${JSON.stringify(should[name])}`);
}

function compared(record: Entry, untold: readonly string[] = []): Entry {
  const entries = Object.entries(JSON.parse(JSON.stringify(record)) as Entry).filter(
    ([name]) => !uncompared.has(name) && !untold.includes(name),
  );
  return Object.fromEntries(entries.map(([name, value]) => [name, name === 'contacts' ? withoutStamps(value) : value]));
}

const withoutStamps = (contacts: unknown): unknown =>
  Array.isArray(contacts)
    ? contacts
        .filter(isRecord)
        .map((contact) => Object.fromEntries(Object.entries(contact).filter(([name]) => !contactStamps.includes(name))))
    : contacts;

function entitiesIn(text: string): Entities {
  const answer = JSON.parse(text) as Entry;
  const entities: Entities = new Map();
  for (const kind of entityKinds) {
    const { one, many } = payloadKeys[kind];
    const list: unknown = answer[many];
    for (const record of [answer[one], ...(Array.isArray(list) ? (list as unknown[]) : [])].filter(isRecord)) {
      entities.set(String(record['_id']), { kind, record });
    }
  }
  return entities;
}
