import { updatePatch } from '../../shared/derive/change';
import { defaultPermissions } from '../../shared/derive/permissions';
import { userDefaults, type UserFields } from '../../shared/protocol/fields/user';
import type { CommonFields } from '../../shared/protocol/kinds';
import type { Patch } from '../../shared/protocol/patch';
import type { Entity, Held } from './entity';
import { permissionsFor } from './rights';
import { type Lookup, sharesPlace } from './sight';

/** What people are told of somebody whom they don't know. */
const nameAndPicture = [
  'fullname',
  'status',
  'avatarUrl',
  'avatarPalette',
] as const satisfies readonly (keyof UserFields)[];

/** What else people see of each other. */
const forAcquaintances = [
  'email',
  'jobTitle',
  'lastActiveAt',
  'presenceStatusType',
  'presenceStatusText',
  'presenceStatusClearType',
  'presenceStatusClearAt',
] as const satisfies readonly (keyof UserFields)[];

const publicFields = [...nameAndPicture, ...forAcquaintances];

const commonNames = [
  '_id',
  'version',
  'createdAt',
  'deleted',
  'deletedBy',
  'deletedAt',
] as const satisfies readonly (keyof CommonFields)[];

/** Another person's record: its version never rises for those who don't see all of it. */
const publicUser = (user: Entity<'USER'>): object => ({
  ...Object.fromEntries([...commonNames, ...publicFields].map((name) => [name, user[name]])),
  version: 1,
});

const nobody = userDefaults();

/**
 * How texts that many read name somebody. Until people sign up, their name was given by others or is a part of their address: that is
 * not for everybody.
 */
export const openNameOf = ({ status, fullname }: Entity<'USER'>): string =>
  status === 'PENDING' ? 'Invited person' : fullname;

/** Whoever was given somebody's address may read a part of it. */
export const nameByAddress = ({ status, email, fullname }: Entity<'USER'>): string =>
  status === 'PENDING' ? email.replace(/@.*/, '') : fullname;

/**
 * Only those read a given name who share a board or chat with the person, and whoever takes a picture for them. A stranger's record
 * comes without the address.
 */
export function nameFor(lookup: Lookup, user: Entity<'USER'>, readerId: string): string {
  if (user.status !== 'PENDING') return user.fullname;
  const { rendersFor } = lookup.find('USER', readerId) ?? {};
  if (sharesPlace(lookup, rendersFor ?? readerId, user._id)) return user.fullname;
  return user.email ? nameByAddress(user) : openNameOf(user);
}

/** As a stranger sees them. */
export const asStranger = (user: Entity<'USER'>): Entity<'USER'> => ({
  ...user,
  ...Object.fromEntries(forAcquaintances.map((name) => [name, nobody[name]])),
});

/** What somebody is told of a person who was a stranger so far. */
export const acquaintingPatches = (user: Entity<'USER'>): Patch[] =>
  (['fullname', ...forAcquaintances] as const).map((name) => updatePatch(name, user[name]));

/** The same for everybody, and so not stored with anybody. */
const ownerPermissions = defaultPermissions();

/** The entity as it goes out to this reader. */
export function seenBy(lookup: Lookup, one: Held, userId: string): object {
  if (one.kind === 'USER') {
    const { entity } = one;
    if (entity._id === userId) return { ...entity, defaultPermissions: ownerPermissions };
    return { ...publicUser(entity), fullname: nameFor(lookup, entity, userId) };
  }
  const permissions = permissionsFor(one, userId);
  return permissions ? { ...one.entity, permissions } : one.entity;
}

/** What of a change of somebody's record others are told. */
export const publicUserPatches = (user: Entity<'USER'>, patches: readonly Patch[]): Patch[] =>
  publicFields
    .filter((name) => patches.some(({ path }) => path.split('/')[1] === name))
    .map((name) => updatePatch(name, user[name]));
