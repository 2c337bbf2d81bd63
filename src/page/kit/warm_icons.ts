/** As many as the browser reads in a few milliseconds. */
const iconsInOnePause = 4;

/**
 * The browser makes a document of each icon when it first styles it, and a panel with twenty new ones opens late for that. So they
 * are read in pauses of the page, and held by elements that nobody sees. Answers these. Each few are styled with the next frame:
 * to ask for it sooner would also style whatever screen is being drawn.
 */
export async function warmIconsWhenIdle(): Promise<HTMLElement> {
  const pause = (): Promise<unknown> => new Promise((resolve) => requestIdleCallback(resolve));
  await pause();
  const icons = [...document.styleSheets].flatMap(findIcons);
  const holder = document.createElement('div');
  holder.style.cssText = 'position: fixed; visibility: hidden; contain: strict';
  document.body.append(holder);
  while (icons.length) {
    await pause();
    const el = holder.appendChild(document.createElement('div'));
    el.style.maskImage = icons.splice(0, iconsInOnePause).join();
    await new Promise(requestAnimationFrame);
  }
  return holder;
}

function findIcons({ cssRules }: CSSStyleSheet | CSSLayerBlockRule): string[] {
  return [...cssRules].flatMap((rule) => {
    if (rule instanceof CSSLayerBlockRule) return findIcons(rule);
    const isIcon = rule instanceof CSSStyleRule && rule.selectorText.startsWith('.icon-');
    return (isIcon && rule.style.getPropertyValue('--icon')) || [];
  });
}
