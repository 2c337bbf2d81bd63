/*
 * Sets the `deleted` flag through a patch, and tells a deletion from a restoration by the value
 * that patches give that flag.
 */
import type { Patch } from '../protocol/patch';
import { updatePatch } from './change';

export const deletion: readonly Patch[] = [updatePatch('deleted', true)];

export const isDeletion = (patches: readonly Patch[]): boolean =>
  patches.some(({ path, value }) => path === '/deleted' && value === true);

export const isRestoration = (patches: readonly Patch[]): boolean =>
  patches.some(({ path, value }) => path === '/deleted' && value === false);
