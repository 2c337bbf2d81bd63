/** Lets the page draw and take input before going on. Timers would be slowed down while the window is hidden. */
export function nextTurn(): Promise<void> {
  return new Promise((resolve) => {
    if (typeof MessageChannel === 'undefined') {
      setTimeout(resolve, 0);
      return;
    }
    const { port1, port2 } = new MessageChannel();
    port1.addEventListener('message', () => {
      port1.close();
      resolve();
    });
    port1.start();
    port2.postMessage(undefined);
  });
}

/** Once the page has nothing better to do, but soon. A window that nobody sees has nothing to draw. */
export function idleTurn(longestWaitMs: number): Promise<void> {
  if (typeof requestIdleCallback === 'undefined' || document.hidden) return nextTurn();
  return new Promise((resolve) => void requestIdleCallback(() => resolve(), { timeout: longestWaitMs }));
}

/** Runs over a long list in slices, with a turn of the page between them. */
export async function inSlices<T>(
  items: readonly T[],
  size: number,
  run: (slice: readonly T[]) => void | Promise<void>,
): Promise<void> {
  for (let start = 0; start < items.length; start += size) {
    if (start > 0) await nextTurn();
    await run(items.slice(start, start + size));
  }
}
