/*
 * Lists, field by field, which check a value must go through in four kinds of entity:
 * conversations, their messages, video calls and notifications. Each table is an object of checks
 * built from the helpers of `../check` and the shared pieces of `./entries`, and its type ties it
 * to the entry of the same kind in `EntityFields`. The tables do not call each other; they share
 * `nameData` and the lists of permitted words. They are built once, when the module loads, so
 * whatever a table uses has to stand above it.
 */
import {
  type Checks,
  fields,
  flag,
  id,
  instant,
  listOf,
  markup,
  number,
  oneOf,
  optional,
  orNull,
  recordOf,
  relied,
  text,
} from '../check';
import { DateReminderTypes, RemindBeforeTypes } from '../fields/date_reminder';
import { DiscussionTypes } from '../fields/discussion';
import { DiscussionMessageTypes, DiscussionNoticeTypes } from '../fields/discussion_message';
import { type DiscussionNameData, NotificationOriginTypes, NotificationTypes } from '../fields/notification';
import { meetingEntityTypes, VideoMeetingStatuses, VideoServiceTypes } from '../fields/video_meeting';
import type { EntityFields } from '../kinds';
import {
  attachments,
  avatar,
  count,
  filled,
  idOrNull,
  instantOrNull,
  people,
  pictureOrNull,
  reactions,
  stamp,
  textOrNull,
  texts,
  userDate,
} from './entries';

/**
 * How a conversation was called, with each part optional, since a name can come from a board, from
 * users or from a text of its own. Messages and notifications hold it twice, as
 * `discussionNameData` and `oldDiscussionNameData`, so a change here reaches four places.
 */
const nameData = fields<DiscussionNameData>({
  discussionType: optional(oneOf(DiscussionTypes)),
  discussionName: optional(text),
  boardName: optional(text),
  userNames: optional(texts),
  userIds: optional(texts),
});

/**
 * A member needs `userId`, `addedBy` and `addedAt` to be checked, while `email` and `fullname` may
 * be left out. The keys of `avatar` are spread in the middle: a key written below the spread would
 * replace one of the same name in it, and one written above would be replaced.
 * `lastDiscussionMessageCreatedAt` may be null, but the entries of
 * `lastSeenDiscussionMessageCreatedAts` are checked as plain instants.
 */
export const discussion: Checks<EntityFields['DISCUSSION']> = {
  type: relied(oneOf(DiscussionTypes)),
  name: relied(text),
  members: relied(
    listOf(fields({ userId: id, email: optional(text), fullname: optional(text), addedBy: text, addedAt: stamp })),
  ),
  parentId: optional(idOrNull),
  createdBy: optional(text),
  ...avatar,
  attachments: relied(attachments),
  lastDiscussionMessageCreatedAt: optional(instantOrNull),
  lastSeenDiscussionMessageCreatedAts: relied(recordOf(instant)),
};

/**
 * Both `text` and `cleanText` go through `markup`, unlike the plain `text` check of most fields
 * beside them. The `type` inside `data` is another one than the message's own: it is drawn from
 * `DiscussionNoticeTypes` and may be absent, while the outer one is drawn from
 * `DiscussionMessageTypes`.
 */
export const discussionMessage: Checks<EntityFields['DISCUSSION_MESSAGE']> = {
  discussionId: relied(id),
  type: oneOf(DiscussionMessageTypes, 'USER'),
  createdBy: optional(text),
  arrivedAt: optional(instant),
  text: relied(markup),
  cleanText: optional(markup),
  data: relied(
    filled(
      fields({
        attachmentIds: optional(texts),
        type: optional(oneOf(DiscussionNoticeTypes)),
        i18nCompatible: optional(flag),
        sourceUserEntityXml: optional(text),
        discussionNameData: optional(nameData),
        oldDiscussionNameData: optional(nameData),
        avatarUrl: optional(pictureOrNull),
        userEntites: optional(texts),
        userEntity: optional(text),
        videoServiceType: optional(oneOf(VideoServiceTypes)),
      }),
      {},
    ),
  ),
  notifiedUsers: relied(people),
  reactions: relied(reactions),
  replyDiscussionMessageId: relied(textOrNull),
  replyCount: optional(count),
};

/**
 * `entityType` and `entityId` both admit null, so a call need not belong to an entity. The two
 * times of the call are null or an instant and are not marked optional. `videoServiceType` may be
 * null here, whereas messages and notifications have it as an optional field.
 */
export const videoMeeting: Checks<EntityFields['VIDEO_MEETING']> = {
  createdBy: optional(text),
  entityType: relied(orNull(oneOf(meetingEntityTypes))),
  entityId: relied(idOrNull),
  status: relied(oneOf(VideoMeetingStatuses, 'NOT_STARTED')),
  callStartedAt: instantOrNull,
  callFinishedAt: instantOrNull,
  joinedUsers: relied(people),
  videoServiceType: orNull(oneOf(VideoServiceTypes)),
  videoServiceData: filled(
    fields({ meetingId: optional(text), joinUrl: optional(text), password: optional(text) }),
    {},
  ),
};

/**
 * One shape of `data` serves every type of notification, so nearly everything in it is optional
 * and nothing here ties a field to a type. Its inner `type` is a free text; the outer one must be
 * among `NotificationTypes`. Within `reminderData`, once it is there, the type, the duration and
 * its unit are not optional. The shorthand `text` near the end makes the imported check the field
 * of that name, so renaming the import would rename the field.
 */
export const notification: Checks<EntityFields['NOTIFICATION']> = {
  type: oneOf(NotificationTypes),
  data: filled(
    fields({
      type: optional(text),
      taskId: optional(text),
      projectId: optional(text),
      paperId: optional(text),
      paperItemId: optional(text),
      projectBoardId: optional(text),
      projectBoardItemId: optional(text),
      discussionId: optional(text),
      discussionMessageId: optional(text),
      replyDiscussionMessageId: optional(text),
      commentId: optional(text),
      userGroupId: optional(text),
      videoMeetingId: optional(text),
      inviterUserId: optional(text),
      taskFeedItems: optional(listOf(fields({ taskFeedItemId: text }))),
      isTemplate: optional(flag),
      origin: optional(oneOf(NotificationOriginTypes)),
      url: optional(text),
      numberMessagesReceived: optional(count),
      numberTasksReceived: optional(count),
      sourceUserEntityXml: optional(text),
      addedByUserEntityXml: optional(text),
      presenterUserEntityXml: optional(text),
      paperEntityXml: optional(text),
      oldPaperEntityXml: optional(text),
      projectEntityXml: optional(text),
      oldProjectEntityXml: optional(text),
      projectBoardEntityXml: optional(text),
      oldProjectBoardEntityXml: optional(text),
      userGroupEntityXml: optional(text),
      oldUserGroupEntityXml: optional(text),
      taskEntityXml: optional(text),
      taskName: optional(text),
      visibility: optional(text),
      permissionGroup: optional(text),
      videoServiceType: optional(oneOf(VideoServiceTypes)),
      attachmentIds: optional(texts),
      discussionNameData: optional(nameData),
      oldDiscussionNameData: optional(nameData),
      notes: optional(text),
      reminderData: optional(
        fields({
          type: oneOf(DateReminderTypes),
          remindBeforeDuration: number(0, 1e6),
          remindBeforeType: oneOf(RemindBeforeTypes, 'MINUTES'),
          remindBeforeAtTime: optional(textOrNull),
          date: optional(userDate),
        }),
      ),
      congratsUserIds: optional(texts),
      congratsUserNames: optional(texts),
    }),
    {},
  ),
  text,
  timestamp: stamp,
  dismissed: flag,
};
