/*
 * Covers I18n through small Polish catalogues built for each test: which text is chosen, how
 * placeholders are filled, and what is shown when a translation, picture or locale is absent.
 * Plural rules are also parsed directly, to see that malformed ones throw. Dates are checked for
 * the language's own format and for staying in UTC mode.
 */
import dayjs from 'dayjs';
import { describe, expect, test, vi } from 'vitest';
import { I18n } from './i18n';
import { parsePluralRule } from './plural_rule';

/**
 * Three forms. 22 ends in 2 and lies above 14, so it takes form 1; 12 ends in 2 as well but falls
 * between 12 and 14, so it takes form 2.
 */
const pluralForms = 'nplurals=3; plural=(n==1 ? 0 : n%10>=2 && n%10<=4 && (n%100<12 || n%100>14) ? 1 : 2);';

function translatorOf(messages: Record<string, string[]>): I18n {
  return new I18n({
    locale: 'pl',
    localesData: { pl: { pluralForms, messages } },
    languages: [{ locale: 'pl', label: 'Polski', dateFormats: { 'D MMM YYYY': 'YYYY.MM.DD' }, editorLocale: 'pl_PL' }],
  });
}

test.each([
  ['keeps the source when a tag differs', '<b>{{name}}</b> left', '<strong>{{name}}</strong> gone', '<b>Ann</b> left'],
  ['takes the same tags in another order', '<b>{{name}}</b> <br/>', '<br/> <b>{{name}}</b>', '<br/> <b>Ann</b>'],
  [
    'keeps the source when an attribute differs',
    '<a href="{{url}}">x</a>',
    '<a href="evil">x</a>',
    '<a href="{{url}}">x</a>',
  ],
  ['leaves unknown placeholders', '{{name}} and {{other}}', '{{other}}, {{name}}', '{{other}}, Ann'],
  ['takes a bare less-than sign for text', '1 < 2', '2 > 1', '2 > 1'],
])('a translation %s', (_behaviour, source, translation, shown) => {
  // Tags are compared before the placeholders are filled, so `{{url}}` in an attribute has to
  // match letter for letter. No url is given here, which is why it stays visible.
  expect(translatorOf({ [source]: [translation] }).getSingular(source, { name: 'Ann' })).toBe(shown);
});

test('a value is put in as it is, even when it looks like a placeholder or a pattern', () => {
  const i18n = translatorOf({});
  // Filling is one pass with a replacer function: the `{{b}}` that came in as a value isn't filled
  // again, and `$&` isn't expanded.
  expect(i18n.getSingular('{{a}} {{b}}', { a: '{{b}}', b: "$& <i>$'</i>" })).toBe("{{b}} $& <i>$'</i>");
});

describe('plural texts', () => {
  test.each([
    [1, '1 zadanie'],
    ['1', '1 zadanie'],
    [3, '3 zadania'],
    [12, '12 zadań'],
    [22, '22 zadania'],
  ])('follow the rule of the language for %s', (count, shown) => {
    const i18n = translatorOf({ '{{count}} task': ['{{count}} zadanie', '{{count}} zadania', '{{count}} zadań'] });
    // The forms are looked up under the singular source alone; the plural source serves only as
    // the fallback and for comparing tags.
    expect(i18n.getPlural('{{count}} task', '{{count}} tasks', { count })).toBe(shown);
  });

  test('follow the English rule without a translation', () => {
    const i18n = translatorOf({});
    expect(i18n.getPlural('{{count}} task', '{{count}} tasks', { count: 3 })).toBe('3 tasks');
    // Without a count the number is taken as 1, hence the singular.
    expect(i18n.getPlural('a task', 'tasks')).toBe('a task');
  });

  test.each(['nplurals=2; plural=alert(1);', 'nplurals=2; plural=(n;', 'plural=n', 'nplurals=2; plural=n n;'])(
    'refuse the rule "%s"',
    (rule) => {
      expect(() => parsePluralRule(rule)).toThrow('plural rule');
    },
  );
});

test('dates use the format of the language and keep their mode', () => {
  const i18n = translatorOf({});
  // In zones ahead of UTC this moment already belongs to 22 March, so a copy that lost the UTC
  // mode would show the wrong day there.
  const lateUtcDay = dayjs.utc('2023-03-21T23:30:00.000Z').utcOffset(0);
  expect(i18n.formatDate(lateUtcDay, 'D MMM YYYY')).toBe('2023.03.21');
  expect(i18n.formatDate(dayjs.utc('2023-03-21T23:30:00.000Z'), 'ddd Do HH:mm')).toBe('Tue 21st 23:30');
  // 1 January 2023 is a Sunday and opens week 1 here; by ISO weeks it would still be week 52.
  expect(i18n.formatDate(dayjs.utc('2023-01-01'), 'ww')).toBe('01');
});

test('pictures and editor locales fall back to what is there', () => {
  const i18n = translatorOf({});
  // The locale goes before the first point after the last slash, so the point in the folder
  // `start.d` doesn't count and `.min.png` stays whole.
  expect(i18n.getImg('images/start.d/start.min.png', ['pl'])).toBe('images/start.d/start-pl.min.png');
  expect(i18n.getImg('images/start.png', ['ko'])).toBe('images/start.png');
  // `ko` isn't among the languages, so its own code is the answer.
  expect([i18n.editorLocale, i18n.getEditorLocale('ko')]).toEqual(['pl_PL', 'ko']);
  expect(i18n.editorSpellcheckLocale).toBe(false);
});

test('only another locale asks for a switch', () => {
  const switchLocale = vi.fn<(locale: string) => void>();
  const i18n = new I18n({ locale: 'en', localesData: {}, languages: [], switchLocale });
  i18n.setLocale('en');
  i18n.setLocale('ko');
  expect(switchLocale.mock.calls).toEqual([['ko']]);
});
