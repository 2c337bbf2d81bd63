import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { ref } from 'lit-html/directives/ref.js';

export interface BreadcrumbItem {
  class?: string | undefined;
  /** A text, markup or an element; or a function that fills the label's element by itself, once. */
  label: string | TemplateResult | HTMLElement | ((el: HTMLElement) => void);
  /** It leads to another screen. */
  isLink?: boolean;
  onClickLabelCallback?: (() => void) | undefined;
  afterLabel?: TemplateResult | HTMLElement | undefined;
}

/** One function for each item, or the label would be filled anew at every drawing. */
const fillers = new WeakMap<BreadcrumbItem, (el: Element | undefined) => void>();

function fillerOf(item: BreadcrumbItem): (el: Element | undefined) => void {
  const { label } = item;
  const fill = (el: Element | undefined): void => {
    if (el instanceof HTMLElement && typeof label === 'function') label(el);
  };
  const filler = fillers.get(item) ?? fill;
  fillers.set(item, filler);
  return filler;
}

/** One label of a trail; the last one is where the person is. */
export function drawBreadcrumbItem(item: BreadcrumbItem, isLast: boolean): TemplateResult {
  return html`<span
    class="header-breadcrumb-item ${item.class ?? ''} ${isLast ? 'here' : ''}"
    aria-current=${isLast ? 'page' : nothing}
    >${drawLabel(item)}${item.afterLabel ?? nothing}</span
  >`;
}

function drawLabel(item: BreadcrumbItem): TemplateResult {
  const { label, isLink, onClickLabelCallback: run } = item;
  const classes = { 'breadcrumb-label': true, clip: typeof label === 'string' };
  const onClick = (event: Event): void => {
    if (!run) return;
    event.preventDefault();
    run();
  };
  if (typeof label === 'function') {
    return html`<span class="breadcrumb-label" dir="auto" @click=${onClick} ${ref(fillerOf(item))}></span>`;
  }
  if (isLink)
    return html`<a class=${classMap(classes)} dir="auto" role="link" tabindex="0" @click=${onClick}>${label}</a>`;
  return run
    ? html`<button type="button" class=${classMap(classes)} dir="auto" @click=${onClick}>${label}</button>`
    : html`<span class=${classMap(classes)} dir="auto">${label}</span>`;
}
