import { archiveStamps } from '../../shared/derive/archive';
import { lastUpdatedStamps } from '../../shared/derive/board';
import { updatePatch } from '../../shared/derive/change';
import type { BoardType } from '../../shared/derive/permissions';
import type { Markup } from '../../shared/html_text';
import {
  type BoardFields,
  type BoardMember,
  DefaultPermissionGroupAddMembers,
  DefaultPermissionGroupDeleteEntities,
  type Presentation,
  Visibilities,
  type Visibility,
} from '../../shared/protocol/fields/entries';
import type { Replaceable } from '../../shared/protocol/kinds';
import type { Patch } from '../../shared/protocol/patch';
import type { EventsOf } from '../base/halvoran/emitter';
import { Model } from '../base/halvoran/model';
import { serverNow } from '../base/server_time/server_time';
import { writtenText } from '../base/text/entity_names';
import type { AnyEntity, EntityStore } from '../collection/entities';
import {
  getDefaultPermissionGroupAddMemberLabel,
  getDefaultPermissionGroupDeleteEntityLabel,
  getPermissionGroupLabel,
  getVisibilityLabel,
} from './board_labels';
import type { Discussion } from './discussion';
import { fileNameStem } from './export_name';
import type { Folder } from './folder';
import { getPermissionValue } from './permissions/permissions';
import type { User } from './user';

/** What the program keeps on a board while it runs. Never stored. */
export interface BoardMarks {
  /** True once an import that fills the board is done; the named bus event tells of it. */
  importLoading?: { loaded: boolean; loadedEventName: `import:${string}` };
  /** The service has refused that import. */
  isImportRefused?: boolean;
  /** A new map waits for its first style. */
  showStyleChooser?: boolean;
  /** It opens on the chooser of its central idea's look, whether it has branches or not. */
  showCIPicker?: boolean;
  /** With that, its branches appear level by level once the chooser has closed. */
  animateCreation?: boolean;
  requiresCleanUp?: boolean;
  /** It is being opened to be exported, which its screen does. */
  isExportWanted?: boolean;
}

/** What the menu of a board asks of the views that show it. */
export interface BoardEvents {
  'boardOptions:export': [];
  'boardOptions:duplicate': [];
  'boardOptions:saveAsTemplate': [];
  'boardOptions:loadAllArchivedTasks': [];
  /** Its options popover is to open at the button. */
  'subheader:moreButtonClicked': [button: HTMLElement];
}

/** What mind maps, task boards and whiteboards have in common. */
export abstract class Board<F extends BoardFields & { type?: BoardType }, X extends EventsOf<X>> extends Model<
  F,
  X & BoardEvents
> {
  static readonly Visibilities = Visibilities;
  static readonly DefaultPermissionGroupDeleteEntities = DefaultPermissionGroupDeleteEntities;
  static readonly DefaultPermissionGroupAddMembers = DefaultPermissionGroupAddMembers;
  static readonly GetVisibilityLabel = getVisibilityLabel;
  static readonly GetPermissionGroupLabel = getPermissionGroupLabel;
  static readonly GetDefaultPermissionGroupDeleteEntityLabel = getDefaultPermissionGroupDeleteEntityLabel;
  static readonly GetDefaultPermissionGroupAddMemberLabel = getDefaultPermissionGroupAddMemberLabel;

  /** The contents of the board are held on this client. */
  loaded = false;
  readonly marks: BoardMarks = {};

  /** How the paths of rights on this kind of board begin. */
  protected abstract readonly permissionPrefix: 'paper' | 'project' | 'projectBoard';

  /** The board itself, as one of the kinds that can be edited. */
  protected abstract get entity(): AnyEntity;
  /** One of our own templates. */
  abstract isZuvoTemplate(): boolean;
  protected abstract lastOpenedAt(user: User): string | null | undefined;

  getId(): string {
    return this.id;
  }

  getName(): string {
    return this.get('name');
  }

  getNameForExport(): string {
    return fileNameStem(this.getName());
  }

  getDescription(): Markup | null {
    return this.get('description');
  }

  getDescriptionFromXML(entityManager: EntityStore): string {
    return writtenText(entityManager, this.getDescription() ?? '');
  }

  /** What the template gallery says of the board. */
  getCaptionFromXML(entityManager: EntityStore): string {
    return writtenText(entityManager, this.get('caption') ?? '');
  }

  /** A board that people copy to start a new one, made by a user or by us. */
  isTypeTemplate(): boolean {
    return this.get('type') === 'TEMPLATE' || this.isZuvoTemplate();
  }

  isPublic(): boolean {
    return this.get('visibility') === 'PUBLIC';
  }

  isArchived(): boolean {
    return this.get('archived') === true;
  }

  getPresentation(): Presentation | null {
    return this.get('presentation');
  }

  isPresentationActive(): boolean {
    return Boolean(this.getPresentation()?.presenter);
  }

  findUserMemberByUserId(userId: string | undefined): BoardMember | undefined {
    return this.get('members').find((member) => member.userId === userId);
  }

  /** The owner belongs to the board even without an entry in its list. */
  isUserMember(userId: string | undefined): boolean {
    return userId !== undefined && (this.isOwner(userId) || this.findUserMemberByUserId(userId) !== undefined);
  }

  getMemberUserIds(): string[] {
    return this.get('members').map(({ userId }) => userId);
  }

  getUserPermission(userId: string | undefined): F['members'][number]['permissionGroup'] | undefined {
    return this.findUserMemberByUserId(userId)?.permissionGroup;
  }

  isUserAdmin(userId: string | undefined): boolean {
    return this.getUserPermission(userId) === 'ADMIN';
  }

  /** The owner first, then the others as they joined. */
  getSortedMemberUserIds(): string[] {
    const owner = this.get('ownerUserId');
    const others = this.get('members')
      .filter(({ userId }) => userId !== owner)
      .toSorted((a, b) => Date.parse(a.addedAt) - Date.parse(b.addedAt))
      .map(({ userId }) => userId);
    return owner ? [owner, ...others] : others;
  }

  hasMemberAddPermission(): boolean {
    return getPermissionValue(`${this.permissionPrefix}/update/members/add`, this.get('permissions')) === 'YES';
  }

  /** Whether the signed-in user may take others off the board. */
  hasMemberDeletePermission(): boolean {
    return getPermissionValue(`${this.permissionPrefix}/update/members/remove`, this.get('permissions')) === 'YES';
  }

  /** Whether the signed-in user may take this member off the board. Nobody removes the owner. */
  getMemberDeletePermission(memberUserId: string, user: Pick<User, 'id'>): boolean {
    if (this.isOwner(memberUserId)) return false;
    const value = getPermissionValue(`${this.permissionPrefix}/update/members/remove`, this.get('permissions'));
    return value === 'YES' || (value === 'LOGGED_IN_USER' && memberUserId === user.id);
  }

  getDocumentCategoryIds(): string[] {
    return this.get('documentCategoryIds') ?? [];
  }

  getCreatedAt(): string {
    return this.get('createdAt');
  }

  getLastUpdatedAt(): string | null | undefined {
    return this.get('lastUpdatedAt');
  }

  /** The three keys below put the latest first in a rising order; 0 stands for "never". */
  getLastOpenedAtTimestamp(entityManager: EntityStore): number {
    return newestFirstKey(entityManager.user && this.lastOpenedAt(entityManager.user));
  }

  getCreatedAtTimestamp(): number {
    return newestFirstKey(this.getCreatedAt());
  }

  getLastUpdatedAtTimestamp(): number {
    return newestFirstKey(this.getLastUpdatedAt());
  }

  getDiscussion(entityManager: EntityStore): Discussion | undefined {
    return entityManager.getCollection('DISCUSSION').getByParentId(this.id);
  }

  getFolder(entityManager: EntityStore): Folder | undefined {
    return entityManager.getCollection('FOLDER').findByDocument(this);
  }

  /** Whether the chat got a message since the signed-in user looked into it, or joined the board. */
  protected hasUnreadMessages(entityManager: EntityStore): boolean {
    const { user } = entityManager;
    const discussion = this.getDiscussion(entityManager);
    const addedAt = this.findUserMemberByUserId(user?.id)?.addedAt;
    if (!user || !discussion || !addedAt) return false;
    const seenAt = user.getLastSeenDiscussionMessageCreatedAt(discussion.id);
    return discussion.hasNewsSince(entityManager, seenAt > addedAt ? seenAt : addedAt);
  }

  updateProperty<K extends keyof F & keyof Replaceable>(entityManager: EntityStore, key: K, value: F[K]): void {
    this.edit(entityManager, [updatePatch(key, value)]);
  }

  /** Changes the attribute on this client only. */
  updateLocal<K extends keyof F & keyof Replaceable>(entityManager: EntityStore, key: K, value: F[K]): void {
    this.editLocally(entityManager, [updatePatch(key, value)]);
  }

  /** The service stamps its own copy when something in the board changes; this one keeps up with it. */
  updateLocalLastUpdatedValues(entityManager: EntityStore): void {
    const { user } = entityManager;
    if (!user) return;
    this.editLocally(entityManager, lastUpdatedStamps(this.attributes, { userId: user.id, now: serverNow() }));
  }

  updateArchived(entityManager: EntityStore, isArchived: boolean): void {
    const { user } = entityManager;
    if (!user || isArchived === this.get('archived')) return;
    this.edit(entityManager, [updatePatch('archived', isArchived)]);
    this.editLocally(entityManager, archiveStamps(isArchived, { userId: user.id, now: serverNow() }));
  }

  updateVisibility(entityManager: EntityStore, visibility: Visibility): void {
    if (visibility === this.get('visibility')) return;
    this.edit(entityManager, [updatePatch('visibility', visibility)]);
  }

  protected edit(entityManager: EntityStore, patches: readonly Patch[]): void {
    if (patches.length) entityManager.updateEntity({ entity: this.entity, patches });
  }

  protected editLocally(entityManager: EntityStore, patches: readonly Patch[]): void {
    if (patches.length) entityManager.updateEntity({ entity: this.entity, patches, sendToServer: false });
  }

  protected isOwner(userId: string): boolean {
    return this.get('ownerUserId') === userId;
  }
}

/** No instant gives 0, and so does text that is none. */
export const newestFirstKey = (instant: string | null | undefined): number => (instant ? -Date.parse(instant) || 0 : 0);
