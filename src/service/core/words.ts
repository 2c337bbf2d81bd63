import { searchable } from '../../shared/search_text';
import { plainLabel } from '../../shared/derive/label';
import { textOfHtml } from '../../shared/html_text';
import { attributesOf, type Held, parseEntity } from './entity';
import type { StoredEntity, Words } from './storage';

/** What each kind is found by. */
const searched = {
  TASK: ['name', 'notes', 'richNotes', 'tags', 'subtasks'],
  PAPER_ITEM: ['text', 'richText', 'description', 'richNotes'],
  PROJECT_BOARD_ITEM: ['name', 'plainText', 'text', 'description', 'richNotes'],
} as const;

const plain = (text: string | null | undefined): string => (text ? textOfHtml(text) : '');

function textsOf(one: Held): [title: string, rest: string[]] {
  if (one.kind === 'TASK') {
    const { name, notes, richNotes, tags, subtasks } = one.entity;
    return [name, [notes, plain(richNotes), ...tags, ...subtasks.map((subtask) => subtask.name)]];
  }
  if (one.kind === 'PAPER_ITEM') {
    const { description, richNotes } = one.entity;
    return [plainLabel(one.entity), [plain(description), plain(richNotes)]];
  }
  if (one.kind !== 'PROJECT_BOARD_ITEM') return ['', []];
  const { name, plainText, text, description, richNotes } = one.entity;
  const written = typeof text === 'string' ? plain(text) : text?.blocks.map((block) => block.text).join(' ');
  return [[name, plainText ?? written].filter(Boolean).join(' '), [plain(description), plain(richNotes)]];
}

/** What a search finds the entity by; nothing for kinds that nobody searches for. */
export function wordsOf(one: Held): Words | undefined {
  if (!(one.kind in searched)) return undefined;
  const { createdAt } = one.entity;
  const [title, rest] = textsOf(one);
  return { title: searchable(title), rest: searchable(rest.join('\n')), createdAt };
}

export const wordsOfStored = (stored: StoredEntity): Words | undefined =>
  stored.kind in searched ? wordsOf(parseEntity(stored)) : undefined;

/** The same where a change has touched it. */
export function changedWords(before: Held | undefined, after: Held): Words | undefined {
  if (!before) return wordsOf(after);
  const names: readonly string[] = after.kind in searched ? searched[after.kind as keyof typeof searched] : [];
  const [old, now] = [attributesOf(before.entity), attributesOf(after.entity)];
  return names.some((name) => old[name] !== now[name]) ? wordsOf(after) : undefined;
}
