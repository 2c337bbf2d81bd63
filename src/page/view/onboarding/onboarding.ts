import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { rememberFocus } from '../../base/overlay/focus';
import { noteOpening } from '../../base/overlay/openings';
import { track } from '../../base/tracking/tracking';
import type { EntityStore } from '../../collection/entities';
import { markAsSeen } from '../common/seen';
import { Arrow } from './arrow';
import { Bubble } from './bubble';
import { Hero } from './hero';
import type { OnboardingBubble, OnboardingStep } from './records';

export type { OnboardingStep } from './records';

export interface OnboardingOptions {
  entityManager: EntityStore;
  /** In the order in which they are shown. */
  steps: Readonly<Record<string, OnboardingStep>>;
  /** Remembered for the person once the tour counts as seen. Without one it shows each time. */
  seenInfoMessageKey?: string | undefined;
  showStepsIndicator?: boolean;
  ignoreQuitConfirm?: boolean;
  onRemove?: (() => void) | undefined;
  showDismissBtn?: boolean;
  onDismiss?: (() => void) | undefined;
  showBackdrop?: boolean;
  backdropClass?: string;
  /** Never remembered. */
  repeatable?: boolean;
  /** Asked for by the person: shown although it was seen, and not remembered again. */
  replaying?: boolean | undefined;
}

interface OnboardingEvents {
  /** The person has left the tour, at this step. */
  'event:onboarding:quit': [step: OnboardingStep | undefined];
}

const heroes = 'onboarding-hero';
const bubbles = 'onboarding-bubbles';
const arrows = 'onboarding-arrows';
const showDelayMs = 300;

/** The tours on the screen: while there is one, other tours, prompts and screens wait. */
const shownTours = new Set<Onboarding>();
function tellShown(): void {
  const isRunning = shownTours.size > 0;
  document.body.classList.toggle('onboarding-shown', isRunning);
  Events.trigger('onboarding:running', isRunning);
}

/** A guided tour. The screen that it explains appends the drawn element to the body. The help lists those in `view/app/guides.ts`. */
export class Onboarding extends View<OnboardingEvents> {
  readonly #options: OnboardingOptions;
  #currentStepId: string | undefined;
  #dropStep: (() => void) | undefined;
  /** While the person is asked whether to leave: what waits for the answer. */
  #question: { proceed: (() => void) | undefined; stay: (() => void) | undefined } | undefined;
  #backdrop: HTMLElement | undefined;

  constructor(options: OnboardingOptions) {
    super();
    if (!options.entityManager) throw new Error('entityManager is required');
    this.#options = options;
    this.el.className = 'onboarding-container';
    this.el.ariaLive = 'polite';
    this.listenTo(Events, 'onboarding:quit', (proceed, stay) => this.quit(proceed, stay));
  }

  override render(): this {
    this.own(rememberFocus(this.el));
    shownTours.add(this);
    noteOpening(this.el, true);
    tellShown();
    const [first] = this.#stepIds();
    if (first !== undefined) this.renderStep(first);
    const { showBackdrop, backdropClass = '' } = this.#options;
    if (showBackdrop && !this.isRemoved) {
      this.#backdrop = document.createElement('div');
      this.#backdrop.className = `onboarding-backdrop popover-backdrop ${backdropClass}`;
      document.body.append(this.#backdrop);
    }
    return this;
  }

  #stepIds(): string[] {
    return Object.keys(this.#options.steps);
  }

  #hasSeen(): boolean {
    const { entityManager, seenInfoMessageKey: key } = this.#options;
    return key !== undefined && entityManager.user?.hasSeenInfoMessage(key) === true;
  }

  getCurrentStepId(): string | undefined {
    return this.#currentStepId;
  }

  // Steps

  /** Only the step after the current one is shown, unless it is forced. */
  renderStep(stepId: string, isForced = false): void {
    if (this.#endWhenSeen()) return;
    const step = this.#options.steps[stepId];
    if (!step || (!isForced && stepId !== this.#nextStepId())) return;
    step.preRender?.();
    // A second press on a button, or another way on, replaces what is still to come.
    this.#dropStep?.();
    this.#dropStep = this.after(step.delay ?? 0, () => this.#draw(stepId, step));
  }

  #draw(stepId: string, step: OnboardingStep): void {
    this.hideCurrentStep();
    this.renderStepHero(stepId);
    this.renderStepBubbles(stepId);
    this.renderStepArrows(stepId);
    this.#currentStepId = stepId;
    step.onRender?.();
  }

  #nextStepId(): string | undefined {
    const ids = this.#stepIds();
    return ids[this.#currentStepId === undefined ? 0 : ids.indexOf(this.#currentStepId) + 1];
  }

  /** After the last step: a tour that counts as seen ends, any other one stays. */
  renderNextStep(): void {
    const next = this.#nextStepId();
    if (next === undefined) this.#endWhenSeen();
    else this.renderStep(next);
  }

  /** Answers whether there is nothing more to show. */
  #endWhenSeen(): boolean {
    if (this.#hasSeen() && !this.#options.replaying) this.remove();
    return this.isRemoved;
  }

  skipNextStep(): void {
    this.#currentStepId = this.#nextStepId() ?? this.#currentStepId;
  }

  renderStepHero(stepId: string): void {
    const { hero } = this.#options.steps[stepId] ?? {};
    if (hero) this.#add(heroes, heroes, new Hero(hero), showDelayMs);
  }

  renderStepBubbles(stepId: string, isAnimated = false): void {
    const { showStepsIndicator = true, showDismissBtn = false, onDismiss, steps } = this.#options;
    const ids = this.#stepIds();
    const index = ids.indexOf(stepId);
    const colours = ids.slice(0, -1).map((id) => steps[id]?.bubbles?.[0]?.colour);
    for (const [at, record] of (steps[stepId]?.bubbles ?? []).entries()) {
      const bubble = this.#makeBubble({ ...record, showDismissBtn, onDismiss });
      this.#add(`onboarding-bubble-${at}`, bubbles, bubble, isAnimated ? showDelayMs : 0);
      if (showStepsIndicator && index < ids.length - 1) bubble.renderStepsIndicator(index, colours);
    }
  }

  #makeBubble(record: OnboardingBubble): Bubble {
    const bubble = new Bubble(record);
    this.listenTo(bubble, 'next', () => this.renderNextStep());
    this.listenTo(bubble, 'dismiss', () => this.quit());
    this.listenTo(bubble, 'close', () => this.remove());
    return bubble;
  }

  renderStepArrows(stepId: string, isAnimated = true): void {
    for (const [at, record] of (this.#options.steps[stepId]?.arrows ?? []).entries()) {
      if (!record.attachTo) continue;
      this.#add(`onboarding-arrow-${at}`, arrows, new Arrow(record), isAnimated ? showDelayMs : 0);
    }
  }

  #add(id: string, namespace: string, view: Hero | Bubble | Arrow, showAfterMs: number): void {
    this.replaceView(id, view, namespace);
    this.el.append(view.render().el);
    view.after(showAfterMs, () => view.show());
  }

  /** The tour goes on from here all the same. */
  hideCurrentStep(): void {
    this.removeAllViews(heroes);
    this.removeBubbles();
    this.removeArrows();
  }

  removeBubbles(): void {
    this.removeAllViews(bubbles);
  }

  removeArrows(): void {
    this.removeAllViews(arrows);
  }

  // The end

  markAsSeen(): void {
    const { entityManager, seenInfoMessageKey: key, repeatable, replaying } = this.#options;
    if (key !== undefined && !repeatable && !replaying) markAsSeen(entityManager, key);
  }

  /** After the last step there is nothing to be asked about. */
  finish(): void {
    this.#leave(undefined);
  }

  /** Leaves the tour when the person agrees; only then `proceed` runs. */
  quit(proceed?: () => void, stay?: () => void): void {
    if (this.#options.ignoreQuitConfirm) {
      this.#leave(proceed);
      return;
    }
    const isAsked = this.#question !== undefined;
    const question = (this.#question ??= { proceed, stay });
    if (proceed && proceed !== question.proceed) {
      question.stay?.();
      Object.assign(question, { proceed, stay });
    }
    if (isAsked) return;
    Alert.custom(
      {
        title: i18n.getSingular('Quit guide?'),
        text: i18n.getSingular('You can access our help & support guides at any time from the menu.'),
        showCancelButton: true,
        confirmButtonText: i18n.getSingular('Yes, quit guide'),
        cancelButtonText: i18n.getSingular('No, continue'),
        confirmButtonColor: '#e76b55',
        closeOnConfirm: true,
        customClass: 'onboarding-quit-confirm',
        until: new Promise<void>((resolve) => this.own(resolve)),
      },
      (isConfirmed) => {
        this.#question = undefined;
        if (isConfirmed || this.isRemoved) this.#leave(question.proceed);
        else question.stay?.();
      },
    );
  }

  #leave(proceed: (() => void) | undefined): void {
    // It may have ended by itself while the question stood there.
    if (this.isRemoved) {
      proceed?.();
      return;
    }
    const { seenInfoMessageKey: key, steps } = this.#options;
    if (key !== undefined && !this.#hasSeen()) track('OB user exit');
    this.markAsSeen();
    this.remove();
    proceed?.();
    this.trigger('event:onboarding:quit', this.#currentStepId === undefined ? undefined : steps[this.#currentStepId]);
  }

  override remove(): void {
    if (this.isRemoved) return;
    shownTours.delete(this);
    tellShown();
    this.#backdrop?.remove();
    const { onRemove, seenInfoMessageKey: key } = this.#options;
    super.remove();
    onRemove?.();
    if (key !== undefined) Events.trigger('onboarding-removed', key);
  }
}
