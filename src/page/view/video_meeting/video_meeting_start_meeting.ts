/*
 * Starts a video meeting for a chat, paper or project, or offers the one already going on there.
 * Menu entries call startMeeting, which lets one attempt at a time through for an entity, gets a
 * meeting from findOrMake and announces it with 'videoMeeting/open'. Zoom meetings first need an
 * answer from the service, which askZoom fetches, sending the user through the authorization
 * dialog if the service asks for it. An undefined result along this path means that nothing is
 * opened.
 */
import { i18n } from '../../../shared/i18n/current';
import { isRecord } from '../../../shared/json';
import type { VideoServiceType } from '../../../shared/protocol/fields/video_meeting';
import { hasAbility } from '../../base/abilities';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import { openDialog } from '../../base/overlay/dialog';
import { isWebAddress } from '../../base/text/web_address';
import type { MenuItem } from '../../kit/menu';
import { Discussion } from '../../model/discussion';
import type { Paper } from '../../model/paper';
import { Project } from '../../model/project';
import { VideoMeeting, type ZoomApiMeeting } from '../../model/video_meeting';
import type { ShellEntityManager } from '../app/contracts';
import { ZoomAuthorize } from './zoom/zoom_authorize';

export type MeetingEntity = Discussion | Paper | Project;

/** Where a meeting is being set up: a second press makes no second one. */
const starting = new WeakSet<MeetingEntity>();

/** The ways to start a meeting that the service offers, for menus. */
export function meetingEntries(store: ShellEntityManager, meetingEntity: MeetingEntity): MenuItem[] {
  const entry = (type: VideoServiceType, label: string): MenuItem => ({
    icon: 'video',
    label,
    // `void` drops the promise, as a menu entry has no use for the result.
    run: () => void startMeeting(store, meetingEntity, type),
  });
  // An ability that is absent leaves its entry out, so the list can be empty.
  return [
    ...(hasAbility('VIDEO_MEETING') ? [entry('JITSI', i18n.getSingular('Start a video meeting'))] : []),
    ...(hasAbility('ZOOM') ? [entry('ZOOM', i18n.getSingular('Start a Zoom meeting'))] : []),
  ];
}

/** Makes a meeting for a chat or a board and opens it. Where one is going on already, that one is offered. */
export async function startMeeting(
  entityManager: ShellEntityManager,
  meetingEntity: MeetingEntity,
  type: VideoServiceType,
): Promise<void> {
  // No await stands between this test and the add below, so two quick presses can't both get past
  // it.
  if (starting.has(meetingEntity)) return;
  starting.add(meetingEntity);
  try {
    const videoMeeting = await findOrMake(entityManager, meetingEntity, type);
    if (videoMeeting) Events.trigger('videoMeeting/open', { videoMeeting });
  } finally {
    // Runs after a refusal or a thrown error too; otherwise this entity could not start a meeting
    // again while the object lives.
    starting.delete(meetingEntity);
  }
}

async function findOrMake(
  entityManager: ShellEntityManager,
  meetingEntity: MeetingEntity,
  type: VideoServiceType,
): Promise<VideoMeeting | undefined> {
  const isChat = meetingEntity instanceof Discussion;
  // Neither a chat nor a project leaves a paper, by the MeetingEntity type.
  const meetingEntityType = isChat ? 'DISCUSSION' : meetingEntity instanceof Project ? 'PROJECT' : 'PAPER';
  const running = entityManager
    .getCollection('VIDEO_MEETING')
    .findByInProgressEntityTypeAndId(meetingEntityType, meetingEntity.id);
  if (running) {
    const question = i18n.getSingular('A meeting is going on here already. Do you want to join it?');
    const isWanted = await new Promise<boolean>((answer) => Alert.confirm(question, answer));
    // The running meeting can end while the question is open, so a yes counts only if it is still
    // in progress.
    return isWanted && running.isStatusInProgress() ? running : undefined;
  }
  const place = { entityManager, meetingEntity, meetingEntityType } as const;
  if (type === 'JITSI') return VideoMeeting.CreateJitsiMeetingForEntity(place);
  const topic = isChat ? meetingEntity.getDiscussionName(entityManager).name : meetingEntity.getName();
  const zoomApiMeeting = await askZoom(entityManager, {
    topic,
    entityType: meetingEntityType,
    entityId: meetingEntity.id,
  });
  // The request and the dialog may take long: the chat or board can be deleted, or the user signed
  // out, before the answer arrives.
  if (!zoomApiMeeting || meetingEntity.isDeleted() || !entityManager.user) return undefined;
  return VideoMeeting.CreateZoomMeetingForEntity({ ...place, zoomApiMeeting });
}

/**
 * Calls itself again after the authorization dialog, with the same request, until the service
 * returns a meeting, the user gives up or the answer is of no use.
 */
async function askZoom(
  store: ShellEntityManager,
  request: Record<string, string>,
): Promise<ZoomApiMeeting | undefined> {
  const body = await new Promise<unknown>((done) =>
    store.getAPI().createZoomMeeting(request, (answer) => done(answer.body)),
  );
  // A body that is not a record becomes an empty object, so the checks below fail and the error is
  // shown. A password left out becomes an empty string, and the meeting still counts as complete.
  const {
    authorizeUrl,
    id,
    joinUrl,
    startUrl,
    password = '',
  } = isRecord(body) ? body : ({} as Record<string, unknown>);
  if (
    typeof id === 'number' &&
    typeof joinUrl === 'string' &&
    typeof startUrl === 'string' &&
    typeof password === 'string'
  ) {
    return { id, joinUrl, startUrl, password };
  }
  // The address comes from the answer, so it must pass isWebAddress before the dialog may open it.
  if (typeof authorizeUrl === 'string' && isWebAddress(authorizeUrl)) {
    const result = await openDialog(new ZoomAuthorize({ authorizeUrl }));
    return result?.tryApiOnClose ? askZoom(store, request) : undefined;
  }
  Alert.error(i18n.getSingular('The Zoom meeting could not be started. Please check you are online and try again.'));
  return undefined;
}
