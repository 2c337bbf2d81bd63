/*
 * Draws what stands in for content that can't be shown: a sign, a title, a text and a link home.
 * The retry button and the way out appear only if the options bring them. Leaving goes over the
 * event bus, either at once by the link or after the way out has answered true.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { AnyEntity } from '../../collection/entities';
import { drawRetry } from '../common/states';
import type { ContentView, ScreenEvents } from './contracts';

/** Out of what can't be shown; answers whether the person has gone. */
export interface WayOut {
  label: string;
  /**
   * With false the notice stays where it is.
   */
  run: () => Promise<boolean>;
}

interface NoticeOptions {
  title: string;
  icon: string;
  text: string;
  retry?: () => void;
  model?: AnyEntity | undefined;
  wayOut?: WayOut | undefined;
}

/**
 * A function and not a constant, so that the text is looked up at each use and not once when the
 * module loads.
 */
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
    const { title, icon, text, retry, wayOut } = this.options;
    return html`<span class="sign gone"><i class="icon-${icon}"></i></span>
      <h2 dir="auto">${title}</h2>
      <p>${text}</p>
      <div class="ways">
        ${retry ? drawRetry(retry) : nothing}${
          wayOut
            ? html`<button type="button" class="btn btn-quiet" @click=${() => void this.#leave(wayOut)}>
                ${wayOut.label}
              </button>`
            : nothing
        }
      </div>
      <button type="button" class="link home" @click=${() => Events.trigger('controller/load/view', 'all')}>
        ${i18n.getSingular('Go to Home')}
      </button>`;
  }

  async #leave({ run }: WayOut): Promise<void> {
    // `isRemoved` is read after the wait: whoever has moved on while `run` was under way must not
    // be pulled back to the home screen.
    if ((await run()) && !this.isRemoved) Events.trigger('controller/load/view', 'all');
  }
}
