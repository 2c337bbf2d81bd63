import { isRecord } from '../../shared/json';
import { plainLabel } from '../../shared/derive/label';
import { textOfHtml } from '../../shared/html_text';
import type { Entity } from '../core/entity';
import type { Work } from '../core/work';
import { citation } from './citations';
import type { Paragraph } from './docx';
import { isAddress, notesParagraphs } from './notes_paragraphs';

export interface DocumentOptions {
  paperId: string;
  title: string;
  /** The branches in the order of the drawing, with their depth; those with `getChildren` bring all below them. */
  items: readonly { paperItemId: string; level: number; getChildren: boolean }[];
  citationStyle: string;
  hideLinkText: boolean;
}

type Item = Entity<'PAPER_ITEM'>;

/** In capture mode admins see all ideas, and everybody else their own and those of the admins. */
function isHidden({ captureMode, members }: Entity<'PAPER'>, { createdBy }: Item, readerId: string): boolean {
  if (!captureMode || createdBy === readerId) return false;
  return !members.some(
    ({ userId, permissionGroup }) => permissionGroup === 'ADMIN' && (userId === readerId || userId === createdBy),
  );
}

/** A map as running text: each branch is a heading over its notes and links, references come last. */
export function mapParagraphs(work: Work, options: DocumentOptions): Paragraph[] {
  const { paperId, title, items, citationStyle, hideLinkText } = options;
  const references: string[] = [];
  const paragraphs: Paragraph[] = [{ heading: 0, text: title }];
  const met = new Set<string>();
  const paper = work.require('PAPER', paperId);

  const write = (item: Item, level: number): void => {
    const name = plainLabel(item).trim();
    // The central idea usually has the name of the map.
    if (level > 0 || name !== title) paragraphs.push({ heading: Math.max(1, level), text: name });
    if (typeof item.richNotes === 'string') paragraphs.push(...notesParagraphs(item.richNotes));
    else {
      const notes = textOfHtml(item.description ?? '').trim();
      for (const text of notes.split(/\n{2,}/).filter(Boolean)) paragraphs.push({ text });
    }
    for (const { type, filename, url, data } of item.attachments) {
      if (type === 'CITATION') references.push(citation(isRecord(data) ? data['csl'] : undefined, citationStyle));
      else if (type === 'LINK' && isAddress(url)) {
        paragraphs.push({ text: hideLinkText || !filename ? url : filename, address: url, isListed: true });
      }
    }
  };
  const add = (item: Item, level: number, hasChildren: boolean): void => {
    if (met.has(item._id) || item.paperId !== paperId) return;
    met.add(item._id);
    if (!isHidden(paper, item, work.actor.userId)) write(item, level);
    // What hangs on a hidden branch would stand under the wrong heading.
    else if (item.type !== 'mainidea') return;
    if (!hasChildren) return;
    const children = work.linked('PAPER_ITEM.parentId', item._id).toSorted((a, b) => placeOf(a) - placeOf(b) || 0);
    for (const child of children) add(child, level + 1, true);
  };
  for (const { paperItemId, level, getChildren } of items) {
    const item = work.find('PAPER_ITEM', paperItemId);
    if (item) add(item, level, getChildren);
  }
  const listed = [...new Set(references)].filter(Boolean).toSorted((a, b) => a.localeCompare(b, 'en'));
  if (listed.length)
    paragraphs.push({ heading: 1, text: 'References' }, ...listed.map((text) => ({ text, isListed: true })));
  return paragraphs;
}

/** Earlier versions stored whatever a client sent there. */
const placeOf = ({ listPosition }: Entity<'PAPER_ITEM'>): number =>
  typeof listPosition === 'number' ? listPosition : Infinity;
