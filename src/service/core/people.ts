import { getRandomAvatarPaletteId } from '../../shared/avatar_palette';
import { updatePatch } from '../../shared/derive/change';
import { userDefaults, type UserFields } from '../../shared/protocol/fields/user';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { type Entity, held } from './entity';
import { asStranger, nameByAddress, seenBy } from './presented';
import { invalid } from './refusal';
import { memberIds, readersByMap, readersOfBoard, sharesPlace, teamMates } from './sight';
import type { Work } from './work';

/** What is written to a person's record when it is made; the rest comes with the account. */
export const newUserFields = (given: Partial<UserFields> & Pick<UserFields, 'fullname' | 'email'>): UserFields => ({
  ...userDefaults(),
  status: 'PENDING',
  ...given,
});

/** As it was typed. Earlier versions have kept addresses so. */
export const typedEmailOf = (value: unknown): string => (typeof value === 'string' ? value.trim().toLowerCase() : '');

/** The one form of an address, whatever signs it was typed with that look the same or like nothing; what can't be one is refused. */
export function emailOf(value: unknown): string | undefined {
  const email = typedEmailOf(value)
    .slice(0, 1000)
    .normalize('NFKC')
    .replaceAll(/[\p{Cc}\p{Cf}\p{Default_Ignorable_Code_Point}]/gu, '')
    .toLowerCase();
  return email.length <= 254 && /^[^\s@<>"]+@[^\s@<>"]+\.[^\s@<>".]+$/.test(email) ? email : undefined;
}

export const timeZoneOf = (work: Work, userId = work.actor.userId): string =>
  work.find('USER', userId)?.timezone ?? 'UTC';

/** Makes somebody and others contacts of each other. */
export function acquaint(work: Work, userId: string, otherIds: readonly string[]): void {
  const others = new Set(otherIds);
  others.delete(userId);
  addContacts(work, userId, [...others]);
  for (const id of others) addContacts(work, id, [userId]);
}

/** Tells name and picture to those of the readers who don't know the person otherwise, before they get what that person has made. */
export function introduce(work: Work, user: Entity<'USER'>, readers: readonly string[]): void {
  const known = work.acquaintances(user._id);
  const others = readers.filter((id) => id !== user._id && !known.has(id));
  // One message for all: with each of a hundred new branches it goes out again.
  const attributes = { ...seenBy(work, held('USER', asStranger(user)), '') };
  work.tell(others, 'CREATE_ENTITY', { type: 'USER', attributes, version: 1 });
}

type Place = Parameters<typeof memberIds>[0] & { deleted: boolean };

/**
 * Whoever comes to share a board or chat with somebody they know reads the name that others have given to that person, and no longer
 * once they share none. All others get the record only then, or look for it no more.
 */
export function tellGivenNames(work: Work, before: Place | undefined, after: Place): void {
  if (before?.members === after.members && before.deleted === after.deleted) return;
  const membersOf = (place: Place | undefined): Set<string> =>
    new Set(place?.deleted === false ? memberIds(place) : []);
  const [old, members] = [membersOf(before), membersOf(after)];
  const all = [...new Set([...old, ...members])];
  // Mostly only what is said of a member has changed.
  if (all.every((id) => old.has(id) && members.has(id))) return;
  for (const id of all) {
    const user = work.find('USER', id);
    if (!user || nameByAddress(user) === user.fullname) continue;
    const known = new Set([...memberIds({ members: user.contacts }), ...teamMates(work, id)]);
    for (const readerId of all.filter((other) => other !== id && known.has(other))) {
      const [shared, shares] = [old, members].map((ids) => ids.has(id) && ids.has(readerId));
      if (shared === shares || (shared && sharesPlace(work, readerId, id))) continue;
      const patches = [updatePatch('fullname', shares ? user.fullname : nameByAddress(user))];
      work.tell([readerId], 'UPDATE_ENTITY', { type: 'USER', id, patches });
    }
  }
}

/** Whoever was invited has a name of their own now: those who only visit their boards, or see a task of them, read that, too. */
export function tellOwnName(work: Work, { _id: id, fullname, status }: Entity<'USER'>): void {
  const known = work.acquaintances(id);
  const boards = (['PROJECT', 'PAPER', 'PROJECT_BOARD'] as const).flatMap((kind) => work.linked(`${kind}.member`, id));
  const byMap = work.linked('PROJECT.member', id).flatMap((board) => readersByMap(work, held('PROJECT', board)));
  const readers = new Set([...boards.flatMap((board) => readersOfBoard(work, board)), ...byMap]);
  const visitors = [...readers].filter((readerId) => readerId !== id && !known.has(readerId));
  const patches = [updatePatch('fullname', fullname), updatePatch('status', status)];
  work.tell(visitors, 'UPDATE_ENTITY', { type: 'USER', id, patches });
}

/** The records reach the person before the contacts that name them. */
function addContacts(work: Work, userId: string, contactIds: readonly string[]): void {
  const user = work.find('USER', userId);
  if (!user) return;
  const known = new Set(user.contacts.map((contact) => contact.userId));
  const builder = new PatchBuilder();
  for (const contactId of contactIds) {
    const contact = known.has(contactId) ? undefined : work.find('USER', contactId);
    if (!contact) continue;
    const status = contact.status === 'PENDING' ? 'PENDING' : 'CURRENT';
    builder.add('contacts', { userId: contactId, status }, { userId: contactId });
    work.show(held('USER', contact), [userId]);
  }
  const patches = builder.getPatches();
  if (patches.length) work.update('USER', userId, patches, { isWhole: true });
}

/** The person behind an address: somebody without an account waits as a pending one. */
export function personByEmail(work: Work, address: unknown, fullname: unknown): Entity<'USER'> {
  const email = emailOf(address);
  if (!email) throw invalid('email');
  const [known] = [typedEmailOf(address), email].flatMap((form) => work.linked('USER.email', form));
  const name = typeof fullname === 'string' ? fullname.trim().slice(0, 127) : '';
  return (
    known ??
    work.create(
      'USER',
      newUserFields({
        email,
        fullname: name || email.replace(/@.*/, ''),
        avatarPalette: getRandomAvatarPaletteId(),
      }),
    )
  );
}
