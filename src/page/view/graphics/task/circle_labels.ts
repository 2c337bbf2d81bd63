/*
 * Works out and draws the labels, badges and faces around a task, in coordinates whose origin is
 * the middle of the task. `drawRim` turns them into SVG, while `marksOn` reports those that lie on
 * the disc as plain circles, so that the name can avoid them. Both draw on `zoneLabelOf`,
 * `badgesOf` and `seatsOf`, which keeps the drawing and the space left free in agreement. Angles
 * are in radians, with zero at the top.
 */
import { nothing, svg, type SVGTemplateResult } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { shownDates } from '../../../../shared/derive/task_dates';
import { i18n } from '../../../../shared/i18n/current';
import type { Point } from '../../../canvas/math/vector';
import { localDayOf, today } from '../../../base/date/today';
import { formatUserDate } from '../../../base/date/util';
import { textWidth } from '../../../base/measure/text_width';
import type { EntityStore } from '../../../collection/entities';
import { Task } from '../../../model/task';
import { User } from '../../../model/user';
import { getDueDateClass } from '../../list/task_meta';
import { taskRadius } from '../board_tree';
import { arcPath, canvasFont, drawGlyph, type Glyph, onCircle } from '../drawing';

// What stands on and around the rim of a task.

const [longestTag, longestTags] = [20, 45];
/**
 * Counts the seats, including the one that stands for all the remaining users.
 */
const mostFaces = 3;
const faceRadius = 10.5;
const badgeRadius = 11;
/**
 * Angles and spans below are written as parts of this, so 0.25 of it is a quarter of the circle.
 */
const turn = 2 * Math.PI;

/** As many tags as fit, and how many more there are. */
export function tagsText(tags: readonly string[]): string {
  // A tag that doesn't fit is passed over and a shorter one after it may still get in, so the
  // number at the end can stand for tags from the middle. That number isn't counted in the limit.
  // The first tag always fits: even 19 letters of two units each and three dots make only 41.
  const shown: string[] = [];
  for (const tag of tags) {
    // Splits by code point, so that shortening can't tear a surrogate pair apart.
    const letters = Array.from(tag);
    // A tag of 20 letters stays whole; one of 21 becomes 19 letters and three dots.
    const short = letters.length > longestTag ? `${letters.slice(0, longestTag - 1).join('')}...` : tag;
    if ([...shown, short].join(', ').length + 1 < longestTags) shown.push(short);
  }
  return [...shown, ...(shown.length < tags.length ? [`+${tags.length - shown.length}`] : [])].join(', ');
}

/**
 * Gives an empty string when there is no date to show, which `drawRim` takes as a sign to leave
 * the label out.
 */
function datesText(task: Task): string {
  const { startAt, dueAt } = shownDates(task.attributes);
  const [startDate, endDate] = [startAt && formatUserDate(startAt), dueAt && formatUserDate(dueAt)];
  if (startDate && endDate) return i18n.getSingular('{{startDate}} - {{endDate}}', { startDate, endDate });
  if (endDate) return i18n.getSingular('Due {{date}}', { date: endDate });
  return startDate ? i18n.getSingular('Start {{date}}', { date: startDate }) : '';
}

/**
 * Late goes before today: at 23:30 a task due at 9:00 of the same day is late. A completed task
 * has no mark.
 */
export function dueMark(task: Task): 'late' | 'today' | '' {
  const { dueAt } = shownDates(task.attributes);
  if (!dueAt || task.isCompleted()) return '';
  if (getDueDateClass(dueAt) === 'late') return 'late';
  // A date without a time is a plain calendar day, so its first ten characters are compared as
  // they stand: `2031-05-20T00:00:00.000Z` means 20 May in every time zone. Only a date with a
  // time is converted to the local day.
  return (dueAt.hasTime ? localDayOf(dueAt.date) : dueAt.date.slice(0, 10)) === today() ? 'today' : '';
}

/** Something round that lies on the disc of a task. */
export interface Mark {
  x: number;
  y: number;
  r: number;
}

interface ArcLabel {
  /**
   * Becomes the id of the path that the letters refer to. If it occurred twice in the page, a
   * label could follow the line of another.
   */
  id: string;
  text: string;
  className: string;
  /**
   * The largest size; `fitArcLabel` lowers it for a long text.
   */
  size: number;
  isBold?: boolean;
  /** Of the line that the letters stand on. */
  radius: number;
  /** Where its middle is; a label at the bottom reads the other way round, so that it stands upright. */
  angle: number;
  /** It is written smaller until it spans no more. */
  mostSpan: number;
  /**
   * The full text, for a label that may be shortened.
   */
  title?: string;
}

/** `half` is how far the letters reach to each side of the middle. */
function fitArcLabel({ text, radius, mostSpan, isBold, size: mostSize }: ArcLabel) {
  const font = { family: canvasFont, weight: isBold ? 700 : 400 };
  // The span times the radius is the length of arc there is, and the width at size 1 says how much
  // of it each unit of size takes. The zone label has 0.13 × 2π × 39, about 31.9: a text 3 wide at
  // size 1 could have 10.6 and keeps its 10, one 5 wide shrinks to about 6.4.
  const size = Math.min(mostSize, (mostSpan * radius) / textWidth(text, font, 1));
  // Width divided by radius is an angle: 30 on a radius of 39 spans about 0.77, so 0.385 to each
  // side.
  return { font, size, half: textWidth(text, font, size) / radius / 2 };
}

/** In sizes of the font, above the line that the letters stand on. */
const middleOfLetters = 0.36;

function drawArcLabel(label: ArcLabel): SVGTemplateResult {
  const { id, text, className, radius, angle, title } = label;
  const { font, size, half } = fitArcLabel(label);
  // Turns the direction of the line for the bottom. The comparison is exact, so a label there has
  // to be given `Math.PI` itself. The line reaches 3.1 to each side, just short of half a circle,
  // because an SVG arc whose ends coincide isn't drawn; its middle, at 50%, is then the wanted
  // angle.
  const way = angle === Math.PI ? -1 : 1;
  // The tab follows the middle of the letters, which lies outside their line at the top and inside
  // it at the bottom.
  const tab = arcPath(radius + way * size * middleOfLetters, angle - way * half, angle + way * half);
  return svg`<g class="arc-label ${className}" title=${title ?? nothing}>
    <path class="tab-edge" d=${tab} /><path class="tab" d=${tab} />
    <path id=${id} fill="none" d=${arcPath(radius, angle - way * 3.1, angle + way * 3.1)} />
    <text font-size=${size} font-weight=${font.weight}><textPath href="#${id}" startOffset="50%">${text}</textPath></text>
  </g>`;
}

/** `id` is one that no other drawing in the page has. */
export function drawRim(task: Task, store: EntityStore, id: string): SVGTemplateResult {
  const { tags } = task.attributes;
  const [dates, mark] = [datesText(task), dueMark(task)];
  // Clear of the progress ring.
  const lift = task.isNotStarted() ? 0 : 3.5;
  // Each label adds its own ending to `id`, so the three paths of a task stay distinct.
  const zone = zoneLabelOf(task, store, id);
  const above = { id: `${id}-dates`, text: dates, className: `dates ${mark}`, isBold: mark !== '', size: 12 };
  // Dates may take 0.44 of the circle and tags beside them 0.5, together 0.94, so the two can't
  // meet. Without dates the tags may spread to 0.8. Their line lies further out than that of the
  // dates because their letters reach inwards.
  const below = { id: `${id}-tags`, className: 'tags', size: 11, angle: Math.PI, mostSpan: (dates ? 0.5 : 0.8) * turn };
  return svg`${dates ? drawArcLabel({ ...above, radius: taskRadius + 6 + lift, angle: 0, mostSpan: 0.44 * turn }) : nothing}
    ${tags.length ? drawArcLabel({ ...below, text: tagsText(tags), title: tags.join(', '), radius: taskRadius + 16 + lift }) : nothing}
    ${zone ? svg`<g color="#${zone.colour}">${drawArcLabel(zone)}</g>` : nothing}
    ${badgesOf(task, zone !== undefined).map(drawBadge)}${seatsOf(task, store).map(drawSeat)}`;
}

/** All that lies on the disc of the task, for its name to keep clear of. */
export function marksOn(task: Task, store: EntityStore): Mark[] {
  // Needs no `id`, as nothing is drawn from this label.
  const zone = zoneLabelOf(task, store);
  const marks = [...badgesOf(task, zone !== undefined), ...seatsOf(task, store)].map(({ at: { x, y }, r }) => ({
    x,
    y,
    r,
  }));
  if (!zone) return marks;
  // The tab is a bent strip and not a circle, so five circles from one end to the other stand for
  // it, each as wide as the tab.
  const { size, half } = fitArcLabel(zone);
  const onTab = [-1, -0.5, 0, 0.5, 1].map((part) =>
    onCircle(zone.radius + size * middleOfLetters, zone.angle + part * half),
  );
  return [...marks, ...onTab.map((at) => ({ ...at, r: zoneTabWidth / 2 }))];
}

/** As the style sheet has it. */
const zoneTabWidth = 17;

/**
 * The zone is the one that the user of the store has given the task. Without a user, a zone or a
 * name for it there is no label.
 */
function zoneLabelOf(task: Task, store: EntityStore, id = ''): (ArcLabel & { colour: string }) | undefined {
  const zone = store.user && task.getZones(store.user.id)?.zone;
  const text = zone ? task.getFriendlyZoneName(zone).toLocaleUpperCase() : '';
  if (!zone || !text) return undefined;
  const looks = { className: 'zone-name', isBold: true, size: 10, colour: Task.GetZoneColor(zone) };
  // Reaches from 0.005 to 0.135 of the circle, which is why the badges start further round when
  // there is one.
  return { ...looks, id: `${id}-zone`, text, radius: 39, angle: 0.07 * turn, mostSpan: 0.13 * turn };
}

interface Badge {
  glyph: Glyph;
  /**
   * Without it the attribute is left out and the style sheet decides.
   */
  fill?: string;
  title: string;
  at: Point;
  r: number;
}

function badgesOf(task: Task, isBesideZone: boolean): Badge[] {
  const { importance, urgency } = task.attributes;
  // False for a normal task; the badge also needs a colour to be found.
  const important = importance !== 'NORMAL' && Task.GetImportanceColor(importance);
  const urgent = urgency !== 'NORMAL' && Task.GetUrgencyColor(urgency);
  const badges: Omit<Badge, 'at' | 'r'>[] = [];
  if (important) badges.push({ glyph: 'flag', fill: `#${important.stroke}`, title: i18n.getSingular('Importance') });
  if (urgent) badges.push({ glyph: 'bolt', fill: `#${urgent.stroke}`, title: i18n.getSingular('Urgency') });
  if (task.hasAttachments()) badges.push({ glyph: 'clip', title: i18n.getSingular('Attachments') });
  const first = isBesideZone ? 0.205 : 0.08;
  // Places go by the index in the list, so a missing badge leaves no gap. Three of them stand at
  // 0.08, 0.155 and 0.23 of the circle, or at 0.205, 0.28 and 0.355 beside a zone.
  return badges.map((badge, i) => ({
    ...badge,
    at: onCircle(taskRadius - 6, (first + i * 0.075) * turn),
    r: badgeRadius,
  }));
}

const drawBadge = ({ glyph, fill, title, at, r }: Badge): SVGTemplateResult =>
  svg`<g class="task-badge is-${glyph}" title=${title}>
    <circle cx=${at.x} cy=${at.y} r=${r} fill=${fill ?? nothing} />${drawGlyph(glyph, at, 13)}
  </g>`;

/** A picture that can't be loaded leaves what lies below it. */
export const drawRoundPicture = (url: string | null | undefined, radius: number, x = 0, y = 0): unknown =>
  url
    ? keyed(
        url,
        svg`<image href=${url} x=${x - radius} y=${y - radius} width=${2 * radius} height=${2 * radius}
          preserveAspectRatio="xMidYMid slice" />`,
      )
    : nothing;

interface Seat {
  /** More than one where not all have a seat of their own. */
  users: readonly User[];
  at: Point;
  r: number;
}

function seatsOf(task: Task, store: EntityStore): Seat[] {
  // Users that the store doesn't hold are skipped and not counted.
  const users = task.getAssignedUserIds().flatMap((id) => store.getCollection('USER').get(id) ?? []);
  // Three users get a face each. Of five, two get one and the third seat says +3. The shared seat
  // therefore holds at least two users, which is how `drawSeat` recognises it.
  const faces = users.length > mostFaces ? users.slice(0, mostFaces - 1) : users;
  const seats = [...faces.map((user) => [user]), ...(faces === users ? [] : [users.slice(faces.length)])];
  // Spreads the seats evenly about the bottom: three stand at 0.45, 0 and -0.45 from it, two at
  // 0.225 and -0.225.
  const angleOf = (i: number): number => Math.PI - (i - (seats.length - 1) / 2) * 0.45;
  return seats.map((seated, i) => ({ users: seated, at: onCircle(taskRadius - 4, angleOf(i)), r: faceRadius }));
}

function drawSeat({ users, at: { x, y }, r }: Seat): SVGTemplateResult {
  // Undefined for the shared seat, which then has no palette or picture and shows the number
  // instead of initials.
  const user = users.length > 1 ? undefined : users[0];
  const palette = user?.getAvatarPalette();
  return svg`<g class=${user ? 'assignee' : 'assignee more'} title=${users.map((each) => each.getDisplayName()).join(', ')}>
    <circle cx=${x} cy=${y} r=${r} fill=${palette?.background ?? nothing} />
    <text x=${x} y=${y + 3.2} fill=${palette?.foreground ?? nothing}>${user ? User.GetInitials(user.get('fullname')) : `+${users.length}`}</text>
    ${drawRoundPicture(user?.get('avatarUrl'), r - 0.75, x, y)}
  </g>`;
}
