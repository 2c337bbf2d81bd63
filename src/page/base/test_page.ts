// Small helpers for tests in the browser.
import { type Mock, onTestFinished, vi } from 'vitest';
import type { BusEvents } from './halvoran/bus_events';
import { Events } from './halvoran/events';

export function find<E extends Element = HTMLElement>(selector: string, within: ParentNode = document): E {
  const found = within.querySelector<E>(selector);
  if (!found) throw new Error(`Nothing matches ${selector}`);
  return found;
}

/** As they are read: without the line breaks and indents of the templates. */
export const textsOf = (selector: string): string[] =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent.replace(/\s+/g, ' ').trim());

/** Notes an event of the bus until the test ends. */
export function hear<K extends keyof BusEvents>(name: K): Mock<(...told: BusEvents[K]) => void> {
  const heard = vi.fn<(...told: BusEvents[K]) => void>();
  Events.on(name, heard);
  onTestFinished(() => void Events.off(name, heard));
  return heard;
}

/** Timers wait for the test; frames go on. */
export function holdClock(): void {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
}

/** Only the date stands still: timers and frames go on. */
export function setClock(localTime: string): void {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(localTime) });
  onTestFinished(() => void vi.useRealTimers());
}
