import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { findChromium } from './tools/chromium.js';
import { pagePackages } from './vitest.config.js';

/** `npm run bench`: files named `x.bench.ts` (Node.js) and `x.browser.bench.ts`, one after another. */
const shared = { fileParallelism: false, testTimeout: 600_000 };
export default defineConfig({
  test: {
    reporters: [['./tools/bench/reporter.ts', { summary: false }]],
    projects: [
      {
        test: {
          ...shared,
          name: 'node',
          sequence: { groupOrder: 1 },
          include: ['**/*.bench.ts'],
          exclude: ['**/*.browser.bench.ts', 'node_modules'],
        },
      },
      {
        cacheDir: '.cache/benchmarks',
        optimizeDeps: { include: pagePackages },
        // The packages as the program has them, without the checks of their development builds.
        resolve: { conditions: ['module', 'browser', 'production'] },
        test: {
          ...shared,
          name: 'browser',
          // Projects of one group run side by side, and would take each other's cores.
          sequence: { groupOrder: 2 },
          include: ['**/*.browser.bench.ts'],
          browser: {
            enabled: true,
            headless: true,
            viewport: { width: 1440, height: 900 },
            provider: playwright({ launchOptions: { executablePath: findChromium() } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
    ],
  },
});
