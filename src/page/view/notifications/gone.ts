import { readDraft, writeDraft } from '../../base/cache/drafts';

// What a notification names may have been deleted. The service is asked for it once, not at each opening of the panel.

const name = 'gone of notifications';
const mostKept = 200;

const read = (userId: string | undefined): string[] => readDraft(userId, name).split(' ').filter(Boolean);

/** By notification: a later one about the same thing asks anew, for it may have been restored or shared again. */
export const isKnownGone = (userId: string | undefined, notificationId: string, id: string): boolean =>
  read(userId).includes(`${notificationId}/${id}`);

export function noteGone(userId: string | undefined, notificationId: string, id: string): void {
  const known = new Set([...read(userId), `${notificationId}/${id}`]);
  writeDraft(userId, name, [...known].slice(-mostKept).join(' '));
}
