import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import manifest from './package.json' with { type: 'json' };
import { findChromium } from './tools/chromium.js';

/** All at once: a package that is first met while tests run would load their page anew. */
export const pagePackages = [
  ...Object.keys(manifest.dependencies).filter((name) => /^(prosemirror-|d3-)/.test(name)),
  'papaparse',
  'perfect-freehand',
  'clipper-lib',
  'concaveman',
  'lit-html/async-directive.js',
  ...['class-map', 'style-map', 'keyed', 'live', 'repeat', 'ref', 'guard', 'if-defined', 'cache', 'join'].map(
    (name) => `lit-html/directives/${name}.js`,
  ),
];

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
        optimizeDeps: { include: pagePackages },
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
