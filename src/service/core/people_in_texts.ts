import { escapeHtml } from '../../shared/html_text';
import type { Patch } from '../../shared/protocol/patch';
import { textsIn } from '../../shared/protocol/shapes';
import { attributesOf } from './entity';
import { openNameOf } from './presented';
import type { Work } from './work';

/** As all writers mark a person in a text: a mention begins with "@". Behind a mark that is never closed stands more than a name. */
const marks = /(<entity type="USER" id="([^"<>]+)"[^<>]*>)(@?)[^<]*(?=<\/entity>)/g;
const isMarked = (value: unknown): boolean => textsIn(value).some((text) => text.includes('<entity type="USER"'));

type NameOf = (userId: string) => string | undefined;

/** With these names in the place of the written ones, which stay where there is none. */
export const withNames = (text: string, nameOf: NameOf): string =>
  text.replaceAll(marks, (whole, mark: string, id: string, at: string) => {
    const name = nameOf(id);
    return name === undefined ? whole : `${mark}${at}${escapeHtml(name)}`;
  });

const withNamesWithin = <T>(value: T, nameOf: NameOf): T =>
  JSON.parse(JSON.stringify(value), (_, member: unknown) =>
    typeof member === 'string' ? withNames(member, nameOf) : member,
  ) as T;

/** Until somebody signs up, texts name them in a way that is for everybody: clients show each reader the name that is theirs to know. */
const nameOfInvited =
  (work: Work): NameOf =>
  (id) => {
    const user = work.find('USER', id);
    return user?.status === 'PENDING' ? openNameOf(user) : undefined;
  };

/** A new record as it is stored. The plain text of a message would hold the names again. */
export function hideInvited(work: Work, record: Record<string, unknown>): void {
  if (!isMarked(record)) return;
  Object.assign(record, withNamesWithin(record, nameOfInvited(work)));
  if (isMarked(record['text'])) delete record['cleanText'];
}

/** The same for a change. */
export function withoutInvited(work: Work, patches: readonly Patch[]): readonly Patch[] {
  if (!isMarked(patches.map(({ value }) => value))) return patches;
  const isNamed = patches.some(({ path, value }) => path === '/text' && isMarked(value));
  return patches.map((patch) => {
    if (patch.path === '/cleanText' && isNamed) return { ...patch, value: undefined };
    return isMarked(patch.value) ? { ...patch, value: withNamesWithin(patch.value, nameOfInvited(work)) } : patch;
  });
}

/** Brings a text of an earlier version to the same, also where its people have signed up since. */
export function renewNames(work: Work, id: string): void {
  if (!work.storage.readEntity(id)?.text.includes('<entity type=\\"USER\\"')) return;
  const one = work.get(id);
  if (!one) return;
  const record = withNamesWithin(attributesOf(one.entity), (userId) => {
    const user = work.find('USER', userId);
    return user && openNameOf(user);
  });
  work.writeSilently(one, { ...record, ...(one.kind === 'DISCUSSION_MESSAGE' && { cleanText: undefined }) });
}
