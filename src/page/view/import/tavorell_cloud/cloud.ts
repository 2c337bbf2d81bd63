import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { CloudFolder, CloudMap } from '../../../../shared/protocol/routes';
import { Alert } from '../../../base/alert/alert';
import { sortedByKey, sortedByName } from '../../../base/halvoran/sorting';
import { containsSubString } from '../../../base/text/util';
import type { ApiResult } from '../../../sync/service_types';

export const unexpectedError = (): string =>
  i18n.getSingular('An unexpected error occurred. Please contact Zuvo support if the problem persists.');

export const needsSignIn = ({ body }: ApiResult): boolean => body?.error?.reasonCode === 'LOGIN_REQUIRED';

export const drawWaiting = (text = i18n.getSingular('Loading...')): TemplateResult =>
  html`<p class="import-waiting" role="status"><span class="spinner small"></span>${text}</p>`;

/** No job would ever show for it. */
export function tellRefusedImport({ status }: ApiResult): void {
  if ((status < 200 || status > 299) && status !== 401)
    Alert.error(i18n.getSingular('The import could not be started. Please try again.'));
}

export interface ListOrder {
  searchText: string;
  sortBy: 'name' | 'lastModified';
  sortOrder: 'asc' | 'desc';
}

/** Ascending means from A to Z, or the newest first. */
export function listedMaps(maps: readonly CloudMap[], { searchText, sortBy, sortOrder }: ListOrder): CloudMap[] {
  const timeOf = ({ lastModified }: CloudMap): number => new Date(lastModified).getTime() || 0;
  const found = maps.filter(({ filename }) => containsSubString(filename, searchText));
  const sorted = sortBy === 'name' ? sortedByName(found, ({ filename }) => filename) : sortedByKey(found, timeOf, true);
  return sortOrder === 'desc' ? sorted.toReversed() : sorted;
}

/** From the folder that holds the map outwards. */
export function folderLine({ folderId }: CloudMap, folders: ReadonlyMap<unknown, CloudFolder>): string {
  const met = new Set<CloudFolder>();
  for (
    let folder = folders.get(folderId);
    folder?.name && !met.has(folder);
    folder = folders.get(folder.parentFolderId)
  ) {
    met.add(folder);
  }
  return Array.from(met, ({ name }) => name).join(' / ');
}
