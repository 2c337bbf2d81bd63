import type { PermissionMap, PermissionResult } from './protocol/permissions';
import type { Right } from './protocol/rights';

/** The entry of the path or of its nearest ancestor. Without a map everything is refused. */
export function lookupPermission(path: Right, map: Readonly<PermissionMap> | null | undefined): PermissionResult {
  if (!map) return { value: 'NO' };
  for (let candidate: string = path; ;) {
    const found = Object.hasOwn(map, candidate) ? map[candidate] : undefined;
    if (found) return found;
    const end = candidate.lastIndexOf('/');
    if (end < 0) throw new Error(`Could not get permission. permissionName=${path}.`);
    candidate = candidate.slice(0, end);
  }
}

/** Settles a right that only the creator has. */
export function forCreator(result: PermissionResult, isCreator: boolean): PermissionResult {
  if (result.value !== 'CREATED_BY') return result;
  return isCreator ? { value: 'YES' } : { value: 'NO', reason: 'NOT_CREATED_BY' };
}

/** Settles a right that only the author of a comment has. */
export function forAuthor(result: PermissionResult, isAuthor: boolean): PermissionResult {
  if (result.value !== 'ADDED_BY') return result;
  return isAuthor ? { value: 'YES' } : { value: 'NO', reason: 'NOT_ADDED_BY' };
}
