import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { AnyEntity } from '../../collection/entities';
import type { ContentView, ScreenEvents } from './contracts';

interface NoticeOptions {
  title: string;
  icon: string;
  /** The screen exists, but could not be built. */
  hasFailed?: boolean;
  model?: AnyEntity | undefined;
}

/** Stands in place of a screen that can't be shown. */
export class NoticeScreen extends View<ScreenEvents> implements ContentView {
  readonly model: AnyEntity | undefined;
  readonly hasFailed: boolean;

  constructor(private readonly options: NoticeOptions) {
    super();
    this.model = options.model;
    this.hasFailed = options.hasFailed ?? false;
    this.el.className = 'empty content-notice';
  }

  protected override template(): TemplateResult {
    const { title, icon } = this.options;
    return html`<span class="sign gone"><i class="icon-${icon}"></i></span>
      <h2>${title}</h2>
      <p>
        ${
          this.hasFailed
            ? i18n.getSingular('This could not be shown. Your work is safe. Please try it again.')
            : i18n.getSingular('This part of Zuvo is still being built.')
        }
      </p>
      <button type="button" class="btn" @click=${() => Events.trigger('controller/load/view', 'all')}>
        ${i18n.getSingular('Go to Home')}
      </button>`;
  }
}
