import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { findChromium } from './tools/chromium.js';
import { endStandstill } from './tools/standstill.js';

const pageSources = ['src/page', 'src/shared'].flatMap((folder) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => /(?<!\.(?:test|bench))\.ts$/.test(name))
    .map((name) => readFileSync(join(folder, name), 'utf8')),
);

/**
 * All that the page's code imports is prepared before the first test. What is prepared while tests run takes modules from the pages
 * that start just then: these never say so, and the runner waits for them for ever.
 */
export const pagePackages = [
  ...new Set(
    pageSources.flatMap((source) =>
      [...source.matchAll(/^(?:import|export) (?!type )[^;']*from '([\w@][^']*)'/gm)].map(([, name = '']) => name),
    ),
  ),
].filter((name) => !/^(?:node:|vitest)/.test(name));

/** A busy machine must fail no test, so none sets a shorter time; the first that starts the service also builds it. */
const patience = {
  testTimeout: 120_000,
  hookTimeout: 120_000,
  expect: { poll: { timeout: 30_000 } },
  setupFiles: ['./tools/patience.ts'],
};

/** Real drawing, measuring and dragging need a browser; everything else runs in Node.js. */
export default defineConfig({
  test: {
    silent: 'passed-only',
    reporters: ['default', endStandstill()],
    // Read here only, not in the project that has the browser.
    browser: { connectTimeout: 300_000 },
    projects: [
      {
        test: {
          ...patience,
          name: 'node',
          include: ['src/**/*.test.ts', 'tools/**/*.test.ts'],
          exclude: ['**/*.browser.test.ts'],
        },
      },
      {
        cacheDir: '.cache/tests',
        optimizeDeps: { include: pagePackages, noDiscovery: true },
        test: {
          ...patience,
          name: 'browser',
          include: ['src/**/*.browser.test.ts'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            viewport: { width: 1440, height: 900 },
            provider: playwright({ launchOptions: { executablePath: findChromium() } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        test: {
          ...patience,
          name: 'program',
          include: ['test/**/*.test.ts'],
          fileParallelism: false,
        },
      },
    ],
  },
});
