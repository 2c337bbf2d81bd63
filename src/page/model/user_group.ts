/*
 * Models a team: its start values, the label of its visibility, and several views of its one
 * `members` list. Most views keep the list's own order; `getSortedMembers` sorts it, and
 * `getPulseSortedMembers` filters it by the pulse found in the entity store and leaves the order
 * to `inPulseOrder`. The variants that return ids run the matching view through `userIdsOf`. The
 * methods only read; none of them changes the record.
 */
import { containsSubString } from '../base/text/util';
import { type AvatarPalette, getPalette, getRandomAvatarPaletteId } from '../../shared/avatar_palette';
import { i18n } from '../../shared/i18n/current';
import {
  UserGroupVisibilities,
  type UserGroupFields,
  type UserGroupMember,
  type UserGroupVisibility,
} from '../../shared/protocol/fields/user_group';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { sortedByKey } from '../base/halvoran/collection';
import { Model } from '../base/halvoran/model';
import type { EntityStore } from '../collection/entities';
import { inPulseOrder } from './pulse_order';

/**
 * A function rather than a constant, so that each team gets a `members` array and a random palette
 * of its own.
 */
const defaults = (): UserGroupFields => ({
  name: '',
  avatarUrl: null,
  avatarPalette: getRandomAvatarPaletteId(),
  visibility: 'MEMBERS',
  members: [],
});

const userIdsOf = (members: readonly UserGroupMember[]): string[] => members.map(({ userId }) => userId);

/** A team: people who are mentioned, invited and followed together. */
export class UserGroup extends Model<UserGroupFields> {
  static readonly Visibilities = UserGroupVisibilities;
  static readonly VisibilityLabel: Readonly<Record<UserGroupVisibility, string>> = {
    MEMBERS: 'Group Members Only',
    PLAN_MEMBERS: 'All Zuvo Plan Members',
  };

  static GetVisibilityLabel(this: void, visibility: string): string {
    const labels: Readonly<Record<string, string>> = UserGroup.VisibilityLabel;
    // Without the check for own keys, a name such as `constructor` would find an inherited
    // function and slip past the error below.
    const label = Object.hasOwn(labels, visibility) ? labels[visibility] : undefined;
    if (label === undefined) throw new Error(`No visibility label defined for visibility=${visibility}`);
    return i18n.getSingular(label);
  }

  constructor(attributes: Partial<EntityRecord<'USER_GROUP'>> = {}) {
    super('USER_GROUP', defaults(), attributes);
  }

  getNumMembers(): number {
    return this.get('members').length;
  }

  getMentionName(): string {
    return `@${this.get('name')}`;
  }

  getMemberUserIds(): string[] {
    return userIdsOf(this.get('members'));
  }

  /**
   * An undefined id equals no member's string id and gives false.
   */
  isUserMember(userId: string | undefined): boolean {
    return this.get('members').some((member) => member.userId === userId);
  }

  /** The creator first, then the others as they came. */
  getSortedMembers(): UserGroupMember[] {
    const isCreator = ({ userId }: UserGroupMember): boolean => userId === this.get('createdBy');
    // The empty key sorts before any timestamp, which is what brings the creator to the front; the
    // others follow by `addedAt`.
    return sortedByKey(this.get('members'), (member) => (isCreator(member) ? '' : member.addedAt));
  }

  getSortedMemberUserIds(): string[] {
    return userIdsOf(this.getSortedMembers());
  }

  /** The members who share the pulse, as its lists show them; all members while there is no pulse. */
  getPulseSortedMembers(entityManager: EntityStore): UserGroupMember[] {
    // Only the first pulse in the store counts, should there be several.
    const pulse = entityManager.getCollection('DISCUSSION').filterByType('PULSE').first();
    if (!pulse) return this.getSortedMembers();
    const sharing = new Set(pulse.get('members').map(({ userId }) => userId));
    // The signed-in user stays in the result even if the pulse doesn't list them. Without a
    // signed-in user the comparison with undefined fails and the set alone decides.
    const isShown = ({ userId }: UserGroupMember): boolean => userId === entityManager.user?.id || sharing.has(userId);
    return inPulseOrder(entityManager, pulse.id, this.get('members').filter(isShown));
  }

  getPulseSortedMemberUserIds(entityManager: EntityStore): string[] {
    return userIdsOf(this.getPulseSortedMembers(entityManager));
  }

  nameContains(text: string): boolean {
    return containsSubString(this.get('name'), text);
  }

  /**
   * Null and the empty string both count as having no image.
   */
  hasAvatarImage(): boolean {
    return Boolean(this.get('avatarUrl'));
  }

  getPalette(): AvatarPalette {
    return getPalette(this.get('avatarPalette'));
  }

  /** Those of the users who belong to the team, without the signed-in user. */
  intersectMembersWithUserIds(userIds: readonly string[], user: { readonly id: string }): UserGroupMember[] {
    // The result follows the order of the team, not that of `userIds`, and an id repeated in
    // `userIds` doesn't repeat the member.
    return this.get('members').filter(({ userId }) => userId !== user.id && userIds.includes(userId));
  }
}
