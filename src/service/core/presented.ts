import { updatePatch } from '../../shared/derive/change';
import { defaultPermissions } from '../../shared/derive/permissions';
import { userDefaults, type UserFields } from '../../shared/protocol/fields/user';
import type { CommonFields } from '../../shared/protocol/kinds';
import type { Patch } from '../../shared/protocol/patch';
import type { Entity, Held } from './entity';
import { permissionsFor } from './rights';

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

/** As a stranger sees them. */
export const asStranger = (user: Entity<'USER'>): Entity<'USER'> => ({
  ...user,
  ...Object.fromEntries(forAcquaintances.map((name) => [name, nobody[name]])),
});

/** What somebody is told of a person who was a stranger so far. */
export const acquaintingPatches = (user: Entity<'USER'>): Patch[] =>
  forAcquaintances.map((name) => updatePatch(name, user[name]));

/** The same for everybody, and so not stored with anybody. */
const ownerPermissions = defaultPermissions();

/** The entity as it goes out to this reader. */
export function seenBy(one: Held, userId: string): object {
  if (one.kind === 'USER') {
    return one.entity._id === userId ? { ...one.entity, defaultPermissions: ownerPermissions } : publicUser(one.entity);
  }
  const permissions = permissionsFor(one, userId);
  return permissions ? { ...one.entity, permissions } : one.entity;
}

/** What of a change of somebody's record others are told. */
export const publicUserPatches = (user: Entity<'USER'>, patches: readonly Patch[]): Patch[] =>
  publicFields
    .filter((name) => patches.some(({ path }) => path.split('/')[1] === name))
    .map((name) => updatePatch(name, user[name]));
