import { expect, test } from 'vitest';
import { startScreen } from '../test_screen';
import { announce } from './announce';

test('What is only heard leaves a full window no room to scroll', async () => {
  const screen = await startScreen();
  screen.el.style.cssText = 'height: 100vh';
  announce('Moved to the right');
  await expect.poll(() => document.body.textContent).toContain('Moved to the right');
  expect(document.documentElement.scrollHeight).toBe(innerHeight);
});
