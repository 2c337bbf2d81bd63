import { html, nothing, render, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { singularMarkup } from '../../base/i18n/markup';
import { clipPlain } from '../../base/text/clip';
import type { EntityStore } from '../../collection/entities';
import { announce } from '../../kit/announce';
import { motionMs } from '../../kit/slide';
import type { Frog } from '../../model/frog';
import { frogPicture } from './frogs';

/** The leap, and a second to look at it. */
const shownMs = 2000;
const fadeMs = 300;

/** The frog leaps for joy over the screen, and takes no click from it. */
export class CongratulationsAnimation extends View {
  constructor(private readonly entityManager: EntityStore) {
    super();
    this.el.className = 'etf-welldone-anim';
  }

  /** Does nothing while it shows. */
  animate(frog: Frog): void {
    if (this.el.isConnected) return;
    document.body.append(this.el);
    // Who completed it comes with the same message, perhaps after the time.
    this.after(0, () => this.#play(frog));
  }

  #play(frog: Frog): void {
    const { entityManager: store } = this;
    const completedBy = frog.get('completedBy');
    const isByOther = Boolean(completedBy) && completedBy !== store.user?.id;
    const strong = (text: string): TemplateResult => html`<strong><bdi>${clipPlain(text, 85)}</bdi></strong>`;
    const line = singularMarkup('{{userName}} completed the task {{taskName}} with your frog on it!', {
      userName: strong(store.getCollection('USER').get(completedBy)?.getDisplayName() ?? i18n.getSingular('Someone')),
      taskName: strong(store.getCollection('TASK').get(frog.get('taskId'))?.getName() ?? ''),
    });
    render(
      html`<div>
        <img src=${frogPicture} alt="" />
        <h2>${i18n.getSingular('Well done')}</h2>
        ${isByOther ? html`<p>${line}</p>` : nothing}
      </div>`,
      this.el,
    );
    announce(this.el.textContent);
    if (!isByOther) return void this.after(shownMs, () => this.#close());
    // News from somebody else waits until the person is back.
    const ends = (['click', 'keydown'] as const).map((type) =>
      this.listenToDom(document, type, () => {
        for (const end of ends) end();
        this.#close();
      }),
    );
  }

  #close(): void {
    this.el.classList.add('closing');
    this.after(motionMs(fadeMs), () => {
      render(nothing, this.el);
      this.el.classList.remove('closing');
      this.el.remove();
    });
  }
}
