/*
 * Measures how long the pulse takes to open with 1,000 messages already in the store.
 */
import { expect, test } from 'vitest';
import { medianMs, report } from '../../../../tools/bench/figure';
import { startScreen } from '../../test_screen';
import { aPulse, recordOf, showPulse } from './test_pulse';

test('the pulse with 1,000 pulses held', async () => {
  const screen = await startScreen();
  aPulse(screen);
  for (let at = 0; at < 1000; at++) screen.put('DISCUSSION_MESSAGE', recordOf('ben', `Pulse ${at}`, at));
  // Each message is a day older than the one before, so a filter by day would leave out nearly all
  // of them.
  localStorage.setItem('pulse.team-feed.filterBy', 'all');
  const value = await medianMs(5, async () => {
    const home = showPulse(screen);
    // The timeout set within the frame lets its rendering finish before the clock stops.
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    expect(home.el.textContent).toContain('Pulse 0');
    home.remove();
  });
  report({ name: 'pulse: open with 1,000 pulses', value, unit: 'ms', limit: 150 });
});
