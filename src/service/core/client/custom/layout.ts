import { type ForwardedMessage, forwardedChanges } from '../../../../shared/derive/forwarded_changes';
import { cascadingProperties } from '../../../../shared/derive/paper_item';
import type { ForwardedType, ServerMessageData } from '../../../../shared/protocol/message';
import { standingPatches } from '../../../../shared/protocol/patch';
import { held } from '../../entity';
import { invalid } from '../../refusal';
import { requireRight, requireSight } from '../../rights';
import { stampBoard } from '../../rules/board';
import { paperItemsOf } from '../../rules/contents';
import { isId, shapedChange } from '../../shape';
import { readersOf } from '../../sight';
import type { Work } from '../../work';

/**
 * Stores what the sender has worked out for many branches, and hands its message on with the new versions: one message
 * in place of thousands.
 */
export function forward(work: Work, message: ForwardedMessage): void {
  const { userId } = work.actor;
  const paperId =
    message.type === 'CASCADE_STYLES'
      ? work.require('PAPER_ITEM', message.data.paperItemId).paperId
      : message.data.paperId;
  const paper = work.require('PAPER', paperId);
  const board = held('PAPER', paper);
  requireSight(work, board, userId);
  requireRight(board, 'paperItem/update', userId);
  if (message.type === 'UPDATE_IMPORTANCE') {
    const { paperItemAId, paperItemBId, paperItemAImportance, paperItemBImportance } = message.data;
    if (!isId(paperItemAId) || !isId(paperItemBId)) throw invalid('paperItemId');
    if (![paperItemAImportance, paperItemBImportance].every((share) => Number.isFinite(share) && share >= 0)) {
      throw invalid('importance');
    }
  }
  const items = {
    ...paperItemsOf(work, paperId),
    get: (id: string) => {
      const item = work.find('PAPER_ITEM', id);
      return item?.paperId === paperId ? item : undefined;
    },
  };
  const versions: Record<string, number> = {};
  // Named twice, an item takes the last change and one new version, here as with every reader.
  const changes = new Map(forwardedChanges(message, items).map(({ id, patches }) => [id, patches]));
  for (const [id, patches] of changes) {
    const item = items.get(id);
    const standing = item && standingPatches(patches, (name) => Reflect.get(item, name));
    if (!item || !standing?.length) continue;
    const { changed } = shapedChange('PAPER_ITEM', { ...item }, standing, true);
    versions[id] = item.version + 1;
    work.writeSilently(held('PAPER_ITEM', item), { ...changed, version: item.version + 1 });
  }
  if (!Object.keys(versions).length) return;
  const data = { ...message.data, versions, ...workedOut(work, message, versions) } as ServerMessageData[ForwardedType];
  work.tell(readersOf(work, board), message.type, data, true);
  stampBoard(work, { kind: 'PAPER', before: paper, after: paper });
}

/** Clients that hold only a part of the map can't draw these consequences themselves. */
function workedOut(work: Work, message: ForwardedMessage, versions: Readonly<Record<string, number>>): object {
  if (message.type === 'CASCADE_STYLES') {
    const root = work.require('PAPER_ITEM', message.data.paperItemId);
    return { style: Object.fromEntries(cascadingProperties.map((property) => [property, root[property] ?? null])) };
  }
  if (message.type !== 'UPDATE_IMPORTANCE') return {};
  const importances = Object.keys(versions).map((id) => [id, work.require('PAPER_ITEM', id).importance]);
  return { importances: Object.fromEntries(importances) as Record<string, number> };
}
