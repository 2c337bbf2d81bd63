/*
 * Models a call from its creation to its end. Both `Create…` methods build on
 * `GetBaseAttributesForCreate`, so their meetings start as `IN_PROGRESS` instead of the default
 * status and differ in their service data. `joinMeeting` changes two records, the meeting and the
 * signed-in user, while `endMeeting` changes the meeting alone. The popup flag and the host's
 * start address are plain fields outside the attributes, so they belong to this object in this
 * page.
 */
import { updatePatch } from '../../shared/derive/change';
import { i18n } from '../../shared/i18n/current';
import { randomId } from '../../shared/ids';
import {
  type MeetingEntityType,
  meetingEntityTypes,
  type VideoMeetingFields,
  VideoMeetingStatuses,
  type VideoServiceType,
  VideoServiceTypes,
} from '../../shared/protocol/fields/video_meeting';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { Model } from '../base/halvoran/model';
import { serverNow } from '../base/server_time/server_time';
import type { EntityStore } from '../collection/entities';
import type { Discussion } from './discussion';
import type { Paper } from './paper';
import type { Project } from './project';
import { updateUser } from './user_state';

export interface VideoMeetingEvents {
  /** Whether this page shows the meeting's window. */
  videoPopupOpen: [isOpen: boolean];
}

interface MeetingPlace {
  entityManager: EntityStore;
  meetingEntityType: MeetingEntityType;
  meetingEntity: { readonly id: string };
}

/** A meeting that the outside service has set up. */
export interface ZoomApiMeeting {
  id: number;
  joinUrl: string;
  password: string;
  /**
   * Kept apart from the other three values, which go into `videoServiceData`.
   */
  startUrl: string;
}

/** What ending a meeting needs of the service client. */
export interface MeetingService {
  finishZoomMeeting(meetingId: string, done: () => void): unknown;
}

/**
 * Built anew for each meeting, so that no two share the `joinedUsers` array or the
 * `videoServiceData` object.
 */
const defaults = (): VideoMeetingFields => ({
  entityType: null,
  entityId: null,
  status: 'NOT_STARTED',
  callStartedAt: null,
  callFinishedAt: null,
  joinedUsers: [],
  videoServiceType: null,
  videoServiceData: {},
});

/** A call held for a chat, a map or a task board. */
export class VideoMeeting extends Model<VideoMeetingFields, VideoMeetingEvents> {
  static readonly Statuses = VideoMeetingStatuses;
  static readonly VideoServiceTypes = VideoServiceTypes;
  static readonly VideoServiceLabels: Readonly<Record<VideoServiceType, string>> = {
    ZOOM: 'Zoom',
    JITSI: 'Zuvo Video',
  };
  static readonly SupportedMeetingTypes: readonly MeetingEntityType[] = meetingEntityTypes;

  static GetBaseAttributesForCreate({
    entityManager,
    meetingEntityType,
    meetingEntity,
    videoServiceType,
  }: MeetingPlace & { videoServiceType: VideoServiceType }): Partial<VideoMeetingFields> {
    // Spreading undefined adds no key: without a signed-in user, `createdBy` is left out instead
    // of being set to undefined.
    return {
      ...(entityManager.user && { createdBy: entityManager.user.id }),
      entityType: meetingEntityType,
      entityId: meetingEntity.id,
      status: 'IN_PROGRESS',
      callStartedAt: serverNow(),
      videoServiceType,
    };
  }

  static CreateZoomMeetingForEntity(options: MeetingPlace & { zoomApiMeeting: ZoomApiMeeting }): VideoMeeting {
    const { id, joinUrl, password, startUrl } = options.zoomApiMeeting;
    // The numeric id is stored as text, with any fraction cut off first.
    const meeting = options.entityManager.addEntity({
      entityType: 'VIDEO_MEETING',
      attributes: {
        ...VideoMeeting.GetBaseAttributesForCreate({ ...options, videoServiceType: 'ZOOM' }),
        videoServiceData: { meetingId: String(Math.floor(id)), joinUrl, password },
      },
    });
    // Set on the finished object and not passed with the attributes, which keeps it out of what
    // `addEntity` receives.
    meeting._zoomApiStartUrl = startUrl;
    return meeting;
  }

  /** The password becomes part of the meeting's address: whoever doesn't know it can't guess the room. */
  static CreateJitsiMeetingForEntity(options: MeetingPlace): VideoMeeting {
    // Needs no answer from an outside service first, whereas the Zoom variant starts from a
    // meeting that is already set up.
    return options.entityManager.addEntity({
      entityType: 'VIDEO_MEETING',
      attributes: {
        ...VideoMeeting.GetBaseAttributesForCreate({ ...options, videoServiceType: 'JITSI' }),
        videoServiceData: { password: randomId() },
      },
    });
  }

  /**
   * Change it through `setVideoPopupOpen`: a direct assignment tells no listener.
   */
  isVideoPopupOpen = false;
  /** Where the host starts a meeting made in this page. Never stored: it would let anybody act as the host. */
  _zoomApiStartUrl: string | undefined;

  constructor(attributes: Partial<EntityRecord<'VIDEO_MEETING'>> = {}) {
    super('VIDEO_MEETING', defaults(), attributes);
  }

  isTypeDiscussion(): boolean {
    return this.get('entityType') === 'DISCUSSION';
  }

  isTypePaper(): boolean {
    return this.get('entityType') === 'PAPER';
  }

  isTypeProject(): boolean {
    return this.get('entityType') === 'PROJECT';
  }

  isVideoServiceZoom(): boolean {
    return this.get('videoServiceType') === 'ZOOM';
  }

  isVideoServiceJitsi(): boolean {
    return this.get('videoServiceType') === 'JITSI';
  }

  isStatusInProgress(): boolean {
    return this.get('status') === 'IN_PROGRESS';
  }

  isStatusFinished(): boolean {
    return this.get('status') === 'FINISHED';
  }

  isHost(userId: string | undefined): boolean {
    // Without the first check, an undefined id would match a meeting that has no `createdBy` and
    // pass for its host.
    return userId !== undefined && this.get('createdBy') === userId;
  }

  getJoinedUserIds(): string[] {
    return this.get('joinedUsers').map(({ userId }) => userId);
  }

  /**
   * Compares the joined ids with `createdBy`, so a meeting without a creator never has its host
   * present.
   */
  hasHostJoined(): boolean {
    return this.getJoinedUserIds().some((userId) => this.isHost(userId));
  }

  getEntity(entityManager: EntityStore): Discussion | Paper | Project | undefined {
    const entityType = this.get('entityType');
    // Undefined both for a meeting tied to no entity and for an entity that the store doesn't
    // hold; `getEntityName` turns either into an empty name.
    return entityType ? entityManager.getCollection(entityType).get(this.get('entityId')) : undefined;
  }

  getEntityName(entityManager: EntityStore): string {
    const entity = this.getEntity(entityManager);
    if (!entity) return '';
    // The method's presence tells a chat from a board at run time and narrows the type. A chat's
    // name is worked out with the store, a board's comes from the board alone.
    return 'getDiscussionName' in entity ? entity.getDiscussionName(entityManager).name : entity.getName();
  }

  getEntityTypeLabel(): string {
    if (this.isTypeDiscussion()) return i18n.getSingular('chat');
    if (this.isTypeProject()) return i18n.getSingular('Task Board');
    return this.isTypePaper() ? i18n.getSingular('Mind Map') : '';
  }

  getVideoServiceLabel(): string {
    const type = this.get('videoServiceType');
    // An unset type gives null and an unlisted one false; both end in the error below, so no
    // caller receives an empty label.
    const label = type && Object.hasOwn(VideoMeeting.VideoServiceLabels, type) && VideoMeeting.VideoServiceLabels[type];
    if (!label) throw new Error(`No video service label defined for videoServiceType=${String(type)}`);
    return label;
  }

  /** The signed-in user joins, and shows as busy from then on. */
  joinMeeting(entityManager: EntityStore): void {
    const { user } = entityManager;
    if (!user) return;
    const joined = { userId: user.id };
    entityManager.updateEntity({
      entity: this,
      patches: new PatchBuilder().add('joinedUsers', joined, joined).getPatches(),
    });
    // `NEVER` and the null time belong together: they replace a clearing time that an earlier
    // status may have left. `endMeeting` doesn't touch these four fields.
    updateUser(entityManager, [
      updatePatch('presenceStatusType', 'BUSY'),
      updatePatch('presenceStatusText', this.#presenceText()),
      updatePatch('presenceStatusClearType', 'NEVER'),
      updatePatch('presenceStatusClearAt', null),
    ]);
  }

  /** Nothing waits for the outside service: the meeting is over for everybody at once. */
  endMeeting(entityManager: EntityStore, api: MeetingService): void {
    // Hands over the id of this record, not the `meetingId` from `videoServiceData`.
    if (this.isVideoServiceZoom()) api.finishZoomMeeting(this.id, () => console.log('ZOOM: Meeting finished'));
    // Status and end time go in one update, so the meeting isn't shown as finished without its
    // time.
    entityManager.updateEntity({
      entity: this,
      patches: [updatePatch('status', 'FINISHED'), updatePatch('callFinishedAt', serverNow())],
    });
  }

  setVideoPopupOpen(isOpen: boolean): void {
    // The flag changes before the event goes out, so a listener that reads it finds the new value.
    // The event also fires when the value stays the same.
    this.isVideoPopupOpen = isOpen;
    this.trigger('videoPopupOpen', isOpen);
  }

  /**
   * The result is stored in the user's record, so it is translated once, at the moment of joining,
   * and not when it is shown.
   */
  #presenceText(): string {
    if (this.isVideoServiceZoom()) return i18n.getSingular('In a Zoom meeting');
    return i18n.getSingular(this.isVideoServiceJitsi() ? 'In an Zuvo Video meeting' : 'In a meeting');
  }
}
