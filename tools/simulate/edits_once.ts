import type { Machine } from './machine';
import type { SimulatedService } from './service';

type Entry = Readonly<Record<string, unknown>>;

/** Messages that a client had stored, but that never reached the service. */
export const unkeptPromises = ({ name, userId, disk }: Machine, { storage }: SimulatedService): string[] =>
  [...disk.promisedMessageIds]
    .filter((id) => storage.readRecord('result', `${userId}/${id}`) === undefined)
    .map((id) => `${name} lost its message ${id}`);

/** Edits that the service has accepted, but not made as often as they were sent. Those that others could make alike are left out. */
export function repeatedEdits({ received, told, storage }: SimulatedService): string[] {
  const open = new Map<string, number>();
  const count = (userId: string, data: Entry, difference: number): void => {
    const edit = `${userId} ${String(data['id'])} ${JSON.stringify(data['patches'])}`;
    if (isUnique(edit)) open.set(edit, (open.get(edit) ?? 0) + difference);
  };
  for (const [key, { type, data }] of received) {
    const { status } = JSON.parse(storage.readRecord('result', key) ?? '{}') as Entry;
    if (type === 'UPDATE_ENTITY' && status === 200) count(key.split('/')[0] ?? '', data as Entry, 1);
  }
  for (const { userId, text } of told) {
    if (!text.includes('"type":"UPDATE_ENTITY"')) continue;
    const message = JSON.parse(text) as { data: Entry; clientId?: string; userId: string };
    // Others hear of it too; the one who made it counts.
    if (message.clientId !== undefined && message.userId === userId) count(userId, message.data, -1);
  }
  return [...open].flatMap(([edit, missing]) => (missing ? `the service made ${-missing} too many: ${edit}` : []));
}

/** Random texts stand in no other edit. */
const isUnique = (edit: string): boolean => /"t\d+-\d+"/.test(edit);
