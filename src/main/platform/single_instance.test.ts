import { randomBytes } from 'node:crypto';
import { expect, test } from 'vitest';
import { requestSingleInstanceLock } from './single_instance';

const aSecret = (): string => randomBytes(16).toString('hex');

test('of many starts at once one runs, and hears the arguments of all others', async () => {
  const secret = aSecret();
  const heard: string[][] = [];
  const starts = Array.from({ length: 8 }, (_, index) =>
    requestSingleInstanceLock('/data', secret, ['--x', `link ${index}`], (args) => heard.push(args)),
  );
  const locks = (await Promise.all(starts)).filter((lock) => lock !== undefined);
  expect(locks).toHaveLength(1);
  expect(heard).toHaveLength(7);
  expect(heard.every(([option, link]) => option === '--x' && link?.startsWith('link '))).toBe(true);
});

test('a start for another folder runs beside it', async () => {
  const secret = aSecret();
  expect(await requestSingleInstanceLock('/data', secret, [], () => undefined)).toBeDefined();
  expect(await requestSingleInstanceLock('/other', secret, [], () => undefined)).toBeDefined();
});
