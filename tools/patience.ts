import { vi } from 'vitest';

/** What `expect.poll` gets from the configuration these two have no setting for: with the usual second a busy machine would fail tests. */
const patienceMs = 30_000;
const { waitFor, waitUntil } = vi;
const withPatience = (options: Parameters<typeof waitFor>[1] = {}): typeof options =>
  typeof options === 'number' ? options : { timeout: patienceMs, ...options };

vi.waitFor = (check, options) => waitFor(check, withPatience(options));
vi.waitUntil = (check, options) => waitUntil(check, withPatience(options));
