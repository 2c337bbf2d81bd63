import type { View } from '../../base/halvoran/view';
import { oncePerFrame } from '../../base/timing/throttle';

/**
 * Squeezes the two halves of a sub-header when they don't fit side by side, the right one first. Call it once they are drawn; it
 * follows the window and whatever comes and goes in them.
 */
export function keepHalvesFitting(view: Pick<View, 'el' | 'own'>): void {
  const halves = ['right', 'left'].flatMap((side) => view.el.querySelector(`.sub-header-${side}-section`) ?? []);
  const strip = halves[0]?.parentElement;
  if (!strip) return;
  const isTight = (): boolean => halves.reduce((sum, half) => sum + half.scrollWidth, gap) > strip.clientWidth;
  const fit = oncePerFrame(() => {
    for (const half of halves) half.classList.remove('minimized');
    for (const half of halves) if (isTight()) half.classList.add('minimized');
  });
  const sizes = new ResizeObserver(() => fit());
  for (const el of [strip, ...halves]) sizes.observe(el);
  view.own(() => {
    sizes.disconnect();
    fit.cancel();
  });
}

const gap = 12;
