import { isRecord } from '../../shared/json';
import { clockwise, fromTop } from '../../shared/derive/branch_order';
import { plainLabel } from '../../shared/derive/label';
import { standsRight } from './sides';
import { textOfHtml } from '../../shared/html_text';
import { type Entity, parseEntity } from '../core/entity';
import { isHiddenIdea } from '../core/sight';
import type { StoredEntity } from '../core/storage';
import { citation } from './citations';
import type { Paragraph } from './docx';
import { isAddress, notesParagraphs } from './notes_paragraphs';
import type { Pictures } from './pictures';

/** A map with its items as they are stored, and what its document shall hold. */
export interface MapSource {
  paper: Pick<Entity<'PAPER'>, 'captureMode' | 'members' | 'themeId'>;
  items: readonly StoredEntity[];
  readerId: string;
  title: string;
  /** Branches in the order of the drawing, with their depth; those with `getChildren` bring all below them. Else all. */
  chosen?: readonly { paperItemId: string; level: number; getChildren: boolean }[] | undefined;
  citationStyle: string;
  hideLinkText: boolean;
  /** The paths of those files that its readers may see, by the ids of the files. */
  files: ReadonlyMap<string, string>;
  /** It draws the pictures that office programs don't know. */
  browser?: string | undefined;
}

type Item = Entity<'PAPER_ITEM'>;

/** A map as running text: each branch is a heading over its notes and links, references come last. */
export function mapParagraphs(source: MapSource, pictures: Pictures): Paragraph[] {
  const { paper, readerId, title, citationStyle, hideLinkText } = source;
  const items = new Map(source.items.map((stored) => [stored.id, parseEntity(stored).entity as Item]));
  const children = new Map<string | null, Item[]>();
  for (const item of items.values()) {
    const siblings = children.get(item.parentId);
    if (siblings) siblings.push(item);
    else children.set(item.parentId, [item]);
  }
  const roots = [...items.values()].filter(({ type }) => type === 'mainidea');
  const chosen = source.chosen ?? roots.map(({ _id }) => ({ paperItemId: _id, level: 0, getChildren: true }));
  const references: string[] = [];
  const paragraphs: Paragraph[] = [{ heading: 0, text: title }];
  const met = new Set<string>();

  const write = (item: Item, level: number): void => {
    const name = plainLabel(item).trim();
    // The central idea usually has the name of the map.
    if (level > 0 || name !== title) paragraphs.push({ heading: Math.max(1, level), text: name });
    const picture = pictures.find(item.coverImage?.largeUrl ?? '');
    if (picture) paragraphs.push({ text: '', picture });
    const plain = textOfHtml(item.description ?? '').trim();
    const notes =
      typeof item.richNotes === 'string'
        ? notesParagraphs(item.richNotes, pictures)
        : plain.split(/\n{2,}/).flatMap((text) => (text ? { text } : []));
    const isRight = standsRight(notes.map(({ text }) => text).join(' '));
    for (const paragraph of notes) paragraphs.push({ ...paragraph, isRight });
    for (const { type, filename, url, data } of item.attachments) {
      if (type === 'CITATION') references.push(citation(isRecord(data) ? data['csl'] : undefined, citationStyle));
      else if (type === 'LINK' && isAddress(url)) {
        paragraphs.push({ text: hideLinkText || !filename ? url : filename, address: url, isListed: true });
      }
    }
  };
  const add = (item: Item, level: number, hasChildren: boolean): void => {
    if (met.has(item._id)) return;
    met.add(item._id);
    if (!isHiddenIdea(paper, item, readerId)) write(item, level);
    // What hangs on a hidden branch would stand under the wrong heading.
    else if (item.type !== 'mainidea') return;
    if (!hasChildren) return;
    const inOrder = item.parentId ? fromTop : clockwise;
    for (const child of inOrder(children.get(item._id) ?? [], (record) => record, paper.themeId))
      add(child, level + 1, true);
  };
  for (const { paperItemId, level, getChildren } of chosen) {
    const item = items.get(paperItemId);
    if (item) add(item, level, getChildren);
  }
  const listed = [...new Set(references)].filter(Boolean).toSorted((a, b) => a.localeCompare(b, 'en'));
  if (listed.length)
    paragraphs.push({ heading: 1, text: 'References' }, ...listed.map((text) => ({ text, isListed: true })));
  return paragraphs;
}
