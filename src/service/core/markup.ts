import { escapeHtml } from '../../shared/html_text';
import type { UserDate } from '../../shared/protocol/fields/user_date';
import type { EntityKind } from '../../shared/protocol/kinds';
import type { Entity } from './entity';
import { openNameOf } from './presented';

/** Texts that name entities: clients put the current names in place of those written here. */

const contentTypes = {
  USER: 'USER_NAME',
  TASK: 'TASK_NAME',
  GROUP: 'GROUP_NAME',
  PROJECT: 'PROJECT_NAME',
  PAPER: 'PAPER_NAME',
  PAPER_ITEM: 'PAPER_ITEM_TEXT',
  PROJECT_BOARD: 'PROJECT_BOARD_NAME',
  PROJECT_BOARD_ITEM: 'PROJECT_BOARD_ITEM_TEXT',
  DISCUSSION: 'DISCUSSION_NAME',
  USER_GROUP: 'USER_GROUP_NAME',
} as const satisfies Partial<Record<EntityKind, string>>;
/** What is told of a text in passing. */
const mostLetters = 500;
const told = (text: string): string => escapeHtml(text.length > mostLetters ? `${text.slice(0, mostLetters)}…` : text);

type NamedKind = keyof typeof contentTypes;

/** With `isFixed` the name stays as it is now, even when the entity is renamed. */
export const entityXml = (type: NamedKind, id: string, name: string, isFixed = false): string =>
  `<entity type="${type}" id="${escapeHtml(id)}"${isFixed ? '' : ` dynamiccontenttype="${contentTypes[type]}"`}>` +
  `${told(name)}</entity>`;

const others = { TASK: 'another task', PROJECT: 'another Task Board', GROUP: 'another category' } as const;

/** What a history names is not for all who read it: only whoever sees the thing is shown its name in place of these words. */
export const otherXml = (type: keyof typeof others, id: string): string => entityXml(type, id, others[type]);

/** The same for a text that an earlier version has written with the names in it. */
export const withoutNames = (text: string): string =>
  text
    .replace(/^Moved to category (?=<)/, 'Moved to ')
    .replaceAll(
      /(<entity type="(TASK|PROJECT|GROUP)"[^<>]*>)[^<]*/g,
      (_, mark: string, type: keyof typeof others) => `${mark}${others[type]}`,
    );

export const userXml = (user: Entity<'USER'> | undefined): string =>
  user ? entityXml('USER', user._id, openNameOf(user)) : 'Somebody';

export const valueXml = (value: unknown): string =>
  `<value>${told(typeof value === 'string' || typeof value === 'number' ? String(value) : '')}</value>`;

export const dateXml = ({ date, hasTime, hideTime = false }: UserDate): string =>
  `<userdate date="${escapeHtml(date)}" hasTime="${hasTime}" hideTime="${hideTime}"></userdate>`;
