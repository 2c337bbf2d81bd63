import { updatePatch } from '../../../shared/derive/change';
import { isRecord } from '../../../shared/json';
import type { ClientMessageData, ClientMessageType } from '../../../shared/protocol/message';
import { Refusal, invalid, notAvailable } from '../refusal';
import { isInstant } from '../shape';
import type { Work } from '../work';
import { addBoardMembers, addContacts, addDiscussionMembers, inviteToPresentation } from './custom/members';
import { copyBoard } from './custom/copy_board';
import { forward } from './custom/layout';
import { convertTaskToGroup, duplicateTask } from './custom/task';

type Handlers = { [T in ClientMessageType]?: (work: Work, data: ClientMessageData[T]) => void };

/** Changes of several entities that the service makes on behalf of a client. */
const handlers: Handlers = {
  ADD_PROJECT_MEMBERS: (work, { projectId, members, assignToTaskId }) =>
    addBoardMembers(work, 'PROJECT', projectId, members, assignToTaskId),
  ADD_PAPER_MEMBERS: (work, { paperId, members }) => addBoardMembers(work, 'PAPER', paperId, members),
  ADD_PROJECT_BOARD_MEMBERS: (work, { projectBoardId, members }) =>
    addBoardMembers(work, 'PROJECT_BOARD', projectBoardId, members),
  ADD_DISCUSSION_MEMBERS: addDiscussionMembers,
  ADD_CONTACTS: addContacts,
  INVITE_TO_PRESENTATION: inviteToPresentation,
  DUPLICATE_TASK: duplicateTask,
  CONVERT_TASK_TO_GROUP: convertTaskToGroup,
  IMPORT_PROJECT_INTO_PROJECT: (work, data) =>
    copyBoard(work, 'PROJECT', data.sourceProjectId, data.destinationProjectId, data),
  IMPORT_TEMPLATE_INTO_PROJECT: (work, data) =>
    copyBoard(work, 'PROJECT', data.templateProjectId, data.destinationProjectId, data),
  IMPORT_PAPER_INTO_PAPER: (work, data) => copyBoard(work, 'PAPER', data.sourcePaperId, data.destinationPaperId),
  IMPORT_TEMPLATE_INTO_PAPER: (work, data) => copyBoard(work, 'PAPER', data.templatePaperId, data.destinationPaperId),
  IMPORT_PROJECT_BOARD_INTO_PROJECT_BOARD: (work, data) =>
    copyBoard(work, 'PROJECT_BOARD', data.sourceProjectBoardId, data.destinationProjectBoardId),
  IMPORT_TEMPLATE_INTO_PROJECT_BOARD: (work, data) =>
    copyBoard(work, 'PROJECT_BOARD', data.templateProjectBoardId, data.destinationProjectBoardId),
  SYNC_POSITIONS: (work, data) => forward(work, { type: 'SYNC_POSITIONS', data }),
  UPDATE_LAYOUT: (work, data) => forward(work, { type: 'UPDATE_LAYOUT', data }),
  UPDATE_IMPORTANCE: (work, data) => forward(work, { type: 'UPDATE_IMPORTANCE', data }),
  CASCADE_STYLES: (work, data) => forward(work, { type: 'CASCADE_STYLES', data }),
  DISMISS_ALL_NOTIFICATIONS: dismissNotifications,
  UPDATE_USER_LANGUAGE: (work, { language }) => {
    work.update('USER', work.actor.userId, [updatePatch('language', language)]);
  },
  AI: () => {
    throw notAvailable();
  },
  IMPORT_TAVORELL_INTO_PROJECT: () => {
    throw notAvailable();
  },
};

const isText = (value: unknown): boolean => typeof value === 'string';

/** The list that a message can't do without, and what it holds. */
const lists: { [T in ClientMessageType]?: [name: string, isEntry: (value: unknown) => boolean] } = {
  ADD_PROJECT_MEMBERS: ['members', isRecord],
  ADD_PAPER_MEMBERS: ['members', isRecord],
  ADD_PROJECT_BOARD_MEMBERS: ['members', isRecord],
  ADD_DISCUSSION_MEMBERS: ['members', isRecord],
  SYNC_POSITIONS: ['paperItems', isRecord],
  UPDATE_LAYOUT: ['paperItems', isRecord],
  ADD_CONTACTS: ['emails', isText],
  INVITE_TO_PRESENTATION: ['userIds', isText],
};

/** One message reaches so many addresses of people whom its sender may not know. */
const mostAddresses = 100;

/** Texts and lists by which the handlers look things up; what they hold is checked where it is used. */
function checkForm(type: ClientMessageType, data: Readonly<Record<string, unknown>>): void {
  for (const [name, value] of Object.entries(data)) {
    if (/Id$|^language$|^timestamp$/.test(name) && value !== null && !isText(value)) throw invalid(name);
  }
  const [name, isEntry] = lists[type] ?? [];
  if (!name || !isEntry) return;
  const list = data[name];
  if (!Array.isArray(list) || !list.every(isEntry)) throw invalid(name);
  const isAddress = (entry: unknown): boolean => name === 'emails' || (isRecord(entry) && !entry['userId']);
  if ((name === 'emails' || name === 'members') && list.filter(isAddress).length > mostAddresses) {
    throw invalid('too many addresses');
  }
}

export function applyCustomMessage(work: Work, type: string, data: Readonly<Record<string, unknown>>): void {
  const handler = Object.hasOwn(handlers, type) ? handlers[type as ClientMessageType] : undefined;
  if (!handler) throw new Refusal(422, 'UNKNOWN_TYPE');
  checkForm(type as ClientMessageType, data);
  (handler as (work: Work, data: unknown) => void)(work, data);
}

function dismissNotifications(work: Work, { timestamp }: ClientMessageData['DISMISS_ALL_NOTIFICATIONS']): void {
  const { userId } = work.actor;
  if (!isInstant(timestamp)) throw invalid('timestamp');
  for (const { _id } of work.linked('NOTIFICATION.undismissed', userId, { to: timestamp })) {
    work.update('NOTIFICATION', _id, [updatePatch('dismissed', true)]);
  }
}
