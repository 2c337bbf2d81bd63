// `npm test`: sets up like `npm start`, then runs all tests, or those named on the command line.
import { spawnSync } from 'node:child_process';
import { setUp } from './setup.js';

setUp();
const { build } = await import('./build.js');
await build();
const args = ['node_modules/vitest/vitest.mjs', 'run', ...process.argv.slice(2)];
const { status } = spawnSync(process.execPath, args, { stdio: 'inherit' });
process.exitCode = status ?? 1;
