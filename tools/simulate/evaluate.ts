import type { Engine } from '../../src/page/simulation/machine';

export type Evaluate = (globals: Readonly<Record<string, unknown>>) => Engine;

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

/** What the built engine gives. */
export interface BuiltEngine {
  /** A page of its own that has just been loaded, with these globals in place of the real ones. */
  evaluate: Evaluate;
  /** One that never runs, for disks and for reading records. */
  idle: Engine;
}

export function engineOf(code: string): BuiltEngine {
  // oxlint-disable-next-line typescript/no-implied-eval -- our own build, and the only way to give it other globals
  const run = new Function(...names, `${code}\nreturn engine.engine;`) as (...globals: unknown[]) => Engine;
  const evaluate: Evaluate = (globals) => run(...names.map((name) => globals[name]));
  return { evaluate, idle: evaluate({ Date, Math, performance, console, crypto: { randomUUID: () => '' } }) };
}
