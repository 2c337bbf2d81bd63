import type { Reporter, Vitest } from 'vitest/node';

/** Longer than any single test may take. */
const limitMs = 20 * 60_000;

/**
 * Ends a run in which nothing moves any more. A page of the browser tests that loses a module while it starts, or its line to the
 * runner, says nothing, and the runner waits for it without a limit. Once it closes, the runner names its file and goes on.
 */
export function endStandstill(): Reporter {
  let vitest: Vitest | undefined;
  let timer: NodeJS.Timeout | undefined;
  const closeBrowser = (): void => {
    console.error(`No test has moved for ${limitMs / 60_000} minutes: the browser is closed.`);
    for (const { browser } of vitest?.projects ?? []) void browser?.provider.close();
    // A page that has crashed after its last test leaves nothing that could fail.
    timer = setTimeout(() => process.exit(1), limitMs / 10);
  };
  const onMove = (): void => {
    clearTimeout(timer);
    timer = setTimeout(closeBrowser, limitMs);
  };
  return {
    onInit: (started) => void (vitest = started),
    onTestRunStart: onMove,
    onTestModuleCollected: onMove,
    onTestCaseResult: onMove,
    onTestModuleEnd: onMove,
    onTestRunEnd: () => clearTimeout(timer),
  };
}
