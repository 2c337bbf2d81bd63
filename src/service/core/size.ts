import { fits, limits, sizeOf } from '../../shared/protocol/limits';
import { inRuns, isMerged, type Patch } from '../../shared/protocol/patch';
import { invalid, Refusal } from './refusal';

type Attributes = Readonly<Record<string, unknown>>;

export const tooLarge = (): Refusal => new Refusal(413, 'TOO_LARGE');

/** They name what their sender has worked out for a whole map. Every entry of other messages may have consequences of its own. */
const ofWholeMaps = new Set<unknown>(['SYNC_POSITIONS', 'UPDATE_LAYOUT']);

/** Refuses a message that is too much at once, before anything is reckoned. */
export function requireMessageSize(type: unknown, given: Attributes): void {
  if (isDeeper(given, limits.nesting)) throw invalid('data');
  const { along, ...data } = given;
  // Whoever deletes the centre of a map names all that stands on it.
  if (sizeOf(along).message > limits.message) throw tooLarge();
  if (!fits(sizeOf(data))) throw tooLarge();
  const mostEntries = ofWholeMaps.has(type) ? limits.list : limits.change;
  if (Object.values(data).some((list) => Array.isArray(list) && list.length > mostEntries)) throw tooLarge();
}

/** Refuses patches for which a long list or text would have to be walked through thousands of times. */
export function requireFewWalks(entity: Attributes, patches: readonly Patch[]): void {
  if (patches.length > limits.merged && patches.filter(isMerged).length > limits.merged) throw tooLarge();
  if (patches.length * limits.list <= limits.looks) return;
  if (inRuns(patches).length * sizeOf(entity).list > limits.looks) throw tooLarge();
}

/** Refuses what a client's change would make of a record. One that is over a limit already may shrink. */
export function requireRecordSize(before: Attributes, changed: Attributes): void {
  if (countNewEntries(before, changed) > limits.change) throw tooLarge();
  const size = sizeOf({ ...before, ...changed });
  if (!fits(size) && !fits(size, sizeOf(before))) throw tooLarge();
}

const isDeeper = (value: unknown, levels: number): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (levels === 0 || Object.values(value).some((member) => isDeeper(member, levels - 1)));

function countNewEntries(before: Attributes, changed: Attributes): number {
  let count = 0;
  for (const name in changed) {
    const [former, list] = [before[name], changed[name]];
    if (!Array.isArray(list)) continue;
    const known = new Set<unknown>(Array.isArray(former) ? former : []);
    for (const entry of list) if (!known.has(entry)) count++;
  }
  return count;
}
