/*
 * Fills an empty place in the teams page with a picture and a text, and lays an onboarding arrow
 * over the page that points at where to begin. The step given to the constructor picks the entry
 * in a table that supplies picture, texts, arrow and tracking event. Events of the people sidebar
 * take the arrow away when it opens and bring it back some time after it closes.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { track } from '../../base/tracking/tracking';
import type { EntityStore } from '../../collection/entities';
import { Onboarding } from '../onboarding/onboarding';

/**
 * The keys serve as step names for the onboarding too. Titles and texts are functions, so they are
 * translated when drawn and not when the module loads.
 */
const states = {
  CREATE: {
    picture: new URL('../../assets/art/orchard.svg', import.meta.url).href,
    title: () => i18n.getSingular('No groups'),
    text: () =>
      i18n.getSingular(
        "Create groups to easily collaborate with a set of contacts. You could create a group for your team or for a project you're currently working on, e.g. Marketing Team, Sales or Book Launch.",
      ),
    attachTo: '.user-group-heading',
    position: { x: { align: 'right', offset: -10 }, y: { offset: 0 } },
    event: 'OB view [user group create group]',
  },
  INVITE: {
    picture: new URL('../../assets/art/letter.svg', import.meta.url).href,
    title: () => i18n.getSingular('No group members'),
    text: () =>
      i18n.getSingular(
        'Add friends & colleagues to this group so everyone can access it. You’ll then be able to collaborate with your group throughout Zuvo. Try adding your group to a Task Board or @mentioning it in a chat.',
      ),
    attachTo: '#add-members .token-input',
    position: { x: { offset: 250 }, y: { align: 'bottom', offset: -4 } },
    event: 'OB view [user group edit group]',
  },
};

/** Until the people sidebar has slid away. */
const returnDelayMs = 1500;

/** There is no team yet, or nobody else in it: says what they are for, and points at where to begin. */
export class TeamsEmptyState extends View {
  /**
   * Calls off the latest wait for the arrow; undefined until the constructor has started the first
   * one.
   */
  #dropReturn: (() => void) | undefined;

  constructor(
    private readonly store: EntityStore,
    private readonly step: keyof typeof states,
  ) {
    super();
    this.el.className = `empty teams-empty ${step === 'CREATE' ? 'user-groups-no-groups' : 'user-groups-no-members'}`;
    for (const event of ['people/sidebar/opening', 'people/sidebar/chat/open'] as const) {
      this.listenTo(Events, event, () => this.removeOnboarding());
    }
    for (const event of ['people/sidebar/closing', 'people/sidebar/close'] as const) {
      this.listenTo(Events, event, () => this.#pointAfter(returnDelayMs));
    }
    this.#pointAfter(0);
  }

  /**
   * The wait is called off as well as the view; otherwise an arrow still due would appear after
   * its removal.
   */
  removeOnboarding(): void {
    this.#dropReturn?.();
    this.removeView('onboarding');
  }

  /**
   * Starts the wait over, so at most one arrow is due. If both closing events arrive, the second
   * cancels the wait of the first and the delay counts from the later one.
   */
  #pointAfter(delayMs: number): void {
    this.#dropReturn?.();
    this.#dropReturn = this.after(delayMs, () => {
      const { attachTo, position, event } = states[this.step];
      const arrows = [{ attachTo, position, animationDataKey: 'onboardingArrowBlueTopLeft' as const }];
      const steps = { [this.step]: { arrows, onRender: () => track(event) } };
      const tour = new Onboarding({
        entityManager: this.store,
        steps,
        showStepsIndicator: false,
        ignoreQuitConfirm: true,
      });
      // The element is placed in the body, outside this view's own, but the tour is registered as
      // its child, so removing the child by name reaches it there.
      document.body.append(this.replaceView('onboarding', tour).render().el);
    });
  }

  protected override template(): TemplateResult {
    const { picture, title, text } = states[this.step];
    return html`<img src=${picture} alt=${title()} />
      <p>${text()}</p>`;
  }
}
