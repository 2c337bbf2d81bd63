import { discussionIdOfBoard } from '../../../shared/ids';
import { type Entity, held } from '../entity';
import { actorXml, notifyOfMeeting } from '../notify';
import { readersOf } from '../sight';
import type { Work } from '../work';
import { writeNotice } from './discussion';

type Meeting = Entity<'VIDEO_MEETING'>;

/** A meeting that begins calls everybody who can join; the chat keeps when it began and ended. */
export function afterMeeting(work: Work, before: Meeting | undefined, after: Meeting): void {
  if (before?.status === after.status || after.deleted) return;
  const { entityType, entityId, status, videoServiceType, createdBy } = after;
  const isStarted = status === 'IN_PROGRESS';
  if (!entityType || !entityId || (!isStarted && status !== 'FINISHED')) return;
  if (isStarted) notifyOfMeeting(work, after, readersOf(work, held('VIDEO_MEETING', after)));
  const discussionId = entityType === 'DISCUSSION' ? entityId : discussionIdOfBoard(entityType, entityId);
  if (!work.find('DISCUSSION', discussionId)) return;
  const name = videoServiceType === 'ZOOM' ? 'Zoom' : 'Zuvo Video';
  const text = isStarted ? `${name} meeting started by ${actorXml(work)}` : `${name} meeting finished`;
  writeNotice(work, discussionId, isStarted ? 'VIDEO_MEETING_STARTED' : 'VIDEO_MEETING_FINISHED', text, {
    ...(createdBy && { userEntity: actorXml(work) }),
    ...(videoServiceType && { videoServiceType }),
  });
}
