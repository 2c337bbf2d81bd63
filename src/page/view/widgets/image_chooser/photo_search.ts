import { i18n } from '../../../../shared/i18n/current';
import type { API } from '../../../sync/api/api';
import type { RequestHandle } from '../../../sync/service_types';
import { parseStockPhoto, type StockPhoto } from './stock_photo';

export interface PhotoSearchState {
  /** In the order in which they were found last. */
  photos: readonly StockPhoto[];
  isSearching: boolean;
  /** What is said in place of more photos. */
  message: string | undefined;
  /** The service gave no answer, and may be asked again. */
  hasFailed: boolean;
  /** The next page; none after the last one. */
  nextPage: number | undefined;
}

const empty: PhotoSearchState = {
  photos: [],
  isSearching: false,
  message: undefined,
  hasFailed: false,
  nextPage: undefined,
};

/** Looks photos up, page by page. Only the latest question is answered. */
export class PhotoSearch {
  state = empty;
  #term = '';
  #request: RequestHandle | undefined;
  #questions = 0;

  constructor(
    private readonly api: Pick<API, 'unsplashSearch'>,
    private readonly onChange: () => void,
  ) {}

  /** The same term is asked again only after a failure. */
  search(term: string): void {
    if (!term || (term === this.#term && !this.state.hasFailed)) return;
    this.#term = term;
    this.#ask(1, []);
  }

  loadMore(): void {
    const { nextPage, photos, isSearching } = this.state;
    if (nextPage !== undefined && !isSearching) this.#ask(nextPage, photos);
  }

  /** An answer that still comes is for nobody. */
  cancel(): void {
    this.#questions++;
    this.#request?.abort();
  }

  #ask(page: number, photos: readonly StockPhoto[]): void {
    this.cancel();
    const question = ++this.#questions;
    this.#set({ ...empty, photos, isSearching: true });
    this.#request = this.api.unsplashSearch({ searchTerm: this.#term, page }, ({ status, body }) => {
      if (question !== this.#questions) return;
      if (status !== 200 || !body) {
        // The next page may be asked for once more.
        const nextPage = page > 1 ? page : undefined;
        this.#set({ ...empty, photos, message: messageOf(body), hasFailed: true, nextPage });
        return;
      }
      const found = (body.results ?? []).flatMap((result) => parseStockPhoto(result) ?? []);
      const ids = new Set(found.map(({ id }) => id));
      const all = [...photos.filter(({ id }) => !ids.has(id)), ...found];
      this.#set({
        ...empty,
        photos: all,
        message: all.length ? undefined : i18n.getSingular('No results found.'),
        nextPage: (body.total_pages ?? 0) > page ? page + 1 : undefined,
      });
    });
  }

  #set(state: PhotoSearchState): void {
    this.state = state;
    this.onChange();
  }
}

/** The service's own words, where it gives some. */
function messageOf(body: object | null | undefined): string {
  const error: unknown = body && 'error' in body ? body.error : undefined;
  if (typeof error === 'string' && error) return error;
  const text: unknown = typeof error === 'object' && error && 'errorText' in error ? error.errorText : undefined;
  return typeof text === 'string' && text
    ? text
    : i18n.getSingular('The images could not be loaded. Please try again.');
}
