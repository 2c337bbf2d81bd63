import { updatePatch } from '../../shared/derive/change';
import type { EntityKind } from '../../shared/protocol/kinds';
import type { Patch } from '../../shared/protocol/patch';
import type { Core } from './core';
import type { Held } from './entity';
import { denied, Refusal } from './refusal';
import { isContent, requireContentChange, requireSight } from './rights';
import type { Delivery, Work } from './work';

/** Whoever writes in a text marks it with their id. */
const marks = ['userIdEditing', 'userIdEditingRichNotes'] as const;
type Mark = (typeof marks)[number];

/** Keeps in mind who has marked what: somebody who is gone takes no mark away. */
export function noteWriting({ storage, actor }: Work, kind: EntityKind, id: string, patches: readonly Patch[]): void {
  for (const { path, value } of patches) {
    const mark = marks.find((name) => path === `/${name}`);
    if (!mark) continue;
    const isWriting = value !== null && value !== undefined;
    if (isWriting && value !== actor.userId) throw denied();
    storage.writeRecord('writing', `${actor.userId}/${id}/${mark}`, isWriting ? kind : undefined);
  }
}

/** What comes back after a deletion: whoever was writing there has been led out. */
export function forgetWriting(work: Work, { kind, entity }: Held): void {
  for (const mark of marks) {
    const userId: unknown = Reflect.get(entity, mark);
    if (typeof userId !== 'string') continue;
    work.storage.writeRecord('writing', `${userId}/${entity._id}/${mark}`, undefined);
    work.update(kind, entity._id, [updatePatch(mark, null)]);
  }
}

function mayWrite(work: Work, id: string, mark: Mark, userId: string): boolean {
  const one = work.get(id);
  if (!one || !isContent(one)) return false;
  try {
    requireSight(work, one, userId);
    requireContentChange(work, one, [updatePatch(mark, userId)], userId);
    return true;
  } catch (error) {
    if (error instanceof Refusal) return false;
    throw error;
  }
}

/**
 * Ends the marks of people who have no open window, or no longer the right to write there, one by one: others can be answered in between. Who writes in the same text
 * then marks it again.
 */
export function* endWriting(core: Core, isHere: (userId: string) => boolean): Generator<Delivery[], void> {
  for (const { key, text } of core.storage.findRecords('writing', '')) {
    // As `noteWriting` has put it together.
    const [userId, id, mark] = key.split('/') as [string, string, Mark];
    const isWriting = isHere(userId) && mayWrite(core.work({ userId }), id, mark, userId);
    // Whoever has come back meanwhile may have ended it already.
    if (isWriting || core.storage.readRecord('writing', key) === undefined) continue;
    yield core.change({ userId }, (work) => {
      work.storage.writeRecord('writing', key, undefined);
      const kind = text as EntityKind;
      if (work.find(kind, id)) work.update(kind, id, [updatePatch(mark, null)]);
    });
  }
}
