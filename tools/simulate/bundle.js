import { join } from 'node:path';
import { build } from 'vite';
import { root } from '../parts.js';

/** The sync engine with all above it that needs no page, as one script that leaves its entry in "engine". */
export async function buildEngine() {
  const result = await build({
    configFile: false,
    logLevel: 'warn',
    root,
    publicDir: false,
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      write: false,
      minify: false,
      target: 'node20',
      lib: { entry: join(root, 'src/page/simulation/client.ts'), formats: ['iife'], name: 'engine' },
    },
  });
  const [output] = Array.isArray(result) ? result : [result];
  if (!output || !('output' in output)) throw new Error('The engine was not built');
  return output.output[0].code;
}
