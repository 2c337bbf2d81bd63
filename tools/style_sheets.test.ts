import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';

const page = join(import.meta.dirname, '../src/page');

// With one such rule anywhere, the browser looks through all that is on a drawing each time it is moved.
test('no style sheet asks for the attribute "style"', () => {
  const sheets = readdirSync(page, { recursive: true, encoding: 'utf8' }).filter((name) => name.endsWith('.css'));
  expect(sheets).toContain(join('css', 'index.css'));
  expect(sheets.filter((name) => readFileSync(join(page, name), 'utf8').includes('[style'))).toEqual([]);
});
