/*
 * Draws the mode's title, once as a heading for screen readers and once as a breadcrumb, with the
 * current date beside it. The template reads the clock at each render, so `day:changed` has only
 * to ask for a new one.
 */
import { html, type TemplateResult } from 'lit-html';
import { getFormattedDateDiscussionHeader, localNow } from '../../base/date/util';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { drawBreadcrumbs } from '../header/breadcrumbs';

/** The name of the mode in the header, and the day that it is. */
export class MainHeaderContent extends View {
  constructor(private readonly title: string) {
    super();
    this.el.className = 'overview-header-content';
    this.listenTo(Events, 'day:changed', () => this.requestRender());
  }

  protected override template(): TemplateResult {
    return html`<h1 class="screen-reader-only">${this.title}</h1>
      ${drawBreadcrumbs({ items: [{ label: this.title }] })}
      <span class="muted clip">${getFormattedDateDiscussionHeader(localNow())}</span>`;
  }
}
