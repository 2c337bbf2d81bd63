/*
 * Shows one step of a tour as a picture with title, text, buttons, links and step dots over it.
 * The first render collects what is known and registers the listeners; whatever arrives later is
 * stored in a field and drawn by a plain redraw. Once the element is in the document, each change
 * of content or window size fits the picture to the words and then places the bubble. It does not
 * end the tour itself: Escape and the exit link only trigger an event, which Onboarding answers by
 * asking whether to quit.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { AnimationData, drawAnimation } from '../../base/animation_data/animation_data';
import { View } from '../../base/halvoran/view';
import { mayBeOfMenu } from '../../base/overlay/focus';
import { fitBubble } from './bubble_fit';
import { cornerPosition, placeInWindow, whenKnown } from './placement';
import type { OnboardingBubble, TourButton, TourColour, TourLink } from './records';
import { drawText } from './tour_text';

/** What a still bubble is drawn at. */
const still = { width: 560, height: 520 };

/** A picture with words and buttons in it: one step of a tour. */
export class Bubble extends View<{ next: []; dismiss: []; close: [] }> {
  readonly #options: OnboardingBubble;
  #text: string | TemplateResult = '';
  /** In the order in which they became known. */
  readonly #buttons: TourButton[] = [];
  #steps: { index: number; colours: readonly (TourColour | undefined)[] } | undefined;
  /**
   * False until the first fit, a turn after render. Redraws before that skip measuring, because
   * the element may not be in the document yet.
   */
  #isSized = false;

  constructor(options: OnboardingBubble) {
    super();
    // One of the two must be there for the picture; if both are given, the animation wins.
    if (!options.animationDataKey && !options.svgName) throw new Error('animationDataKey or svgName is required');
    this.#options = options;
    this.el.className = `onboarding-bubble own-colours ${options.class ?? ''}`;
    // The screen stays usable: what it does with keys must not reach it from here.
    this.listenToDom(this.el, 'keydown', (event) => this.#onKeydown(event));
  }

  /** Once for each bubble: texts and buttons that are known later come by themselves. */
  override render(): this {
    const { text = '', actionButtons = [], onRender } = this.#options;
    for (const button of actionButtons) {
      // A function hands over its button when it is ready, or nothing at all. With a slow function
      // listed before a plain button, the plain one therefore comes first.
      if (typeof button === 'function') button((known) => known && this.#addButton(known));
      else this.#buttons.push(button);
    }
    whenKnown(text, (known) => {
      this.#text = known;
      this.#redraw();
    });
    super.render();
    // The caller appends the element after render returns, so sizes can be read only now. onRender
    // comes last and gets an element that has already been fitted.
    this.after(0, () => {
      this.#isSized = true;
      this.#fit();
      onRender?.(this.el);
    });
    // Its place may hang on a panel, which has its new size a moment later.
    this.listenToDom(window, 'resize', () => this.after(0, () => this.#fit()));
    return this;
  }

  #addButton(button: TourButton): void {
    this.#buttons.push(button);
    this.#redraw();
  }

  /** More words need more room. */
  #redraw(): void {
    if (this.isRemoved) return;
    // The inherited render draws the template alone; this class's own render would collect the
    // buttons and register the resize listener a second time.
    super.render();
    if (this.#isSized) this.#fit();
  }

  protected override template(): TemplateResult {
    const { colour, title = '', actionLinks = [], showDismissBtn } = this.#options;
    return html`<div class="animation">${this.#drawPicture()}</div>
      <div class="bubble-content ${colour ? `text-${colour}` : ''}">
        <h2>${title}</h2>
        <div class="text">${drawText(this.#text)}</div>
        ${
          this.#buttons.length
            ? html`<div class="action-buttons">${this.#buttons.map((button) => drawButton(button))}</div>`
            : nothing
        }
        ${this.#drawSteps()}
        ${
          actionLinks.length
            ? html`<div class="action-links">${actionLinks.map((link) => this.#drawLink(link))}</div>`
            : nothing
        }
      </div>
      ${showDismissBtn ? this.#drawDismissButton() : nothing}`;
  }

  #drawPicture(): TemplateResult {
    const { animationDataKey, svgName = '' } = this.#options;
    if (animationDataKey) return drawAnimation(animationDataKey);
    const address = (name: string): string => this.assetUrl(`/images/icons/onboarding/${name}.svg`);
    return html`<img class="outer" src=${address('outer_bubble')} alt="" /><img
        class="inner"
        src=${address(svgName)}
        alt=""
      />`;
  }

  #drawSteps(): TemplateResult | typeof nothing {
    if (!this.#steps) return nothing;
    const { index, colours } = this.#steps;
    // The index counts from zero, and Onboarding leaves the last step out of the colours: the
    // first step of a three-step tour reads as step 1 of 2.
    const label = i18n.getSingular('Step {{step}} of {{count}}', { step: index + 1, count: colours.length });
    return html`<div class="steps-indicator-wrapper">
      <div class="steps-indicator" role="img" aria-label=${label}>
        ${colours.map(
          (colour, at) => html`<i class=${at === index ? 'active' : ''} data-colour=${colour ?? nothing}></i>`,
        )}
      </div>
    </div>`;
  }

  #drawLink(link: 'quit' | 'dismiss' | TourLink): TemplateResult {
    if (typeof link !== 'string') {
      const { text, href, target, onClick, class: className } = link;
      // Without an href an anchor cannot take focus by itself; the role and tabindex keep it a
      // link that the Tab key reaches.
      return html`<a
        class=${className ?? nothing}
        href=${href ?? nothing}
        role="link"
        tabindex="0"
        target=${target ?? nothing}
        @click=${onClick}
        >${text}</a
      >`;
    }
    // Both 'quit' and 'dismiss' end up here and do the same.
    const leave = (event: Event): void => {
      event.preventDefault();
      this.trigger('dismiss');
    };
    return html`<button type="button" class="link exit-link" @click=${leave}>
      ${i18n.getSingular('Exit guide')}
    </button>`;
  }

  #drawDismissButton(): TemplateResult {
    return html`<button
      class="btn btn-quiet btn-icon small close dismiss-btn"
      title=${i18n.getSingular('Close')}
      @click=${() => this.#options.onDismiss?.()}
    >
      <i class="icon-close"></i>
    </button>`;
  }

  /** One dot for each step but the last, in the colour of the step. */
  renderStepsIndicator(index: number, colours: readonly (TourColour | undefined)[]): void {
    this.#steps = { index, colours };
    this.#redraw();
  }

  /** Its button waits for the Enter key, unless the person is writing something. */
  show(): void {
    this.el.classList.add('show');
    if (this.#options.leavesFocus || document.activeElement?.matches('input, textarea, [contenteditable]')) return;
    this.el.querySelector<HTMLElement>('.action-buttons button')?.focus({ preventScroll: true });
  }

  #fit(): void {
    const animation = this.el.querySelector<HTMLElement>('.animation');
    const content = this.el.querySelector<HTMLElement>('.bubble-content');
    const { animationDataKey } = this.#options;
    // The size that counts as 100 percent. A still picture at the default 72 percent begins 403.2
    // pixels wide in a window of 1440 by 900 or more.
    const natural = animationDataKey ? AnimationData[animationDataKey] : still;
    if (animation && content) fitBubble({ animation, content, natural }, this.#options);
    // Comes after the fit, as the place in the window depends on the size.
    this.setPosition();
  }

  setPosition(): void {
    const { position = cornerPosition, zIndex } = this.#options;
    whenKnown(position, (known) => {
      // The position may become known only after the bubble has been removed.
      if (!this.isRemoved) placeInWindow(this.el, known, { zIndex, shiftsCentre: true });
    });
  }

  #onKeydown(event: KeyboardEvent): void {
    // Tab and the keys of the menu go on to the listeners further out.
    if (event.key === 'Tab' || mayBeOfMenu(event)) return;
    // Stops the event but not the browser's default action, so Enter still presses the focused
    // button and typing still works.
    event.stopPropagation();
    if (event.key === 'Escape') this.trigger('dismiss');
  }
}

const drawButton = ({ text, onClick, className = '' }: TourButton): TemplateResult =>
  html`<button class="btn btn-primary ${className}" @click=${onClick}>${text}</button>`;
