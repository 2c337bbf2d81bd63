import { expect, test } from 'vitest';
import { Guesses } from './guesses';

test('wrong codes stay counted, whatever names others invent', async () => {
  const guesses = new Guesses();
  for (let count = 0; count < 5; count++) guesses.countCode('ann@example.org');
  const { signal } = new AbortController();
  for (let name = 0; name < 11_000; name++) await guesses.judge(`${name}`, signal, () => Promise.resolve(false));
  expect(() => guesses.countCode('ann@example.org')).toThrow('TOO_MANY_ATTEMPTS');
});
