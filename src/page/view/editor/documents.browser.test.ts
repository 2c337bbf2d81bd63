/*
 * Checks that the stored forms of the editors survive reading and writing: markup with mentions,
 * labels with style ranges, and notes as HTML. Most cases compare what is written with what went
 * in; the others fix what has to be dropped or normalised on the way, such as scripts, surplus
 * line ends and pasted colours.
 */
import { expect, test } from 'vitest';
import { getEntitiesFromHalvoranXMLForEditorState } from '../../base/text/util';
import { MemoryStore } from '../../collection/memory_store';
import { readLabel, writeLabel } from './label_document';
import { findMentionedUserIds, readMarkup, writeMarkup } from './markup_document';
import { cleanPasted, readNotes, writeNotes } from './notes_document';

/**
 * The name goes in as it stands, so a caller must write its signs as entities, as in 'Tom &amp;
 * Jo'.
 */
const mention = (id: string, name: string): string => `<entity type="USER" id="${id}" mention="true">@${name}</entity>`;

test.each([
  ['two people of one name', `${mention('a', 'Ann')} and ${mention('b', 'Ann')}`],
  ['signs of markup', `${mention('a', 'Tom &amp; Jo')} 1 &lt; 2 &amp;amp; &lt;img src=x&gt;`],
  ['lines and spaces', 'one\n\n  two'],
  ['a long name', mention('a', 'Annabelle &amp; Friends of the Garden Library')],
  [
    'a team and everybody',
    '<entity type="USER_GROUP" id="t" mention="true">@Crew</entity><entity type="USER" mention="true">@all</entity>',
  ],
])('markup with %s comes out of the editor as it went in', (_name, markup) => {
  expect(writeMarkup(readMarkup(markup))).toBe(markup);
  // The second way goes through the conversion for the editor state, with a store that holds
  // nobody. Its callback has to run before the call returns, since the result is read on the next
  // line.
  let converted = '';
  getEntitiesFromHalvoranXMLForEditorState(markup, new MemoryStore(), (html) => (converted = html));
  expect(writeMarkup(readMarkup(converted))).toBe(markup);
});

test('only people are notified, each once', () => {
  const team = '<entity type="USER_GROUP" id="t" mention="true">@Crew</entity>';
  // Ben, the team, Ann and Ben again give b and a: the order is that of first mention, the
  // repeated b is dropped and the team's id left out.
  const doc = readMarkup(`${mention('b', 'Ben')}${team}${mention('a', 'Ann')}${mention('b', 'Ben')}`);
  expect(findMentionedUserIds(doc)).toEqual(['b', 'a']);
});

test('a label keeps overlapping and unknown styles, its breaks and what editors do not know', () => {
  // The text has seven characters, its line break included. BOLD covers 0 to 5 and sparkle 2 to 7,
  // so they share 2 to 5, while the font size spans everything. The ranges must come back whole,
  // not cut up where they overlap.
  const inlineStyleRanges = [
    { offset: 0, length: 7, style: 'fontsize-18' },
    { offset: 0, length: 5, style: 'BOLD' },
    { offset: 2, length: 5, style: 'sparkle' },
  ];
  const block = {
    key: 'k',
    text: 'one\ntwo',
    type: 'quote',
    depth: 1,
    inlineStyleRanges,
    entityRanges: [{ key: 0 }],
    data: { a: 1 },
  };
  const label = { blocks: [block], entityMap: { 0: { type: 'LINK' } } };
  expect(writeLabel(readLabel(label))).toEqual(label);
});

// Where the second value is undefined, the markup must come back unchanged. The table row shows
// the normal form: cells get paragraphs, rows a tbody, and white space between cells goes.
test.each([
  [
    '<h2>Plan</h2><ul><li><p><strong>Wood</strong>  and <a href="https://example.org">nails</a></p></li></ul>',
    undefined,
  ],
  ['one<br>two', '<p>one<br>two</p>'],
  ['<ol start="3"><li><p><img src="/a.png" width="40"></p></li></ol>', undefined],
  ['<p>H<sub>2</sub>O, m<sup>2</sup>, <mark>mind</mark></p>', undefined],
  [
    '<table><thead><tr> <th colspan="2" onclick="x()">Wood</th> </tr></thead>\n<tr><td></td> <td><ul><li>oak</li></ul></td></tr></table>',
    '<table><thead><tr><th colspan="2"><p>Wood</p></th></tr></thead><tbody><tr><td><p></p></td><td><ul><li><p>oak</p></li></ul></td></tr></tbody></table>',
  ],
  [
    '<p><a href="javascript:alert(1)">x</a><img src="/a.png" onerror="alert(1)"></p><script>1</script>',
    '<p>x<img src="/a.png"></p>',
  ],
  ['<p><span style="color: red">red</span></p>', '<p><span style="color: red;">red</span></p>'],
])('the notes %s are written back safely', (markup, written) => {
  expect(writeNotes(readNotes(markup))).toBe(written ?? markup);
});

test('of more line ends in a row than anybody needs the surplus goes', () => {
  // Both kinds of line end are written as <br>, and of 5000 in a row 1000 stay.
  for (const lineEnd of ['<br>', '\n']) {
    const written = writeNotes(readNotes(`one${lineEnd.repeat(5000)}two`));
    expect(written).toBe(`<p>one${'<br>'.repeat(1000)}two</p>`);
  }
});

test('pasted notes lose colours and scripts, and keep their emphasis', () => {
  // Weight 700 comes out as strong, while colour and size are lost. It is cleanPasted that makes
  // the difference: readNotes alone keeps a red span, as a case above shows.
  const pasted = '<p style="color: red" onclick="x()"><span style="font-weight: 700; font-size: 40px">big</span></p>';
  expect(writeNotes(readNotes(cleanPasted(pasted)))).toBe('<p><strong>big</strong></p>');
});
