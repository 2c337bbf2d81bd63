import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { AnyEntity } from '../../collection/entities';
import { drawRetry } from '../common/states';
import type { ContentView, ScreenEvents } from './contracts';

interface NoticeOptions {
  title: string;
  icon: string;
  text: string;
  retry?: () => void;
  model?: AnyEntity | undefined;
}

export const failureText = (): string => i18n.getSingular('This could not be shown. Your work is safe.');

/** Tells why there is no screen to show. */
export class NoticeScreen extends View<ScreenEvents> implements ContentView {
  readonly model: AnyEntity | undefined;

  constructor(private readonly options: NoticeOptions) {
    super();
    this.model = options.model;
    this.el.className = 'empty content-notice';
  }

  protected override template(): TemplateResult {
    const { title, icon, text, retry } = this.options;
    return html`<span class="sign gone"><i class="icon-${icon}"></i></span>
      <h2 dir="auto">${title}</h2>
      <p>${text}</p>
      ${retry ? drawRetry(retry) : nothing}
      <button type="button" class="link home" @click=${() => Events.trigger('controller/load/view', 'all')}>
        ${i18n.getSingular('Go to Home')}
      </button>`;
  }
}
