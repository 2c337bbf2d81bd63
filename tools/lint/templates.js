// Holds what the compiler can't see inside lit-html templates: names of events, properties and boolean attributes, and where they
// need help. Run by oxlint as the rule `templates/names`. The names come from the compiler's own description of the page.
import { readdirSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';

/** @typedef {Parameters<import('oxlint/plugins-dev').RuleTester['run']>[1]} Rule */
/** @typedef {{ parents: string[], names: Set<string>, body: string }} Interface */
/** @typedef {(messageId: string, data: Record<string, string>, index: number) => void} Report */

const packages = resolve(import.meta.dirname, '../../node_modules/@typescript');

/** Events that our own elements raise in the page. @type {string[]} */
const ownEvents = [];

/** A person changes these as well: only `live` compares with what the element really holds. @type {Record<string, string[]>} */
const changedByHand = { input: ['value', 'checked'], textarea: ['value'], select: ['value'], option: ['selected'] };

/** What the page's elements are called, have and raise. */
function readPage() {
  const folder = readdirSync(packages).find((name) => name.startsWith('typescript-'));
  if (!folder) throw new Error('Run `npm install`: the compiler is missing');
  const text = readFileSync(join(packages, folder, 'lib/lib.dom.d.ts'), 'utf8');
  /** @type {Map<string, Interface>} */
  const interfaces = new Map();
  const blocks = text.matchAll(/^interface (\w+)(?:<.*?>)?(?: extends (.+?))? \{\n(.*?)^\}/gms);
  for (const [, name = '', parents, body = ''] of blocks) {
    const found = interfaces.get(name) ?? { parents: [], names: new Set(), body: '' };
    interfaces.set(name, found);
    found.parents.push(...(parents?.split(/,\s*/) ?? []));
    found.body += body;
    // Read-only ones have another word before their name.
    for (const [, member = ''] of body.matchAll(/^ {4}(?:set )?"?([\w-]+)"?\??(?=[:(])/gm)) found.names.add(member);
  }
  const events = new Set(ownEvents);
  for (const [name, { names }] of interfaces) {
    if (/(?:GlobalEventHandlers|Element)EventMap$/.test(name)) for (const event of names) events.add(event);
  }
  /** @param {string} map */
  const typesOfTags = (map) => {
    const lines = interfaces.get(map)?.body.matchAll(/^ {4}"?([\w-]+)"?: (\w+);/gm) ?? [];
    return new Map([...lines].map(([, tag = '', type = '']) => [tag, type]));
  };
  return {
    events,
    html: typesOfTags('HTMLElementTagNameMap'),
    svg: typesOfTags('SVGElementTagNameMap'),
    /** @type {(type: string, property: string) => boolean} */
    hasProperty(type, property) {
      const found = interfaces.get(type);
      if (!found) return false;
      return found.names.has(property) || found.parents.some((parent) => this.hasProperty(parent, property));
    },
  };
}
/** Read when the first template is met. @type {ReturnType<typeof readPage> | undefined} */
let known;

const booleanAttributes = new Set(
  (
    'allowfullscreen async autofocus autoplay checked controls default defer disabled formnovalidate hidden inert ismap loop ' +
    'multiple muted nomodule novalidate open playsinline readonly required reversed selected'
  ).split(' '),
);

/** Stands for an expression, whose place among them is counted. */
const mark = '\uE000';
const tagPattern = /<!--.*?-->|<(\/?)([a-zA-Z][\w-]*)(?![\w-])((?:"[^"]*"|'[^']*'|[^"'>])*)>/gs;
const attributePattern = /([^\s"'=<>/]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+)))?/g;
const countMarks = (/** @type {string} */ text) => text.split(mark).length - 1;

/** @type {Rule} */
const rule = {
  meta: {
    messages: {
      event: 'No element raises an event "{{name}}".',
      property: '<{{tag}}> has no property "{{name}}" that can be set.',
      boolean: '"{{name}}" is no attribute that is merely there or not: write {{name}}=${...}.',
      live: 'People change ".{{name}}" too: give it through live(...), or a redraw may leave it as it is.',
      inline: 'The content policy stops "{{name}}": write @{{event}}=${...}.',
      drawing: '<{{tag}}> outside of <svg> draws nothing: use the tag svg`...` for parts of a drawing.',
    },
  },
  create: (context) => ({
    TaggedTemplateExpression({ tag, quasi }) {
      if (tag.type !== 'Identifier' || (tag.name !== 'html' && tag.name !== 'svg')) return;
      const page = (known ??= readPage());
      const { expressions } = quasi;
      const text = quasi.quasis.map(({ value }) => value.cooked ?? value.raw).join(mark);
      /** @type {Report} */
      const report = (messageId, data, index) => context.report({ node: expressions[index] ?? quasi, messageId, data });
      const isLive = (/** @type {number} */ index) => {
        const value = expressions[index];
        return value?.type === 'CallExpression' && value.callee.type === 'Identifier' && value.callee.name === 'live';
      };

      let drawings = tag.name === 'svg' ? 1 : 0;
      for (const { 1: slash, 2: name, 3: attributes = '', index } of text.matchAll(tagPattern)) {
        if (!name) continue;
        if (name === 'svg') drawings += slash ? -1 : attributes.endsWith('/') ? 0 : 1;
        if (slash) continue;
        const at = countMarks(text.slice(0, index));
        const type = page.html.get(name.toLowerCase()) ?? page.svg.get(name);
        if (drawings < 1 && !page.html.has(name.toLowerCase()) && type) report('drawing', { tag: name }, at);
        checkAttributes({ attributes, at, tag: name, type: type ?? 'HTMLElement', page, isLive }, report);
      }
    },
  }),
};

/**
 * @param {{ attributes: string, at: number, tag: string, type: string, page: ReturnType<typeof readPage>, isLive: (at: number) => boolean }} element
 * @param {Report} report
 */
function checkAttributes({ attributes, at: first, tag, type, page, isLive }, report) {
  for (const match of attributes.matchAll(attributePattern)) {
    const [, attribute = '', ...values] = match;
    const at = first + countMarks(attributes.slice(0, match.index));
    const name = attribute.slice(1);
    if (attribute.startsWith('@')) {
      if (!page.events.has(name)) report('event', { name }, at);
    } else if (attribute.startsWith('.')) {
      if (!page.hasProperty(type, name)) report('property', { name, tag }, at);
      else if (changedByHand[tag]?.includes(name) && !isLive(at)) report('live', { name }, at);
    } else if (attribute.startsWith('?')) {
      if (!booleanAttributes.has(name)) report('boolean', { name }, at);
    } else if (/^on[a-z]+$/.test(attribute) && values.some(Boolean)) {
      report('inline', { name: attribute, event: attribute.slice(2) }, at);
    }
  }
}

export default { meta: { name: 'templates' }, rules: { names: rule } };
