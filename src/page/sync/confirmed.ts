import { isDeletion } from '../../shared/derive/deletion';
import { isEqual, isRecord } from '../../shared/json';
import { applyPatch, type Attributes, type Patch, standingPatches } from '../../shared/protocol/patch';

/*
 * How this client keeps an entity that it has changed itself. The confirmed record is what the service's answers and
 * messages made of it; what people see is that record with the client's own changes on top. Messages of the service change
 * only the record underneath, so nobody's work is shown wrongly whatever order answers and messages arrive in.
 */

/** What one message of this client does to one entity, from the edit until the service has answered the message. */
export interface OwnChange {
  readonly messageId: string;
  /** The whole entity, when the message creates it. */
  readonly created?: Attributes;
  readonly patches: readonly Patch[];
  /** Made only here, by a rule: the message says nothing of it. */
  readonly isFollowUp?: boolean;
}

export interface KeptRecord {
  /** Absent until the service has told of the entity. */
  readonly confirmed: Attributes | undefined;
  /** In the order of the queue. */
  readonly own: readonly OwnChange[];
}

/** The entity as people see it; nothing when there is none to show. */
export function shownRecord({ confirmed, own }: KeptRecord): Attributes | undefined {
  let record = confirmed;
  let changed: Attributes = {};
  for (const { created, patches } of own) {
    // The service has the entity already: its record is newer than what was sent to create it.
    record ??= created;
    if (record) changed = changedOnTop(record, patches, changed);
  }
  return record && own.length ? { ...record, ...changed } : record;
}

/**
 * The attributes that own patches change on top of a record, with those that were changed before. An addition without a match
 * object is left out when its element is there already, since the record may hold the same change. A list that no longer fits
 * the record changes nothing: the service will refuse it just the same.
 */
export function changedOnTop(
  record: Attributes,
  patches: readonly Patch[],
  before: Attributes = {},
): Record<string, unknown> {
  const changed: Record<string, unknown> = { ...before };
  const standing = standingPatches(patches, (name) => (name in changed ? changed[name] : record[name]));
  try {
    for (const patch of standing) {
      if (!isThereAlready(record, changed, patch)) applyPatch(record, patch, changed);
    }
    return changed;
  } catch {
    return before;
  }
}

function isThereAlready(record: Attributes, changed: Attributes, { op, path, value, _p0 }: Patch): boolean {
  if (op !== 'ADD' || _p0?.matchObject || !isRecord(value)) return false;
  const [attribute = '', ...rest] = path.split('/').slice(1, -1);
  let list = attribute in changed ? changed[attribute] : record[attribute];
  for (const segment of rest) list = isRecord(list) ? list[segment] : undefined;
  const id = value['_id'];
  const isSame = (element: unknown): boolean =>
    id === undefined ? isEqual(element, value) : isRecord(element) && element['_id'] === id;
  return Array.isArray(list) && list.some(isSame);
}

/** A rule has taken the entity away because of the edit. */
export const isHiding = ({ isFollowUp, patches }: OwnChange): boolean => isFollowUp === true && isDeletion(patches);

/** How a version told by the service stands to the confirmed record. */
export type Standing = 'next' | 'unnumbered' | 'older' | 'ahead';

export function standingOf(confirmed: Attributes, version: number | undefined): Standing {
  if (version === undefined) return 'unnumbered';
  const next = Number(confirmed['version']) + 1;
  if (version === next) return 'next';
  return version > next ? 'ahead' : 'older';
}
