/*
 * Works out a person's status from the stored status type and the time of the last activity: when
 * that is 15 minutes old, the person is offline whatever the type says. The functions at the end
 * calculate this against the server's time, and the class adds listeners and a timer, so that its
 * owner hears of a change that no data announces. New activity or a newly set clock starts the
 * timer again.
 */
import { i18n } from '../../../shared/i18n/current';
import {
  type PresenceClearType,
  PresenceClearTypes,
  type PresenceStatusType,
  PresenceStatusTypes,
} from '../../../shared/protocol/fields/user';
import type { User } from '../../model/user';
import { Events } from '../halvoran/events';
import type { View } from '../halvoran/view';
import { calculateServerTime } from '../server_time/server_time';

export interface UserPresenceOptions {
  user: User;
  /** Accepted for its callers; the server's time is known without it. */
  entityManager?: unknown;
  /** The view whose end also ends the listening. */
  node?: Pick<View, 'listenTo'>;
  /**
   * Gets no arguments and may come without a change, as after the clock is set; the owner asks for
   * the status again.
   */
  onStatusChange?: () => void;
}

export interface SuggestedStatus {
  type: PresenceStatusType;
  text: string;
  clearType: PresenceClearType;
}

const minuteMs = 60_000;

/** Which status one person has now. Wakes its owner when the person turns offline, without any new data. */
export class UserPresence {
  static readonly STATUS_TYPES = PresenceStatusTypes;
  static readonly STATUS_CLEAR_TYPES = PresenceClearTypes;
  static readonly STATUS_TYPE_COLORS: Readonly<Record<PresenceStatusType, string>> = {
    ONLINE: '#83ce52',
    AWAY: '#ffa831',
    BUSY: '#ff676c',
    OFFLINE: '#747474',
  };
  /** Somebody who is active is told of more often than this. */
  static readonly INACTIVE_TIMEOUTS_IN_MINUTES = { OFFLINE: 15 };

  readonly #user: User;
  readonly #onStatusChange: (() => void) | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor({ user, node, onStatusChange }: UserPresenceOptions) {
    if (!user) throw new Error('Must specify opts.user');
    this.#user = user;
    this.#onStatusChange = onStatusChange;
    node?.listenTo(user, 'change:lastActiveAt', () => this.resetStatusTimeout());
    node?.listenTo(user, 'change:presenceStatusType', () => this.#onStatusChange?.());
    // The timer has stood still while the computer slept.
    node?.listenTo(Events, 'clock:set', () => {
      this.#onStatusChange?.();
      this.resetStatusTimeout();
    });
    this.resetStatusTimeout();
  }

  /**
   * A getter, so that the words are looked up at each reading and not once when the module loads.
   */
  static get STATUS_TYPE_LABELS(): Readonly<Record<PresenceStatusType, string>> {
    return {
      ONLINE: i18n.getSingular('Online'),
      AWAY: i18n.getSingular('Away'),
      BUSY: i18n.getSingular('Busy'),
      OFFLINE: i18n.getSingular('Offline'),
    };
  }

  static get STATUS_CLEAR_TYPE_LABELS(): Readonly<Record<PresenceClearType, string>> {
    return {
      NEVER: i18n.getSingular('Never'),
      HALF_HOUR: i18n.getPlural('1 minute', '{{count}} minutes', { count: 30 }),
      ONE_HOUR: i18n.getPlural('1 hour', '{{count}} hours', { count: 1 }),
      TODAY: i18n.getSingular('Today'),
      THIS_WEEK: i18n.getSingular('This week'),
      CUSTOM: i18n.getSingular('Custom'),
    };
  }

  static get SUGGESTED_STATUSES(): Readonly<Record<'MEETING' | 'LUNCH' | 'OUT_OF_OFFICE', SuggestedStatus>> {
    return {
      MEETING: { type: 'BUSY', text: i18n.getSingular('In a meeting'), clearType: 'ONE_HOUR' },
      LUNCH: { type: 'AWAY', text: i18n.getSingular('On lunch'), clearType: 'HALF_HOUR' },
      OUT_OF_OFFICE: { type: 'AWAY', text: i18n.getSingular('Out of office'), clearType: 'TODAY' },
    };
  }

  static getStatusTypeLabel(type: PresenceStatusType): string {
    return UserPresence.STATUS_TYPE_LABELS[type];
  }

  static getStatusTypeColor(type: PresenceStatusType): string {
    return UserPresence.STATUS_TYPE_COLORS[type];
  }

  static getStatusClearTypeLabel(type: PresenceClearType): string {
    return UserPresence.STATUS_CLEAR_TYPE_LABELS[type];
  }

  getStatus(): PresenceStatusType {
    return presenceStatusOf(this.#user);
  }

  isOnline(): boolean {
    return !this.isOffline();
  }

  isOffline(): boolean {
    return this.getStatus() === 'OFFLINE';
  }

  /** The person's own words, also while offline. */
  getStatusText(): string {
    // An empty text counts as none, so the label of the present status takes its place.
    return this.#user.get('presenceStatusText') || UserPresence.getStatusTypeLabel(this.getStatus());
  }

  getStatusColor(): string {
    return UserPresence.getStatusTypeColor(this.getStatus());
  }

  /**
   * Keeps the milliseconds that the timer leaves out, and may lie in the past. Undefined for
   * somebody without a recorded activity.
   */
  getTimeWhenUserWillBeSeenAsOffline(): Date | undefined {
    return offlineAtOf(this.#user);
  }

  /**
   * May be called at any time: the old timer goes first, so no two run side by side.
   */
  resetStatusTimeout(): void {
    this.destroy();
    const wait = msUntilOffline(this.#user);
    // Somebody offline needs no timer until new activity comes. Without this line the timer would
    // end at once, call the owner and set itself again without end.
    if (wait <= 0) return;
    this.#timer = setTimeout(() => {
      this.#onStatusChange?.();
      // Measures anew, in case the timer ended before the server's time got there; once the person
      // is offline, no further timer is set.
      this.resetStatusTimeout();
    }, wait);
  }

  /**
   * Stops only the timer; the listeners last as long as `node`, and their next reset would start
   * it again.
   */
  destroy(): void {
    clearTimeout(this.#timer);
  }
}

/**
 * While the person counts as active, a missing type means `ONLINE`; after that the stored type is
 * ignored, even `BUSY`.
 */
export const presenceStatusOf = (user: User): PresenceStatusType =>
  msUntilOffline(user) > 0 ? user.get('presenceStatusType') || 'ONLINE' : 'OFFLINE';

function offlineAtOf(user: User): Date | undefined {
  const lastActiveAt = user.get('lastActiveAt');
  if (!lastActiveAt) return undefined;
  return new Date(Date.parse(lastActiveAt) + UserPresence.INACTIVE_TIMEOUTS_IN_MINUTES.OFFLINE * minuteMs);
}

/** Counted to the beginning of the second in which it happens. */
function msUntilOffline(user: User): number {
  const offlineAt = offlineAtOf(user);
  // `setMilliseconds` returns the new time as a number and changes only the date just made. With
  // the last activity at 12:00:00.700 the end is 12:15:00.000, so at 12:14:58.000 there are 2000
  // ms left. No activity gives 0, which counts as offline.
  return offlineAt ? offlineAt.setMilliseconds(0) - calculateServerTime().getTime() : 0;
}
