import { addDays } from '../../shared/days';
import { isNews, newsTimeOf } from '../../shared/derive/discussion';
import { randomId } from '../../shared/ids';
import { type DiscussionMessageFields, DiscussionMessageTypes } from '../../shared/protocol/fields/discussion_message';
import type { AttachmentEntry } from '../../shared/protocol/fields/entries';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { localDayOf, today } from '../base/date/today';
import { Model } from '../base/halvoran/model';
import { serverNow } from '../base/server_time/server_time';
import { writtenText } from '../base/text/entity_names';
import type { EntityStore } from '../collection/entities';

export type AttachmentCopy = Pick<
  AttachmentEntry,
  '_id' | 'addedBy' | 'addedAt' | 'filename' | 'url' | 'filesize' | 'type'
>;

const defaults = (): DiscussionMessageFields => ({
  discussionId: '',
  type: 'USER',
  text: '',
  data: {},
  notifiedUsers: [],
  reactions: [],
  replyDiscussionMessageId: null,
});

/** What somebody wrote in a chat, or what the service tells there about the chat itself. */
export class DiscussionMessage extends Model<DiscussionMessageFields> {
  static readonly Types = DiscussionMessageTypes;

  constructor(attributes: Partial<EntityRecord<'DISCUSSION_MESSAGE'>> = {}) {
    super('DISCUSSION_MESSAGE', defaults(), attributes);
  }

  isTypeUser(): boolean {
    return this.get('type') === 'USER';
  }

  isTypeNotice(): boolean {
    return !this.isTypeUser();
  }

  /** Whether the message makes its chat unread. */
  isNews(): boolean {
    return isNews(this.attributes);
  }

  isReply(): boolean {
    return Boolean(this.get('replyDiscussionMessageId'));
  }

  isReplyToDiscussionMessage(discussionMessageId: string): boolean {
    return this.get('replyDiscussionMessageId') === discussionMessageId;
  }

  getReplyCount(): number {
    return this.get('replyCount') ?? 0;
  }

  getCreatedAt(): string {
    return this.get('createdAt');
  }

  /** When it became news. What somebody has seen of a chat is compared with this alone. */
  getNewsTime(): string {
    return newsTimeOf(this.attributes);
  }

  /** Whether it is new to somebody who has seen the chat up to that time. One's own words are not. */
  isNewTo(userId: string | undefined, seenAt: string): boolean {
    return this.get('createdBy') !== userId && this.getNewsTime() > seenAt;
  }

  isCreatedAtToday(): boolean {
    return localDayOf(this.getCreatedAt()) === today();
  }

  isCreatedAtYesterday(): boolean {
    return localDayOf(this.getCreatedAt()) === addDays(today(), -1);
  }

  /** The text without its markup, as searches read it. */
  getCleanText(entityManager: EntityStore): string {
    return writtenText(entityManager, this.get('text'));
  }

  /** Copies of the files that came with the message, for another entity to hold. */
  duplicateAttachments(entityManager: EntityStore, done: (copies: AttachmentCopy[]) => void): void {
    const { user } = entityManager;
    const held = entityManager.getCollection('DISCUSSION').get(this.get('discussionId'))?.get('attachments') ?? [];
    const wanted = new Set(this.get('data').attachmentIds);
    const copies = held
      .filter(({ _id }) => wanted.has(_id))
      .map(({ addedBy, filename, url, filesize, type }) => ({
        _id: randomId(),
        addedBy: user?.id ?? addedBy,
        addedAt: serverNow(),
        filename,
        url,
        filesize,
        type,
      }));
    done(copies);
  }
}
