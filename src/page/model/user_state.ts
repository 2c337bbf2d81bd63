/*
 * Reads and writes what a user's record keeps about chats, contacts and boards. Readers take the
 * model's present or previous attributes and, for chats, fill gaps with start values. Most writers
 * build patches and pass them to `updateUser`, which applies them to `entityManager.user` and not
 * to `this`; a writer that first reads `this` therefore belongs on the signed-in user's own model.
 * The two `maybe…` methods differ: they add to a builder that the caller owns and has to send.
 */
import type { BoardKind } from '../../shared/derive/permissions';
import { interactionPatches, presenceResetPatches } from '../../shared/derive/user';
import {
  ContactStatuses,
  type BoardSettings,
  type ContactEntry,
  type ContactStatus,
  type FolderSettings,
  type PaperSettings,
  type ProjectBoardSettings,
  type ProjectSettings,
  type UserDiscussionEntry,
  type UserFields,
} from '../../shared/protocol/fields/user';
import type { Patch } from '../../shared/protocol/patch';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { Model } from '../base/halvoran/model';
import { serverNow } from '../base/server_time/server_time';
import { increment, track } from '../base/tracking/tracking';
import type { EntityStore } from '../collection/entities';
import { boardOrder, boardSettings, placesOf, publicBoardIds } from './user_boards';

/** A chat's entry in full: what was never written has its start value. */
export interface DiscussionState {
  /**
   * Null for a chat that has no closing time on record.
   */
  closedAt: string | null;
  /**
   * Never null: `epoch` takes the place of a missing time, so a plain comparison treats messages
   * as newer.
   */
  lastSeenDiscussionMessageCreatedAt: string;
  favourite: boolean;
  lastInteractedAt: string | null;
}

/**
 * These words are also the beginnings of field names: `updateLastViewedAt` builds
 * `sentLastUpdatedAt` or `receivedLastViewedAt` from them, so they can't be renamed alone.
 */
type Exchange = 'sent' | 'received';

/** A board that the user has just opened, and where the patches for the user's record are gathered. */
interface OpenedBoard {
  /**
   * Owned by the caller; what is added here has no effect until the caller applies the patches.
   */
  patchBuilder: PatchBuilder;
  entityType: string;
  entity: { readonly id: string; isPublic(): boolean; isUserMember(userId: string): boolean };
}

/**
 * Times in this ISO form sort as text in the order of time, so `1970-01-01T00:00:00.000Z` compares
 * as earlier than any time after it without parsing.
 */
const epoch = new Date(0).toISOString();

/** A missing time counts as the earliest. */
const isLater = (a: string | null | undefined, b: string | null | undefined): a is string =>
  (a ?? epoch) > (b ?? epoch);

/** Lists ask for the contact of each person: each state of the contacts is gone through only once. */
const known = new WeakMap<readonly ContactEntry[], ReadonlyMap<string, ContactEntry>>();

/**
 * The array itself is the key, so a change of contacts must arrive as a new array; entries altered
 * in place would still be answered from the old map. Weak keys let a map go together with its
 * array. If a `userId` occurs twice, the last entry wins.
 */
function contactsById(contacts: readonly ContactEntry[]): ReadonlyMap<string, ContactEntry> {
  let byId = known.get(contacts);
  if (!byId) known.set(contacts, (byId = new Map(contacts.map((contact) => [contact.userId, contact]))));
  return byId;
}

/**
 * What one's own record keeps about chats, contacts and boards. With `usePrevious` the readers answer from before the change
 * that is being told. Writing always goes to the signed-in user's record.
 */
export abstract class UserState extends Model<UserFields> {
  /**
   * While this is true, opening a board leaves no trace in the record: both `maybe…` methods
   * return at once.
   */
  abstract isRenderer(): boolean;

  /**
   * Gives the raw entry, not a boolean, and undefined if the chat has none. The getters below lay
   * the start values over it.
   */
  hasDiscussion(discussionId: string, usePrevious = false): UserDiscussionEntry | undefined {
    return (usePrevious ? this.previous('discussions') : this.get('discussions'))[discussionId];
  }

  getDiscussion(discussionId: string, usePrevious = false): DiscussionState {
    return {
      closedAt: this.getDiscussionClosedAt(discussionId, usePrevious),
      lastSeenDiscussionMessageCreatedAt: this.getLastSeenDiscussionMessageCreatedAt(discussionId, usePrevious),
      favourite: this.isDiscussionFavourite(discussionId, usePrevious),
      lastInteractedAt: this.getDiscussionLastInteractedAt(discussionId, usePrevious),
    };
  }

  getDiscussionClosedAt(discussionId: string, usePrevious = false): string | null {
    return this.hasDiscussion(discussionId, usePrevious)?.closedAt ?? null;
  }

  getLastSeenDiscussionMessageCreatedAt(discussionId: string, usePrevious = false): string {
    return this.hasDiscussion(discussionId, usePrevious)?.lastSeenDiscussionMessageCreatedAt ?? epoch;
  }

  getDiscussionLastInteractedAt(discussionId: string, usePrevious = false): string | null {
    return this.hasDiscussion(discussionId, usePrevious)?.lastInteractedAt ?? null;
  }

  /**
   * The strict comparison turns both a missing entry and a missing flag into false.
   */
  isDiscussionFavourite(discussionId: string, usePrevious = false): boolean {
    return this.hasDiscussion(discussionId, usePrevious)?.favourite === true;
  }

  setDiscussionClosedAt(entityManager: EntityStore, discussionId: string, time: string): void {
    this.#setOfDiscussion(entityManager, discussionId, 'closedAt', time);
  }

  setLastSeenDiscussionMessageCreatedAt(entityManager: EntityStore, discussionId: string, createdAt: string): void {
    this.#setOfDiscussion(entityManager, discussionId, 'lastSeenDiscussionMessageCreatedAt', createdAt);
  }

  setDiscussionFavourite(entityManager: EntityStore, discussionId: string, isFavourite: boolean): void {
    this.#setOfDiscussion(entityManager, discussionId, 'favourite', isFavourite);
  }

  /**
   * Takes the time from `serverNow()` itself, where `setDiscussionClosedAt` leaves it to the
   * caller.
   */
  setDiscussionLastInteractedAt(entityManager: EntityStore, discussionId: string): void {
    this.#setOfDiscussion(entityManager, discussionId, 'lastInteractedAt', serverNow());
  }

  /**
   * Null, undefined and the empty string give undefined before the index is built or asked.
   */
  getContact(userId: string | null | undefined): ContactEntry | undefined {
    return userId ? contactsById(this.get('contacts')).get(userId) : undefined;
  }

  getContactIds(): string[] {
    return this.get('contacts').map(({ userId }) => userId);
  }

  getContactsByStatus({
    statuses,
    filterByHidden = true,
    usePreviousAttribute = false,
  }: {
    statuses: readonly ContactStatus[];
    filterByHidden?: boolean;
    usePreviousAttribute?: boolean;
  }): ContactEntry[] {
    const contacts = usePreviousAttribute ? this.previous('contacts') : this.get('contacts');
    // A missing `hidden` counts as visible. With `filterByHidden` false, hidden contacts come back
    // among the others, in the order of the record.
    return contacts.filter(({ status, hidden }) => statuses.includes(status) && !(filterByHidden && hidden));
  }

  /** Also those who were invited and have no account yet. */
  getCurrentContacts(filterByHidden = true, usePreviousAttribute = false): ContactEntry[] {
    // Asking for all the statuses leaves `hidden` as the only thing that can still drop a contact.
    const statuses = Object.values(ContactStatuses);
    return this.getContactsByStatus({ statuses, filterByHidden, usePreviousAttribute });
  }

  /** A contact with an account, who can be there or not. */
  isCurrentContact(userId: string | null | undefined): boolean {
    return this.getContact(userId)?.status === 'CURRENT';
  }

  getHiddenContacts(usePreviousAttribute = false): ContactEntry[] {
    const contacts = usePreviousAttribute ? this.previous('contacts') : this.get('contacts');
    return contacts.filter(({ hidden }) => hidden === true);
  }

  hideContact(entityManager: EntityStore, userId: string): void {
    this.#setOfContact(entityManager, userId, 'hidden', true);
    track('contact hidden');
    increment('#contact hidden');
  }

  /** Only contacts can be favourites. */
  toggleFavouriteContact(entityManager: EntityStore, userId: string): void {
    const contact = this.getContact(userId);
    if (!contact) return;
    // A missing flag counts as false, so the first call makes the contact a favourite and the
    // second takes it back. The value is worked out before the write, and the event's name follows
    // from it.
    const isFavourite = !contact.favourite;
    this.#setOfContact(entityManager, userId, 'favourite', isFavourite);
    const event = isFavourite ? 'contact favourited' : 'contact unfavourited';
    track(event);
    increment(`#${event}`);
  }

  updateContactLastInteractedAt(entityManager: EntityStore, userId: string): void {
    this.#setOfContact(entityManager, userId, 'lastInteractedAt', serverNow());
  }

  updateLocalContactLastInteractedValues(entityManager: EntityStore, userIds: readonly string[]): void {
    // The last argument keeps the patches in this page. `interactionPatches` works them out from
    // the attributes as they are now.
    updateUser(entityManager, interactionPatches(this.attributes, userIds, serverNow()), false);
  }

  updateLocalContactResentInviteAtValue(entityManager: EntityStore, userId: string): void {
    // Without such a contact there is no entry for the patch to address.
    if (!this.getContact(userId)) return;
    const builder = new PatchBuilder().updateByObject('contacts', { userId }, 'resentInviteAt', serverNow());
    updateUser(entityManager, builder.getPatches(), false);
  }

  /** Marks the tasks exchanged with one contact as seen; without an id those with all, and the user's own list. */
  updateLastViewedAt(
    entityManager: EntityStore,
    contactUserId: string | null | undefined,
    types: readonly Exchange[],
  ): void {
    const builder = new PatchBuilder();
    const { sentLastUpdatedAt, sentLastViewedAt, contacts } = this.attributes;
    // The user's own list has its turn only without a contact's id, and only for `sent`; the loop
    // below covers the contacts in either case.
    if (!contactUserId && types.includes('sent') && isLater(sentLastUpdatedAt, sentLastViewedAt)) {
      builder.update('sentLastViewedAt', sentLastUpdatedAt);
    }
    // Gathers the patches for all contacts and types in one builder, so the record is updated once
    // at the end. Given an id, the loop passes over everybody else.
    for (const contact of contacts) {
      const { userId } = contact;
      if (contactUserId && userId !== contactUserId) continue;
      for (const type of types) {
        const updatedAt = contact[`${type}LastUpdatedAt`];
        // Equal times are not later, and two missing times both count as `epoch`, so a contact
        // with nothing new adds no patch.
        if (!isLater(updatedAt, contact[`${type}LastViewedAt`])) continue;
        // The viewed time becomes that of the last update, not the present. With an update at
        // 10:05 and a view at 10:00, 10:05 is written; calling again adds nothing, and an update
        // at 10:06 counts as unseen even if this ran at 10:07.
        builder.updateByObject('contacts', { userId }, `${type}LastViewedAt`, updatedAt);
      }
    }
    updateUser(entityManager, builder.getPatches());
  }

  /**
   * Undefined while the record holds no settings for this id; the same goes for the readers of the
   * other kinds.
   */
  getPaperSettings2(paperId: string): PaperSettings | undefined {
    return this.get('paperSettings2')[paperId];
  }

  getProjectSettings2(projectId: string): ProjectSettings | undefined {
    return this.get('projectSettings2')[projectId];
  }

  getProjectBoardSettings2(projectBoardId: string): ProjectBoardSettings | undefined {
    return this.get('projectBoardSettings2')[projectBoardId];
  }

  getFolderSettings2(folderId: string, previous = false): FolderSettings | undefined {
    return (previous ? this.previous('folderSettings2') : this.get('folderSettings2'))[folderId];
  }

  /** What all kinds of boards have in common of the three above. */
  getBoardSettings(kind: BoardKind, boardId: string): BoardSettings | undefined {
    return boardSettings(this.attributes, kind, boardId);
  }

  /** The ids of the boards of one kind in the order of the user's list. */
  getBoardOrder(kind: BoardKind): string[] {
    return boardOrder(this.attributes, kind);
  }

  setLastSeenProjectFeedItemId(entityManager: EntityStore, projectId: string, feedItemId: string): void {
    const builder = new PatchBuilder();
    builder.updateByKey('projectSettings2', projectId, 'lastSeenProjectFeedItemId', feedItemId);
    updateUser(entityManager, builder.getPatches());
  }

  maybeUpdateDocumentLastOpenedAt({ patchBuilder, entityType, entity }: OpenedBoard): void {
    if (this.isRenderer()) return;
    // The kind decides the field: `PAPER` writes to `paperSettings2` under the board's id. An
    // entity type outside the table throws here.
    patchBuilder.updateByKey(placesOf(entityType).settings, entity.id, 'lastOpenedAt', serverNow());
  }

  /** Keeps a public board of somebody else in reach once it was opened. */
  maybeAddPublicDocument({ patchBuilder, entityType, entity }: OpenedBoard): void {
    // Members need no entry in the public list, and a board that isn't public gets none.
    if (this.isRenderer() || !entity.isPublic() || entity.isUserMember(this.id)) return;
    // Opening the board again adds no second entry, and the first `addedAt` stays.
    if (this.hasPublicDocument({ entityType, entityId: entity.id })) return;
    // For `PAPER` and the id `p1` this yields `publicPapers` and `{ paperId: 'p1' }`.
    const { publicList, entryOf } = placesOf(entityType, '.');
    const entry = entryOf(entity.id);
    patchBuilder.add(publicList, { ...entry, addedAt: serverNow() }, entry);
  }

  hasPublicDocument({ entityType, entityId }: { entityType: string; entityId: string }): boolean {
    return this.getPublicDocumentIds(entityType).includes(entityId);
  }

  getPublicDocumentIds(entityType: string): string[] {
    return publicBoardIds(this.attributes, entityType);
  }

  /**
   * The patches are derived from this model but applied to the signed-in user, so the two must be
   * the same record.
   */
  clearPresenceStatus(entityManager: EntityStore): void {
    updateUser(entityManager, presenceResetPatches(this.attributes));
  }

  hasSeenInfoMessage(key: string): boolean {
    return this.get('seenInfoMessages').includes(key);
  }

  updateSeenInfoMessagesValues(entityManager: EntityStore, patches: readonly Patch[]): void {
    updateUser(entityManager, patches);
  }

  /**
   * `K` ties the value to the type of the named field, so a time can't be written to `favourite`.
   */
  #setOfDiscussion<K extends keyof UserDiscussionEntry>(
    entityManager: EntityStore,
    discussionId: string,
    key: K,
    value: UserDiscussionEntry[K],
  ): void {
    updateUser(entityManager, new PatchBuilder().updateByKey('discussions', discussionId, key, value).getPatches());
  }

  /**
   * Contacts are a list, so the entry is addressed by a matching `userId`; chats above are keyed
   * by their id.
   */
  #setOfContact<K extends keyof ContactEntry>(
    entityManager: EntityStore,
    userId: string,
    key: K,
    value: ContactEntry[K],
  ): void {
    updateUser(entityManager, new PatchBuilder().updateByObject('contacts', { userId }, key, value).getPatches());
  }
}

/** Changes the record of the signed-in user; local changes are those that the service makes on its side by itself. */
export function updateUser(entityManager: EntityStore, patches: readonly Patch[], sendToServer = true): void {
  // Without a signed-in user, or with an empty list of patches, nothing happens. Callers such as
  // `updateLastViewedAt` count on that and pass on whatever they gathered.
  const { user } = entityManager;
  if (user && patches.length) entityManager.updateEntity({ entity: user, patches, sendToServer });
}
