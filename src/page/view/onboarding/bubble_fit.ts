import type { OnboardingBubble } from './records';

/** Pictures may grow by so many percent of their natural size for their words. */
const mostGrowth = 12;
/** The window for which the pictures were made: in a smaller one they begin smaller, and leave as much of the screen free. */
const roomy = { width: 1440, height: 900 };
const leastShare = 0.8;

export interface FitParts {
  animation: HTMLElement;
  content: HTMLElement;
  natural: { width: number; height: number };
}

/** Grows the picture by a percent at a time until the words fit into their share of it, but not without end. */
export function fitBubble(
  { animation, content, natural }: FitParts,
  { contentPercent, baseResizePercent = 72 }: Pick<OnboardingBubble, 'contentPercent' | 'baseResizePercent'>,
): void {
  const share = Math.max(leastShare, Math.min(1, innerWidth / roomy.width, innerHeight / roomy.height));
  for (let percent = baseResizePercent * share; percent < baseResizePercent + mostGrowth; percent++) {
    const scale = percent / 100;
    const box = { width: natural.width * scale, height: natural.height * scale };
    const width = (box.width * contentPercent.width) / 100;
    const left = contentPercent.left === undefined ? (box.width - width) / 2 : (box.width * contentPercent.left) / 100;
    const height = (box.height * contentPercent.height) / 100;
    Object.assign(animation.style, { width: `${box.width}px`, height: `${box.height}px` });
    Object.assign(content.style, {
      left: `${left}px`,
      top: `${(box.height * contentPercent.top) / 100}px`,
      width: `${width}px`,
      height: `${height}px`,
    });
    // The browser counts in whole pixels.
    if (content.scrollHeight <= Math.ceil(height)) return;
  }
}
