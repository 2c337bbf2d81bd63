/** What has opened since the last press, and so by it: a dialog, a menu, a panel, a screen. */
const openings: { el: Element; isEndedBeside: boolean }[] = [];

/**
 * Says that something has opened where the pointer may be: the second click of a double one does nothing in it. With `isEndedBeside` a
 * press elsewhere would close it again, and does nothing either. Layers, screens and edge panels say so by themselves.
 */
export function noteOpening(el: Element, isEndedBeside = false): void {
  openings.push({ el, isEndedBeside });
}

export function forgetOpenings(): void {
  openings.length = 0;
}

/** Whether a press here would meet what the last one has opened. */
export const hasOpenedAt = (target: Element): boolean =>
  openings.some(({ el, isEndedBeside }) => isEndedBeside || el.contains(target));
