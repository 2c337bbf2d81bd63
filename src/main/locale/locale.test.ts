import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { I18n } from '../../shared/i18n/i18n';
import { Menu } from '../menu/menu';
import { findBestLocale } from './languages';
import { Locale } from './locale';

const languages = ['en', 'de', 'pt_BR'].map((locale) => ({ locale, label: locale }));
const german = `msgid ""
msgstr ""
"Content-Type: text/plain; charset=UTF-8\\n"
"Plural-Forms: nplurals=2; plural=(n != 1);\\n"

msgid "Undo"
msgstr "Rückgängig"

#, fuzzy
msgid "Redo"
msgstr "Erneut?"

msgid "{{count}} task"
msgid_plural "{{count}} tasks"
msgstr[0] "{{count}} Aufgabe"
msgstr[1] "{{count}} Aufgaben"
`;

let folder: string;
const faults: string[] = [];

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'locale-'));
  faults.length = 0;
  writeFileSync(join(folder, 'de.po'), german);
  writeFileSync(join(folder, 'xx.po'), german.replace('(n != 1)', 'process.exit()'));
});
afterEach(() => rmSync(folder, { recursive: true }));

function createLocale(systemLanguages: string[]): Locale {
  return new Locale({
    catalogueFolder: folder,
    chosenLocaleFile: join(folder, 'locale'),
    systemLanguages,
    languages,
    reportError: (text) => faults.push(text),
  });
}

test.each([
  [['de-AT', 'en'], 'de'],
  [['pt-BR'], 'pt_BR'],
  [['pt-PT'], 'pt_BR'],
  [['ja', 'de'], 'de'],
  [['ja'], 'en'],
  [[], 'en'],
])('a system that prefers %s starts in %s', (wishes, locale) => {
  expect(findBestLocale(languages, wishes)).toBe(locale);
});

test('a chosen language is stored, goes before that of the system, and translates the menu at once', () => {
  const locale = createLocale(['en']);
  const labels: (string | undefined)[] = [];
  const menu = new Menu(
    { setApplicationMenu: () => void labels.push(menu.getMenuItem('undo')?.label) },
    { name: 'Zuvo', isProduction: true, checkForUpdates: undefined },
  );
  menu.init(locale);
  locale.switchLocale('de');
  menu.init(locale);
  expect(labels).toEqual(['Undo', 'Rückgängig']);
  expect(menu.getMenuItem('edit')).toBeUndefined();
  expect(readFileSync(join(folder, 'locale'), 'utf8')).toBe('de');
  expect(locale.getPageValues()['get-skip-user-language-check']).toBe(true);

  const later = createLocale(['pt-BR']);
  expect([later.locale, later.getPageValues()['get-skip-user-language-check']]).toEqual(['de', false]);
});

test('the page translates with the catalogue it is given', () => {
  const values = createLocale(['de']).getPageValues();
  const page = new I18n({ locale: values['get-locale'], localesData: values['get-locales-data'], languages });
  expect(page.getPlural('{{count}} task', '{{count}} tasks', { count: 2 })).toBe('2 Aufgaben');
  expect(page.getSingular('Redo')).toBe('Redo');
});

test('a broken catalogue is reported and leaves the others alone', () => {
  expect(Object.keys(createLocale([]).getPageValues()['get-locales-data'])).toEqual(['de']);
  expect(faults).toEqual([expect.stringContaining('xx.po')]);
});
