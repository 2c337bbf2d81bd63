/*
 * Draws an animated arrow and keeps it at an element of the page. Rendering waits a turn, then
 * finds the target and places the arrow; from then on autoUpdate and an optional scroller ask for
 * a new place. Each placement also cuts holes where other controls lie under the arrow. With a
 * selection given, the arrow hides and stops following once a different single model is selected,
 * and takes both up again when its own model returns.
 */
import { autoUpdate } from '@floating-ui/dom';
import type { TemplateResult } from 'lit-html';
import { drawAnimation } from '../../base/animation_data/animation_data';
import { View } from '../../base/halvoran/view';
import { whenKnown } from './placement';
import type { OnboardingArrow } from './records';

const sampleEvery = 12;

/** What one can press on the way from the bubble to the target stays whole: the arrow leaves it out. */
function passBehindControls({ left, top, width, height }: DOMRect, target: Element): string {
  // Several sample points may hit the same control; the set keeps one hole for it, as two equal
  // holes would cancel each other under evenodd.
  const controls = new Set<Element>();
  for (let x = 0; x <= width; x += sampleEvery) {
    for (let y = 0; y <= height; y += sampleEvery) {
      for (const found of document.elementsFromPoint(left + x, top + y)) {
        const control = found.closest('button, a, input');
        const isOther = control && !control.contains(target) && !target.contains(control);
        if (isOther && !control.closest('.onboarding-container')) controls.add(control);
      }
    }
  }
  if (!controls.size) return '';
  const holes = Array.from(controls, (control) => {
    // The path counts from the arrow's own corner: a control at 130 under an arrow at 100 starts
    // at 30.
    const box = control.getBoundingClientRect();
    return `M${box.left - left} ${box.top - top}h${box.width}v${box.height}h${-box.width}z`;
  });
  return `path(evenodd, "M0 0h${width}v${height}h${-width}z${holes.join('')}")`;
}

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
    // Onboarding appends the element only after render returns; before that there is no box to
    // measure.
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
    // Aligned right with an offset of 8, a target 40 wide at left 100 puts the arrow at 148.
    Object.assign(this.el.style, {
      left: `${left + (x?.align === 'right' ? width : 0) + (x?.offset ?? 0)}px`,
      top: `${top + (y?.align === 'bottom' ? height : 0) + (y?.offset ?? 0)}px`,
    });
    // Measured after left and top are set, so that the holes match the new place.
    this.el.style.clipPath = passBehindControls(this.el.getBoundingClientRect(), target);
  }

  #follow(): void {
    const { attachTo = '', scroller } = this.#options;
    whenKnown(attachTo, (found) => {
      if (this.isRemoved) return;
      // Selecting the model again also leads here; without this call the earlier autoUpdate would
      // go on beside the new one.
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
