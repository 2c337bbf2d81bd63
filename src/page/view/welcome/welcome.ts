/*
 * Shows a newcomer the greeting once and then leads to the home screen. The greeting is an
 * onboarding tour with a single step, which marks itself as seen when it is drawn. Its button and
 * a repeated visit both end in #goOn.
 */
import { html } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { track } from '../../base/tracking/tracking';
import type { EntityStore } from '../../collection/entities';
import type { ContentView, ScreenEvents } from '../app/contracts';
import { Onboarding } from '../onboarding/onboarding';

/**
 * Both read, to decide whether to greet, and passed to the tour, which marks it; the two must stay
 * the same key.
 */
const seenInfoMessageKey = 'WEBAPP_ONBOARDING_WELCOME';

/** Greets somebody who has just joined, once, and leads on to the home screen. */
export class Welcome extends View<ScreenEvents> implements ContentView {
  readonly #entityManager: EntityStore;

  constructor({ entityManager }: { entityManager: EntityStore }) {
    super();
    this.#entityManager = entityManager;
    this.el.className = 'welcome-screen';
  }

  /**
   * Puts nothing into its own element. Somebody who has seen the greeting is led on through
   * after(0), so that render can return before the screen is left.
   */
  override render(): this {
    // After a restart, for instance: the greeting counts as seen from the moment it was shown.
    if (this.#entityManager.user?.hasSeenInfoMessage(seenInfoMessageKey)) this.after(0, () => this.#goOn());
    else this.renderOnboarding();
    return this;
  }

  renderOnboarding(): void {
    const tour = new Onboarding({
      entityManager: this.#entityManager,
      seenInfoMessageKey,
      steps: {
        INTRO: {
          // Runs during tour.render(), by which time `tour` has been assigned.
          onRender: () => {
            track('OB view [welcome to HV]');
            tour.markAsSeen();
          },
          bubbles: [
            {
              animationDataKey: 'onboardingWelcomeIntro',
              colour: 'blue',
              title: i18n.getSingular('Welcome to Zuvo'),
              text: html`<p>${i18n.getSingular('Get ready to achieve great things.')}</p>`,
              actionButtons: [{ text: i18n.getSingular('Get Started'), onClick: () => this.#goOn() }],
              position: { x: { align: 'center' }, y: { align: 'center' } },
              contentPercent: { top: 49, width: 74, height: 31 },
            },
          ],
        },
      },
    });
    // The tour is attached to the body and not to this view's element, and before it is drawn. As
    // a child view it can still be taken away by name in #goOn.
    document.body.append(this.replaceView('onboarding', tour).el);
    tour.render();
  }

  /**
   * Removes the tour first, as it lies on the body. The address is then replaced instead of added
   * to the history, so going back doesn't return to the greeting's address.
   */
  #goOn(): void {
    this.removeView('onboarding');
    Events.trigger('router/navigate', '', { replace: true });
    Events.trigger('controller/load/view', 'all');
  }
}
