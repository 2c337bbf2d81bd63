import { expect, test } from 'vitest';
import { getEntitiesFromHalvoranXMLForEditorState, getHTMLFromHalvoranXML, getHTMLOfHistory } from './entity_html';
import type { EntityFinder } from './entity_names';
import { linkify, nl2br } from './util';

const records: Record<string, Record<string, string>> = {
  'USER-ann': { fullname: `Ann "A" O'Neil <b>` },
  'USER-eve': { fullname: 'Eve' },
  'USER-long': { fullname: 'N'.repeat(40) },
  'TASK-t': { name: 'Q&A <img src=x onerror=alert(1)>' },
  'PAPER_ITEM-i': { text: '' },
};

const entityOf = (record: Record<string, string>): object => ({
  get: (name: string) => record[name],
  getDisplayName: () => record['fullname'],
  getWords: () => record['text'] || 'Unnamed branch',
});

/** Answers from the records above, at once or later. */
const finder = (isLate = false): EntityFinder => {
  const held = {
    user: { id: 'me' },
    getCollection: (type: string) => ({
      get: (id: string) => (records[`${type}-${id}`] ? entityOf(records[`${type}-${id}`] ?? {}) : undefined),
    }),
    retrieveEntity({ type, id, success, error }: Parameters<EntityFinder['retrieveEntity']>[0]) {
      const record = records[`${type}-${id}`];
      const answer = (): void => (record ? success(entityOf(record) as never) : error?.());
      if (isLate) setTimeout(answer);
      else answer();
    },
  };
  return held as unknown as EntityFinder;
};

type Convert = typeof getHTMLFromHalvoranXML;

/** Also checks that names held here are put in within the same turn. */
function convert(run: Convert, markup: string): string {
  const answers: string[] = [];
  run(markup, finder(), (html) => answers.push(html));
  expect(answers).toHaveLength(1);
  return answers[0] ?? '';
}

function parse(html: string): DocumentFragment {
  const template = document.createElement('template');
  template.innerHTML = html;
  return template.content;
}

/** Wherever the tests run. */
const morning = new Date('2019-03-05T10:00').toISOString();

test.each([
  ['', ''],
  ['a &lt;b&gt; &amp; c', 'a &lt;b&gt; &amp; c'],
  [
    '<entity type="TASK" id="t" dynamiccontenttype="TASK_NAME">old</entity>',
    '<a class="task-link" data-id="t" role="link" tabindex="0">Q&amp;A &lt;img src=x onerror=alert(1)&gt;</a>',
  ],
  [
    '<entity type="TASK" id="gone" dynamiccontenttype="TASK_NAME">old</entity>',
    '<a class="task-link" data-id="gone" role="link" tabindex="0">old</a>',
  ],
  ['<entity type="USER" id="me" dynamiccontenttype="USER_NAME">Mia</entity>', '<bdi>You</bdi>'],
  ['<entity type="USER" id="eve" mention="true">@Invited person</entity>', '<bdi class="mention">@Eve</bdi>'],
  [
    '<entity type="PAPER_ITEM" id="i" dynamiccontenttype="PAPER_ITEM_TEXT">x</entity>',
    '<a class="paper-item-link" data-id="i" role="link" tabindex="0">Unnamed branch</a>',
  ],
  ['<b>one <img src=x><u title="y">two</u></b>', 'one two'],
  [`<userdate date="${morning}" hasTime="true" hideTime="true"/>`, '<bdi><strong>5 Mar 2019</strong></bdi>'],
  ['<userdate date="2019-03-05" hasTime="TRUE"/>', '<bdi><strong>5 Mar 2019</strong></bdi>'],
  [
    '<entities type="USER" ids="ann,gone">2 others</entities>',
    '<span title="Ann &quot;A&quot; O&#x27;Neil &lt;b&gt;">2 others</span>',
  ],
  [
    '<weblink url="https://x.example/?a=1&amp;b=&quot;">page</weblink>',
    '<bdi><strong><a href="https://x.example/?a=1&amp;b=&quot;" target="_blank" rel="nofollow noreferrer noopener">page</a></strong></bdi>',
  ],
])('shows %j', (markup, html) => {
  expect(convert(getHTMLFromHalvoranXML, markup)).toBe(html);
});

test('a history has no link to what its reader does not see', () => {
  const history = ['gone', 't'].map(
    (id) => `<entity type="TASK" id="${id}" dynamiccontenttype="TASK_NAME">another task</entity>`,
  );
  const [out, seen] = history.map((markup) => convert(getHTMLOfHistory, markup));
  expect(out).toBe('<bdi>another task</bdi>');
  expect(seen).toContain('class="task-link"');
});

test('a long value shows its beginning, with the whole in its title', () => {
  const value = parse(convert(getHTMLFromHalvoranXML, `<value>${'x'.repeat(200)}</value>`)).querySelector('[title]');
  expect(value?.textContent).toBe(`${'x'.repeat(130)}…`);
  expect(value?.getAttribute('title')).toBe('x'.repeat(200));
});

test('names that must be loaded are put in once all have answered', async () => {
  const markup =
    '<entity type="USER" id="long" dynamiccontenttype="USER_NAME">a</entity><entity type="USER" id="no" dynamiccontenttype="USER_NAME">b</entity>';
  const html = await new Promise<string>((resolve) => getHTMLFromHalvoranXML(markup, finder(true), resolve));
  expect(parse(html).textContent).toBe(`${'N'.repeat(40)}b`);
});

test.each([
  ['<entity type="USER" id="x" mention="true">@Ann</entity> hi', '<mention id="x" type="USER">@Ann</mention> hi'],
  ['<entity type="USER" id="eve" mention="true">@Guest</entity>', '<mention id="eve" type="USER">@Eve</mention>'],
  ['<entity type="USER" mention="true">@all</entity>', '<mention id="all" type="USER">@all</mention>'],
  ['<entity type="TASK" id="t" mention="true">Old &amp; new</entity>', 'Old &amp; new'],
  ['<value>1 &lt; 2</value>', '1 &lt; 2'],
  [
    '<entity type="USER" id="long" mention="true" dynamiccontenttype="USER_NAME">x</entity>',
    `<mention id="long" type="USER"><bdi><span title="${'N'.repeat(40)}">${'N'.repeat(30)}…</span></bdi></mention>`,
  ],
])('an editor gets %j', (markup, html) => {
  expect(convert(getEntitiesFromHalvoranXMLForEditorState, markup)).toBe(html);
});

const attack = 'alert(1)';
const hostile = [
  `<script>${attack}</script>`,
  `<img src=x onerror=${attack}>`,
  `<value><img src=x onerror=${attack}></value>`,
  `<value onclick="${attack}" style="position:fixed">x</value>`,
  `<value>&lt;img src=x onerror=${attack}&gt;</value>`,
  `<value title="&quot;&gt;&lt;img src=x onerror=${attack}&gt;">${'x'.repeat(140)}" onclick="${attack}</value>`,
  `<remindernotes>${'&quot;&gt;&lt;img src=x onerror=alert(1)&gt;'.repeat(9)}</remindernotes>`,
  `<weblink url="javascript:${attack}">x</weblink>`,
  `<weblink url=" java&#10;script:${attack}">x</weblink>`,
  `<weblink url="data:text/html,<script>${attack}</script>">x</weblink>`,
  `<weblink url="https://x&quot; onclick=&quot;${attack}">x</weblink>`,
  `<entity type="TASK" id="&quot; onclick=&quot;${attack}">x</entity>`,
  `<entity type="&quot; onclick=&quot;${attack}" id="1" mention="true">x</entity>`,
  `<entity type="USER" mention="true" id="&quot;&gt;&lt;img src=x onerror=${attack}&gt;">x</entity>`,
  `<entity type="constructor" id="1">x</entity><entity type="__proto__" id="1" dynamiccontenttype="constructor">y</entity>`,
  `<entities type="USER" ids="ann">x" onclick="${attack}</entities>`,
  `<xml><xml><!--><img src=x onerror=${attack}>--></xml>`,
  `<!-- --!><img src=x onerror=${attack}> -->`,
  `<svg><style><img title="</style><img src=x onerror=${attack}>"></svg>`,
  `<a title="x>" href="javascript:${attack}">x</a>`,
  `<<img src=x onerror=${attack}>`,
  `<entity type="TASK" id="t"`,
  `<userdate date="<img src=x onerror=${attack}>"><img src=x onerror=${attack}></userdate>`,
];

const harmless = new Set(['A', 'BDI', 'BR', 'MENTION', 'SPAN', 'STRONG']);
const harmlessAttributes = new Set([
  'class',
  'data-id',
  'href',
  'id',
  'rel',
  'role',
  'tabindex',
  'target',
  'title',
  'type',
]);

test.each(hostile)('%j can do nothing', (markup) => {
  for (const run of [getHTMLFromHalvoranXML, getEntitiesFromHalvoranXMLForEditorState]) {
    const html = convert(run, markup);
    for (const shown of [html, nl2br(linkify(html))]) {
      for (const element of parse(shown).querySelectorAll('*')) {
        expect(harmless).toContain(element.tagName);
        for (const { name } of element.attributes) expect(harmlessAttributes).toContain(name);
        expect(element.getAttribute('href') ?? '/').toMatch(/^(https?:|mailto:|tel:|\/(?!\/))/);
      }
    }
  }
});
