/*
 * Tests `PhotoSearch` against a fake API that records each question and holds back its answer. A
 * test calls `search` or `loadMore`, then answers by index, which lets it leave questions open or
 * answer them out of order. What was asked and the resulting state are then compared.
 */
import { expect, test } from 'vitest';
import { PhotoSearch } from './photo_search';

type Api = ConstructorParameters<typeof PhotoSearch>[0];
type Answer = Parameters<NonNullable<Parameters<Api['unsplashSearch']>[1]>>[0];

/** Notes each question; the test answers it. */
function start(): { search: PhotoSearch; asked: string[]; answer: (at: number, answer: Answer) => string[] } {
  // `asked` and `answers` grow together, so one index names a question and its callback.
  const asked: string[] = [];
  const answers: ((answer: Answer) => void)[] = [];
  const api: Api = {
    unsplashSearch: ({ searchTerm, page }, done = () => {}) => {
      asked.push(`${searchTerm} ${page}`);
      answers.push(done);
      return { abort: () => {} };
    },
  };
  const search = new PhotoSearch(api, () => {});
  const answer = (at: number, result: Answer): string[] => {
    // The callback changes the state synchronously, so the ids read next already show the effect
    // of the answer, in display order.
    answers[at]?.(result);
    return search.state.photos.map(({ id }) => id);
  };
  return { search, asked, answer };
}
/**
 * An id and a thumb are the least that `parseStockPhoto` accepts; the missing names become empty
 * strings.
 */
const aPhoto = (id: string): object => ({ id, urls: { thumb: `https://photos.example/${id}` } });
const aPage = (total_pages: number, ...ids: string[]): Answer => ({
  status: 200,
  body: { total: ids.length, total_pages, results: ids.map(aPhoto) },
});

test('pages follow one another; a photo that comes again moves to its later place', () => {
  const { search, asked, answer } = start();
  search.search('fair');
  search.search('fair');
  expect(answer(0, aPage(2, 'a', 'b'))).toEqual(['a', 'b']);
  // Ignored even though the first answer is in: a term is repeated only after a failure.
  search.search('fair');
  search.loadMore();
  // Ignored because page 2 is still being searched for.
  search.loadMore();
  expect(answer(1, aPage(2, 'c', 'a'))).toEqual(['b', 'c', 'a']);
  // Page 2 of 2 has been answered, so there is no next page and nothing is asked.
  search.loadMore();
  expect([asked, search.state.nextPage]).toEqual([['fair 1', 'fair 2'], undefined]);
});

test('the late answer to an older term is dropped', () => {
  const { search, answer } = start();
  search.search('fair');
  search.search('shed');
  // The fake `abort` does nothing, so only the question number holds back the older answer. Each
  // question moves the counter by two: "fair" is number 2 and "shed" is 4.
  expect(answer(1, aPage(1, 'shed'))).toEqual(['shed']);
  expect(answer(0, aPage(1, 'fair'))).toEqual(['shed']);
});

test.each<[string, Answer, string]>([
  ['refusal', { status: 403, body: { error: { code: 'LIMIT', errorText: 'Too many searches' } } }, 'Too many searches'],
  ['failure', { status: 0 }, 'The images could not be loaded. Please try again.'],
])('a %s is told, and the same term may be asked again', (_name, failure, message) => {
  const { search, asked, answer } = start();
  search.search('fair');
  answer(0, failure);
  expect([search.state.message, search.state.isSearching]).toEqual([message, false]);
  search.search('fair');
  answer(1, aPage(1));
  expect([asked.length, search.state.message]).toEqual([2, 'No results found.']);
});

test('a page that failed leaves the photos and can be asked for again', () => {
  const { search, asked, answer } = start();
  search.search('fair');
  answer(0, aPage(2, 'a'));
  search.loadMore();
  // The failed page stays the next page, so the following `loadMore` asks for page 2 again, not
  // page 3.
  expect(answer(1, { status: 500 })).toEqual(['a']);
  search.loadMore();
  expect(answer(2, aPage(2, 'b'))).toEqual(['a', 'b']);
  expect(asked).toEqual(['fair 1', 'fair 2', 'fair 2']);
});
