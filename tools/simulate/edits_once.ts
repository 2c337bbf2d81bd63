import { isSharedText } from '../../src/shared/protocol/kinds';
import type { Patch } from '../../src/shared/protocol/patch';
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
    // Texts that several write in are told as they were merged.
    const patches = (data['patches'] as readonly Patch[]).filter(({ path }) => !isSharedText(path.slice(1)));
    const edit = `${userId} ${String(data['id'])} ${JSON.stringify(patches)}`;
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

/** Words that somebody has written into notes, and that do not stand there once: nobody takes any away. */
export function lostWords({ received, storage }: SimulatedService): string[] {
  return [...received].flatMap(([key, { type, data }]) => {
    const { status } = JSON.parse(storage.readRecord('result', key) ?? '{}') as Entry;
    const { id, patches } = data as { id: string; patches?: readonly Patch[] };
    const written = patches?.find(({ path }) => path === '/richNotes');
    const stored = storage.readEntity(id);
    if (type !== 'UPDATE_ENTITY' || status !== 200 || !written || !stored) return [];
    const before = new Set(wordsOf(written.base));
    const now = wordsOf((JSON.parse(stored.text) as Entry)['richNotes']);
    return wordsOf(written.value)
      .filter((word) => !before.has(word) && now.filter((one) => one === word).length !== 1)
      .map((word) => `${word} is not once in the notes of ${id}: ${now.join(' ')}`);
  });
}

const wordsOf = (notes: unknown): string[] => (typeof notes === 'string' ? notes.split(/\s+/) : []);

/** Random texts stand in no other edit. */
const isUnique = (edit: string): boolean => /"t\d+-\d+"/.test(edit);
