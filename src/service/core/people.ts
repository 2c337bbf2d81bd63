import { getRandomAvatarPaletteId } from '../../shared/avatar_palette';
import { contactPatches } from '../../shared/derive/user';
import { userDefaults, type UserFields } from '../../shared/protocol/fields/user';
import { type Entity, held } from './entity';
import { invalid } from './refusal';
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
    .replaceAll(/\p{Default_Ignorable_Code_Point}/gu, '')
    .toLowerCase();
  return email.length <= 254 && /^[^\s@<>"]+@[^\s@<>"]+\.[^\s@<>".]+$/.test(email) ? email : undefined;
}

export const timeZoneOf = (work: Work, userId = work.actor.userId): string =>
  work.find('USER', userId)?.timezone ?? 'UTC';

/** Makes two people contacts of each other. The record reaches each side before the contact that names it. */
export function acquaint(work: Work, userId: string, otherId: string): void {
  for (const [id, contactId] of [
    [userId, otherId],
    [otherId, userId],
  ] as const) {
    const user = work.find('USER', id);
    const contact = work.find('USER', contactId);
    if (!user || !contact || id === contactId) continue;
    const status = contact.status === 'PENDING' ? 'PENDING' : 'CURRENT';
    const patches = contactPatches(user, { userId: contactId, status });
    if (patches.length === 0) continue;
    work.show(held('USER', contact), [id]);
    work.update('USER', id, patches, { isWhole: true });
  }
}

/** The person behind an address: somebody without an account waits as a pending one. Both become contacts. */
export function personByEmail(work: Work, address: unknown, fullname: unknown): Entity<'USER'> {
  const email = emailOf(address);
  if (!email) throw invalid('email');
  const [known] = [typedEmailOf(address), email].flatMap((form) => work.linked('USER.email', form));
  const name = typeof fullname === 'string' ? fullname.trim().slice(0, 127) : '';
  const person =
    known ??
    work.create(
      'USER',
      newUserFields({
        email,
        fullname: name || (email.split('@')[0] ?? email),
        avatarPalette: getRandomAvatarPaletteId(),
      }),
    );
  acquaint(work, work.actor.userId, person._id);
  return work.require('USER', person._id);
}
