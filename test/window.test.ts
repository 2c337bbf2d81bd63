import { expect, test } from 'vitest';
import { startProgram } from './program';

test('the page reaches the main process from the first moment', async () => {
  const program = await startProgram();
  expect(program.page.url()).toBe('http://halvoran.localhost/index.html');
  expect(await program.end()).toBe(0);
});
