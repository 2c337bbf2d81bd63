import type { Machine } from './machine';
import type { SimulatedService } from './service';

type Entry = Readonly<Record<string, unknown>>;

/** Messages that a client had stored, but that never reached the service. */
export const unkeptPromises = ({ name, userId, disk }: Machine, { storage }: SimulatedService): string[] =>
  [...disk.promisedMessageIds]
    .filter((id) => storage.readRecord('result', `${userId}/${id}`) === undefined)
    .map((id) => `${name} lost its message ${id}`);

/** Edits that the service has accepted, but not made exactly once. Those that others could make alike are left out. */
export function repeatedEdits({ received, told, storage }: SimulatedService): string[] {
  const counts = new Map<string, number>();
  for (const { userId, text } of told) {
    if (!text.includes('"type":"UPDATE_ENTITY"')) continue;
    const { data, clientId } = JSON.parse(text) as { data: Entry; clientId?: string };
    const key = clientId === undefined ? '' : `${userId} ${editOf(data)}`;
    counts.set(key, (counts.get(key) ?? 0) + 1);
  }
  return [...received].flatMap(([key, { type, data }]) => {
    const result = JSON.parse(storage.readRecord('result', key) ?? '{}') as Entry;
    const edit = editOf(data as Entry);
    if (type !== 'UPDATE_ENTITY' || result['status'] !== 200 || !isUnique(edit)) return [];
    const count = counts.get(`${key.split('/')[0]} ${edit}`) ?? 0;
    return count === 1 ? [] : `the service made ${count} times: ${edit}`;
  });
}

const editOf = ({ id, patches }: Entry): string => `${String(id)} ${JSON.stringify(patches)}`;

/** Random texts stand in no other edit. */
const isUnique = (edit: string): boolean => /"t\d+-\d+"/.test(edit);
