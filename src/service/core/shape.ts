import { type AnyCheck, flag, id, optional, readField, wrong } from '../../shared/protocol/check';
import type { EntityKind, EntityRecord, Merged } from '../../shared/protocol/kinds';
import { limits } from '../../shared/protocol/limits';
import { type Attributes, type Patch, patchedAttributes } from '../../shared/protocol/patch';
import { checksOf, fillIn, textsIn } from '../../shared/protocol/shapes';
import { invalid, type Refusal } from './refusal';
import { requireFewWalks, requireRecordSize, tooLarge } from './size';

export { isId } from '../../shared/protocol/check';
export { isInstant } from '../../shared/days';

/** What only the service keeps about an entity. */
const ownChecks: ReadonlyMap<string, AnyCheck> = new Map<string, AnyCheck>([
  ['userId', optional(id)],
  ['processed', optional(flag)],
]);
const checkOf = (kind: EntityKind, name: string): AnyCheck | undefined =>
  checksOf(kind).get(name) ?? ownChecks.get(name);

/** Brings what a client has made into the form of its kind: what no type names is left out, and a wrong value refused. */
export function takeShape(kind: EntityKind, record: Record<string, unknown>): void {
  for (const name of Object.keys(record)) {
    const check = checkOf(kind, name);
    const read = check && record[name] !== undefined ? readField(check, record[name], false) : undefined;
    if (read === wrong) throw refusal(kind, name, record[name]);
    if (read === undefined) delete record[name];
    else record[name] = read;
  }
  complete(kind, record);
  requireRecordSize({}, record);
}

/** Fills in what was left out of a new entity because it is empty, where the service reads it without asking. */
export function complete(kind: EntityKind, record: Record<string, unknown>): void {
  const missing = fillIn(kind, record);
  if (missing) throw invalid(`${kind} ${missing}`);
}

/** What patches make of an entity, and the patches that tell it to everybody. */
export interface ShapedChange {
  changed: Record<string, unknown>;
  patches: readonly Patch[];
}

/** The field of any kind. */
export type Attribute = keyof Merged<EntityRecord>;
/** A path from outside may begin with any text: then it is none of those that anybody asks for. */
export const attributeOf = ({ path }: Patch): Attribute => path.split('/')[1] as Attribute;

/**
 * Applies patches and brings what they change into the form of its kind. A client's wrong value is refused; the service's own changes
 * are never stopped by one. Where the form differs from what the patches say, a patch with the whole attribute takes their place.
 */
export function shapedChange(
  kind: EntityKind,
  entity: Attributes,
  patches: readonly Patch[],
  isOfClient: boolean,
): ShapedChange {
  if (isOfClient) requireFewWalks(entity, patches);
  const changed = patchedAttributes(entity, patches);
  const renewed = new Map<string, Patch[]>();
  for (const name of Object.keys(changed)) {
    const check = checkOf(kind, name);
    if (!check && !isOfClient) continue;
    let read = check && readMember(check, changed[name], !isOfClient);
    if (check && read === wrong) read = readMember(check, changed[name], false, textsIn(entity[name]));
    if (read === wrong) throw refusal(kind, name, changed[name]);
    if (read === changed[name] && check) continue;
    if (check) changed[name] = read;
    else delete changed[name];
    renewed.set(name, check ? [{ op: 'UPDATE', path: `/${name}`, value: read }] : []);
  }
  if (isOfClient) requireRecordSize(entity, changed);
  if (!renewed.size) return { changed, patches };
  const others = patches.filter((patch) => !renewed.has(attributeOf(patch)));
  return { changed, patches: [...others, ...[...renewed.values()].flat()] };
}

/** A patch without a value takes away what may be missing. */
const readMember = (check: AnyCheck, value: unknown, isMending: boolean, held?: readonly string[]): unknown =>
  value === undefined && !check.isRelied ? undefined : readField(check, value, isMending, held);

/** Whoever wrote too much is told that it is that. */
const refusal = (kind: EntityKind, name: string, value: unknown): Refusal =>
  textsIn(value).some(({ length }) => length > limits.written) ? tooLarge() : invalid(`${kind} ${name}`);
