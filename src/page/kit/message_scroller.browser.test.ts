/*
 * Checks in a real layout that a list keeps its place while messages are added, removed or resized
 * around the visible part. `aList` builds a scrolling box with a `MessageScroller` and cleans both
 * up after the test. Places are compared as positions on the screen, since `scrollTop` itself has
 * to change when something above grows.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { MessageScroller, type MessageScrollerOptions } from './message_scroller';

/**
 * Waits for two frames, so that the layout, scroll events and size observers of the first have run
 * before the test goes on.
 */
const frame = (): Promise<unknown> => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));

function aMessage(): HTMLElement {
  const message = document.createElement('p');
  message.className = 'message';
  message.style.cssText = 'height: 40px; margin: 0';
  return message;
}

/**
 * Thirty messages of 40 pixels make 1200 in a box of 200, so the list can scroll from 0 to 1000.
 */
async function aList(count: number, options: Partial<MessageScrollerOptions> = {}) {
  const [el, content] = [document.createElement('div'), document.createElement('div')];
  el.style.cssText = 'height: 200px; overflow: auto';
  const messages = Array.from({ length: count }, aMessage);
  content.append(...messages);
  el.append(content);
  document.body.append(el);
  const scroller = new MessageScroller(el, content, { itemClass: 'message', ...options });
  onTestFinished(() => {
    scroller.destroy();
    el.remove();
  });
  await frame();
  const topOf = (index: number) => messages[index]?.getBoundingClientRect().top;
  const scrollTo = async (top: number) => {
    el.scrollTop = top;
    await frame();
  };
  return { el, content, messages, scroller, topOf, scrollTo };
}

test('it stays with the newest message while messages arrive and pictures grow', async () => {
  const { content, messages, scroller } = await aList(30);
  expect(scroller.isAtEnd).toBe(true);
  scroller.keepPlace(() => content.append(aMessage()));
  messages[28]?.style.setProperty('height', '300px');
  await frame();
  expect(scroller.isAtEnd).toBe(true);
});

test('what one reads stays in place, whatever comes, grows or goes around it', async () => {
  const { content, messages, scroller, topOf, scrollTo } = await aList(30);
  // Message 13 now lies 120 pixels below the upper edge: 13 × 40 − 400. Message 2 then grows by
  // 260 above the view.
  await scrollTo(400);
  const before = topOf(13);
  content.append(aMessage());
  messages[2]?.style.setProperty('height', '300px');
  await frame();
  expect(topOf(13)).toBe(before);
  scroller.keepPlace(() => messages[5]?.remove());
  expect(topOf(13)).toBe(before);
});

test('older pages are asked for near the old end and come in without a jump, also at the very top', async () => {
  const onOldEnd = vi.fn<() => void>();
  const { content, scroller, topOf, scrollTo } = await aList(30, { onOldEnd });
  expect(onOldEnd).not.toHaveBeenCalled();
  await scrollTo(0);
  expect(onOldEnd).toHaveBeenCalled();
  const before = topOf(1);
  // Adds 800 pixels above while the list stands at 0, where browsers don't hold the place by
  // themselves.
  scroller.keepPlace(() => content.prepend(...Array.from({ length: 20 }, aMessage)));
  expect(topOf(1)).toBe(before);
});

test('a feed with the newest on top stays there, and asks for more at its foot', async () => {
  const onOldEnd = vi.fn<() => void>();
  const { el, content, scroller, scrollTo } = await aList(30, { newestAt: 'top', onOldEnd });
  scroller.keepPlace(() => content.prepend(aMessage()));
  expect([el.scrollTop, onOldEnd.mock.calls.length]).toEqual([0, 0]);
  await scrollTo(900);
  expect(onOldEnd).toHaveBeenCalled();
});
