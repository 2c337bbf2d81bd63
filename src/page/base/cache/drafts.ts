import { lasting } from './lasting';

const prefix = 'draft ';

/** What was typed and not yet sent, under a name of the input's choice. It survives a crash and ends at sign-out. */
export const readDraft = (userId: string | undefined, name: string): string => lasting.get(keyOf(userId, name)) ?? '';

/** Without a text the draft is forgotten, at once: after a crash the beginning of what was sent would stand beside all of it. */
export function writeDraft(userId: string | undefined, name: string, text: string | undefined): void {
  if (text) lasting.setSoon(keyOf(userId, name), text);
  else lasting.remove(keyOf(userId, name));
}

/** The names of all that this person has typed and not sent. */
export const listDrafts = (userId: string | undefined): string[] =>
  lasting.getKeys().flatMap((key) => (key.startsWith(keyOf(userId, '')) ? [key.slice(keyOf(userId, '').length)] : []));

/** Whoever signs in next begins anew: neither the last address nor a board that could not be opened is theirs. */
export function forgetSignedIn(userId: string | undefined, { keepsDrafts }: { keepsDrafts: boolean }): void {
  const isKept = (key: string): boolean =>
    key.startsWith(prefix) && (keepsDrafts || !key.startsWith(keyOf(userId, '')));
  for (const key of lasting.getKeys()) if (!isKept(key)) lasting.remove(key);
}

/** By person: nobody finds those of another who signs in after them. */
const keyOf = (userId: string | undefined, name: string): string => `${prefix}${userId ?? ''} ${name}`;
