/*
 * Gives screens the words, colours and icon markup for a task's status, importance, urgency, size,
 * zone and repeat rule. Each property is a table keyed by the stored value, and the Get functions
 * at the end read these tables, most of them with a fallback for a value that has no entry. Texts
 * go through i18n at each reading, while colours and icons are fixed strings.
 */
import { i18n } from '../../shared/i18n/current';
import {
  type Importance,
  type RepeatRule,
  type RepeatType,
  type Size,
  type Status,
  UnscheduledZone,
  type Urgency,
  type Zone,
  type ZoneChoice,
} from '../../shared/protocol/fields/task';

/** Texts are looked up when they are read: the person's language is known only after this file has been loaded. */
export const StatusLabels: Readonly<Record<Status, string>> = {
  get NOT_STARTED() {
    return i18n.getSingular('Not Started');
  },
  get IN_PROGRESS() {
    return i18n.getSingular('In Progress');
  },
  get ON_HOLD() {
    return i18n.getSingular('On Hold');
  },
  get COMPLETED() {
    return i18n.getSingular('Completed');
  },
  get ARCHIVED() {
    return i18n.getSingular('Archived');
  },
};

/** Both levels read alike; the order is that of the pickers. */
export const ImportanceLabels: Readonly<Record<Importance, string>> = {
  get NORMAL() {
    return i18n.getSingular('Normal');
  },
  get HIGH() {
    return i18n.getSingular('High');
  },
  get VHIGH() {
    return i18n.getSingular('Very high');
  },
};
/**
 * The same object under a second name, so a text changed for importance changes for urgency as
 * well. A spread copy would not do: it runs the getters once and keeps the texts of that moment.
 */
export const UrgencyLabels: Readonly<Record<Urgency, string>> = ImportanceLabels;

export const SizeLabels: Readonly<Record<Size, string>> = {
  get SMALL() {
    return i18n.getSingular('Small');
  },
  get MEDIUM() {
    return i18n.getSingular('Medium');
  },
  get LARGE() {
    return i18n.getSingular('Large');
  },
};

const zoneLabels: Readonly<Record<Zone, string>> = {
  get NOW() {
    return i18n.getSingular('Now');
  },
  get NEXT() {
    return i18n.getSingular('Next');
  },
  get LATER() {
    return i18n.getSingular('Later');
  },
};

/**
 * Names the choices of a repeat rule; the bracketed texts that also count the interval are in
 * recursionTexts.
 */
export const RepeatTypeStrings: Readonly<Record<RepeatType, string>> = {
  get NEVER() {
    return i18n.getSingular('Never');
  },
  get DAY() {
    return i18n.getSingular('Daily');
  },
  get WEEKDAY() {
    return i18n.getSingular('Every weekday');
  },
  get WEEK() {
    return i18n.getSingular('Weekly');
  },
  get MONTH() {
    return i18n.getSingular('Monthly');
  },
  get YEAR() {
    return i18n.getSingular('Yearly');
  },
};

/**
 * NEVER has no entry, and the key is a plain string so that the lookup may fail: the optional call
 * in GetRecursionText then gives undefined, which becomes an empty text. A rule of type WEEK with
 * frequency 2 hands count 2 to the plural lookup, for "(Repeats every {{count}} weeks)". A new
 * repeat type needs an entry here, and the compiler won't ask for it.
 */
const recursionTexts: Readonly<Record<string, (count: { count: number }) => string>> = {
  DAY: (count) => i18n.getPlural('(Repeats daily)', '(Repeats every {{count}} days)', count),
  WEEKDAY: (count) => i18n.getPlural('(Repeats every weekday)', '(Repeats every {{count}} weekdays)', count),
  WEEK: (count) => i18n.getPlural('(Repeats weekly)', '(Repeats every {{count}} weeks)', count),
  MONTH: (count) => i18n.getPlural('(Repeats monthly)', '(Repeats every {{count}} months)', count),
  YEAR: (count) => i18n.getPlural('(Repeats yearly)', '(Repeats every {{count}} years)', count),
};

/** What a repeating due date says of its rule; empty without one. */
export const GetRecursionText = (repeats: Pick<RepeatRule, 'type' | 'frequency'> | null | undefined): string =>
  (repeats && recursionTexts[repeats.type]?.({ count: repeats.frequency })) ?? '';

/** Six hexadecimal digits each, without "#". */
export interface LevelColour {
  fill: string;
  stroke: string;
}

export const ImportanceColors: Readonly<Record<Importance, LevelColour>> = {
  NORMAL: { fill: 'eaeaea', stroke: 'c8d0cc' },
  HIGH: { fill: 'f0b13f', stroke: 'c98a16' },
  VHIGH: { fill: 'e0672d', stroke: 'b84a14' },
};

/**
 * Unlike the labels, these are separate from the importance colours: NORMAL is alike in both, but
 * HIGH and VHIGH differ.
 */
export const UrgencyColors: Readonly<Record<Urgency, LevelColour>> = {
  NORMAL: { fill: 'eaeaea', stroke: 'c8d0cc' },
  HIGH: { fill: 'f58f8f', stroke: 'd9605f' },
  VHIGH: { fill: 'd8383c', stroke: 'aa1e22' },
};

/**
 * Without "#", like the level colours; the status colours do carry it, so the two forms can't be
 * swapped in a style.
 */
const zoneColors: Readonly<Record<Zone, string>> = { NOW: '007b58', NEXT: '3c8fc4', LATER: '8a79c2' };

export interface StatusColour {
  color: string;
  backgroundColor: string;
  boxShadow: string;
  iconColor: string;
  caret: string;
  progressBackgroundColor: string;
  progressBorderColor: string;
}

/**
 * Spreads four colours over seven style fields: the text colour also serves the caret and the
 * progress border, and the mark colour both the icon and the progress background. The line colour
 * becomes an inset shadow, which draws a one-pixel edge without taking up room as a border would.
 * For IN_PROGRESS that is "inset 0 0 0 1px #94d4ba".
 */
const statusColour = (text: string, soft: string, line: string, mark: string): StatusColour => ({
  color: text,
  backgroundColor: soft,
  boxShadow: `inset 0 0 0 1px ${line}`,
  iconColor: mark,
  caret: text,
  progressBackgroundColor: mark,
  progressBorderColor: text,
});

const statusColors: Readonly<Record<Status, StatusColour>> = {
  NOT_STARTED: statusColour('#566460', '#f5f8f7', '#c8d0cc', '#818e8a'),
  IN_PROGRESS: statusColour('#00684b', '#e0f6ed', '#94d4ba', '#007b58'),
  ON_HOLD: statusColour('#794d0b', '#fef2d9', '#f0b13f', '#c98a16'),
  COMPLETED: statusColour('#357426', '#e6f8e2', '#a5d69a', '#4b9639'),
  ARCHIVED: statusColour('#566460', '#edf2f0', '#c8d0cc', '#566460'),
};

/** Markup of the product's own icon font. */
export const StatusIcons: Readonly<Record<Status, string>> = {
  NOT_STARTED: '<i class="icon-not-started"></i>',
  IN_PROGRESS: '<i class="icon-in-progress"></i>',
  ON_HOLD: '<i class="icon-on-hold"></i>',
  COMPLETED: '<i class="icon-done"></i>',
  ARCHIVED: '<i class="icon-archive"></i>',
};

export const GetStatusLabel = (status: Status): string => StatusLabels[status] ?? '';
/**
 * A status without an entry is drawn as NOT_STARTED, so callers can read the fields without a
 * check, though its label is then empty.
 */
export const GetStatusColors = (status: Status): StatusColour => statusColors[status] ?? statusColors.NOT_STARTED;
export const GetImportanceLabel = (importance: Importance): string => ImportanceLabels[importance] ?? '';
/**
 * Has no fallback, so callers must handle undefined for a level that is not in the table.
 */
export const GetImportanceColor = (importance: Importance): LevelColour | undefined => ImportanceColors[importance];
export const GetUrgencyLabel = (urgency: Urgency): string => UrgencyLabels[urgency] ?? '';
export const GetUrgencyColor = (urgency: Urgency): LevelColour | undefined => UrgencyColors[urgency];
/**
 * A function rather than a constant, so that the text is looked up in the language of the moment.
 */
export const GetUnscheduledZoneLabel = (): string => i18n.getSingular('Unplanned');
/** Empty for a task that is not planned. */
export const GetFriendlyZoneName = (zone: ZoneChoice | null | undefined): string =>
  zone && zone !== UnscheduledZone ? (zoneLabels[zone] ?? '') : '';
/**
 * The fallback is the same grey as the stroke of the NORMAL level.
 */
export const GetZoneColor = (zone: Zone): string => zoneColors[zone] ?? 'c8d0cc';
