/*
 * Drives the store of the host bridge from a real page and checks what survives a kill, a reload
 * and a new start, and how a long result arrives. Each test has a fresh user data folder, and a
 * second program started on the same folder shows what was really kept. Functions given to
 * `evaluate` run in the page, so they use only `hostBridge` and their own values, and what they
 * return is copied back.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { HostBridge } from '../src/shared/bridge/host_bridge';
import type { StorePart } from '../src/shared/bridge/values';
import { createFolder, removeFolder, startProgram } from './program';

// Of the page, where the functions given to `evaluate` run.
declare const hostBridge: HostBridge;

let userDataFolder: string;

beforeEach(() => {
  userDataFolder = createFolder();
});
afterEach(() => removeFolder(userDataFolder));

/** The numbers of all stored documents. */
function readNumbers(page: Page): Promise<unknown[]> {
  return page.evaluate(
    () =>
      new Promise<unknown[]>((resolve, reject) => {
        // The load is not waited for; the search is sent right behind it. Whichever fails first
        // rejects the promise, and later calls change nothing.
        hostBridge.storeLoad('TRIAL', (failure) => failure && reject(failure));
        hostBridge.storeFind('TRIAL', {}, (failure, documents = []) =>
          failure ? reject(failure) : resolve(documents.map((document) => document['n'])),
        );
      }),
  );
}

test('every confirmed write is there after the program was killed', async () => {
  const first = await startProgram({ userDataFolder });
  const confirmed: number[] = [];
  // The confirmations are gathered on this side through the console, so they outlast the killed
  // program.
  first.page.on('console', (message) => {
    const number = /^confirmed (\d+)$/.exec(message.text())?.[1];
    if (number !== undefined) confirmed.push(Number(number));
  });
  await first.page.evaluate(() => {
    hostBridge.storeLoad('TRIAL', () => {});
    let next = 0;
    function write(): void {
      const n = next++;
      // The next write starts only in the callback, so each of the 20 lines has one write under
      // way. A failed one is not reported, but its line goes on.
      hostBridge.storeInsert('TRIAL', { n, text: 'x'.repeat(2000) }, (failure) => {
        if (!failure) console.log(`confirmed ${n}`);
        write();
      });
    }
    for (let line = 0; line < 20; line++) write();
  });
  // The lines never stop, so the kill falls among writes that are still under way.
  while (confirmed.length < 500) await wait(10);
  await first.end('SIGKILL');

  const second = await startProgram({ userDataFolder });
  const stored = new Set(await readNumbers(second.page));
  await second.end();
  // Writes without a confirmation may be stored or not. Only a confirmed one that is missing
  // counts.
  expect(confirmed.filter((number) => !stored.has(number))).toEqual([]);
});

test('a chosen language reloads the page after the writes sent before it, and stays', async () => {
  const first = await startProgram({ userDataFolder });
  await first.page.evaluate(() => {
    hostBridge.storeLoad('TRIAL', () => {});
    // Nothing is awaited here, so the language change is sent while the writes may still be under
    // way.
    for (let n = 0; n < 500; n++) hostBridge.storeInsert('TRIAL', { n, text: 'x'.repeat(2000) }, () => {});
    hostBridge.setLocale('ko');
  });
  await first.page.waitForFunction(() => hostBridge.getLocale() === 'ko');
  // The second value is true only after the reload that the choice caused; the next start gives
  // false.
  const readLocale = (): [string, boolean] => [hostBridge.getLocale(), hostBridge.getSkipUserLanguageCheck()];
  expect(await first.page.evaluate(readLocale)).toEqual(['ko', true]);
  expect(await readNumbers(first.page)).toHaveLength(500);
  expect(await first.end()).toBe(0);

  const second = await startProgram({ userDataFolder });
  expect(await second.page.evaluate(readLocale)).toEqual(['ko', false]);
  await second.end();
});

test('a page reads a long store part by part, and has what it can not wait for at once', async () => {
  const program = await startProgram({ userDataFolder });
  const read = await program.page.evaluate(async () => {
    // An `ü` takes two bytes in UTF-8, so the texts come to about 5 MB, enough for several parts.
    const documents = Array.from({ length: 500 }, (_, n) => ({ n, text: 'ü'.repeat(5000) }));
    const parts = await new Promise<StorePart[]>((resolve) => {
      hostBridge.storeLoad('TRIAL', () => {});
      hostBridge.storeInsert('TRIAL', documents, () => {});
      hostBridge.storeRead('TRIAL', (_failure, result = []) => resolve(result));
    });
    // Three cases meet in the loop below: the first part has arrived, the second is on its way,
    // and the others were never asked for. `read` has to give the documents of each at once. This
    // is why the test wants more than two parts.
    await parts[0]?.arrived();
    const isUnderWay = parts[1]?.arrived();
    const numbers = parts.map((part) => part.read().map(({ n }) => n));
    await isUnderWay;
    return numbers;
  });
  await program.end();
  expect(read.length).toBeGreaterThan(2);
  expect(read.flat()).toEqual(Array.from({ length: 500 }, (_, n) => n));
});
