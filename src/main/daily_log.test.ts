/*
 * Tests DailyLog by the files it leaves in a temporary folder, which is made anew for each test.
 * The clock is handed in as a function, so a test can choose the day, and `flush` comes before
 * each look at the files.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DailyLog } from './daily_log';

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zuvo-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

test('each day has its file, and files older than five days go', () => {
  for (const name of ['2023-03-15.log', '2023-03-16.log', '2023-03-17.log', 'notes.log']) {
    writeFileSync(join(folder, name), '');
  }
  // Months count from 0, so this is 21 March: the file of the 16th is five days old and stays,
  // that of the 15th goes.
  let now = new Date(2023, 2, 21, 12);
  const log = new DailyLog(folder, () => now);
  log.info('first');
  log.flush();
  expect(readdirSync(folder)).toEqual(['2023-03-16.log', '2023-03-17.log', '2023-03-21.log', 'notes.log']);
  // One minute into the next day the same log starts a new file, and now the 16th goes as well.
  now = new Date(2023, 2, 22, 0, 1);
  log.error('second');
  log.flush();
  expect(readdirSync(folder)).toEqual(['2023-03-17.log', '2023-03-21.log', '2023-03-22.log', 'notes.log']);
  expect(readFileSync(join(folder, '2023-03-21.log'), 'utf8')).toMatch(/^\S+ info first\n$/);
});

test('a text of several lines can’t pass for several entries', () => {
  const log = new DailyLog(folder);
  log.info('page said:\n2023-03-21T00:00:00.000Z error forged');
  log.flush();
  const [file = ''] = readdirSync(folder);
  // The second line is indented by two spaces, so it can't look like the start of an entry.
  expect(readFileSync(join(folder, file), 'utf8')).toMatch(/said:\n {2}2023/);
});

test('that lines can’t be written is told once, until some could be', () => {
  const told = vi.spyOn(console, 'error').mockReturnValue();
  const log = new DailyLog(folder, () => new Date(2023, 2, 21, 12));
  const file = join(folder, '2023-03-21.log');
  const write = (): void => {
    log.info('some line');
    log.flush();
  };
  for (const outage of [1, 2]) {
    // A folder with the name of the log file makes each write fail.
    mkdirSync(file);
    for (const _ of [1, 2, 3]) write();
    expect(told).toHaveBeenCalledTimes(outage);
    rmSync(file, { recursive: true });
    // This write succeeds and ends the outage, so the next one is told again: one message after
    // the first round, two after the second.
    write();
    rmSync(file);
  }
  told.mockRestore();
});
