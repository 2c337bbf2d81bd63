import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { endSearch } from '../../base/overlay/layers';
import { drawTool } from '../common/tool_button';

export type Side = 'left' | 'right' | 'foot';

const shown = new Map<Side, SidePanel>();

/** Where things stand that lie over the open board, or beside it. */
export const boardFrame = (): HTMLElement => document.getElementById('content-wrapper') ?? document.body;

/** A panel at one edge of the open board, which gives way to it. An edge has one at a time. Its owner removes it at "view:closed". */
export abstract class SidePanel extends View {
  #opener: Element | null = null;

  constructor(
    private readonly side: Side,
    private readonly title: string,
    className: string,
  ) {
    super(document.createElement('aside'));
    this.el.className = `side-panel ${side} ${className}`;
    this.el.ariaLabel = title;
    this.el.dataset['keepsDetails'] = '';
    this.listenToDom(this.el, 'keydown', (event) => {
      if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing || endSearch(event)) return;
      event.preventDefault();
      this.close();
    });
    this.own(() => {
      if (shown.get(side) === this) shown.delete(side);
      const hasFocus = this.el.contains(document.activeElement);
      if (hasFocus && this.#opener instanceof HTMLElement) this.#opener.focus({ preventScroll: true });
    });
  }

  open(): this {
    shown.get(this.side)?.close();
    shown.set(this.side, this);
    this.#opener = document.activeElement;
    boardFrame().append(this.el);
    this.initTooltips();
    Events.trigger('board:narrowed');
    return this.render();
  }

  close(): void {
    this.trigger('view:closed');
  }

  /** `count` stands quietly behind the title, `tools` before the close button. */
  protected drawHeader(count: string, tools: unknown = nothing): TemplateResult {
    return html`<header>
      <h3>${this.title} <span class="numbers">${count}</span></h3>
      ${tools}${drawTool('close', i18n.getSingular('Close'), () => this.close())}
    </header>`;
  }
}
