import { expect, test } from 'vitest';
import { findMistypedEmails, splitTextToEmails } from './email';

test.each([
  [
    'ann@example.org, Ben <Ben.B+x@Example.co.uk>; cleo@example.org\ndan@münchen.de',
    ['ann@example.org', 'ben.b+x@example.co.uk', 'cleo@example.org', 'dan@münchen.de'],
  ],
  [
    `"mailto:ann@example.org" 'ben@example.org' o'neil@example.org.`,
    ['ann@example.org', 'ben@example.org', "o'neil@example.org"],
  ],
  ['ann@example.org ANN@example.org', ['ann@example.org']],
  ['no address, @ann, ann@example, 5 @ 3.50', []],
])('finds the addresses in %j', (text, expected) => {
  expect(splitTextToEmails(text)).toEqual(expected);
});

test('names what was meant for an address and is none', () => {
  const text = 'Ann <ann@example.org>, ben@example; cleo@@example.org dan@, @eve, 5 @ 3.50 please';
  expect(findMistypedEmails(text)).toEqual(['ben@example', 'cleo@@example.org', 'dan@']);
});
