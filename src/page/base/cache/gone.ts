import { readDraft, writeDraft } from './drafts';

// What a notification or a text names may have been deleted. The service is asked for it once, not each time that it is shown.

const name = 'gone entities';
const mostKept = 300;

const read = (userId: string | undefined): string[] => readDraft(userId, name).split(' ').filter(Boolean);

/** The key is the entity's id, or more than that for whoever wants to ask anew in another connection. */
export const isKnownGone = (userId: string | undefined, key: string): boolean =>
  'localStorage' in globalThis && read(userId).includes(key);

/** Answers whether the service's refusal means that the entity is gone. */
export function noteIfGone(userId: string | undefined, key: string, status: number | undefined): boolean {
  if (status !== 403 && status !== 404) return false;
  const known = new Set([...read(userId), key]);
  writeDraft(userId, name, [...known].slice(-mostKept).join(' '));
  return true;
}
