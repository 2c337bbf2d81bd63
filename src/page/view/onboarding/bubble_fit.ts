import type { OnboardingBubble } from './records';

const mostPasses = 12;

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
  for (let pass = 0; pass < mostPasses; pass++) {
    const scale = (baseResizePercent + pass) / 100;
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
