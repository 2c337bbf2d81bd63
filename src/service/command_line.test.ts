import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { parseServiceLine } from './command_line';

test('an option that npm has kept starts no service on the usual data', () => {
  const fault = { fault: expect.stringContaining('npm run service "--" --data DIR') };
  expect(parseServiceLine(['/data'], '', { npm_config_data: 'true' })).toEqual(fault);
  expect(parseServiceLine([], '', { npm_config_port: '80' })).toEqual(fault);
  // The program with the window hands on its own surroundings.
  expect(parseServiceLine(['--with-parent'], '', { npm_config_port: '80' })).toMatchObject({ port: 0 });
});

test('data are kept outside the program’s own files, unless they lie there already', () => {
  const appFolder = mkdtempSync(join(tmpdir(), 'app-'));
  onTestFinished(() => rmSync(appFolder, { recursive: true }));
  const folderOf = (): unknown => parseServiceLine([], appFolder, {});
  expect(folderOf()).toEqual(expect.objectContaining({ dataFolder: expect.stringMatching(/Zuvo-service$/) }));
  mkdirSync(join(appFolder, '.cache/service'), { recursive: true });
  expect(folderOf()).toMatchObject({ dataFolder: join(appFolder, '.cache/service') });
});

test.each([
  'http://boards.example.org',
  'https://boards.example.org/team',
  'https://boards.example.org:99999',
  'https://boards.example.org:0',
])('the service does not start for others at %s', (address) =>
  expect(parseServiceLine(['--address', address], '', {})).toHaveProperty('fault'),
);
