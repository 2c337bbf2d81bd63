/*
 * Gives `sanitizeHtml` harmless and hostile markup and compares the returned text character by
 * character. Harmless markup must come back unchanged, and hostile markup must lose just its
 * harmful parts while its readable words stay. The last two tests cover what is handled as text
 * around the purifier: handler names before it, piled-up accents after it.
 */
import { expect, test } from 'vitest';
import { sanitizeHtml } from './sanitize';

/**
 * The order of the attributes counts, since whole strings are compared. The address goes in
 * unescaped, so a row writes `&amp;` itself.
 */
const link = (address: string, text: string): string =>
  `<a href="${address}" target="_blank" rel="nofollow noreferrer noopener">${text}</a>`;

// The rows are written just as the browser writes markup out, with `color: red` and quoted values;
// other spellings would come back changed.
test.each([
  ['formatting', '<p>One <b>two</b><br><span style="color: red">three</span></p>'],
  ['a picture of the program', '<img class="emoji" src="/assets/emoji/svg/1f389.svg" alt="x">'],
])('keeps %s', (_what, html) => {
  expect(sanitizeHtml(html)).toBe(html);
});

// A picture that may not be drawn becomes a link named by its `alt`, or only that text if its
// address is not a web address: the `data:` row has no `alt`, so nothing but `x` is left.
test.each([
  ['a script', 'a<script>alert(1)</script>b', 'ab'],
  [
    'a handler',
    '<img src="https://images.unsplash.com/a" onerror="alert(1)">',
    '<img src="https://images.unsplash.com/a">',
  ],
  ['a picture elsewhere', '<img src="https://x.example/a.png" alt="Map">', link('https://x.example/a.png', 'Map')],
  ['a drawing in an address', '<img src="data:image/svg+xml,<svg/>">x', 'x'],
  ['a handler in a drawing', '<svg><g onload=alert(1)></g></svg>text', 'text'],
  ['markup hidden in a foreign namespace', '<math><mtext><table><mglyph><style><img src=x onerror=alert(1)>', ''],
  ['a script as an address', '<a href="javascript:alert(1)">read</a>', 'read'],
  ['a script as an address, disguised', '<a href=" jav&#x09;ascript:alert(1)">read</a>', 'read'],
  ['a page of data', '<a href="data:text/html,<script>alert(1)</script>">read</a>', 'read'],
  ['an address on another origin without a scheme', '<a href="//evil.example">read</a>', 'read'],
  [
    'a link',
    '<a href="https://x.example/?a=1&amp;b" onclick="x()">read</a>',
    link('https://x.example/?a=1&amp;b', 'read'),
  ],
  ['a link in a link that goes', '<a href="x:y"><b>bold</b> <i onclick=x()>it</i></a>', '<b>bold</b> <i>it</i>'],
  ['a frame', '<iframe src="https://evil.example"></iframe>x', 'x'],
  ['a form', '<form action="https://evil.example"><input name=p><button>Sign in</button></form>', 'Sign in'],
  ['a style sheet', '<style>* { display: none }</style>x', 'x'],
  [
    'a cover over the screen',
    '<p style="position:fixed;inset:0;color:red;z-index:9">x</p>',
    '<p style="color: red">x</p>',
  ],
  ['a picture in a style', '<p style="background:url(https://spy.example)">x</p>', '<p>x</p>'],
  ['names that code reads', '<p id="app" name="x" class="task-link" data-id="1">x</p>', '<p>x</p>'],
])('makes %s harmless', (_what, html, expected) => {
  expect(sanitizeHtml(html)).toBe(expected);
});

test('handlers and style sheets go, and what only looks like a handler stays', () => {
  const kept = '<p>turn on=off</p><img alt="the one=1" src="/assets/online=1">';
  // The second replacement puts `onerror` straight behind the closing quote of `alt`, without a
  // blank, so a quote must count as the start of a name too.
  const hostile = kept
    .replace('<p>', '<style>p { color: red }</style><p onclick="run()">')
    .replace(' src', 'onerror=run() src');
  expect(sanitizeHtml(hostile)).toBe(kept);
});

test('accents that pile up by their names or over tags lose their surplus', () => {
  const accents = '\u0301'.repeat(30);
  // A thousand accents go in as character references, which become signs only when parsed; the
  // first 30 stay.
  expect(sanitizeHtml(`<p>a${'&#769;'.repeat(500)}${'&DownBreve;'.repeat(500)}b</p>`)).toBe(`<p>a${accents}b</p>`);
});
