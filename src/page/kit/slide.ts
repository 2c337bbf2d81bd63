/** Time for a movement: none for people who ask for less. */
export const motionMs = (milliseconds: number): number =>
  matchMedia('(prefers-reduced-motion: reduce)').matches ? 0 : milliseconds;

type Movable = 'right' | 'marginRight' | 'marginLeft' | 'top';

/** Moves an element to a new place; the last request counts. Whoever needs the end waits for the same time. */
export function slide(
  el: HTMLElement | null | undefined,
  property: Movable,
  pixels: number,
  milliseconds: number,
): void {
  if (!el) return;
  const name = property.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
  el.style.transition = milliseconds > 0 ? `${name} ${milliseconds}ms var(--ease)` : 'none';
  el.style[property] = `${pixels}px`;
}
