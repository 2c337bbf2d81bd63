/*
 * Shows a title and text over the screen while a tour step is on. It draws at once with an empty
 * text, draws again when the text is known, and takes its place a turn later, when Onboarding has
 * appended it.
 */
import { html, type TemplateResult } from 'lit-html';
import { View } from '../../base/halvoran/view';
import { cornerPosition, placeInWindow, whenKnown } from './placement';
import type { OnboardingHero } from './records';
import { drawText } from './tour_text';

/** A titled text that stands over the screen during a tour. */
export class Hero extends View {
  #text: string | TemplateResult = '';

  constructor(private readonly options: OnboardingHero) {
    super();
    this.el.className = 'onboarding-hero';
  }

  override render(): this {
    super.render();
    whenKnown(this.options.text ?? '', (text) => {
      this.#text = text;
      // Only the template is drawn again; calling this class's own render here would ask for the
      // text anew.
      super.render();
    });
    this.after(0, () => this.setPosition());
    return this;
  }

  protected override template(): TemplateResult {
    const { colour, title = '' } = this.options;
    const ink = colour ? `text-${colour}` : '';
    return html`<div class="hero-content ${ink}">
      <h2>${title}</h2>
      <div class="text ${ink}">${drawText(this.#text)}</div>
    </div>`;
  }

  show(): void {
    this.el.classList.add('show');
  }

  setPosition(): void {
    const { position = cornerPosition, zIndex } = this.options;
    placeInWindow(this.el, position, { zIndex });
  }
}
