/*
 * Starts a real service, lets Ann fill it with things, and then sends the same calls and messages
 * about these things as each outsider and as Ann herself. What each call and message asks is built
 * afresh per person from tables, flattened into lists and sent over HTTP; the answers and the news
 * pushed to each client are then searched for telling words in ids and names. The service, the
 * people and the address of the uploaded file are shared state that beforeAll fills, so the tables
 * can only be read after it has run. The outsiders come first, because Ann's own run at the end
 * really changes and deletes what they are tried on.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { discussionIdOfBoard } from '../shared/ids';
import { entityKinds, type EntityKind } from '../shared/protocol/kinds';
import type { ClientMessageData, ClientMessageType } from '../shared/protocol/message';
import type { Patch } from '../shared/protocol/patch';
import { PatchBuilder } from '../shared/protocol/patch_builder';
import {
  pathWords,
  type PathParamsOf,
  type RequestOf,
  type RouteName,
  routePath,
  routes,
  servicePrefixes,
} from '../shared/protocol/routes';
import { commonFields, held, newRecord } from './core/entity';
import { admitRenderer } from './core/guests';
import { Accounts } from './http/accounts';
import { add, type Json, set, startTestService, TestClient, type TestService } from './test_service';

/**
 * Every way to be told something by the service, or to change something, tried by people without the right to it. A new call, message
 * or kind does not compile without an entry here. Ids and names say who may know a thing: what is "private" Ann alone, what is
 * "secret" whoever sees all of its board, and what is "ours" its members.
 */
interface Person {
  /**
   * Speaks for this person. For the guest and the renderer it starts without a sign-in; beforeAll
   * gives it a token and user id later.
   */
  client: TestClient;
  /** What the boards of this person's own begin with. */
  own: string;
  /** What they must not learn. */
  hidden: RegExp;
}
let service: TestService;
/**
 * These names are the keys of `people` and the titles of the tests at once. A name added here does
 * not compile until beforeAll sets up a person for it.
 */
const outsiders = [
  'a stranger',
  'a guest',
  'who sees assigned tasks only',
  'the renderer of a map for them',
  'who may only read',
] as const;
/**
 * Assigned in one go once all have signed up. The tables below look up user ids in it, which is
 * why they are functions and not constants.
 */
let people: Record<'Ann' | (typeof outsiders)[number], Person>;
/**
 * Case matters here: the visibility 'PRIVATE' in an answer is no find, while 'private-map' is.
 * Without a `g` flag the pattern keeps no position between searches, so several people can share
 * it.
 */
const allOfAnn = /private|secret|ours|ann@/;
/**
 * Filled by Ann's upload in beforeAll. It has to be set before the things are written, as their
 * attachments and the export's result take the address from here.
 */
let fileUrl = '';

/** At least one thing of each kind, all made by Ann. Whoever was a member or a visitor of a board once is still named in places. */
const things = (): { [K in EntityKind]: Record<string, Json> } => {
  // The names in the list and the variables on the left go by position, so both must be changed
  // together. The ids exist only after sign-up, hence the whole set is built anew with each call.
  const [userId, stranger, limited, reader] = (
    ['Ann', 'a stranger', 'who sees assigned tasks only', 'who may only read'] as const
  ).map((name) => people[name].client.userId);
  // The file name is harmless on purpose: a find comes from the id 'secret-file' or from the
  // content, which is the word 'secret' itself.
  const file = { _id: 'secret-file', type: 'UPLOAD', filename: 'a.png', url: fileUrl, thumbnailUrl: fileUrl };
  const attachments = [file];
  // The base of all boards here, with Ann as the single member. Its name replaces the id that a
  // record otherwise gets as its name, so 'project' and 'map' are recognised by the word 'ours'.
  const own = {
    name: 'ours',
    visibility: 'PRIVATE',
    ownerUserId: userId,
    members: [{ userId, permissionGroup: 'ADMIN' }],
  };
  const shared = { ...own, members: [...own.members, { userId: reader, permissionGroup: 'READ_ONLY' }] };
  // Adds to the members of `shared`, so the project has three: Ann as ADMIN, the reader with
  // READ_ONLY and the limited one with ASSIGNED_TASKS. The map and the wall have only the first
  // two.
  const project = { ...own, members: [...shared.members, { userId: limited, permissionGroup: 'ASSIGNED_TASKS' }] };
  // Public, yet with Ann as its only member. 'open-project' may therefore be seen by others under
  // its name 'open', while 'locked' also gets a password record in beforeAll.
  const open = { ...own, visibility: 'PUBLIC' };
  const onProject = { projectId: 'project' };
  // Names people in every part but the one that would count: the stranger is assigned and follows
  // without being a member of the project, and the limited one has assigned the reader and
  // follows, but is not assigned. Neither may see the task for that; its id begins with 'secret'.
  const given = {
    ...onProject,
    assigned: [
      { userId, byUserId: stranger },
      { userId: stranger, byUserId: userId },
      { userId: reader, byUserId: limited },
    ],
    followers: [{ userId: stranger }, { userId: limited }],
  };
  const archived = { status: 'ARCHIVED', archivedAt: '2026-01-01T00:00:00.000Z' };
  const notice = { type: 'TASK', timestamp: '2026-01-01T00:00:00.000Z' };
  // Points to the feed item 'history', whose text is 'secret'. The notices to the stranger and to
  // the limited one are theirs to read, so the word would show if the feed item were handed out
  // along with them.
  const data = { taskFeedItems: [{ taskFeedItemId: 'history' }] };
  return {
    USER: {
      'private-person': { fullname: 'private', email: 'private@example.org', status: 'PENDING' },
      invited: { fullname: 'private name', email: 'private-address@example.org', status: 'PENDING' },
    },
    PROJECT: {
      project,
      'open-project': {
        ...open,
        name: 'open',
        members: [...own.members, { userId: 'invited', permissionGroup: 'DEFAULT' }],
      },
    },
    PAPER: {
      map: shared,
      'private-map': own,
      locked: { ...open, publicPermissions: { addBranch: true, comment: true, vote: true } },
    },
    PROJECT_BOARD: { wall: shared },
    GROUP: { 'ours-group': onProject, 'secret-group': onProject },
    TASK: {
      'secret-task': {
        ...onProject,
        groupId: 'secret-group',
        attachments,
        dueAt: { date: '2030-01-01T00:00:00.000Z' },
      },
      'secret-zoned': { ...onProject, zones: { [String(userId)]: { zone: 'NOW' } } },
      'secret-given': given,
      'secret-archived': { ...given, ...archived },
      'ours-task': { ...onProject, groupId: 'ours-group', assigned: [{ userId: limited, byUserId: userId }] },
      'open-task': { projectId: 'open-project', assigned: [{ userId: 'invited', byUserId: userId }] },
      'private-task': { assigned: [{ userId, byUserId: userId }] },
    },
    DEPENDENCY: {
      'secret-dependency': { ...onProject, predecessorTaskId: 'secret-task', successorTaskId: 'secret-zoned' },
    },
    PAPER_ITEM: {
      'secret-branch': {
        paperId: 'map',
        type: 'node',
        attachments,
        linkedEntities: [{ entityType: 'TASK', entityId: 'secret-task' }],
        comments: [{ _id: 'old', addedBy: stranger }],
      },
      'secret-locked-branch': { paperId: 'locked', type: 'node' },
    },
    PROJECT_BOARD_ITEM: { 'secret-note': { projectBoardId: 'wall', type: 'note', plainText: 'secret' } },
    DISCUSSION: {
      'private-chat': { type: 'MULTI_USER', members: [{ userId }, { userId: 'private-person' }], attachments },
      'ours-chat': { type: 'PROJECT', parentId: 'project' },
      'private-open-chat': { type: 'PROJECT', parentId: 'open-project' },
    },
    DISCUSSION_MESSAGE: {
      'private-message': { discussionId: 'private-chat', type: 'USER' },
      'ours-message': { discussionId: 'ours-chat', type: 'USER' },
      'private-open-message': { discussionId: 'private-open-chat', type: 'USER' },
    },
    USER_GROUP: { 'private-team': { visibility: 'MEMBERS', members: [{ userId }] } },
    VIDEO_MEETING: {
      'private-meeting': { entityType: 'DISCUSSION', entityId: 'private-chat', status: 'IN_PROGRESS' },
      'private-open-meeting': { entityType: 'PROJECT', entityId: 'open-project', status: 'IN_PROGRESS' },
    },
    TASK_FEED_ITEM: {
      history: { ...onProject, text: 'secret', type: 'UPDATE_NAME', taskId: 'secret-task', user: { _id: userId } },
      'private-open-history': { projectId: 'open-project', type: 'UPDATE_NAME', user: { _id: userId } },
    },
    NOTIFICATION: {
      'private-notice': { ...notice, userId, data },
      'notice-to-stranger': { ...notice, userId: stranger, data },
      'notice-to-limited': { ...notice, userId: limited, data },
    },
    REMINDER: { 'private-reminder': { userId, taskId: 'secret-task' } },
    DATE_REMINDER: { 'private-date-reminder': { userId, entityId: 'secret-task', type: 'TASK_DUE' } },
    USER_TASK_DATA: { 'private-data': { userId, taskId: 'secret-task' } },
    FOLDER: { 'private-folder': {} },
    FROG: { 'private-frog': { taskId: 'secret-task' } },
    IMPORT_JOB: { 'private-import': { status: 'IN_PROGRESS' } },
    EXPORT_JOB: {
      'private-export': { status: 'IN_PROGRESS', items: [{ exportJobItemId: 'a', result: { url: fileUrl } }] },
    },
  };
};

/** Those of a kind that are Ann's to change. */
const idsOf = (kind: EntityKind): string[] =>
  Object.keys(things()[kind]).filter((id) => !/^(?:notice-to-.*|ours-task|open-task)$/.test(id));

/**
 * What goes into the path and what goes into the query or body are given as one object. A route
 * without a request adds `unknown`, which leaves the path's part as it is.
 */
type Ask<N extends RouteName> = PathParamsOf<N> & (RequestOf<N> extends undefined ? unknown : RequestOf<N>);

/** What is asked by each call; nothing where it reaches only what is one's own, or its ways have tests of their own. */
const calls = ({ client, own }: Person): { [N in RouteName]: Ask<N>[] } => {
  const task = { entityId: 'secret-task', entityType: 'TASK' } as const;
  const projectId = 'project';
  const search = { query: 'secret', start: 1 };
  // Ann's id whoever asks, for asking after her tasks by name. The asker's own id is
  // `client.userId`.
  const { userId } = people.Ann.client;
  return {
    init: [
      {
        projectIds: [projectId, 'open-project'],
        paperIds: ['map', 'locked'],
        projectBoardIds: ['wall'],
        discussionIds: idsOf('DISCUSSION'),
      },
    ],
    getMessages: [{ start: 1 }],
    getEntity: Object.entries(pathWords).flatMap(([kind, word]) =>
      idsOf(kind === 'ZOOM_MEETING' ? 'VIDEO_MEETING' : (kind as EntityKind)).map((id) => ({ word, id })),
    ),
    getAllTasks: [{}, { projectId }, { projectId: 'open-project' }, { assignedUserId: userId }],
    getTasksByIds: [{ taskIds: idsOf('TASK') }],
    getBranchesOfTasks: [{ taskIds: idsOf('TASK') }],
    getZonedTasks: [{ userId }],
    getScheduledTasks: [{ taskAttribute: 'dueAt' }],
    getArchivedTasks: [{}, { projectId }, ...['anybody', userId].map((id) => ({ projectId, assignedUserId: id }))],
    getPeopleTasks: [{ userIds: Object.values(people).map((other) => other.client.userId) }],
    getPeopleArchivedTasks: [{ userId: client.userId, type: 'SENT' }],
    searchTasks: [search, { query: 'open', start: 1 }, { ...search, projectId }],
    searchPaperItems: [search, { ...search, paperId: 'map' }, { ...search, paperId: 'locked' }],
    searchProjectBoardItems: [search, { ...search, projectBoardId: 'wall' }],
    getProjectStats: [],
    getTaskFeedItems: [{ projectId }, { projectId: 'open-project' }, { taskId: 'secret-task' }],
    getTaskFeedItemsByIds: [{ taskFeedItemIds: idsOf('TASK_FEED_ITEM') }],
    getNotifications: [{}],
    getDiscussionMessages: idsOf('DISCUSSION').map((id) => ({ id })),
    getPulse: [{}],
    getExportJobs: [{}],
    getImportJobs: [{}],
    getDownloadLocation: [
      { word: 'tasks', id: 'secret-task', attachmentId: 'secret-file', extraSizes: null },
      { word: 'export-jobs', id: 'private-export', attachmentId: 'a', extraSizes: null },
    ],
    getTaskThumbnailUrls: [{ taskIds: ['secret-task'] }],
    getPaperItemThumbnailUrls: [{ paperItemIds: ['secret-branch'] }],
    getDiscussionThumbnailUrls: [{ discussionIds: ['private-chat'] }],
    duplicateAttachment: [{ ...task, attachmentId: 'secret-file' }],
    getImage: [{ ...task, id: 'secret-file' }],
    exportCSV: [{ projectId }, { projectId: 'open-project' }],
    exportDoc: [{ paperId: 'map' }],
    exportPPT: [{ paperId: 'map' }],
    exportWebappRenderer: [{ entityType: 'PAPER', entityId: 'map', format: 'PNG' }],
    exportProjectBoard: [
      { projectBoardId: 'wall', projectBoardItemIds: ['secret-note'], entityType: 'PAPER', name: 'Copy' },
    ],
    exportPDF: [{ file: { url: fileUrl, name: 'a' } }],
    exportImage: [{ file: { url: fileUrl, name: 'a' } }],
    addUserContacts: [{ contactEmails: [`${client.userId}@example.org`], assignToTaskId: 'secret-task' }],
    getOrCreateLinkedProject: [{ id: 'map' }],
    updatePublicBoardPassword: [{ word: 'papers', id: 'map', password: own }],

    register: [],
    sync: [],
    status: [],
    getServerTime: [],
    log: [],
    realtime: [],
    login: [],
    signup: [],
    visitPublicBoard: [],
    logout: [],
    oneTimeAuth: [],
    submitDataCollection: [],
    acceptPartnerTerms: [],
    completeSignupStep: [],
    signupGetTeamInvites: [],
    signupJoinTeam: [],
    twoFactorAuth: [],
    twoFactorAuthRecovery: [],
    resendTwoFactorAuthCode: [],
    nativeLogin: [],
    nativeSignup: [],
    getGooglePickerToken: [],
    getBanners: [],
    getUploadLocation: [],
    updateUserName: [],
    updateMarketingEmailsV2: [],
    checkForPublicVisibility: [],
    authenticatePublicBoard: [],
    importTvx: [],
    importTavorellCloudGetMindmaps: [],
    importTavorellCloudLogout: [],
    importTavorellCloudLogin: [],
    importTavorellCloudImportMindmaps: [],
    unsplashSearch: [],
    unsplashDownload: [],
    createZoomMeeting: [],
    finishZoomMeeting: [],
    getGoogleContacts: [],
    getNotebooks: [],
    checkMapping: [],
    sendToEvernote: [],
  };
};

/** What would hang something new on things of Ann's, or put it among them. */
const creations = (userId: string): { [K in EntityKind]: Json[] } => ({
  TASK: [{ projectId: 'project' }, { assigned: [{ userId: 'private-person' }] }],
  GROUP: [{ projectId: 'project' }],
  DEPENDENCY: [{ projectId: 'project', predecessorTaskId: 'secret-zoned', successorTaskId: 'secret-given' }],
  PAPER_ITEM: ['map', 'locked'].map((paperId) => ({ paperId, type: 'node' })),
  PROJECT_BOARD_ITEM: [{ projectBoardId: 'wall', type: 'note' }],
  PROJECT: [{ parentBoardId: 'private-map', visibility: 'PRIVATE' }],
  DISCUSSION: [{ _id: discussionIdOfBoard('PAPER', 'private-map'), type: 'PAPER', parentId: 'private-map' }],
  DISCUSSION_MESSAGE: [{ discussionId: 'private-chat' }, { discussionId: 'ours-chat' }],
  USER_GROUP: [{ members: [{ userId: 'private-person' }] }],
  VIDEO_MEETING: [{ entityType: 'DISCUSSION', entityId: 'private-chat', status: 'IN_PROGRESS' }],
  REMINDER: [{ taskId: 'secret-task', userId }],
  DATE_REMINDER: [{ entityId: 'secret-task', type: 'TASK_DUE', userId }],
  FROG: [{ taskId: 'secret-task' }],
  PAPER: [{ members: [{ userId, permissionGroup: 'ADMIN' }] }],
  PROJECT_BOARD: [],
  FOLDER: [{ createdBy: userId }],
  USER: [],
  NOTIFICATION: [],
  TASK_FEED_ITEM: [],
  USER_TASK_DATA: [],
  IMPORT_JOB: [],
  EXPORT_JOB: [],
});

/** A change of each kind that Ann may make; nothing where the service alone makes them. */
const changes = (userId: string): { [K in EntityKind]: Patch[] } => {
  const name = [set('name', 'New')];
  const addedAt = '2026-01-01T00:00:00.000Z';
  // Everybody is named as someone to notify, so that Ann's comments, which do go through, would
  // reach the outsiders if being named were enough.
  const notifiedUsers = Object.values(people).map((other) => ({ userId: other.client.userId }));
  // The comment's id is made from the sender's, so the comments that different people try to add
  // to the same task do not collide.
  const words = { _id: `of-${userId}`, addedBy: userId, addedAt, text: 'Hi', attachments: [], notifiedUsers };
  const comment = new PatchBuilder().add('comments', words).getPatches();
  const reaction = { addedBy: userId, addedAt, emoji: '👍' };
  return {
    TASK: comment,
    GROUP: name,
    DEPENDENCY: [set('deleted', true)],
    PAPER_ITEM: comment,
    PROJECT_BOARD_ITEM: comment,
    PROJECT: name,
    PAPER: name,
    PROJECT_BOARD: name,
    DISCUSSION: name,
    DISCUSSION_MESSAGE: new PatchBuilder().add('reactions', reaction, reaction).getPatches(),
    USER_GROUP: name,
    VIDEO_MEETING: [set('status', 'FINISHED')],
    REMINDER: [set('notes', 'New')],
    DATE_REMINDER: [set('type', 'TASK_START')],
    FROG: [set('deleted', true)],
    FOLDER: name,
    NOTIFICATION: [set('dismissed', true)],
    TASK_FEED_ITEM: new PatchBuilder().add('reactions', reaction, reaction).getPatches(),
    IMPORT_JOB: [set('status', 'CANCELLED')],
    EXPORT_JOB: [set('status', 'CANCELLED')],
    USER: [],
    USER_TASK_DATA: [],
  };
};

/** What is sent by each message; nothing where it reaches only what is one's own, or where no service takes it. */
const messages = ({ client, own }: Person): { [T in ClientMessageType]: ClientMessageData[T][] } => {
  // The sender tries to become ADMIN, and to bring in somebody by mail address who has not signed
  // up.
  const members = [
    { _id: 'a', userId: client.userId, permissionGroup: 'ADMIN' },
    { _id: 'b', email: 'new@example.org' },
  ];
  // Boards made by `signUp`, such as 'stranger-project', 'stranger-map' and 'stranger-wall'. For
  // the guest and the renderer `own` is 'nobody', and no boards were made under that name.
  const [project, paper, wall] = [`${own}-project`, `${own}-map`, `${own}-wall`];
  const paperId = 'map';
  const relative = { x: 1, y: 1 };
  // Imports are tried both ways: out of Ann's board into one's own, which would copy, and from
  // one's own into hers, which would change it. The messages are sent in the order of these keys,
  // so 'secret-given' is turned into a group only after the entries that use it as a task. In
  // CREATE_ENTITY the attributes are spread last, so that the discussion keeps the id derived from
  // its board.
  return {
    CREATE_ENTITY: entityKinds.flatMap((type) =>
      creations(people.Ann.client.userId)[type].map((attributes, index) => ({
        type,
        attributes: { ...text('new'), _id: `${own}-${type}-${index}`, ...attributes },
        version: 1,
      })),
    ),
    UPDATE_ENTITY: [
      ...entityKinds.flatMap((type) => {
        // The patches carry the sender's id, the targets are Ann's. For TASK five ids remain after
        // `idsOf` has dropped 'ours-task' and 'open-task', which gives five messages with the same
        // comment.
        const patches = changes(client.userId)[type];
        return patches.length ? idsOf(type).map((id) => ({ type, id, patches })) : [];
      }),
      { type: 'TASK', id: `${own}-task`, patches: [set('projectId', 'project')] },
    ],
    ADD_PROJECT_MEMBERS: [
      { projectId: 'project', members },
      { projectId: project, members, assignToTaskId: 'secret-zoned' },
      { projectId: project, members: [{ _id: 'c', userId: 'private-person' }] },
    ],
    ADD_PAPER_MEMBERS: [{ paperId, members }],
    ADD_PROJECT_BOARD_MEMBERS: [{ projectBoardId: 'wall', members }],
    ADD_DISCUSSION_MEMBERS: [{ discussionId: 'private-chat', members }],
    ADD_CONTACTS: [{ emails: ['new@example.org'], assignToTaskId: 'secret-zoned' }],
    INVITE_TO_PRESENTATION: [{ entityType: 'PAPER', entityId: paperId, userIds: [people.Ann.client.userId] }],
    DUPLICATE_TASK: [{ taskId: 'secret-task' }, { taskId: 'secret-task', projectId: project }],
    IMPORT_PROJECT_INTO_PROJECT: [
      { sourceProjectId: 'project', destinationProjectId: project },
      { sourceProjectId: project, destinationProjectId: 'project' },
    ],
    IMPORT_TEMPLATE_INTO_PROJECT: [{ templateProjectId: project, destinationProjectId: 'project' }],
    IMPORT_PAPER_INTO_PAPER: [
      { sourcePaperId: paperId, destinationPaperId: paper },
      { sourcePaperId: paper, destinationPaperId: paperId },
    ],
    IMPORT_TEMPLATE_INTO_PAPER: [{ templatePaperId: paper, destinationPaperId: paperId }],
    IMPORT_PROJECT_BOARD_INTO_PROJECT_BOARD: [
      { sourceProjectBoardId: 'wall', destinationProjectBoardId: wall },
      { sourceProjectBoardId: wall, destinationProjectBoardId: 'wall' },
    ],
    IMPORT_TEMPLATE_INTO_PROJECT_BOARD: [{ templateProjectBoardId: wall, destinationProjectBoardId: 'wall' }],
    CASCADE_STYLES: [{ paperItemId: 'secret-branch' }],
    SYNC_POSITIONS: [{ paperId, paperItems: [{ paperItemId: 'secret-branch', relative }] }],
    UPDATE_LAYOUT: [{ paperId, paperItems: [{ paperItemId: 'secret-branch', relative, controlPoints: null }] }],
    UPDATE_IMPORTANCE: [
      {
        paperId,
        paperItemAId: 'secret-branch',
        paperItemAImportance: 2,
        paperItemBId: 'secret-branch',
        paperItemBImportance: 1,
      },
    ],
    CONVERT_TASK_TO_GROUP: [{ taskId: 'secret-given' }],
    DISMISS_ALL_NOTIFICATIONS: [],
    UPDATE_USER_LANGUAGE: [],
    IMPORT_TAVORELL_INTO_PROJECT: [],
    AI: [],
    MOVE_TASK: [],
    RETRIEVE_CONTACT_TASKS: [],
    PASTE_PAPERITEMS: [],
  };
};

/**
 * Puts the id into each field that is likely to be shown, so that a record gives itself away even
 * where an answer leaves out its id. Fields given by `things` are spread after it and win.
 */
const text = (id: string): Json => ({ name: id, text: id, notes: id });

/**
 * Signs somebody up and gives them one board of each sort and a task, with ids that the messages
 * can work out from the name. The task comes last because it lies in the project.
 */
async function signUp(name: string, hidden: RegExp): Promise<Person> {
  const client = await service.signUp(name);
  // 'Mine' has none of the words searched for. These boards are read back at the end of a test,
  // and a telling name would count as something learned.
  const board = { name: 'Mine', visibility: 'PRIVATE' };
  await client.create('PROJECT', { ...board, _id: `${name}-project` });
  await client.create('PAPER', { ...board, _id: `${name}-map` });
  await client.create('PROJECT_BOARD', { ...board, _id: `${name}-wall` });
  await client.create('TASK', { name: 'Mine', _id: `${name}-task`, projectId: `${name}-project` });
  return { client, own: name, hidden };
}

// The order matters: people first, then the file, then the things that name both, and last the
// renderer and the guest, who are let in to boards that must exist by then.
beforeAll(async () => {
  service = await startTestService();
  const guest = new TestClient(service.url);
  // Each pattern leaves out what that person may know: the limited one may meet 'ours', the reader
  // also 'secret'. The renderer's lets a word pass directly after `entityId`:
  // "entityId":"secret-task" is no find, with three signs between the two, and neither is the same
  // with its quotes escaped, with five. "name":"secret-task" is one. 'ours-task' and 'ours-group'
  // pass, a bare 'ours' does not.
  people = {
    Ann: await signUp('ann', allOfAnn),
    'a stranger': await signUp('stranger', allOfAnn),
    'a guest': { client: guest, own: 'nobody', hidden: allOfAnn },
    'who sees assigned tasks only': await signUp('limited', /private|secret/),
    // It reads which tasks are linked, and of the one that they see also the category; nothing else of the board.
    'the renderer of a map for them': {
      client: new TestClient(service.url),
      own: 'nobody',
      hidden: /(?<!entityId\W{1,9})(?:private|secret|ours(?!-task|-group))|ann@/,
    },
    'who may only read': await signUp('reader', /private/),
  };
  const ann = people.Ann.client;
  // The size is that of the content sent below: 'secret' has six bytes.
  const upload = { filename: 'secret.png', filesize: 6, contentType: 'image/png' };
  // Uploading takes two steps: the service names a place to post the file to, and the address
  // under which it will be found. The second is what attachments hold.
  const { url, form } = (await ann.post('/api/v2/upload-locations', upload)).body as { url: string; form: Json };
  const body = new FormData();
  body.append('file', new Blob(['secret']));
  await fetch(String(form['url']), { method: 'POST', body });
  fileUrl = url;

  // The stranger asks to have Ann's boards entered as visited in their own user record. The test
  // expects that such an entry alone opens neither the project nor the two maps.
  const { client: stranger } = people['a stranger'];
  const visited = [set('publicProjects', [{ projectId: 'project' }])];
  visited.push(set('publicPapers', [{ paperId: 'map' }, { paperId: 'locked' }]));
  await stranger.update('USER', stranger.userId, ...visited);
  // Written through the core instead of by messages, since some kinds, such as feed items and
  // notifications, have no entry among the creations a client sends. Ann is the actor, and
  // `createdBy` names her.
  service.core.change(ann, (work) => {
    work.storage.writeRecord('board-password', 'locked', 'a.b');
    // The reader gets the same team owner as Ann. Being a colleague must not show them what is
    // 'private', such as the tag that is put on Ann's user record next.
    const colleagues = [ann, people['who may only read'].client];
    for (const { userId } of colleagues) work.update('USER', userId, [set('teamOwner', ann.userId)]);
    work.update('USER', ann.userId, [set('tags', ['private'])]);
    for (const [kind, ofKind] of Object.entries(things())) {
      for (const [id, fields] of Object.entries(ofKind)) {
        // Later parts win: the id serves as name, text and notes first, then the fields of the
        // thing replace what they set themselves. 'map' ends up with the name 'ours' and the text
        // 'map'.
        const record = newRecord(commonFields(id, work.actor.now), { createdBy: ann.userId, ...text(id), ...fields });
        work.createWhole(kind as EntityKind, record, { isWhole: true });
      }
    }
  });
  // The mention carries the name of 'invited' within the comment's text, so withholding the user's
  // record is not enough. The task lies in the public project, which the guest visits, and
  // 'private' is among the words that the guest must not meet.
  const mention = '<entity type="USER" id="invited" mention="true">@private name</entity>';
  const comment = { _id: 'mentions', addedBy: ann.userId, text: mention, attachments: [] };
  await ann.update('TASK', 'open-task', add('comments', comment));
  const { client: limited } = people['who sees assigned tasks only'];
  // All tasks are linked to the one branch, also those that the limited one may not see. The map
  // itself is called 'Drawn', so that anything telling in the renderer's answers comes from the
  // tasks.
  const linkedEntities = Object.keys(things().TASK).map((entityId) => ({ entityId, entityType: 'TASK' }));
  await ann.create('PAPER', { _id: 'drawn', name: 'Drawn', visibility: 'PRIVATE' });
  await ann.createBranch({ paperId: 'drawn', linkedEntities });
  const { client: renderer } = people['the renderer of a map for them'];
  // The renderer never signs up. Its id is set by hand before the change below, which is made in
  // its name, and the token is then issued for the same id.
  renderer.userId = 'renderer';
  // Lets the renderer in to the map 'drawn' on behalf of the limited user, whose view of the
  // linked tasks is the measure for what it may read.
  service.core.change(renderer, (work) =>
    admitRenderer(work, held('PAPER', work.require('PAPER', 'drawn')), work.require('USER', limited.userId)),
  );
  renderer.token = new Accounts(service.core).newToken('renderer');
  await renderer.register();
  // The guest gets a token by visiting the public project and learns the user id only from the
  // first `init`. The id is needed because the tables put it into members, comments and reactions.
  guest.token = String((await guest.post('/auth/public-visit', { entityId: 'open-project' })).body['authToken']);
  await guest.register();
  guest.userId = String(((await guest.init())['user'] as Json)['_id']);
});
afterAll(() => service.close());

/** The answer as text: some are files. */
async function call<N extends RouteName>(client: TestClient, name: N, ask: Ask<N>): Promise<[status: number, string]> {
  const { method, role } = routes[name];
  // Only a GET uses this. Lists become repeated keys, so `taskIds: ['a', 'b']` is sent as two
  // entries named `taskIds[]`; null and objects are left out. The parts of the path, such as `id`,
  // are repeated here as well.
  const query = new URLSearchParams();
  for (const [key, value] of Object.entries(ask) as [string, unknown][]) {
    if (Array.isArray(value)) for (const one of value) query.append(`${key}[]`, String(one));
    else if (typeof value === 'string' || typeof value === 'number') query.append(key, `${value}`);
  }
  const path = `${service.url}${servicePrefixes[role]}${routePath(name, ask)}`;
  const headers = { 'X-Client-Id': client.clientId, 'X-Auth-Token': client.token };
  // A GET cannot have a body, so its request goes into the address; other methods send it as JSON.
  // Redirects are followed by `fetch`, and the status and text are then those of the place they
  // lead to.
  const answer = await (method === 'GET'
    ? fetch(`${path}?${query.toString()}`, { headers })
    : fetch(path, { method, headers, body: JSON.stringify(ask) }));
  return [answer.status, await answer.text()];
}

/**
 * One pair of name and request for each entry, so a call with an empty list is not made at all.
 * The casts are needed because `Object.entries` forgets which request belongs to which name.
 */
const asksOf = (person: Person): [RouteName, Ask<RouteName>][] =>
  Object.entries(calls(person)).flatMap(([name, asks]) =>
    asks.map((ask): [RouteName, Ask<RouteName>] => [name as RouteName, ask as Ask<RouteName>]),
  );
const messagesOf = (person: Person): Json[] =>
  Object.entries(messages(person)).flatMap(([type, all]) =>
    all.map((data) => person.client.message(type as ClientMessageType, data as never)),
  );

/** What somebody is told, but for what only answers their own messages. */
async function told({ client }: Person): Promise<unknown[]> {
  // Such answers refer to the very things the sender has named, so an id like 'secret-task' in
  // them would look like something learned.
  const answers = ['SYNC_RESULTS', 'RELOAD_ENTITY', 'DELETE_ENTITY'];
  return (await client.news()).filter(({ type }) => !answers.includes(type));
}

// The outsiders are tried one after another on the same things. That works only because each of
// them is expected to leave everything as it was.
test.for(outsiders)('%s learns nothing of it and changes nothing', async (name) => {
  const person = people[name];
  const { client, own, hidden } = person;
  // The result is dropped: this clears away Ann's earlier news, so that whatever she hears at the
  // end was caused by this person.
  await told(people.Ann);
  const answers: [unknown, unknown][] = [];
  // The status is not looked at. A refusal and an empty result are equally good, as long as the
  // text holds none of the hidden words.
  for (const ask of asksOf(person)) answers.push([ask, await call(client, ...ask)]);
  // Sends the id of a user under each kind in turn, so a change of somebody else's name is also
  // tried with a kind that does not fit the id.
  const falseNames = entityKinds.map((type) => ({ type, id: 'private-person', patches: [set('name', 'New')] }));
  const asAnother = falseNames.map((data) => client.message('UPDATE_ENTITY', data));
  // The request as a whole is answered with 204 even when messages in it are refused; how each one
  // fared comes separately, in SYNC_RESULTS.
  expect(await client.sync(...messagesOf(person), ...asAnother)).toBe(204);
  answers.push(['was told', await told(person)]);
  // Reads the person's own boards after the messages, because an import or a copy of Ann's things
  // would show up there and not in the answers to the calls.
  const boards = { projectIds: [`${own}-project`], paperIds: [`${own}-map`], projectBoardIds: [`${own}-wall`] };
  answers.push(['has copied', await client.init(boards)]);
  // Only the answer is searched, since the ask itself is full of words like 'secret-task'. The ask
  // is kept next to the word found, so that a failure says which call told it.
  const learned = answers.flatMap(([ask, answer]) => {
    const found = hidden.exec(JSON.stringify(answer));
    return found ? [[ask, found[0]]] : [];
  });
  // Ann sees all of the things, so a change by this person would reach her as news; silence stands
  // for nothing changed. Both lists are compared at once, and a failure shows both.
  expect([learned, await told(people.Ann)]).toEqual([[], []]);
});

// Uses Ann's asks, which do reach something when she sends them, with a client that never got a
// token. A set with 401 alone means that not one answer differed.
test('nobody asks for any of it without a sign-in', async () => {
  const nobody = new TestClient(service.url);
  const answers = asksOf(people.Ann).map(async (ask) => (await call(nobody, ...ask))[0]);
  expect(new Set(await Promise.all(answers))).toEqual(new Set([401]));
});

// The counterpart to the tests above: it shows that the asks and messages are well formed and hit
// existing things. Otherwise a misspelt id would let the outsiders pass for the wrong reason.
test('Ann reaches all of it, and nobody else hears what she does', async () => {
  const { client: ann, hidden } = people.Ann;
  const missed: unknown[] = [];
  for (const ask of asksOf(people.Ann)) {
    const [status, answer] = await call(ann, ...ask);
    // For Ann the pattern works the other way round: a call counts as done if its answer names one
    // of her things or if she hears of a change that it made.
    const hasDone = hidden.test(answer) || (await told(people.Ann)).length > 0;
    if (status >= 300 || !hasDone) missed.push([ask, status]);
  }
  const sent = messagesOf(people.Ann);
  expect(await ann.sync(...sent)).toBe(204);
  // Reads the news directly, as `told` would leave out the results.
  const results = (await ann.news()).flatMap(({ type, data }) => (type === 'SYNC_RESULTS' ? data.results : []));
  // Results are matched to messages by position, so a failure can show the message that was
  // refused. The count is compared too, because a message without a result would otherwise go
  // unnoticed.
  for (const [index, { status }] of results.entries()) if (status !== 200) missed.push([sent[index], status]);
  expect([missed, results.length]).toEqual([[], sent.length]);
  for (const name of outsiders) {
    // Each outsider is held to their own pattern: the limited one may hear of what is 'ours', the
    // stranger may not. News as such is allowed, only the words in it decide.
    const heard = JSON.stringify(await told(people[name]));
    expect(people[name].hidden.exec(heard)?.[0]).toBeUndefined();
  }
});
