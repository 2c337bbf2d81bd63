import { html, nothing, render } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { Component } from '../../base/halvoran/view';

export interface InactiveOwnerBannerProps {
  /** The board on screen; none on the home screen, where the notice is about any of the boards. */
  currentBoard?: { getName(): string } | undefined;
  conf: { readonly services: { readonly account: { readonly url: string } } };
}

/** One line about boards whose owner's account is inactive, with the way to the account site. */
export class InactiveOwnerBanner implements Component<InactiveOwnerBannerProps> {
  #container: HTMLElement | undefined;

  mount(container: HTMLElement, props: InactiveOwnerBannerProps): void {
    this.#container = container;
    this.update(props);
  }

  update({ currentBoard, conf }: InactiveOwnerBannerProps): void {
    if (!this.#container) return;
    const text = currentBoard
      ? i18n.getSingular('The owner of this board has an inactive account.')
      : i18n.getSingular('Some of your boards belong to an inactive account.');
    render(
      html`<div class="banner warning inactive-owner-banner">
        <i class="icon-warning"></i><span>${text}</span>
        ${
          conf.services.account.url
            ? html`<a class="btn small" href=${conf.services.account.url} target="_blank" rel="noopener"
                >${i18n.getSingular('Manage accounts')}</a
              >`
            : nothing
        }
      </div>`,
      this.#container,
    );
  }

  destroy(): void {
    if (this.#container) render(nothing, this.#container);
  }
}
