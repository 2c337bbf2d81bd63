import type { Engine } from '../../src/page/controller/simulation/machine';
import type { Evaluate } from './machine';

const names = [
  'globalThis',
  'self',
  'window',
  'document',
  'navigator',
  'location',
  'Date',
  'Math',
  'performance',
  'setTimeout',
  'clearTimeout',
  'setInterval',
  'MessageChannel',
  'console',
  'crypto',
  'fetch',
  'EventSource',
  'hostBridge',
  'localStorage',
] as const;

/** Makes a function of the built engine, so that each call is a page of its own that has just been loaded. */
export function evaluatorOf(code: string): Evaluate {
  // oxlint-disable-next-line typescript/no-implied-eval -- our own build, and the only way to give it other globals
  const run = new Function(...names, `${code}\nreturn engine.engine;`) as (...globals: unknown[]) => Engine;
  return (globals) => run(...names.map((name) => globals[name] ?? fallbacks[name]));
}

/** For reading records only: nothing of it runs. */
const fallbacks: Partial<Record<(typeof names)[number], unknown>> = {
  Date,
  Math,
  console,
  crypto: { randomUUID: () => '' },
};
