import type { FolderDocumentRef } from '../../../shared/protocol/fields/folder';
import type { Sort, SortDirection } from './util';

/** The ticked boards of the folder browser. Its lists share one record. */
export interface FolderSelection {
  documents: FolderDocumentRef[];
}

declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    'folders:change:sort-by': [sortBy: Sort];
    'folders:change:sort-direction': [direction: SortDirection];
    /** A value of `FILTER`, a kind of board, or "ALL". */
    'folders:change:view': [view: string];
    'folders:change:selection': [selection: FolderSelection];
    'folders:clear:selection': [];
  }
}
