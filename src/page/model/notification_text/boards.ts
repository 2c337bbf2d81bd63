/*
 * Builds the sentences about changes to mind maps, task boards and whiteboards, as markup with
 * names and labels filled in. Each exported function hands its table of sentences and the board's
 * present and former name to a common step, which adds the actor and the labels and lets
 * sentenceOf choose. Undefined means that there are no words here, and getNotificationText then
 * shows the text that came with the record.
 */
import { i18n } from '../../../shared/i18n/current';
import type { NotificationData } from '../../../shared/protocol/fields/notification';
import { getPermissionGroupLabel, getVisibilityLabel, isPermissionGroup, isVisibility } from '../board_labels';
import { actorOf, sentenceOf, type Sentences } from './sentences';

// Whole sentences for each kind of board: other languages bend the words around its name.

const paper: Sentences = {
  NAME_UPDATED: '{{userName}} changed name of Mind Map {{oldMindMapName}} to {{mindMapName}}.',
  ARCHIVED: '{{userName}} archived Mind Map {{mindMapName}}.',
  UNARCHIVED: '{{userName}} unarchived Mind Map {{mindMapName}}.',
  DELETED: '{{userName}} deleted Mind Map {{mindMapName}}.',
  UNDELETED: '{{userName}} undeleted Mind Map {{mindMapName}}.',
  VISIBILITY_UPDATED: '{{userName}} changed visibility of Mind Map {{mindMapName}} to {{visibility}}.',
  MEMBER_REMOVED: '{{userName}} removed you from Mind Map {{mindMapName}}.',
  MEMBER_ADDED: '{{userName}} added you to Mind Map {{mindMapName}}.',
  MEMBER_PERMISSION_GROUP_UPDATED:
    '{{userName}} changed your permission level on Mind Map {{mindMapName}} to {{permissionGroup}}.',
  INVITE_TO_PRESENTATION: '{{userName}} is Live Sharing the Mind Map {{mindMapName}}. Follow online',
  ZOOM: '{{userName}} started a Zoom meeting in {{mindMapName}}.',
  JITSI: '{{userName}} started an Zuvo Video meeting in {{mindMapName}}.',
};

/**
 * The placeholders must be spelled as projectText passes them. ZOOM and JITSI are no types of
 * change but meeting services: a VIDEO_MEETING_STARTED record whose `videoServiceType` is ZOOM
 * reads the ZOOM sentence.
 */
const project: Sentences = {
  NAME_UPDATED: '{{userName}} changed name of Task Board {{oldTaskBoardName}} to {{taskBoardName}}.',
  ARCHIVED: '{{userName}} archived Task Board {{taskBoardName}}.',
  UNARCHIVED: '{{userName}} unarchived Task Board {{taskBoardName}}.',
  DELETED: '{{userName}} deleted Task Board {{taskBoardName}}.',
  UNDELETED: '{{userName}} undeleted Task Board {{taskBoardName}}.',
  VISIBILITY_UPDATED: '{{userName}} changed visibility of Task Board {{taskBoardName}} to {{visibility}}.',
  MEMBER_REMOVED: '{{userName}} removed you from Task Board {{taskBoardName}}.',
  MEMBER_ADDED: '{{userName}} added you to Task Board {{taskBoardName}}.',
  MEMBER_PERMISSION_GROUP_UPDATED:
    '{{userName}} changed your permission level on Task Board {{taskBoardName}} to {{permissionGroup}}.',
  INVITE_TO_PRESENTATION: '{{userName}} is Live Sharing the Task Board {{taskBoardName}}. Follow online',
  ZOOM: '{{userName}} started a Zoom meeting in {{taskBoardName}}.',
  JITSI: '{{userName}} started an Zuvo Video meeting in {{taskBoardName}}.',
};

/**
 * Has no sentences for meetings, so a meeting started on a whiteboard gives undefined.
 */
const projectBoard: Sentences = {
  NAME_UPDATED: '{{userName}} changed name of Whiteboard {{oldProjectBoardName}} to {{projectBoardName}}.',
  ARCHIVED: '{{userName}} archived Whiteboard {{projectBoardName}}.',
  UNARCHIVED: '{{userName}} unarchived Whiteboard {{projectBoardName}}.',
  DELETED: '{{userName}} deleted Whiteboard {{projectBoardName}}.',
  UNDELETED: '{{userName}} undeleted Whiteboard {{projectBoardName}}.',
  VISIBILITY_UPDATED: '{{userName}} changed visibility of Whiteboard {{projectBoardName}} to {{visibility}}.',
  MEMBER_REMOVED: '{{userName}} removed you from Whiteboard {{projectBoardName}}.',
  MEMBER_ADDED: '{{userName}} added you to Whiteboard {{projectBoardName}}.',
  MEMBER_PERMISSION_GROUP_UPDATED:
    '{{userName}} changed your permission level on Whiteboard {{projectBoardName}} to {{permissionGroup}}.',
  INVITE_TO_PRESENTATION: '{{userName}} is Live Sharing the Whiteboard {{projectBoardName}}. Follow online',
};

/**
 * `names` holds the board's names under the placeholders of the table that comes with it; a
 * mismatch between the two is not caught by the types, as both are keyed by plain strings.
 */
function boardText(sentences: Sentences, data: NotificationData, names: Record<string, string>): string | undefined {
  // The defaults give the two checks below a string even where the record has no such field.
  const { type, visibility = '', permissionGroup = '' } = data;
  // A value that this version has no word for is left to the service's text.
  if (type === 'VISIBILITY_UPDATED' && !isVisibility(visibility)) return undefined;
  // Asked only for this type of change, so an unknown permission group in a record of another type
  // does not cost it its sentence.
  if (type === 'MEMBER_PERMISSION_GROUP_UPDATED' && !isPermissionGroup(permissionGroup)) return undefined;
  // Spreading `false` adds nothing, so a label is there only for a known value: READ_ONLY becomes
  // "Read Only", while a visibility such as SECRET never reaches getVisibilityLabel. The actor
  // comes after `names` and would win over an entry of the same key.
  return sentenceOf(sentences, data, {
    ...names,
    userName: actorOf(data),
    ...(isVisibility(visibility) && { visibility: `<value>${getVisibilityLabel(visibility)}</value>` }),
    ...(isPermissionGroup(permissionGroup) && {
      permissionGroup: `<value>${getPermissionGroupLabel(permissionGroup)}</value>`,
    }),
  });
}

/**
 * The actor depends on the type of change: for MEMBER_ADDED it is whoever added the person, for
 * most others the source user.
 */
export function paperText(data: NotificationData): string | undefined {
  const { paperEntityXml: mindMapName = '', oldPaperEntityXml: oldMindMapName = '' } = data;
  // Only being added has words of its own for a template; a renamed or archived one reads like an
  // ordinary mind map. getNotificationText sets `isTemplate` when the store holds the map and it
  // is a template.
  return data.type === 'MEMBER_ADDED' && data.isTemplate
    ? i18n.getSingular('{{userName}} shared Mind Map Template {{mindMapName}}.', {
        userName: actorOf(data),
        mindMapName,
      })
    : boardText(paper, data, { mindMapName, oldMindMapName });
}

/**
 * Takes no notice of `isTemplate`: with it, MEMBER_ADDED still reads "Cy added you to Task Board
 * Board."
 */
export const projectText = (data: NotificationData): string | undefined =>
  boardText(project, data, {
    taskBoardName: data.projectEntityXml ?? '',
    oldTaskBoardName: data.oldProjectEntityXml ?? '',
  });

/**
 * An invitation to a presentation names the presenter as its actor: "Di is Live Sharing the
 * Whiteboard Wall. Follow online".
 */
export const projectBoardText = (data: NotificationData): string | undefined =>
  boardText(projectBoard, data, {
    projectBoardName: data.projectBoardEntityXml ?? '',
    oldProjectBoardName: data.oldProjectBoardEntityXml ?? '',
  });
