/*
 * Holds the random edits around people: chats and messages, teams, the person's own settings,
 * reminders, folders, notifications and meetings. Small helpers turn a function that makes patches
 * into an edit, either on a random entity of one kind or on the signed-in person. The other edits
 * create an entity or queue a custom message after checking that what they refer to exists. They
 * keep no state of their own: each call reads the collections and the user afresh from the entity
 * manager.
 */
import { discussionIdOfUsers } from '../../shared/ids';
import type { EntityKind } from '../../shared/protocol/kinds';
import type { Patch } from '../../shared/protocol/patch';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { serverNow } from '../base/server_time/server_time';
import type { AnyEntity } from '../collection/entities';
import { create, type Edit, type EditContext, onOneOf, reaction, set } from './editing';

/**
 * The entity is chosen at random and not handed on, so the patches can depend only on the context.
 * Returning undefined or an empty list makes the edit count as not done.
 */
const on = (kind: EntityKind, patchesFor: (context: EditContext) => readonly Patch[] | undefined): Edit =>
  onOneOf(
    ({ entityManager }): readonly AnyEntity[] => entityManager.getCollection(kind).models,
    (_, context) => patchesFor(context),
  );

const onSelf =
  (patchesFor: (context: EditContext) => Patch[] | undefined): Edit =>
  (context) => {
    // No entity is drawn here. While there is no signed-in user, the patches are not even built
    // and the answer is false.
    const entity = context.entityManager.user;
    const patches = entity && patchesFor(context);
    return patches ? context.entityManager.updateEntity({ entity, patches }) : false;
  };

const memberOf = (
  { entityManager }: EditContext,
  userId: string,
): { userId: string; addedBy: string; addedAt: string } => ({
  userId,
  addedBy: entityManager.user?.id ?? '',
  addedAt: serverNow(),
});

/**
 * The signed-in person is left out by comparing objects, not ids. The result is undefined when
 * nobody else is known, and callers have to allow for that.
 */
const otherPerson = ({ entityManager, pick }: EditContext): string | undefined =>
  pick.one(entityManager.getCollection('USER').models.filter((user) => user !== entityManager.user))?.id;

const write: Edit = (context) => {
  const { entityManager, pick } = context;
  // Discussions of type PULSE are left out, so no message is written into them. If only such
  // discussions exist, nothing is done.
  const discussionId = pick.one(
    entityManager.getCollection('DISCUSSION').models.filter((one) => one.get('type') !== 'PULSE'),
  )?.id;
  if (!discussionId) return false;
  const attributes = {
    discussionId,
    text: pick.text(),
    type: 'USER',
    createdBy: entityManager.user?.id ?? '',
  } as const;
  return create(context, 'DISCUSSION_MESSAGE', attributes);
};

export const peopleEdits: Record<string, Edit> = {
  chat: (context) => {
    const { entityManager } = context;
    const [own, other] = [entityManager.user?.id, otherPerson(context)];
    if (!own || !other) return false;
    // The id is derived from the two user ids, so a chat that this client already holds for the
    // pair is found below by that id and no second one is made.
    const attributes = {
      _id: discussionIdOfUsers([own, other]),
      type: 'ONE_TO_ONE',
      members: [memberOf(context, own), memberOf(context, other)],
    } as const;
    if (entityManager.getCollection('DISCUSSION').get(attributes._id)) return false;
    // The constant assertion makes the member list read-only, so it is copied into an ordinary
    // array for the entity.
    return create(context, 'DISCUSSION', { ...attributes, members: [...attributes.members] });
  },
  addToChat: (context) => {
    const { entityManager, pick } = context;
    const discussionId = pick.one(entityManager.getCollection('DISCUSSION').models)?.id;
    const userId = otherPerson(context);
    if (!discussionId || !userId) return false;
    // Members are added through a queued message that names only the user, not through a patch
    // with a full member entry as in joinTeam.
    return entityManager.queueCustomMessage({
      messageType: 'ADD_DISCUSSION_MEMBERS',
      data: { discussionId, members: [{ userId }] },
    });
  },
  invite: ({ entityManager, pick }) => {
    // With only four possible names, the same address is soon invited repeatedly, also by
    // different clients.
    const emails = [`${pick.one(['ann', 'bob', 'cas', 'dee']) ?? 'cas'}@example.org`];
    const assignToTaskId = pick.chance(0.5) ? pick.one(entityManager.getCollection('TASK').models)?.id : undefined;
    // Without a task the key is left out altogether instead of being sent as undefined.
    const data = { emails, ...(assignToTaskId && { assignToTaskId }) };
    return entityManager.queueCustomMessage({ messageType: 'ADD_CONTACTS', data });
  },
  reactToHistory: on('TASK_FEED_ITEM', reaction),
  write,
  writeMore: write,
  reactToMessage: on('DISCUSSION_MESSAGE', reaction),
  deleteMessage: on('DISCUSSION_MESSAGE', () => set('deleted', true)),
  team: (context) => {
    const { entityManager, pick } = context;
    const { user } = entityManager;
    if (!user || pick.chance(0.5)) return false;
    // When the second person is wanted but nobody else is known, the own id stands in. The set
    // then reduces two equal ids to one, so a person is not entered twice: ["u1", "u1"] becomes a
    // team with the one member "u1".
    const people = [user.id, ...(pick.chance(0.5) ? [otherPerson(context) ?? user.id] : [])];
    const members = [...new Set(people)].map((id) => memberOf(context, id));
    return create(context, 'USER_GROUP', { name: pick.text(), members });
  },
  teamName: on('USER_GROUP', ({ pick }) => set('name', pick.text())),
  joinTeam: on('USER_GROUP', (context) => {
    const userId = otherPerson(context);
    return userId ? new PatchBuilder().add('members', memberOf(context, userId)).getPatches() : undefined;
  }),
  leaveTeam: on('USER_GROUP', (context) => {
    // Either the signed-in person or somebody else is taken out. The entry is described by its
    // user id alone, because the time of joining and the person who added it are not known here.
    const userId = context.pick.chance(0.5) ? context.entityManager.user?.id : otherPerson(context);
    return userId ? new PatchBuilder().removeByObject('members', { userId }).getPatches() : undefined;
  }),
  deleteTeam: on('USER_GROUP', ({ pick }) => (pick.chance(0.3) ? set('deleted', true) : undefined)),
  presence: onSelf(({ pick }) => set('presenceStatusText', pick.text())),
  setting: onSelf(({ pick }) =>
    new PatchBuilder()
      .updateObject('settings', pick.one(['defaultFontFamily', 'peopleSortBy']), pick.text())
      .getPatches(),
  ),
  language: ({ entityManager, pick }) =>
    entityManager.queueCustomMessage({
      messageType: 'UPDATE_USER_LANGUAGE',
      data: { language: pick.one(['en', 'de', 'fr']) ?? 'en' },
    }),
  reminder: (context) => {
    const { entityManager, pick } = context;
    const taskId = pick.one(entityManager.getCollection('TASK').models)?.id;
    const userId = entityManager.user?.id;
    if (!taskId || !userId) return false;
    // The moment lies less than ten minutes ahead, as 10 * 60,000 ms is 600,000 ms; a draw of
    // 90,000 sets it one and a half minutes from now.
    const remindAt = { date: new Date(Date.now() + pick.below(10 * 60_000)).toISOString(), hasTime: true };
    return create(context, 'REMINDER', { taskId, userId, createdBy: userId, remindAt, notes: '' });
  },
  deleteReminder: on('REMINDER', () => set('deleted', true)),
  dateReminder: (context) => {
    const { entityManager, pick } = context;
    const entityId = pick.one(entityManager.getCollection('TASK').models)?.id;
    const userId = entityManager.user?.id;
    if (!entityId || !userId) return false;
    // The maker is not named here, since create() fills in createdBy. In the reminder above it is
    // given explicitly and takes the place of that default.
    const attributes = { entityId, userId, type: pick.one(['TASK_START', 'TASK_DUE'] as const) ?? 'TASK_DUE' };
    return create(context, 'DATE_REMINDER', attributes);
  },
  deleteDateReminder: on('DATE_REMINDER', () => set('deleted', true)),
  frog: (context) => {
    const { entityManager, pick } = context;
    const taskId = pick.one(entityManager.getCollection('TASK').models)?.id;
    // The explicit false matters: undefined would be taken for an edit that was made.
    return taskId ? create(context, 'FROG', { taskId }) : false;
  },
  deleteFrog: on('FROG', () => set('deleted', true)),
  folder: (context) => {
    const { entityManager, pick } = context;
    const projectId = pick.one(entityManager.getCollection('PROJECT').models)?.id;
    // A missing project does not stop this edit: the folder is then created with an empty list,
    // and folderDocument can add a paper to it later.
    const documents = projectId ? [{ entityType: 'PROJECT' as const, entityId: projectId }] : [];
    return create(context, 'FOLDER', { name: pick.text(), documents });
  },
  folderDocument: on('FOLDER', ({ entityManager, pick }) => {
    const entityId = pick.one(entityManager.getCollection('PAPER').models)?.id;
    const document = entityId && ({ entityType: 'PAPER', entityId } as const);
    return document ? new PatchBuilder().add('documents', document, document).getPatches() : undefined;
  }),
  deleteFolder: on('FOLDER', () => set('deleted', true)),
  dismiss: on('NOTIFICATION', () => set('dismissed', true)),
  // Sends a moment in server time instead of a list of notifications, so the edit does not depend
  // on which ones this client holds.
  dismissAll: ({ entityManager }) =>
    entityManager.queueCustomMessage({ messageType: 'DISMISS_ALL_NOTIFICATIONS', data: { timestamp: serverNow() } }),
  meeting: (context) => {
    const { entityManager, pick } = context;
    const projectId = pick.one(entityManager.getCollection('PROJECT').models)?.id;
    if (!projectId) return false;
    // Meetings start as in progress; finishMeeting later sets the status of a randomly chosen one,
    // which need not be one that this client started.
    const attributes = { entityType: 'PROJECT', entityId: projectId, status: 'IN_PROGRESS' } as const;
    return create(context, 'VIDEO_MEETING', attributes);
  },
  finishMeeting: on('VIDEO_MEETING', () => set('status', 'FINISHED')),
};
