/*
 * Hovers, clicks and tabs to buttons in a real browser and reads the tooltip from the page as a
 * person would meet it. Listening starts once for the whole file, while each test makes its own
 * buttons. Where a tooltip comes or goes after a delay the checks poll; where they don't, the
 * change must be there as soon as the action is done.
 */
import { afterEach, describe, expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { conf } from '../conf';
import { listenForTooltips, ManualTooltip, setTooltip } from './tooltip';
import '../../css/index.css';

const shown = (): HTMLElement | null => document.querySelector<HTMLElement>('.tooltip');
/**
 * Fixed place and size let a test put one button exactly where another was. An empty title makes a
 * button that has no text to show by itself.
 */
const aButton = (style: string, title = 'Search'): HTMLElement => {
  const button = document.createElement('button');
  button.style.cssText = `position:fixed;width:30px;height:30px;${style}`;
  button.title = title;
  document.body.append(button);
  return button;
};
// The pointer stays where the last test left it, and a new button placed there would be hovered
// from the start.
afterEach(async () => {
  document.body.replaceChildren();
  await userEvent.unhover(document.body);
});
listenForTooltips();

describe('a tooltip', () => {
  it.each(['left:0;top:0', 'right:0;top:0', 'left:0;bottom:0', 'right:0;bottom:0'])(
    'lies inside the window and beside its element at %s',
    async (place) => {
      const button = aButton(place, 'A text that is much wider than its button');
      await userEvent.hover(button);
      // Measures only once a side has been chosen; until then the box may not be in its place.
      await expect.poll(() => shown()?.dataset['side']).toBeDefined();
      const [box, anchor] = [shown()?.getBoundingClientRect(), button.getBoundingClientRect()];
      if (!box) throw new Error('No tooltip');
      expect(box.left >= 0 && box.right <= innerWidth && box.top >= 0 && box.bottom <= innerHeight).toBe(true);
      expect(box.top >= anchor.bottom || box.bottom <= anchor.top).toBe(true);
    },
  );

  it('names its button while it shows, goes with a click and stays away until the pointer has left', async () => {
    const button = aButton('left:300px;top:300px');
    await userEvent.hover(button);
    await expect.poll(() => shown()?.textContent).toBe('Search');
    // The text moves from the title to the label: an empty title keeps the browser from showing a
    // second tooltip of its own, and the label keeps the button named meanwhile.
    expect([button.getAttribute('aria-label'), button.title]).toEqual(['Search', '']);
    await userEvent.click(button);
    expect(shown()).toBeNull();
    await userEvent.unhover(button);
    expect([button.getAttribute('aria-label'), button.title]).toEqual([null, 'Search']);
  });

  it('follows a button that a press gives another name', async () => {
    const button = aButton('left:300px;top:300px', 'Mute');
    // Sets the title while the tooltip has it emptied. The new name must move to the label too,
    // and leaving must bring back this one and not "Mute".
    button.addEventListener('click', () => (button.title = 'Unmute'));
    await userEvent.hover(button);
    await userEvent.click(button);
    expect([button.getAttribute('aria-label'), button.title]).toEqual(['Unmute', '']);
    await userEvent.unhover(button);
    expect([button.getAttribute('aria-label'), button.title]).toEqual([null, 'Unmute']);
  });

  it.each([
    ['the pointer to move', (button: Element) => userEvent.hover(button, { position: { x: 3, y: 3 } })],
    ['the focus', () => userEvent.tab()],
  ])('waits for %s when its element comes to the pointer', async (_, ask) => {
    const former = aButton('left:300px;top:300px', '');
    await userEvent.hover(former);
    // Comes to lie under a pointer that rests, so no movement has asked for its tooltip.
    const button = aButton('left:300px;top:300px');
    former.remove();
    // The emptied title shows that the button has been noticed. Without this wait, finding no
    // tooltip below could just mean that nothing had happened yet.
    await expect.poll(() => button.title).toBe('');
    await new Promise((done) => setTimeout(done, conf.tooltip.delay.short + 100));
    expect(shown()).toBeNull();
    await ask(button);
    await expect.poll(() => shown()?.textContent).toBe('Search');
  });

  it('asks for its text each time, and goes when its element goes', async () => {
    const button = aButton('left:300px;top:300px', '');
    // Counts how often the text is asked for: "Seen 1" means that setting the tooltip did not ask
    // yet.
    let count = 0;
    setTooltip(button, { content: () => `Seen ${++count}`, delayMs: 0 });
    await userEvent.hover(button);
    await expect.poll(() => shown()?.textContent).toBe('Seen 1');
    // The pointer doesn't leave by itself here; the removal alone has to end the tooltip.
    button.remove();
    await expect.poll(shown).toBeNull();
  });

  it('keeps its text in its element while it is shown by hand', () => {
    const button = aButton('left:300px;top:300px', '');
    const tooltip = new ManualTooltip(button);
    tooltip.show('Copied!');
    expect([shown()?.textContent, button.dataset['originalTitle']]).toEqual(['Copied!', 'Copied!']);
    tooltip.hide();
    expect([shown(), button.dataset['originalTitle']]).toEqual([null, undefined]);
  });
});
