// `npm run simulate -- --seed N --runs M`: plays clients and the service against a bad network, kills and clocks.
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'vite';
import { root } from '../parts.js';
import { buildEngine } from './bundle.js';

const outDir = join(root, `dist/simulate/${process.pid}`);
await build({
  configFile: false,
  logLevel: 'warn',
  root,
  publicDir: false,
  build: { ssr: join(root, 'tools/simulate/main.ts'), outDir, emptyOutDir: true, target: 'node20', minify: false },
});
const { simulate } = await import(pathToFileURL(join(outDir, 'main.js')).href);
process.exitCode = (await simulate(await buildEngine())) ? 0 : 1;
rmSync(outDir, { recursive: true, force: true });
