import dayjs, { type Dayjs } from 'dayjs';
import advancedFormat from 'dayjs/plugin/advancedFormat.js';
import isoWeek from 'dayjs/plugin/isoWeek.js';
import utc from 'dayjs/plugin/utc.js';
import weekOfYear from 'dayjs/plugin/weekOfYear.js';
import type { Language } from '../bridge/values';
import type { Catalogue } from './catalogue';
import { corrections } from './english';
import { parsePluralRule, type PluralRule } from './plural_rule';

// Every token of the formats in use, and copies that keep the UTC mode of their original.
for (const plugin of [utc, isoWeek, weekOfYear, advancedFormat]) dayjs.extend(plugin);

export type Placeholders = Readonly<Record<string, string | number>>;

export interface I18nOptions {
  locale: string;
  /** The catalogues by locale; a locale without one shows the source texts. */
  localesData: Readonly<Record<string, Catalogue>>;
  languages: readonly Language[];
  skipUserLanguageCheck?: boolean;
  supportEmail?: string;
  /** Asks the main process for another language, which reloads the page. */
  switchLocale?: (locale: string) => void;
}

const tagPattern = /<\/?\w+(?:(?:\s+\w+(?:\s*=\s*(?:"[^"]*"|'[^']*'|[^'">\s]+))?)+\s*|\s*)\/?>/g;

/** Translates the texts of the program. The sources are English; what has no translation is shown as it is. */
export class I18n {
  readonly locale: string;
  readonly localesData: Readonly<Record<string, Catalogue>>;
  readonly languages: readonly Language[];
  readonly skipUserLanguageCheck: boolean;
  readonly supportEmail: string;
  readonly editorLocale: string;
  readonly editorSpellcheckLocale: string | false;
  readonly #messages: Readonly<Record<string, string[]>>;
  readonly #pluralRule: PluralRule | undefined;
  readonly #switchLocale: ((locale: string) => void) | undefined;

  constructor(options: I18nOptions) {
    this.locale = options.locale;
    this.localesData = options.localesData;
    this.languages = options.languages;
    this.skipUserLanguageCheck = options.skipUserLanguageCheck ?? false;
    this.supportEmail = options.supportEmail ?? '';
    this.#switchLocale = options.switchLocale;
    const catalogue = Object.hasOwn(this.localesData, this.locale) ? this.localesData[this.locale] : undefined;
    this.#messages = catalogue?.messages ?? {};
    this.#pluralRule = catalogue && parsePluralRule(catalogue.pluralForms);
    this.editorLocale = this.getEditorLocale();
    this.editorSpellcheckLocale = this.getEditorSpellcheckLocale();
  }

  /** Names in double braces, `{{name}}`, are filled with the placeholder's value as it is: the answer is text, not HTML. */
  getSingular(source: string, placeholders: Placeholders = {}): string {
    return fillPlaceholders(this.findSingular(source), placeholders);
  }

  /** The form belongs to the placeholder `count`, which is 1 when it is not given. */
  getPlural(singular: string, plural: string, placeholders: Placeholders = {}): string {
    return fillPlaceholders(this.findPlural(singular, plural, placeholders['count']), placeholders);
  }

  /** The translation with its placeholders still unfilled. */
  findSingular(source: string): string {
    return keepTags(this.#findForms(source)?.[0] ?? corrections.get(source), source);
  }

  findPlural(singular: string, plural: string, count: string | number = 1): string {
    const source = Number(count) === 1 ? singular : plural;
    return keepTags(this.#findForms(singular)?.[this.#pluralRule?.(Number(count)) ?? 0], source);
  }

  validateTextAndReplacePlaceholders(options: {
    text: string;
    originalText: string;
    placeholders: Placeholders;
  }): string {
    return fillPlaceholders(keepTags(options.text, options.originalText), options.placeholders);
  }

  setLocale(locale: string): void {
    if (locale !== this.locale) this.#switchLocale?.(locale);
  }

  getLocale(): string {
    return this.locale;
  }

  getLanguages(): readonly Language[] {
    return this.languages;
  }

  /** The path of the picture drawn for this language, when there is one: `images/start.png`, `images/start-ko.png`. */
  getImg(path: string, locales: readonly string[] = []): string {
    if (!locales.includes(this.locale)) return path;
    const nameStart = path.lastIndexOf('/') + 1;
    const point = path.indexOf('.', nameStart);
    const stemEnd = point < 0 ? path.length : point;
    return `${path.slice(0, stemEnd)}-${this.locale}${path.slice(stemEnd)}`;
  }

  /** A value in UTC mode shows its UTC day, everything else the local one. */
  formatDate(date: Dayjs | Date | string | number, format: string): string {
    const formats = this.#findLanguage(this.locale)?.dateFormats;
    const ownFormat = formats && Object.hasOwn(formats, format) ? formats[format] : undefined;
    return dayjs(date)
      .locale(dayjs.locale())
      .format(ownFormat ?? format);
  }

  getEditorLocale(locale: string = this.locale): string {
    return this.#findLanguage(locale)?.editorLocale ?? locale;
  }

  getEditorSpellcheckLocale(locale: string = this.locale): string | false {
    return this.#findLanguage(locale)?.editorSpellcheckLocale ?? false;
  }

  #findLanguage(locale: string): Language | undefined {
    return this.languages.find((language) => language.locale === locale);
  }

  #findForms(source: string): string[] | undefined {
    return Object.hasOwn(this.#messages, source) ? this.#messages[source] : undefined;
  }
}

/** A translation may never bring markup that its source does not have. */
function keepTags(text: string | undefined, source: string): string {
  if (text === undefined || text === '') return source;
  return listTags(text) === listTags(source) ? text : source;
}

function listTags(text: string): string {
  if (!text.includes('<')) return '';
  return (text.match(tagPattern) ?? []).toSorted().join('\n');
}

/** In one pass, so that a value holding `{{other}}` is shown as it is. */
function fillPlaceholders(text: string, placeholders: Placeholders): string {
  if (!text.includes('{{')) return text;
  return text.replaceAll(/\{\{([^{}]+)\}\}/g, (whole, name: string) =>
    Object.hasOwn(placeholders, name) ? String(placeholders[name]) : whole,
  );
}
