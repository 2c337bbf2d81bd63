import { getRandomAvatarPaletteId } from '../../shared/avatar_palette';
import { updatePatch } from '../../shared/derive/change';
import { missingIn } from '../../shared/missing_in';
import { userDefaults, type UserFields } from '../../shared/protocol/fields/user';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { type Entity, held } from './entity';
import { asStranger, openNameOf, seenBy } from './presented';
import { invalid } from './refusal';
import { memberIds, teamMates } from './sight';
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

type Place = Parameters<typeof memberIds>[0];

/** Whoever comes to share a board or chat with somebody they know reads the name that others have given to that person. */
export function tellGivenNames(work: Work, before: Place | undefined, after: Place): void {
  if (before?.members === after.members) return;
  const tell = (id: string, readerId: string): void => {
    const user = work.find('USER', id);
    if (!user || openNameOf(user) === user.fullname) return;
    work.tell([readerId], 'UPDATE_ENTITY', { type: 'USER', id, patches: [updatePatch('fullname', user.fullname)] });
  };
  const members = memberIds(after);
  for (const addedId of missingIn(before && memberIds(before), members)) {
    const contacts = memberIds({ members: work.find('USER', addedId)?.contacts ?? [] });
    const known = new Set([...contacts, ...teamMates(work, addedId)]);
    // All others get the record only now.
    for (const id of members.filter((member) => member !== addedId && known.has(member))) {
      tell(id, addedId);
      tell(addedId, id);
    }
  }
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
