import { isDeletion } from '../../shared/derive/deletion';
import { type Markup, textOfHtml } from '../../shared/html_text';
import { i18n } from '../../shared/i18n/current';
import { isRecord } from '../../shared/json';
import type { ClientMessageRecord, MessageResult } from '../../shared/protocol/message';
import { writtenText } from '../base/text/entity_names';
import type { EntityStore } from '../collection/entities';
import type { RefusedEdit } from '../sync/entity_manager';
import { isMark } from '../sync/undo_manager_inverse';
import { reasonDeleted, reasonForbidden, tellLostWords, wasGivenBack, wasToldSince } from '../view/common/lost_words';

/** Results come in several answers: what is refused at one time is told as one. */
const gatherMs = 1000;

/** Attributes that people write in. The entries of `lists` have such attributes of their own. */
const written = ['name', 'text', 'plainText', 'notes', 'richNotes', 'description', 'richDescription', 'caption'];
const lists = ['comments', 'subtasks', 'importantDates'];
/** Those that are markup, in which people can be mentioned. */
const mentioning = /\b(?:description|caption|(?:comments|DISCUSSION_MESSAGE)\/text)$/;

type ReadMarkup = (markup: Markup) => string;

/** Tells of work that the service did not take, and hands the words back to whoever wrote them. */
export class RefusedWork {
  #waiting: RefusedEdit[] = [];

  add(edits: readonly RefusedEdit[], store: EntityStore): void {
    if (!this.#waiting.length) setTimeout(() => this.#tell(store), gatherMs);
    this.#waiting.push(...edits);
  }

  #tell(store: EntityStore): void {
    const edits = this.#waiting;
    this.#waiting = [];
    const words = refusedWords(edits, (markup) => writtenText(store, markup));
    const missed = edits.filter(isMissed);
    if (!words.length && !missed.length) return;
    const reasons = (missed.length ? missed : edits).map(({ result }) => reasonFor(result));
    tellLostWords([...new Set(reasons)], words);
  }
}

function reasonFor({ status, error }: MessageResult): string {
  if (error?.code === 'TOO_DEEP')
    return i18n.getSingular(
      'Changes of yours could not be saved, because branches and categories can stand 500 levels deep at most.',
    );
  if (error?.code === 'BOARD_FULL')
    return i18n.getSingular(
      'Changes of yours could not be saved, because the board is full. Delete something there, or go on on another board.',
    );
  if (status === 413 || error?.code === 'REQUEST_TOO_LARGE')
    return i18n.getSingular(
      'Changes of yours could not be saved, because they are too large. Divide the text or list into smaller ones.',
    );
  if (status === 403) return reasonForbidden();
  if (status === 404) return reasonDeleted();
  if (status === 409)
    return i18n.getSingular(
      'What you moved is back where it was, because somebody else has moved its new place into it meanwhile.',
    );
  return i18n.getSingular('Changes of yours could not be saved, because the service did not accept them.');
}

/** Whether somebody would miss it, even without a word in it. Who moves what another person deletes has lost nothing. */
function isMissed({ message, result: { status } }: RefusedEdit): boolean {
  if (message.type === 'CREATE_ENTITY') return !wasToldSince(String(message.data.attributes['_id']), message.timestamp);
  if (status === 404) return false;
  if (message.type === 'UPDATE_ENTITY') {
    const { id, type, patches } = message.data;
    return type !== 'USER' && !patches.every(isMark) && !wasToldSince(id, message.timestamp);
  }
  // These are sent by a drawing, not by a person.
  return message.type !== 'SYNC_POSITIONS' && message.type !== 'UPDATE_LAYOUT';
}

/** What people wrote with these edits, each text as it was last, without what they have deleted themselves. */
export function refusedWords(edits: readonly RefusedEdit[], readMarkup: ReadMarkup): string[] {
  const words = new Map<string, string[]>();
  for (const { message } of edits) {
    if (message.type === 'UPDATE_ENTITY' && isDeletion(message.data.patches)) {
      for (const place of words.keys()) if (place.startsWith(`${message.data.id}/`)) words.delete(place);
    }
    for (const [place, texts] of wordsOf(message, readMarkup)) words.set(place, texts);
  }
  const texts = [...words].flatMap(([place, written]) => {
    const [id = ''] = place.split('/');
    return written.map((text) => text.trim()).filter((text) => text && !wasGivenBack(id, text));
  });
  return [...new Set(texts)];
}

/** By the place where they stand. */
function wordsOf(message: ClientMessageRecord, readMarkup: ReadMarkup): [place: string, texts: string[]][] {
  if (message.type === 'CREATE_ENTITY') {
    const { type, attributes } = message.data;
    // No person gives an element of a whiteboard its name.
    const own = Object.entries(attributes).filter(([name]) => type !== 'PROJECT_BOARD_ITEM' || name !== 'name');
    return own.map(([name, value]) => [`${String(attributes['_id'])}/${name}`, read([type, name], value, readMarkup)]);
  }
  if (message.type !== 'UPDATE_ENTITY') return [];
  const { id, type, patches } = message.data;
  return patches.map(({ path, value, _p0 }) => {
    const names = path.split('/').filter((name) => name && name !== '_p0');
    const entry = _p0 && (_p0.matchObject ?? (isRecord(value) ? value['_id'] : value));
    return [`${id}${path}${entry ? JSON.stringify(entry) : ''}`, read([type, ...names], value, readMarkup)];
  });
}

/** `way` leads from the kind of entity to the field. */
function read(way: readonly string[], value: unknown, readMarkup: ReadMarkup): string[] {
  const name = way.at(-1) ?? '';
  if (lists.includes(name)) {
    const entries = Array.isArray(value) ? value : [value];
    return entries
      .filter(isRecord)
      .flatMap((entry) => Object.entries(entry).flatMap(([field, text]) => read([...way, field], text, readMarkup)));
  }
  if (!written.includes(name)) return [];
  if (typeof value === 'string') {
    if (mentioning.test(way.join('/'))) return [readMarkup(value)];
    return [/<\/?[a-z][^<>]*>/i.test(value) ? textOfHtml(value) : value];
  }
  const blocks = isRecord(value) && Array.isArray(value['blocks']) ? value['blocks'].filter(isRecord) : [];
  return [blocks.map(({ text }) => String(text)).join('\n')];
}
