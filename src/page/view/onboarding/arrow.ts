import { autoUpdate } from '@floating-ui/dom';
import type { TemplateResult } from 'lit-html';
import { drawAnimation } from '../../base/animation_data/animation_data';
import { View } from '../../base/halvoran/view';
import { whenKnown } from './placement';
import type { OnboardingArrow } from './records';

/** Points at a part of the screen, and goes where that goes. */
export class Arrow extends View {
  readonly #options: OnboardingArrow;
  readonly #selected: unknown;
  #findTarget: () => Element | null = () => null;
  #endFollowing: (() => void) | undefined;

  constructor(options: OnboardingArrow) {
    super();
    this.#options = options;
    this.#selected = options.selection?.getSelectedModel();
    this.el.className = 'onboarding-arrow';
    if (options.zIndex) this.el.style.zIndex = String(options.zIndex);
    if (options.selection) this.listenTo(options.selection, 'selectionChanged', () => this.#onSelectionChanged());
    this.own(() => this.#endFollowing?.());
  }

  override render(): this {
    super.render();
    this.after(0, () => this.#follow());
    return this;
  }

  protected override template(): TemplateResult {
    return drawAnimation(this.#options.animationDataKey);
  }

  show(): void {
    this.el.classList.add('show');
  }

  hide(): void {
    this.el.classList.remove('show');
  }

  /** Looks for its element each time: a list may have drawn it anew. */
  setPosition(): void {
    const target = this.#findTarget();
    this.el.hidden = !target?.isConnected;
    if (!target) return;
    const { left, top, width, height } = target.getBoundingClientRect();
    const { x, y } = this.#options.position ?? {};
    Object.assign(this.el.style, {
      left: `${left + (x?.align === 'right' ? width : 0) + (x?.offset ?? 0)}px`,
      top: `${top + (y?.align === 'bottom' ? height : 0) + (y?.offset ?? 0)}px`,
    });
  }

  #follow(): void {
    const { attachTo = '', scroller } = this.#options;
    whenKnown(attachTo, (found) => {
      if (this.isRemoved) return;
      this.#endFollowing?.();
      this.#findTarget = () => (typeof found === 'string' ? document.querySelector(found) : found);
      const place = (): void => this.setPosition();
      place();
      if (scroller) this.listenTo(scroller, 'scroll-changed', place);
      const target = this.#findTarget();
      const endUpdates = target ? autoUpdate(target, this.el, place) : undefined;
      this.#endFollowing = () => {
        this.#endFollowing = undefined;
        if (scroller) this.stopListening(scroller);
        endUpdates?.();
      };
    });
  }

  #onSelectionChanged(): void {
    const { selection } = this.#options;
    if (selection?.getSelectedCount() !== 1) return;
    if (selection.getSelectedModel() === this.#selected) {
      this.#follow();
      this.show();
    } else {
      this.#endFollowing?.();
      this.hide();
    }
  }
}
