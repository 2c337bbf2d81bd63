/*
 * Turns an `OnboardingPosition` into inline styles, one axis at a time; an axis that isn't given
 * keeps its styles. `whenKnown` hands on a value at once, or when its function answers.
 */
import type { Later, Offset, OnboardingPosition } from './records';

export const cornerPosition: OnboardingPosition = {
  x: { align: 'left', offset: '5%' },
  y: { align: 'bottom', offset: '5%' },
};

export function whenKnown<T extends object | string>(value: Later<T>, run: (value: T) => void): void {
  if (typeof value === 'function') value(run);
  else run(value);
}

const length = (offset: Offset = 0): string => (typeof offset === 'number' ? `${offset}px` : offset);

/** Puts a panel of a tour into its place in the window. */
export function placeInWindow(
  el: HTMLElement,
  { x, y }: OnboardingPosition,
  { zIndex = 0, shiftsCentre = false }: { zIndex?: number | undefined; shiftsCentre?: boolean } = {},
): void {
  const { style } = el;
  if (x?.align === 'center') {
    const shift = shiftsCentre && typeof x.offset === 'number' ? x.offset : 0;
    // Half the width is taken as laid out, so the element must be in the document: 400 wide with a
    // shift of 40 gives -240px.
    Object.assign(style, { left: '50%', right: 'auto', marginLeft: `${-el.offsetWidth / 2 - shift}px` });
  } else if (x) {
    const [side, other] = x.align === 'left' ? ['left', 'right'] : ['right', 'left'];
    // The opposite edge and the margin are reset, so that an earlier placement doesn't linger.
    Object.assign(style, { [side]: length(x.offset), [other]: 'auto', marginLeft: '' });
  }
  if (y?.align === 'center') {
    Object.assign(style, { top: '50%', bottom: 'auto', marginTop: `${-el.offsetHeight / 2}px` });
  } else if (y) {
    const [side, other] = y.align === 'top' ? ['top', 'bottom'] : ['bottom', 'top'];
    Object.assign(style, { [side]: length(y.offset), [other]: 'auto', marginTop: '' });
  }
  if (zIndex) style.zIndex = String(zIndex);
}
