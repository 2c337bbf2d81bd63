import { conf } from '../conf';
import { Events } from '../halvoran/events';

/** Whoever is back soon goes on writing, and must not write over what others have changed meanwhile. */
const lookEveryMs = 1000;
/** Longer than the page is ever busy. In an ordinary browser the timers of a tab that nobody looks at wait for up to a minute. */
const leastSleepMs = { program: 15_000, browser: 75_000 };

/** Raises "computer:woke" when the page has stood still for a while. Answers how to stop it. */
export function watchSleep(): () => void {
  let lookedAt = Date.now();
  const timer = setInterval(() => {
    const pauseMs = Date.now() - lookedAt;
    lookedAt += pauseMs;
    if (pauseMs > leastSleepMs[conf.platform === 'web' ? 'browser' : 'program']) Events.trigger('computer:woke');
  }, lookEveryMs);
  return () => clearInterval(timer);
}
