import { expect, test } from 'vitest';
import { Guesses } from './guesses';
import { isPassword } from './secrets';

test('wrong codes stay counted, whatever names others invent', async () => {
  const guesses = new Guesses();
  for (let count = 0; count < 5; count++) guesses.countCode('ann@example.org');
  const { signal } = new AbortController();
  for (let name = 0; name < 11_000; name++) await guesses.judge(`${name}`, signal, () => Promise.resolve(false));
  expect(() => guesses.countCode('ann@example.org')).toThrow('TOO_MANY_ATTEMPTS');
});

test('at their own computers people sign in whatever other accounts do at theirs', async () => {
  const leaving = new AbortController();
  const tries = Array.from({ length: 30 }, (_, count) =>
    isPassword('wrong', undefined, leaving.signal, `eve${count % 5}`),
  );
  const flood = Promise.allSettled(tries);
  expect(await isPassword('wrong', undefined, new AbortController().signal, 'ann')).toBe(false);
  leaving.abort();
  await flood;
});
