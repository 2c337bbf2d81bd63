import { i18n } from '../../../shared/i18n/current';
import { escapeHtml, type Markup } from '../../../shared/html_text';
import { groupBy } from '../../../shared/group_by';
import type { EntityKind } from '../../../shared/protocol/kinds';
import type { EntityStore, ModelOf } from '../../collection/entities';
import { isKnownGone, noteIfGone } from '../cache/gone';
import { type MarkupElement, parseEntityMarkup, textOfMarkup } from './entity_markup';

/** What finds entities here or at the service. Exactly one of the two callbacks runs, maybe at once. */
export interface EntityFinder extends EntityStore {
  retrieveEntity<K extends EntityKind>(options: {
    type: K;
    id: string;
    success: (entity: ModelOf<K>) => void;
    error?: (answer?: { status: number }) => void;
  }): void;
}

/** The kind that belongs to each `dynamiccontenttype`; the name of a message is that of its chat. */
const kindsByContent = {
  USER_NAME: 'USER',
  TASK_NAME: 'TASK',
  GROUP_NAME: 'GROUP',
  PROJECT_NAME: 'PROJECT',
  PAPER_NAME: 'PAPER',
  PAPER_ITEM_TEXT: 'PAPER_ITEM',
  PROJECT_BOARD_NAME: 'PROJECT_BOARD',
  PROJECT_BOARD_ITEM_TEXT: 'PROJECT_BOARD_ITEM',
  DISCUSSION_NAME: 'DISCUSSION',
  USER_GROUP_NAME: 'USER_GROUP',
} as const;

type Content = keyof typeof kindsByContent;
type NamedKind = (typeof kindsByContent)[Content];
type Namers = { readonly [K in NamedKind]: (entity: ModelOf<K>, entityManager: EntityStore) => string };

/** Which present name stands in for the one that was written into a text. */
const namers: Namers = {
  USER: (user) => user.get('fullname'),
  TASK: (task) => task.get('name'),
  GROUP: (group) => group.get('name'),
  PROJECT: (project) => project.get('name'),
  PAPER: (paper) => paper.get('name'),
  PAPER_ITEM: (item, entityManager) => item.getWords(entityManager),
  PROJECT_BOARD: (board) => board.get('name'),
  PROJECT_BOARD_ITEM: (item) =>
    item.getPlainText() ||
    item.getName() ||
    item.getFriendlyTypeName() ||
    i18n.getSingular('Unnamed whiteboard element'),
  DISCUSSION: (discussion, entityManager) => discussion.getDiscussionName(entityManager).name,
  USER_GROUP: (group) => group.get('name'),
};

/** How texts name it at present. */
export function nameOf<K extends NamedKind>(entityManager: EntityStore, kind: K, entity: ModelOf<K>): string {
  const namer: Namers[K] = namers[kind];
  return namer(entity, entityManager);
}

/** The present name of what an element mentions; nothing when the text in the element counts. */
export type NameOf = (element: MarkupElement) => string | undefined;

/**
 * Looks up the names for all these `entity` elements together and answers once. An element that asks for no present name keeps
 * the one that it was written with, also when another element names the same entity: "renamed from … to …".
 */
export function findEntityNames(
  entityManager: EntityFinder,
  elements: readonly MarkupElement[],
  done: (nameOf: NameOf) => void,
): void {
  const names = new Map<string, string>();
  const wanted = new Map<string, Target>();
  for (const element of elements) {
    const target = targetOf(element);
    if (target) wanted.set(keyOf(target), target);
  }
  // Counts itself as well, so that answers given at once don't end the work early.
  let open = wanted.size + 1;
  const finish = (): void => {
    if (--open > 0) return;
    done((element) => {
      const target = targetOf(element);
      return target ? names.get(keyOf(target)) : mentionedName(entityManager, element);
    });
  };
  for (const [key, { kind, id }] of wanted) {
    const take = (name: string): void => {
      names.set(key, name);
      finish();
    };
    if (kind === 'USER' && id === entityManager.user?.id) take(i18n.getSingular('You'));
    else findName(entityManager, kind, id, take, finish);
  }
  finish();
}

/** Whoever is held here is mentioned by their present name: until they sign up, the text names them as everybody may. */
function mentionedName(entityManager: EntityStore, { attributes }: MarkupElement): string | undefined {
  const { type, id, mention } = attributes;
  const user = mention && type === 'USER' && id ? entityManager.getCollection('USER').get(id) : undefined;
  return user && `@${user.getDisplayName()}`;
}

const mentions: ReadonlySet<string> = new Set(['entity']);

/** What a person has written, as plain text. */
export const writtenText = (entityManager: EntityStore, markup: Markup): string =>
  textOfMarkup(parseEntityMarkup(markup.replace(/<br\s*\/?>/gi, '\n'), mentions), (element) =>
    mentionedName(entityManager, element),
  ).trim();

/** What was typed over that plain text. Mentions that still stand in it stay mentions: their names are not for everybody who reads it. */
export function retypedText(entityManager: EntityStore, typed: string, before: Markup): Markup {
  const all = Array.from(before.matchAll(/<entity [^<>]*>[^<]*<\/entity>/g), ([mention]) => mention);
  const mentions = groupBy(all, (mention) => escapeHtml(writtenText(entityManager, mention)));
  // "@Eve" is not found inside "@Eve Adams".
  const names = [...mentions.keys()].toSorted((a, b) => b.length - a.length);
  const plain = escapeHtml(typed);
  let text = '';
  let from = 0;
  for (let at = plain.indexOf('@'); at >= 0; at = plain.indexOf('@', Math.max(from, at + 1))) {
    const name = names.find((one) => plain.startsWith(one, at) && !/^[\p{L}\p{N}]/u.test(plain.slice(at + one.length)));
    const named = mentions.get(name ?? '');
    if (!name || !named) continue;
    // Several people may have the same name.
    text += plain.slice(from, at) + (named.length > 1 ? named.shift() : named[0]);
    from = at + name.length;
  }
  return text + plain.slice(from);
}

interface Target {
  kind: NamedKind;
  id: string;
}

const keyOf = ({ kind, id }: Target): string => `${kind}-${id}`;

const isContent = (content: string): content is Content => Object.hasOwn(kindsByContent, content);

function targetOf({ attributes }: MarkupElement): Target | undefined {
  const { type, id, dynamiccontenttype: content = '', discussionid } = attributes;
  if (!id || !isContent(content)) return undefined;
  const kind = kindsByContent[content];
  if (kind === type) return { kind, id };
  return kind === 'DISCUSSION' && type === 'DISCUSSION_MESSAGE' && discussionid
    ? { kind, id: discussionid }
    : undefined;
}

function findName<K extends NamedKind>(
  entityManager: EntityFinder,
  type: K,
  id: string,
  take: (name: string) => void,
  keepWritten: () => void,
): void {
  const nameOf: Namers[K] = namers[type];
  const userId = entityManager.user?.id;
  if (isKnownGone(userId, id) && !entityManager.getCollection(type).get(id)) return keepWritten();
  const error = (answer?: { status: number }): void => {
    noteIfGone(userId, id, answer?.status);
    keepWritten();
  };
  entityManager.retrieveEntity({ type, id, success: (entity) => take(nameOf(entity, entityManager)), error });
}
