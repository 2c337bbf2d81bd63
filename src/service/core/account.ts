import { getRandomAvatarPaletteId } from '../../shared/avatar_palette';
import { updatePatches } from '../../shared/derive/change';
import { projectDefaults } from '../../shared/protocol/fields/project';
import type { LegacyFeature, SignupStep } from '../../shared/protocol/fields/user';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import type { Core } from './core';
import { newUserFields, tellOwnName } from './people';
import type { Delivery } from './work';

export interface NewPerson {
  fullname: string;
  email: string;
  language?: string | undefined;
  signupStep: SignupStep | null;
}

/** Parts of the screens that show only to accounts which name them. Here every account does. */
export const legacyFeatures: LegacyFeature[] = ['SCHEDULE', 'URGENCY_LISTS', 'EFFORT', 'ALL_TASKS_USER_PICKER'];

/**
 * Gives a person who has just signed up a record, an inbox for planned tasks and a pulse. Whoever was invited before
 * finds everything that waits under the address.
 */
export function createPerson(core: Core, person: NewPerson): { userId: string; deliveries: Delivery[] } {
  const { fullname, email, language, signupStep } = person;
  const waiting = core.storage.findEntities({ name: 'USER.email', value: email })[0]?.id;
  const userId = waiting ?? core.environment.newId();
  const deliveries = core.change({ userId }, (work) => {
    const { now } = work.actor;
    const fields = {
      fullname,
      status: 'ACTIVE',
      signupStep,
      legacyFeatures,
      lastActiveAt: now,
      ...(language && { language }),
    } as const;
    if (waiting) {
      tellOwnName(work, work.update('USER', userId, updatePatches(fields), { isWhole: true }));
      const inviters = work.linked('USER.contact', userId).map(({ _id }) => _id);
      core.storage.writeRecord('inviters', userId, JSON.stringify(inviters));
      for (const _id of inviters) {
        const current = new PatchBuilder().updateByObject('contacts', { userId }, 'status', 'CURRENT').getPatches();
        work.update('USER', _id, current, { isWhole: true });
      }
    } else {
      const avatarPalette = getRandomAvatarPaletteId();
      work.create('USER', { ...newUserFields({ email, avatarPalette, ...fields }), _id: userId });
    }
    const member = { userId, addedBy: userId, addedAt: now };
    work.create('PROJECT', {
      ...projectDefaults(),
      name: 'Inbox',
      type: 'INBOX',
      members: [{ ...member, _id: work.environment.newId(), permissionGroup: 'ADMIN' }],
      createdBy: userId,
      ownerUserId: userId,
    });
    work.create('DISCUSSION', {
      type: 'PULSE',
      name: '',
      members: [member],
      createdBy: userId,
      avatarUrl: null,
      avatarPalette: null,
      attachments: [],
      lastSeenDiscussionMessageCreatedAts: {},
    });
  });
  return { userId, deliveries };
}
