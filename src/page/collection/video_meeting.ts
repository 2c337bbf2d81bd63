/*
 * Finds meetings by status, by the entity they belong to and by host. The lookups combine the
 * filters and give undefined when nothing fits.
 */
import { Collection } from '../base/halvoran/collection';
import type { VideoMeeting } from '../model/video_meeting';

export class CollectionVideoMeeting extends Collection<VideoMeeting> {
  /** Those that have not begun come last. */
  orderByCallStartedAt(): this {
    return this.sorted((meeting) => meeting.get('callStartedAt'));
  }

  filterByInProgress(): this {
    return this.filtered((meeting) => meeting.isStatusInProgress());
  }

  filterByEntityTypeAndId(entityType: string, entityId: string): this {
    return this.filtered(({ attributes }) => attributes.entityType === entityType && attributes.entityId === entityId);
  }

  /** Whatever its status. */
  findByEntityTypeAndId(entityType: string, entityId: string): VideoMeeting | undefined {
    return this.filterByEntityTypeAndId(entityType, entityId).first();
  }

  findByInProgressEntityTypeAndId(entityType: string, entityId: string): VideoMeeting | undefined {
    // Status is filtered before the first match is taken, so a finished meeting of the same entity
    // cannot hide a running one.
    return this.filterByInProgress().findByEntityTypeAndId(entityType, entityId);
  }

  findByInProgressAndHost(userId: string): VideoMeeting | undefined {
    // Searches the models directly, so no filtered collection is made for a single result.
    return this.models.find((meeting) => meeting.isStatusInProgress() && meeting.isHost(userId));
  }
}
