import type { View } from '../../base/halvoran/view';
import { oncePerFrame } from '../../base/timing/throttle';

/**
 * Squeezes the two halves of a sub-header when they don't fit side by side, the right one first. If that is not enough, as beside
 * an open chat, the strip is marked as tight, and at last takes two rows. Call it once they are drawn; it follows the window and
 * their sizes. What it answers fits them anew, for a change that leaves a squeezed half as wide as it was.
 */
export function keepHalvesFitting(view: Pick<View, 'el' | 'own'>): () => void {
  const halves = ['right', 'left'].flatMap((side) => view.el.querySelector(`.sub-header-${side}-section`) ?? []);
  const strip = halves[0]?.parentElement;
  if (!strip) return () => undefined;
  const isTight = (): boolean => halves.reduce((sum, half) => sum + half.scrollWidth, gap) > strip.clientWidth;
  const steps: (readonly [Element, string])[] = [
    ...halves.map((half) => [half, 'minimized'] as const),
    [strip, 'is-tight'],
    [strip, 'has-two-rows'],
  ];
  const fit = oncePerFrame(() => {
    for (const [el, className] of steps) el.classList.remove(className);
    for (const [el, className] of steps) if (isTight()) el.classList.add(className);
  });
  const sizes = new ResizeObserver(() => fit());
  for (const el of [strip, ...halves]) sizes.observe(el);
  view.own(() => {
    sizes.disconnect();
    fit.cancel();
  });
  return fit;
}

const gap = 12;
