/*
 * Gives the texts for permission groups, visibilities and the default rights of members. Each
 * table maps a key to a function that asks for the translation, and `labelOf` turns a table into a
 * lookup that calls that function anew each time. Two guards test plain strings against the same
 * tables, so what they accept has a label.
 */
import { i18n } from '../../shared/i18n/current';
import type {
  DefaultPermissionGroupAddMember,
  DefaultPermissionGroupDeleteEntity,
  Visibility,
} from '../../shared/protocol/fields/entries';
import type { ProjectPermissionGroup } from '../../shared/protocol/fields/project';

// The texts are asked for when they are shown: the language is known only after these modules are loaded.
const permissionGroups: Record<ProjectPermissionGroup, () => string> = {
  ADMIN: () => i18n.getSingular('Admin'),
  DEFAULT: () => i18n.getSingular('Member'),
  READ_ONLY: () => i18n.getSingular('Read Only'),
  ASSIGNED_TASKS: () => i18n.getSingular('Assigned Tasks'),
};

/**
 * The `Record` type demands an entry for each member of the union, so a new visibility without a
 * text here fails the type check.
 */
const visibilities: Record<Visibility, () => string> = {
  PRIVATE: () => i18n.getSingular('Private'),
  PUBLIC: () => i18n.getSingular('Public'),
};

const deleteEntities: Record<DefaultPermissionGroupDeleteEntity, () => string> = {
  YES: () => i18n.getSingular('Members can delete everything'),
  CREATED_BY: () => i18n.getSingular('Members can delete what they created'),
  NO: () => i18n.getSingular('Members cannot delete anything'),
};

const addMembers: Record<DefaultPermissionGroupAddMember, () => string> = {
  YES: () => i18n.getSingular('Members can add members'),
  NO: () => i18n.getSingular('Only admins can add members'),
};

const labelOf =
  <K extends string>(labels: Record<K, () => string>, fault: string) =>
  (key: K): string => {
    // Own keys only, so that an inherited name such as `toString` is refused too. An unknown key
    // throws with its value at the end: 'TEAM' gives 'No visibility label defined for
    // visibility=TEAM'.
    if (!Object.hasOwn(labels, key)) throw new Error(`${fault}${key}`);
    return labels[key]();
  };

export const getPermissionGroupLabel = labelOf(
  permissionGroups,
  'No permission group label defined for permissionGroup=',
);
/**
 * Narrows the type as well, so a string that passes can go straight to `getPermissionGroupLabel`
 * without throwing.
 */
export const isPermissionGroup = (key: string): key is ProjectPermissionGroup => Object.hasOwn(permissionGroups, key);
export const isVisibility = (key: string): key is Visibility => Object.hasOwn(visibilities, key);
export const getVisibilityLabel = labelOf(visibilities, 'No visibility label defined for visibility=');
export const getDefaultPermissionGroupDeleteEntityLabel = labelOf(
  deleteEntities,
  'No permission group delete entity label defined for permissionGroupDeleteEntity=',
);
export const getDefaultPermissionGroupAddMemberLabel = labelOf(
  addMembers,
  'No permission group add member label defined for permissionGroupAddMember=',
);
