/*
 * Runs the console capture against a Map in place of localStorage, one mock in place of five
 * console methods and a service with chosen answers. The console has to be mocked before
 * initialize, which wraps the methods it finds; the mock then counts what is still printed. Stored
 * lines are written in a microtask, so the tests await a resolved promise before they look at
 * them. The batches and the choice of performance entries are checked by themselves.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { conf } from '../conf';
import { ConsoleCapture, type LogApi } from './console_wrapper';
import { logsKey, splitIntoBatches } from './log_store';
import { isWorthLogging } from './performance_log';

let stored: Map<string, string>;
let capture: ConsoleCapture;
const printed = vi.fn<(...args: unknown[]) => void>();
/**
 * Each stored line is parsed, so lines that a test puts in by hand must be JSON too, hence their
 * quotes.
 */
const lines = (): unknown[] =>
  (stored.get(logsKey) ?? '')
    .split('\n')
    .filter(Boolean)
    .map((line): unknown => JSON.parse(line));

beforeEach(() => {
  vi.useFakeTimers();
  printed.mockReset();
  for (const level of ['debug', 'error', 'info', 'log', 'warn'] as const) {
    vi.spyOn(console, level).mockImplementation(printed);
  }
  stored = new Map();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
  });
  capture = new ConsoleCapture();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/** A service that answers each upload with the next of these statuses. */
function anApi(...statuses: number[]): LogApi & { taken: string[] } {
  const taken: string[] = [];
  return {
    taken,
    // Answers at once, within the call, and with 204 when the given statuses have run out.
    log: ({ logsString }, done) => {
      taken.push(logsString);
      done({ status: statuses.shift() ?? 204 });
    },
  };
}

describe('captured lines', () => {
  it('are kept as wished before the restart, and always printed', async () => {
    stored.set('consoleWrapper.clientLogsConfig', '{"saveToLocalStorage":true}');
    capture.initialize();
    const loop: Record<string, unknown> = {};
    loop['loop'] = loop;
    console.log('one', { count: 1 });
    // An object that contains itself makes JSON.stringify throw before the counter moves: the line
    // is printed but not stored, and the next one gets number 1.
    console.warn(loop);
    console.error('two', new Error('gone'));
    // A config without saveToLocalStorage stops the storing, so 'three' is only printed.
    capture.setClientLogsConfig({});
    console.log('three');
    await Promise.resolve();
    expect(lines()).toMatchObject([
      { _id: `${capture.streamId}-0`, level: 'log', message: ['one', { count: 1 }], source: conf.source.name },
      { _id: `${capture.streamId}-1`, level: 'error', message: ['two', { name: 'Error', message: 'gone' }] },
    ]);
    expect(printed).toHaveBeenCalledTimes(4);
  });

  it('lose the oldest beyond 1 MiB, and say how many', async () => {
    capture.initialize();
    capture.setClientLogsConfig({ saveToLocalStorage: true });
    const half = 'x'.repeat(2 ** 19);
    // Without "old", the 524,291 characters stored and the 524,188 of the new text make 1,048,479.
    // The new line's other fields push that over 1,048,576, so the second line is dropped as well.
    stored.set(logsKey, `"old"\n"${half}"\n`);
    console.log(half.slice(0, -100));
    await Promise.resolve();
    expect(lines()).toHaveLength(1);

    const api = anApi();
    capture.setApi(api);
    // The count is told through the wrapped console, so it is stored and goes out with this same
    // upload.
    await capture.sendLogs();
    expect(api.taken.join('')).toContain('{"trimmedLogCount":2}');
  });

  it('stay whole at exactly 1 MiB', async () => {
    capture.initialize();
    capture.setClientLogsConfig({ saveToLocalStorage: true });
    console.log('');
    await Promise.resolve();
    const { length } = stored.get(logsKey) ?? '';
    // The 3 are two quotes and a line end. This line and the next captured one, as long as the one
    // measured, fill the limit exactly; one more x drops the older line.
    const rest = `"${'x'.repeat(2 ** 20 - length - 3)}"\n`;
    for (const [extra, count] of [
      ['', 2],
      ['x', 1],
    ] as const) {
      stored.set(logsKey, rest.replace('"', `"${extra}`));
      console.log('');
      await Promise.resolve();
      expect(lines()).toHaveLength(count);
    }
  });
});

describe('an upload', () => {
  it('takes away what the service has stored and nothing that came meanwhile', async () => {
    const long = 'x'.repeat(200_000);
    stored.set(logsKey, ['"a"', `"${long}"`, `"${long}"`].map((line) => `${line}\n`).join(''));
    capture.initialize();
    capture.setClientLogsConfig({ saveToLocalStorage: true, sendToServer: true });
    // 262,144 × 3 lines / 400,010 characters gives one line per batch, so there are three uploads,
    // and the 500 leaves one long line stored.
    const api = anApi(204, 500, 204);
    const answer = api.log.bind(api);
    capture.setApi({
      log: (request, done) => {
        console.log('meanwhile');
        answer(request, done);
      },
    });
    // The pass inside initialize came before uploads were asked for, so this is the first that
    // sends. Its batches are cut before the first upload, which keeps the 'meanwhile' lines out of
    // them.
    await vi.advanceTimersByTimeAsync(60_000);
    expect(api.taken).toHaveLength(3);
    expect(lines()).toMatchObject([long, ...Array.from({ length: 3 }, () => ({ message: ['meanwhile'] }))]);

    await vi.advanceTimersByTimeAsync(60_000);
    expect(api.taken[3]).toContain(long);
  });

  it('goes in batches of whole lines', () => {
    expect(splitIntoBatches('')).toEqual([]);
    const line = 'x'.repeat(99_999);
    const batches = splitIntoBatches(`${line}\n`.repeat(5));
    // Five lines of 100,000 characters with their ends: 262,144 × 5 / 500,000 rounds down to two
    // lines per batch.
    expect(batches.map((batch) => batch.length)).toEqual([200_000, 200_000, 100_000]);
    // Here the division rounds down to 0, which is raised to one line.
    expect(splitIntoBatches(`${line.repeat(3)}\n`)).toHaveLength(1);
  });
});

// Requests count from 5000 ms and long tasks from 500 ms; the live channel's URL is left out
// however long it took.
it.each([
  ['resource', 'https://files.example/a', 6000, true],
  ['resource', 'https://files.example/a', 4999, false],
  ['resource', `${conf.services.realtime.url}/channels/1`, 6000, false],
  ['longtask', 'self', 400, false],
  ['longtask', 'self', 600, true],
])('logs a %s of %s that took %i ms: %s', (entryType, name, duration, isLogged) => {
  expect(isWorthLogging({ entryType, name, duration })).toBe(isLogged);
});
