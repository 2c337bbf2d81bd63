export const VideoMeetingStatuses = {
  NOT_STARTED: 'NOT_STARTED',
  IN_PROGRESS: 'IN_PROGRESS',
  FINISHED: 'FINISHED',
} as const;
export type VideoMeetingStatus = keyof typeof VideoMeetingStatuses;

export const VideoServiceTypes = { ZOOM: 'ZOOM', JITSI: 'JITSI' } as const;
export type VideoServiceType = keyof typeof VideoServiceTypes;

/** The kinds of entity that a meeting can be held for. */
export const meetingEntityTypes = ['DISCUSSION', 'PAPER', 'PROJECT'] as const;
export type MeetingEntityType = (typeof meetingEntityTypes)[number];

/** What joining needs. */
export interface VideoServiceData {
  meetingId?: string;
  joinUrl?: string;
  password?: string;
}

export interface VideoMeetingFields {
  /** The host. */
  createdBy?: string;
  entityType: MeetingEntityType | null;
  entityId: string | null;
  status: VideoMeetingStatus;
  callStartedAt: string | null;
  callFinishedAt: string | null;
  joinedUsers: { userId: string }[];
  videoServiceType: VideoServiceType | null;
  videoServiceData: VideoServiceData;
}
