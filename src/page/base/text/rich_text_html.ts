import { cssFontFamily } from './font_families';
import type { EditorState, StyledRun } from '../../../shared/rich_text';

/** CSS properties by their names in scripts (`fontSize`). A bare number is a length in pixels. */
export type InlineCss = Readonly<Record<string, string>>;

export interface InlineStyle {
  readonly element: string;
  readonly style: InlineCss;
}

export interface HtmlOptions {
  /** How a run with these styles is drawn. */
  readonly inlineStyleFn?: (styles: readonly string[]) => InlineStyle;
}

const emphasis: Readonly<Record<string, string | undefined>> = { BOLD: 'b', ITALIC: 'i', UNDERLINE: 'u' };

/**
 * The label as HTML, one `<p>` for each block. Texts and style values come from other people: they become text nodes and style
 * properties of elements, which the browser writes out.
 */
export function editorStateToHtml(state: EditorState, { inlineStyleFn }: HtmlOptions = {}): string {
  const label = document.createElement('div');
  for (const { runs } of state.blocks) {
    const paragraph = document.createElement('p');
    for (const run of runs) paragraph.append(elementFor(run, inlineStyleFn?.(run.styles)));
    if (!runs.length) paragraph.append(document.createElement('br'));
    label.append(paragraph);
  }
  return label.innerHTML;
}
export const stateToHTML = editorStateToHtml;

function elementFor({ text, styles }: StyledRun, look: InlineStyle = { element: 'span', style: {} }): HTMLElement {
  const outer = document.createElement(look.element);
  for (const [name, value] of Object.entries(look.style)) setStyle(outer.style, name, value);
  let inner = outer;
  // One element can't be bold and italic at once.
  for (const style of styles) {
    const element = emphasis[style];
    if (!element || element === look.element) continue;
    const within = document.createElement(element);
    inner.append(within);
    inner = within;
  }
  for (const [index, line] of text.split(/\r\n?|\n/).entries()) {
    if (index > 0) inner.append(document.createElement('br'));
    inner.append(line);
  }
  return outer;
}

export function setStyle(style: CSSStyleDeclaration, name: string, value: string): void {
  const property = name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
  if (name === 'fontFamily') style.setProperty(property, cssFontFamily(value));
  else style.setProperty(property, /^\d+(\.\d+)?$/.test(value) ? `${value}px` : value);
}
