import { hasImageExtension } from '../../shared/file_names';
import { isRecord } from '../../shared/json';
import { type Entity, type Held, held } from '../core/entity';
import { kindOfWord } from '../core/core';
import { notFound } from '../core/refusal';
import { requireSight } from '../core/rights';
import { sightOf } from '../core/sight';
import type { Work } from '../core/work';
import type { FileStore } from './file_store';

export interface Attached {
  _id: string;
  url?: string;
  thumbnailUrl?: string | null;
  filename?: string;
  [size: string]: unknown;
}

export function attachmentsOf(one: Held): Attached[] {
  const list: unknown = 'attachments' in one.entity ? one.entity.attachments : [];
  return (Array.isArray(list) ? (list as unknown[]) : []).filter(
    (entry): entry is Attached => isRecord(entry) && typeof entry['_id'] === 'string',
  );
}

/** An entity with files, which the reader has to see. */
export function requireOwner(work: Work, word: string, id: string): Held {
  const kind = word === 'export-jobs' ? 'EXPORT_JOB' : kindOfWord(word);
  const one = work.get(id);
  if (!one || one.kind !== kind) throw notFound();
  requireSight(work, one, work.actor.userId);
  return one;
}

const isAddressField = (name: string): boolean => /^url$|Url$/.test(name);

/** Where the file behind an attachment lies, or the first of the copies named that it has. An exported file has the id of its place in the export. */
export function addressOfAttachment(one: Held, attachmentId: string, names: readonly string[] = ['url']): string {
  const entry = attachmentsOf(one).find(({ _id }) => _id === attachmentId);
  const name = names.find((name) => isAddressField(name) && entry?.[name]) ?? '';
  const url = one.kind === 'EXPORT_JOB' ? exportedFile(one.entity, attachmentId) : entry?.[name];
  if (typeof url !== 'string') throw notFound();
  return url;
}

function exportedFile({ items }: Entity<'EXPORT_JOB'>, id: string): unknown {
  const result: unknown = items.find(({ exportJobItemId }) => exportJobItemId === id)?.result;
  return isRecord(result) ? result['url'] : undefined;
}

type Sizes = Record<string, string | { thumbnailUrl: string; [size: string]: string }>;

const storedTypes: readonly unknown[] = ['UPLOAD', 'SKETCH', 'RICH_NOTES'];

/** The small pictures of the entities that the reader sees, with further sizes when they are asked for. */
export function thumbnailsOf(
  work: Work,
  kind: 'TASK' | 'PAPER_ITEM' | 'DISCUSSION',
  ids: readonly string[],
  extraSizes: readonly string[],
  files: Pick<FileStore, 'signed'>,
): Record<string, Sizes> {
  const answer: Record<string, Sizes> = {};
  for (const id of ids) {
    const entity = work.find(kind, id);
    const one = entity && held(kind, entity);
    if (!one || sightOf(work, one, work.actor.userId) !== 'yes') continue;
    const sizes: Sizes = {};
    for (const attachment of attachmentsOf(one)) {
      const signed = (name: string): string | undefined => {
        const url = attachment[name];
        return typeof url === 'string' && url !== '' && isAddressField(name) ? files.signed(one, url) : undefined;
      };
      // A picture that came with a comment or stands in notes has no small copy: it stands for itself.
      const isPicture = storedTypes.includes(attachment['type']) && hasImageExtension(String(attachment['filename']));
      const thumbnailUrl = signed('thumbnailUrl') ?? (isPicture ? signed('url') : undefined);
      if (thumbnailUrl === undefined) continue;
      const others = extraSizes.flatMap((name) => {
        const url = signed(name);
        return url === undefined ? [] : [[name, url] as const];
      });
      sizes[attachment._id] = extraSizes.length === 0 ? thumbnailUrl : { ...Object.fromEntries(others), thumbnailUrl };
    }
    answer[id] = sizes;
  }
  return answer;
}
