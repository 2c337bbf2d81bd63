import { containsSubString } from '../base/text/util';
import { type AvatarPalette, getPalette } from '../../shared/avatar_palette';
import { extensionOf } from '../../shared/file_names';
import { escapeHtml } from '../../shared/html_text';
import { i18n } from '../../shared/i18n/current';
import {
  DiscussionAttachmentTypes,
  type DiscussionFields,
  type DiscussionMember,
  DiscussionTypes,
} from '../../shared/protocol/fields/discussion';
import type { AttachmentEntry } from '../../shared/protocol/fields/entries';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { Model } from '../base/halvoran/model';
import type { EntityStore } from '../collection/entities';
import type { CollectionUser } from '../collection/user';
import { isImageAttachment, isLinkAttachment } from './attachments';
import type { DiscussionMessage } from './discussion_message';
import type { Paper } from './paper';
import type { Project } from './project';
import type { ProjectBoard } from './project_board';
import { inPulseOrder } from './pulse_order';
import { User } from './user';

/** The name of a chat, as text and as HTML that keeps the directions of its parts apart. */
export interface DiscussionName {
  name: string;
  nameHtml: string;
}

/** What chat screens tell each other through the chat. */
export interface DiscussionEvents {
  /** Its loaded messages were dropped: open histories start anew. */
  'event:reInit': [];
}

const defaults = (): DiscussionFields => ({
  type: 'MULTI_USER',
  name: '',
  members: [],
  avatarUrl: null,
  avatarPalette: null,
  attachments: [],
  lastSeenDiscussionMessageCreatedAts: {},
});

const isolated = (text: string): string => `<bdi>${escapeHtml(text)}</bdi>`;
const named = (name: string): DiscussionName => ({ name, nameHtml: isolated(name) });

/** A chat: of two people, of a group, of a board, or the pulse of a team. */
export class Discussion extends Model<DiscussionFields, DiscussionEvents> {
  static readonly Types = DiscussionTypes;
  static readonly AttachmentTypes = DiscussionAttachmentTypes;
  /** An unnamed group is called by as many of its members. */
  static readonly maxNamesToReturn = 3;

  /** From when on the messages are held here. */
  lastDiscussionMessageCreatedAt: string | undefined;
  /** The tasks exchanged in the chat are held here. */
  tasksLoaded = false;

  constructor(attributes: Partial<EntityRecord<'DISCUSSION'>> = {}) {
    super('DISCUSSION', defaults(), attributes);
  }

  isOneToOneDiscussion(): boolean {
    return this.get('type') === 'ONE_TO_ONE';
  }

  isGroupDiscussion(): boolean {
    return this.get('type') === 'MULTI_USER';
  }

  isProjectDiscussion(): boolean {
    return this.get('type') === 'PROJECT';
  }

  isPaperDiscussion(): boolean {
    return this.get('type') === 'PAPER';
  }

  isProjectBoardDiscussion(): boolean {
    return this.get('type') === 'PROJECT_BOARD';
  }

  isPulse(): boolean {
    return this.get('type') === 'PULSE';
  }

  isTopicDiscussion(): boolean {
    return this.get('type') === 'TOPIC';
  }

  isTaskDiscussion(): boolean {
    return this.get('type') === 'TASK';
  }

  isBoardDiscussion(): boolean {
    return this.isProjectDiscussion() || this.isPaperDiscussion() || this.isProjectBoardDiscussion();
  }

  /** Whether the people sidebar lists the chat; that of a board only while the board is there to name it. */
  isChatSidebarChat(entityManager: EntityStore): boolean {
    return (
      this.isOneToOneDiscussion() ||
      this.isGroupDiscussion() ||
      (this.isBoardDiscussion() && this.getParent(entityManager) !== undefined)
    );
  }

  getParent(entityManager: EntityStore): Paper | Project | ProjectBoard | undefined {
    const type = this.get('type');
    if (type !== 'PROJECT' && type !== 'PAPER' && type !== 'PROJECT_BOARD') return undefined;
    return entityManager.getCollection(type).get(this.get('parentId'));
  }

  maybeGetBoardName(entityManager: EntityStore): string | undefined {
    return this.getParent(entityManager)?.getName();
  }

  getDiscussionName(
    entityManager: EntityStore,
    includeOthersInName = true,
    excludeLoggedInUser = true,
  ): DiscussionName {
    const ownName = this.get('name');
    if (ownName) return named(ownName);
    if (this.isGroupDiscussion()) {
      return groupName(this.getMemberNames(entityManager, excludeLoggedInUser), includeOthersInName);
    }
    if (this.isOneToOneDiscussion()) return named(this.getOtherMember(entityManager)?.getDisplayName() ?? '');
    if (this.isBoardDiscussion()) return named(this.maybeGetBoardName(entityManager) ?? '');
    if (this.isPulse()) return named(i18n.getSingular('Work together - keep your team informed.'));
    return { name: '', nameHtml: '' };
  }

  /** A board's chat has the board's members. */
  getMembers(entityManager: EntityStore): DiscussionMember[] {
    if (this.isBoardDiscussion()) return this.getParent(entityManager)?.attributes.members ?? [];
    if (this.isPulse()) return inPulseOrder(entityManager, this.id, this.get('members'));
    return this.get('members');
  }

  getMemberByUserId(entityManager: EntityStore, userId: string): DiscussionMember | undefined {
    return this.getMembers(entityManager).find((member) => member.userId === userId);
  }

  isUserIdMember(entityManager: EntityStore, userId: string): boolean {
    return this.getMemberByUserId(entityManager, userId) !== undefined;
  }

  isLoggedInUserMember(entityManager: EntityStore): boolean {
    const { user } = entityManager;
    return user !== undefined && this.isUserIdMember(entityManager, user.id);
  }

  getMemberUserIds(entityManager: EntityStore, excludeLoggedInUser = false): string[] {
    const ids = this.getMembers(entityManager).map(({ userId }) => userId);
    return excludeLoggedInUser ? ids.filter((id) => id !== entityManager.user?.id) : ids;
  }

  /** Those whose records are loaded: in the order of the members, or as a collection in its own order. */
  getMemberUsers(entityManager: EntityStore, excludeLoggedInUser?: boolean, returnCollection?: false): User[];
  getMemberUsers(entityManager: EntityStore, excludeLoggedInUser: boolean, returnCollection: true): CollectionUser;
  getMemberUsers(
    entityManager: EntityStore,
    excludeLoggedInUser = false,
    returnCollection = false,
  ): User[] | CollectionUser {
    const ids = this.getMemberUserIds(entityManager, excludeLoggedInUser);
    const users = entityManager.getCollection('USER');
    return returnCollection ? users.getByIds(ids) : users.filterByIds(ids);
  }

  getMemberNames(entityManager: EntityStore, excludeLoggedInUser = false): string[] {
    return this.getMemberUsers(entityManager, excludeLoggedInUser).map((user) => user.getDisplayName());
  }

  getMemberNamesFull(entityManager: EntityStore, excludeLoggedInUser = true): string[] {
    return this.getMemberNames(entityManager, excludeLoggedInUser).map(escapeHtml);
  }

  /** The other one of a direct chat; oneself in the personal chat. */
  getOtherMember(entityManager: EntityStore): User | undefined {
    if (!this.isOneToOneDiscussion()) throw new Error('Can only getOtherMember on direct discussions. type=ONE_TO_ONE');
    const { user } = entityManager;
    const members = this.get('members');
    if (members.length === 1) return user;
    const other = members.find(({ userId }) => userId !== user?.id);
    if (!other) return undefined;
    if (other.userId) return entityManager.getCollection('USER').get(other.userId);
    return new User({ email: other.email ?? '', fullname: other.fullname ?? '' });
  }

  getLastDiscussionMessageCreatedAt(): string | null {
    return this.get('lastDiscussionMessageCreatedAt') ?? null;
  }

  getLastDiscussionMessage(entityManager: EntityStore): DiscussionMessage | undefined {
    return this.#messages(entityManager).at(-1);
  }

  getLastDiscussionMessageSeenByMember({
    entityManager,
    memberUserId,
  }: {
    entityManager: EntityStore;
    memberUserId: string;
  }): DiscussionMessage | undefined {
    const seenAt = this.get('lastSeenDiscussionMessageCreatedAts')[memberUserId];
    if (!seenAt) return undefined;
    return this.#messages(entityManager).findLast((message) => message.getNewsTime() <= seenAt);
  }

  /** Whether somebody else has written since the signed-in user looked. */
  hasUnreadMessages(entityManager: EntityStore): boolean {
    const { user } = entityManager;
    return (
      user !== undefined &&
      this.isOpen(entityManager) &&
      this.hasNewsSince(entityManager, user.getLastSeenDiscussionMessageCreatedAt(this.id))
    );
  }

  /** Whether others have told the signed-in user something after that time. */
  hasNewsSince(entityManager: EntityStore, seenAt: string): boolean {
    const userId = entityManager.user?.id;
    // Looks no further back than that: lists ask this of all chats.
    const last = entityManager
      .getCollection('DISCUSSION_MESSAGE')
      .inNewsOrder(this.id)
      .findLast((message) => message.getNewsTime() <= seenAt || (message.isNews() && message.isNewTo(userId, seenAt)));
    return last !== undefined && last.getNewsTime() > seenAt;
  }

  /** A closed chat opens again when something happens in it. */
  isOpen(entityManager: EntityStore): boolean {
    const entry = entityManager.user?.hasDiscussion(this.id);
    if (!entry) return false;
    return !entry.closedAt || (this.getLastInteractedAt(entityManager) ?? '') > entry.closedAt;
  }

  /** When the signed-in user last had to do with the chat; a direct chat goes by the person. */
  getLastInteractedAt(entityManager: EntityStore): string | null | undefined {
    const { user } = entityManager;
    if (!this.isOneToOneDiscussion()) return user?.hasDiscussion(this.id)?.lastInteractedAt;
    return user?.getContact(this.#otherUserId(entityManager))?.lastInteractedAt;
  }

  isFavourite({ user }: EntityStore, usePreviousAttribute = false): boolean {
    return user?.isDiscussionFavourite(this.id, usePreviousAttribute) ?? false;
  }

  /** By the chat's name or one of its members; everybody in `newMembers` must be in the chat. */
  nameOrMemberContains(entityManager: EntityStore, text: string, newMembers: Iterable<User> = []): boolean {
    const members = this.getMemberUsers(entityManager, true);
    const emails = new Set(members.map((user) => user.get('email')));
    for (const user of newMembers) if (!emails.has(user.get('email'))) return false;
    const name = this.get('name') || this.maybeGetBoardName(entityManager);
    return (
      (name !== undefined && containsSubString(name, text)) || members.some((user) => user.nameOrEmailContains(text))
    );
  }

  getPlaceholderText(entityManager: EntityStore, includeOthersInName = true, excludeLoggedInUser = true): string {
    if (this.isOneToOneDiscussion() && this.getOtherMember(entityManager) === entityManager.user) {
      return i18n.getSingular('Leave a note');
    }
    if (this.isPulse()) return i18n.getSingular('Tell us about your plans for today, or share some news');
    if (this.isGroupDiscussion() || this.isBoardDiscussion()) {
      return i18n.getSingular('Message or mention others with @');
    }
    const { name } = this.getDiscussionName(entityManager, includeOthersInName, excludeLoggedInUser);
    return i18n.getSingular('Message {{userName}}', { userName: name });
  }

  hasAvatarImage(): boolean {
    return Boolean(this.get('avatarUrl'));
  }

  getPalette(): AvatarPalette {
    return getPalette(this.get('avatarPalette'));
  }

  getAttachment(attachmentId: string): AttachmentEntry | undefined {
    return this.get('attachments').find(({ _id }) => _id === attachmentId);
  }

  getAttachmentsCount(): number {
    return this.get('attachments').length;
  }

  getAttachmentExt(filename: string): string {
    return extensionOf(filename);
  }

  isLinkAttachment(attachment: AttachmentEntry): boolean {
    return isLinkAttachment(attachment);
  }

  isImageAttachment(attachment: AttachmentEntry): boolean {
    return isImageAttachment(attachment);
  }

  #messages(entityManager: EntityStore): readonly DiscussionMessage[] {
    return entityManager.getCollection('DISCUSSION_MESSAGE').inTimeOrder(this.id);
  }

  #otherUserId({ user }: EntityStore): string | undefined {
    const members = this.get('members');
    return (members.length === 1 ? members[0] : members.find(({ userId }) => userId !== user?.id))?.userId;
  }
}

function groupName(names: readonly string[], includeOthers: boolean): DiscussionName {
  if (!names.length) {
    const yourself = i18n.getSingular('yourself');
    return { name: yourself, nameHtml: yourself };
  }
  const shown = names.slice(0, Discussion.maxNamesToReturn);
  const count = names.length - shown.length;
  const withOthers = (joined: string): string =>
    count && includeOthers
      ? i18n.getPlural('{{names}} and 1 other', '{{names}} and {{count}} others', { names: joined, count })
      : joined;
  return { name: withOthers(shown.join(', ')), nameHtml: withOthers(shown.map(isolated).join(', ')) };
}
