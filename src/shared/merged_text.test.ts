/*
 * Checks what mergedText makes of three versions of a text: the one that both writers began from
 * (base), what somebody else has made of it (held) and what is written last (mine). Small cases
 * stand in a table and compare the exact result, spaces and line ends included. The tests after it
 * choose their lengths by the limit of 60,000 letters, summed over the three versions, above which
 * sentences or blocks are compared before words. The last test covers styles, which a document
 * carries beside its text.
 */
import { describe, expect, test } from 'vitest';
import { mergedText } from './merged_text';

/**
 * Joins the items without spaces or line ends between the tags, so that the expected strings
 * differ from their inputs by items and tags alone.
 */
const list = (...items: string[]): string => `<ul>${items.map((item) => `<li><p>${item}</p></li>`).join('')}</ul>`;

describe('two people who began from the same text', () => {
  // In the case of the very same word, "ten" has become "nine" in held and "noon" in mine. The
  // held change is dropped because mine has changed that place too, while "Tuesday" stays since
  // mine left "Monday" alone.
  test.each<[string, { base: string | null; held: string | null; mine: string | null; merged: string | null }]>([
    [
      'add at different places',
      {
        base: 'one two three',
        held: 'zero one two three',
        mine: 'one two three four',
        merged: 'zero one two three four',
      },
    ],
    [
      'add at the same place',
      { base: 'Milk', held: 'Milk and eggs', mine: 'Milk for tea', merged: 'Milk and eggs for tea' },
    ],
    ['write into empty notes', { base: null, held: 'Milk', mine: 'Eggs', merged: 'Milk\nEggs' }],
    ['write whole sentences', { base: 'So.', held: 'So. Milk.', mine: 'So.Eggs.', merged: 'So. Milk. Eggs.' }],
    ['begin rich notes', { base: '', held: '<p>Milk</p>', mine: '<p>Eggs</p>', merged: '<p>Milk</p><p>Eggs</p>' }],
    ['write what has been taken in already', { base: null, held: 'x a y b', mine: 'a b', merged: 'x a y b' }],
    ['add the same', { base: 'a', held: 'a b', mine: 'a b', merged: 'a b' }],
    [
      'change the very same word: the later one stands, and only that',
      {
        base: 'Meet at ten on Monday',
        held: 'Meet at nine on Tuesday',
        mine: 'Meet at noon on Monday',
        merged: 'Meet at noon on Tuesday',
      },
    ],
    [
      'put something before a word that the other replaces',
      { base: 'the fox', held: 'the wolf', mine: 'the old fox', merged: 'the old wolf' },
    ],
    [
      'write in lines that the other takes away',
      { base: 'a\nb\nc\nd', held: 'a\nd', mine: 'a\nb x\nc\nd', merged: 'a\nb x\nd' },
    ],
    [
      'change a word of lines that the other takes away',
      { base: 'a b\nc', held: 'c', mine: 'x b\nc', merged: 'x b\nc' },
    ],
    ['empty the notes while the other goes on', { base: 'a', held: 'a b', mine: '', merged: ' b' }],
    [
      'empty the notes while the other writes on one item',
      { base: list('a', 'b', 'c'), held: list('a', 'b x', 'c'), mine: '', merged: '<li><p>b x</p></li>' },
    ],
    ['take back the first words', { base: '<p>a</p>', held: '<p>a</p>', mine: null, merged: null }],
    ['nobody had notes', { base: '<p>plain</p>', held: null, mine: '<p>plain a</p>', merged: '<p>plain a</p>' }],
    [
      'add items to a list',
      { base: list('a'), held: list('a', 'b'), mine: list('a', 'c'), merged: list('a', 'b', 'c') },
    ],
    [
      'add a paragraph and end the one before it',
      { base: '<p>a</p>', held: '<p>x a</p><p>b</p>', mine: '<p>a c</p>', merged: '<p>x a c</p><p>b</p>' },
    ],
    [
      'one makes it bold, the other changes a word',
      {
        base: '<p>a b c</p>',
        held: '<p>a <strong>b c</strong></p>',
        mine: '<p>a x c</p>',
        merged: '<p>a <strong>x c</strong></p>',
      },
    ],
    [
      'one splits what the other makes a heading',
      { base: '<p>a b</p>', held: '<p>a</p><p>b</p>', mine: '<h2>a b</h2>', merged: '<h2>a<p>b</p></h2>' },
    ],
    ['write signs that look like tags', { base: 'a < b', held: 'a < b </i>', mine: 'x a < b', merged: 'x a < b </i>' }],
  ])('%s', (_, { base, held, mine, merged }) => {
    // The function takes mine before held, whereas the table names held first. Swapped, the wrong
    // word would stand and additions at one place would change their order.
    expect(mergedText(base, mine, held)).toBe(merged);
  });
});

test('a long text that was written anew keeps what somebody else adds', () => {
  const words = (count: number, word: string): string => Array.from({ length: count }, (_, n) => word + n).join(' ');
  const before = `${words(3000, 'a')} end`;
  // Three versions of about 16,900 letters make some 50,700, which is still below the limit, so
  // the words are compared directly. The only word that mine shares with the others is "end", and
  // "more" has to find its place behind it.
  expect(mergedText(before, `${words(3000, 'b')} end`, `${before} more`)).toBe(`${words(3000, 'b')} end more`);
});

test('in a text as long as a book both keep their words, also within one sentence', () => {
  // The end of the range is left out: 0 to 8999 and 9001 to 19,999 leave chapter 9000 for the
  // sentence that both change.
  const sentences = (from: number, to: number): string =>
    Array.from({ length: to - from }, (_, n) => `Chapter ${from + n} tells of the sea and of its fish. `).join('');
  const [start, end] = [sentences(0, 9000), sentences(9001, 20_000)];
  const text = (word: string, more = ''): string => `${start}Chapter 9000 tells ${word}of the sea. ${end}${more}`;
  // Both add a word at the same spot of chapter 9000. What is held goes first, hence "again much".
  expect(mergedText(text(''), `New. ${text('much ')}`, text('again ', 'End.'))).toBe(
    `New. ${text('again much ', 'End.')}`,
  );

  const document = (...lines: string[]): object => ({ blocks: lines.map((line) => ({ text: line })) });
  // The long texts are one block each here, so blocks are compared first. In the short one held
  // turns "a" into "x" and mine adds "c", which gives "x b c".
  const merged = mergedText(
    document(start, 'a b', end),
    document(start, 'a b c', end),
    document('New', start, 'x b', end),
  );
  // The result may carry more than is named here, such as its entityMap, but the number and order
  // of the blocks must agree.
  expect(merged).toMatchObject(document('New', start, 'x b c', end));
});

test('what both have written anew stays twice where it is too long to be compared', () => {
  // Each is 50,000 letters long without any sentence end, so there is no smaller stretch to
  // compare, and the sum of 100,005 exceeds the limit.
  const [mine, held] = ['mine ', 'held '].map((word) => word.repeat(10_000));
  expect(mergedText('first', mine, held)).toBe(`${held}${mine}`);
});

test('documents keep the styles of both', () => {
  const block = (text: string, offset?: number, length = 0) => ({
    key: 'k',
    text,
    inlineStyleRanges: offset === undefined ? [] : [{ offset, length, style: 'BOLD' }],
  });
  const base = { blocks: [block('Buy milk today')] };
  const held = { blocks: [block('Buy milk today', 4, 4)] };
  // The second block comes without inlineStyleRanges; the merge takes that for no styles and
  // writes an empty list.
  const mine = { blocks: [block('Buy oat milk now'), { key: 'l', text: 'Eggs' }] };
  // The style follows the word and not its offset: "oat " moves "milk" from 4 to 8.
  expect(mergedText(base, mine, held)).toMatchObject({
    blocks: [
      { key: 'k', text: 'Buy oat milk now', inlineStyleRanges: [{ offset: 8, length: 4, style: 'BOLD' }] },
      { key: 'l', text: 'Eggs', inlineStyleRanges: [] },
    ],
  });
});
