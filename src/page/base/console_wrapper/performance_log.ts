import { conf } from '../conf';

const leastRequestMs = 5000;
const leastTaskMs = 500;
const memoryIntervalMs = 5 * 60_000;

/** Chromium only. */
interface MemoryFigures {
  readonly jsHeapSizeLimit: number;
  readonly totalJSHeapSize: number;
  readonly usedJSHeapSize: number;
}

type Entry = Pick<PerformanceEntry, 'entryType' | 'name' | 'duration'>;

/** The live channel's requests last as long as it is open. */
export function isWorthLogging({ entryType, name, duration }: Entry): boolean {
  if (entryType === 'longtask') return duration >= leastTaskMs;
  return duration >= leastRequestMs && !name.startsWith(conf.services.realtime.url);
}

/** Logs slow requests and long tasks for as long as that is wanted. */
export class PerformanceLog {
  #observer: PerformanceObserver | undefined;

  check(isWanted: boolean): void {
    if (isWanted && !this.#observer && typeof PerformanceObserver === 'function') {
      console.log('consoleWrapper: Creating performance observer.');
      this.#observer = new PerformanceObserver((list) => {
        for (const entry of list.getEntries()) {
          if (isWorthLogging(entry)) console.warn('Performance entry.', entry.toJSON());
        }
      });
      this.#observer.observe({ entryTypes: ['resource', 'longtask'] });
    } else if (!isWanted && this.#observer) {
      console.log('consoleWrapper: Destroying performance observer.');
      this.#observer.disconnect();
      this.#observer = undefined;
    }
  }
}

/** Logs how much memory the page takes, for as long as that is wanted. */
export class MemoryLog {
  #interval: ReturnType<typeof setInterval> | undefined;

  check(isWanted: boolean): void {
    if (isWanted && this.#interval === undefined && readMemory()) {
      console.log('consoleWrapper: Starting log memory interval.');
      const tell = (): void => console.log('Memory.', readMemory());
      tell();
      this.#interval = setInterval(tell, memoryIntervalMs);
    } else if (!isWanted && this.#interval !== undefined) {
      console.log('consoleWrapper: Stopping log memory interval.');
      clearInterval(this.#interval);
      this.#interval = undefined;
    }
  }
}

function readMemory(): MemoryFigures | undefined {
  const { memory } = performance as Performance & { memory?: MemoryFigures };
  if (!memory) return undefined;
  // The figures stand on the prototype, where JSON does not see them.
  const { jsHeapSizeLimit, totalJSHeapSize, usedJSHeapSize } = memory;
  return { jsHeapSizeLimit, totalJSHeapSize, usedJSHeapSize };
}
