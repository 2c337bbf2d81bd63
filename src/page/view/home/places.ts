import { Events } from '../../base/halvoran/events';

/** A place of the home. One folder is "folders" with its id, under whichever name it was asked for. */
export interface HomePlace {
  contentType: HomeContent;
  folderId?: string | undefined;
}

const contentTypes = ['all', 'shared-with-me', 'recent', 'folders', 'folder', 'archive', 'templates'] as const;
export type HomeContent = (typeof contentTypes)[number];

export const isHomeContent = (typeId: string): typeId is HomeContent => contentTypes.some((each) => each === typeId);

export function placeOf(typeId: string, folderId?: unknown): HomePlace {
  if (typeId !== 'folder' && typeId !== 'folders') return { contentType: isHomeContent(typeId) ? typeId : 'all' };
  return { contentType: 'folders', folderId: typeof folderId === 'string' ? folderId : undefined };
}

/** Through the controller, so that address, header and home all follow. */
export function goTo({ contentType, folderId }: HomePlace): void {
  if (folderId) Events.trigger('controller/load/view', 'folder', { folderId });
  else Events.trigger('controller/load/view', contentType);
}
