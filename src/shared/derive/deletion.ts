import type { Patch } from '../protocol/patch';

export const deletion: readonly Patch[] = [{ op: 'UPDATE', path: '/deleted', value: true }];

export const isDeletion = (patches: readonly Patch[]): boolean =>
  patches.some(({ path, value }) => path === '/deleted' && value === true);

export const isRestoration = (patches: readonly Patch[]): boolean =>
  patches.some(({ path, value }) => path === '/deleted' && value === false);
