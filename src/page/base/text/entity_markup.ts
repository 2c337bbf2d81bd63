import { decodeReferences } from '../../../shared/html_text';

/** One element of a text in entity markup; its name and the names of its attributes are in lower case. */
export interface MarkupElement {
  readonly name: string;
  readonly attributes: Readonly<Record<string, string | undefined>>;
  readonly children: readonly MarkupNode[];
}

/** Text has its character references decoded: it must be escaped before it becomes HTML. */
export type MarkupNode = string | MarkupElement;

/** No honest text nests deeper; elements further down leave only their content. */
const deepest = 20;

/**
 * Reads a text as HTML is read, but without a document: nothing in it can load or run. Only the named elements are kept;
 * of all others the content stays in their place.
 */
export function parseEntityMarkup(markup: string, kept: ReadonlySet<string>): MarkupNode[] {
  const nodes: MarkupNode[] = [];
  const open = [{ name: '', children: nodes }];
  const addText = (from: number, to: number): void => {
    if (to > from) open.at(-1)?.children.push(decodeReferences(markup.slice(from, to)));
  };
  let textFrom = 0;
  for (let at = markup.indexOf('<'); at >= 0; at = markup.indexOf('<', Math.max(textFrom, at + 1))) {
    if (!isTagStart(markup, at)) continue;
    addText(textFrom, at);
    textFrom = endOfTag(markup, at);
    readTag(markup.slice(at, textFrom), kept, open);
  }
  addText(textFrom, markup.length);
  return nodes;
}

function readTag(tag: string, kept: ReadonlySet<string>, open: { name: string; children: MarkupNode[] }[]): void {
  const [, slash, written = ''] = /^<(\/?)([a-z][^\s/>]*)/i.exec(tag) ?? [];
  const name = written.toLowerCase();
  if (!kept.has(name)) return;
  if (slash) {
    const opened = open.findLastIndex((element) => element.name === name);
    if (opened > 0) open.length = opened;
  } else if (open.length <= deepest) {
    const children: MarkupNode[] = [];
    open.at(-1)?.children.push({ name, attributes: readAttributes(tag.slice(1 + name.length)), children });
    if (!tag.endsWith('/>')) open.push({ name, children });
  }
}

const readAttributes = (source: string): Record<string, string> =>
  Object.fromEntries(
    [...source.matchAll(/(?<![^\s"'<>/=])([^\s"'<>/=]+)\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'=<>`]+))/g)].map(
      ([, name = '', double, single, bare]) => [name.toLowerCase(), decodeReferences(double ?? single ?? bare ?? '')],
    ),
  );

/** A "<" before anything but a name is text. */
export const isTagStart = (markup: string, at: number): boolean =>
  /^<(?:\/?[a-z]|[!?])/i.test(markup.slice(at, at + 3));

/** Behind the tag or comment that begins at `at`; one that never ends takes the rest of the text with it. */
export function endOfTag(markup: string, at: number): number {
  const behind = (end: string, from: number): number => {
    const found = markup.indexOf(end, from);
    return found < 0 ? markup.length : found + end.length;
  };
  if (markup.startsWith('<!--', at)) return behind('-->', at + 4);
  for (let index = at + 1; index < markup.length; index++) {
    const character = markup.charAt(index);
    if (character === '>') return index + 1;
    // The values of attributes may hold ">".
    if (character === '=') {
      const quote = /^\s*(["'])/.exec(markup.slice(index + 1, index + 9));
      if (quote?.[1]) index = behind(quote[1], index + 1 + quote[0].length) - 1;
    }
  }
  return markup.length;
}

/** The text of all nodes; an element for which `replace` gives a text is replaced by it, content and all. */
export const textOfMarkup = (
  nodes: readonly MarkupNode[],
  replace: (element: MarkupElement) => string | undefined = () => undefined,
): string =>
  nodes
    .map((node) => (typeof node === 'string' ? node : (replace(node) ?? textOfMarkup(node.children, replace))))
    .join('');

/** All elements of that name, at any depth. */
export const findElements = (nodes: readonly MarkupNode[], name: string): MarkupElement[] =>
  nodes.flatMap((node) => {
    if (typeof node === 'string') return [];
    const inner = findElements(node.children, name);
    return node.name === name ? [node, ...inner] : inner;
  });
