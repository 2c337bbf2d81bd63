/*
 * Models one notification record and turns the entity markup of its texts into plain words. The
 * checks for type, origin and dismissal read the record at each call, so they follow later changes
 * to it. Turning markup into text needs no instance: the markup is parsed, the mentioned entities
 * go to a name lookup, and the lookup's callback puts the text together from the names found and
 * from the dates in the markup.
 */
import {
  type NotificationFields,
  NotificationOriginTypes,
  type NotificationType,
  NotificationTypes,
} from '../../shared/protocol/fields/notification';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { formatUserDate, formatUserDateRange, type LocalDate } from '../base/date/util';
import { Model } from '../base/halvoran/model';
import { findElements, type MarkupElement, parseEntityMarkup, textOfMarkup } from '../base/text/entity_markup';
import { type EntityFinder, findEntityNames } from '../base/text/entity_names';

/** Raised on a notification and heard on its collection. */
export interface NotificationEvents {
  'add:undismissed:new': [notification: Notification];
  'update:undismissed:timestamp': [notification: Notification];
  /** On the collection only. */
  'change:undismissedNotificationCount': [count: number];
}

/**
 * A function and not a constant, so that two notifications never start from the same `data`
 * object.
 */
const defaults = (): NotificationFields => ({ type: 'TASK', data: {}, text: '', timestamp: '', dismissed: false });

/**
 * Written in lower case, as the comparisons with 'entity' and in dateText expect.
 */
const keptElements = new Set(['entity', 'userdate', 'userdaterange']);

/** Something that the service tells the signed-in user. */
export class Notification extends Model<NotificationFields, NotificationEvents> {
  static readonly Types = NotificationTypes;
  static readonly OriginTypes = NotificationOriginTypes;
  /** The two lists of the feed. Never stored. */
  static readonly State = { NEW: 'NEW', DISMISSED: 'DISMISSED' } as const;

  /** The plain text of entity markup, with the present names of what it mentions. Answers once, maybe at once. */
  static GetTextFromXML(this: void, entityManager: EntityFinder, markup: string, done: (text: string) => void): void {
    // Parsed once and used twice: for finding the entities to look up and, in the callback, for
    // the text itself.
    const nodes = parseEntityMarkup(markup, keptElements);
    // The name of a category stays as it was written.
    const entities = findElements(nodes, 'entity').filter(({ attributes }) => attributes['type'] !== 'GROUP');
    // Since the callback may run before this call returns, whatever `done` uses must be ready
    // beforehand.
    findEntityNames(entityManager, entities, (nameOf) => {
      // With `??` a found name that is empty still stands; only a missing one goes on to dateText.
      // For an entity that gives nothing either, which leaves the element to textOfMarkup.
      done(textOfMarkup(nodes, (element) => nameOf(element) ?? dateText(element)));
    });
  }

  constructor(attributes: Partial<EntityRecord<'NOTIFICATION'>> = {}) {
    super('NOTIFICATION', defaults(), attributes);
  }

  isDismissed(): boolean {
    // A missing value counts as not dismissed.
    return this.get('dismissed') === true;
  }

  /**
   * The type checks exclude one another, as each compares the same field with a different word.
   * Similar names are no families: for a PAPER_ITEM notification isTypePaper() is false.
   */
  isTypeTask(): boolean {
    return this.#is('TASK');
  }

  isTypeMention(): boolean {
    return this.#is('MENTION');
  }

  isTypeCongrats(): boolean {
    return this.#is('CONGRATS');
  }

  isTypeReminder(): boolean {
    return this.#is('REMINDER');
  }

  isTypeProject(): boolean {
    return this.#is('PROJECT');
  }

  isTypeInboxTask(): boolean {
    return this.#is('INBOX_TASK');
  }

  isTypeDiscussion(): boolean {
    return this.#is('DISCUSSION');
  }

  isTypeUnreadDiscussion(): boolean {
    return this.#is('UNREAD_DISCUSSION');
  }

  isTypeDiscussionMention(): boolean {
    return this.#is('DISCUSSION_MENTION');
  }

  isTypeVideoMeetingStarted(): boolean {
    return this.#is('VIDEO_MEETING_STARTED');
  }

  isTypeDocumentTransferCreated(): boolean {
    return this.#is('DOCUMENT_TRANSFER_CREATED');
  }

  isTypeProjectTransferCreated(): boolean {
    return this.#is('PROJECT_TRANSFER_CREATED');
  }

  isTypeProTeamInviteCreated(): boolean {
    return this.#is('PRO_TEAM_INVITE_CREATED');
  }

  isTypeProTeamInviteRevoked(): boolean {
    return this.#is('PRO_TEAM_INVITE_REVOKED');
  }

  isTypeEvernoteReauth(): boolean {
    return this.#is('EVERNOTE_REAUTH');
  }

  isTypeContactInvite(): boolean {
    return this.#is('CONTACT_INVITE');
  }

  isTypePaper(): boolean {
    return this.#is('PAPER');
  }

  isTypePaperItem(): boolean {
    return this.#is('PAPER_ITEM');
  }

  isTypePaperItemMention(): boolean {
    return this.#is('PAPER_ITEM_MENTION');
  }

  isTypeUserGroup(): boolean {
    return this.#is('USER_GROUP');
  }

  isTypePulse(): boolean {
    return this.#is('PULSE');
  }

  isTypePulseMention(): boolean {
    return this.#is('PULSE_MENTION');
  }

  isTypeProjectBoard(): boolean {
    return this.#is('PROJECT_BOARD');
  }

  isTypeProjectBoardItemMention(): boolean {
    return this.#is('PROJECT_BOARD_ITEM_MENTION');
  }

  isTypeDependantTasks(): boolean {
    return this.#is('DEPENDANT_TASKS');
  }

  /**
   * The origin stands inside `data`, which must be an object here; the default `{}` sees to that
   * for a record without one. With no origin all these checks are false.
   */
  isOriginEmail(): boolean {
    return this.get('data').origin === 'EMAIL';
  }

  isOriginTavorell(): boolean {
    return this.get('data').origin === 'TAVORELL';
  }

  isOriginGmailGadget(): boolean {
    return this.get('data').origin === 'GMAIL_GADGET';
  }

  isOriginOutlook(): boolean {
    return this.get('data').origin === 'OUTLOOK';
  }

  isOriginEvernote(): boolean {
    return this.get('data').origin === 'EVERNOTE';
  }

  #is(type: NotificationType): boolean {
    return this.get('type') === type;
  }
}

/** Nothing for an element without a readable date. */
function dateText({ name, attributes }: MarkupElement): string | undefined {
  // Takes the names of attributes, not their values, because a range spells them differently for
  // its start and its end.
  const read = (date: string, hasTime: string, hideTime: string): LocalDate | undefined => {
    // A missing attribute becomes '', which gives an invalid Date whose time is NaN, so it ends
    // like an unreadable one: in undefined.
    const instant = new Date(attributes[date] ?? '');
    if (Number.isNaN(instant.getTime())) return undefined;
    // Only the exact word 'true' sets a flag; a missing attribute leaves it false.
    return { date: instant, hasTime: attributes[hasTime] === 'true', hideTime: attributes[hideTime] === 'true' };
  };
  if (name === 'userdate') {
    const date = read('date', 'hastime', 'hidetime');
    return date && formatUserDate(date);
  }
  // Entities without a found name come here, too, and leave with nothing.
  if (name !== 'userdaterange') return undefined;
  const start = read('startdate', 'starthastime', 'starthidetime');
  const end = read('enddate', 'endhastime', 'endhidetime');
  // Both ends must be readable: a range with only a start gives nothing, not half a range.
  return start && end && formatUserDateRange(start, end);
}
