import { readFileSync, writeFileSync } from 'node:fs';
import type { Getters } from '../../shared/bridge/channels';
import type { Language } from '../../shared/bridge/values';
import type { Catalogue } from '../../shared/i18n/catalogue';
import { I18n, type Placeholders } from '../../shared/i18n/i18n';
import { generateLocalesData } from './catalogues';
import { findBestLocale, offeredLanguages } from './languages';

/** What the menu, the updates and the message boxes need of the translator. */
export interface Translator {
  getSingular(source: string, placeholders?: Placeholders): string;
}

export interface LocaleOptions {
  /** Holds one message file for each locale: `ko.po`. */
  catalogueFolder: string;
  /** Holds the id of the language that was chosen, and nothing else. */
  chosenLocaleFile: string;
  /** The system's languages, the preferred one first. */
  systemLanguages: readonly string[];
  languages?: readonly Language[];
  reportError: (text: string) => void;
}

/** The language of the program: the main process chooses and keeps it, and the page gets all catalogues from here. */
export class Locale implements Translator {
  readonly languages: readonly Language[];
  readonly #localesData: Readonly<Record<string, Catalogue>>;
  readonly #chosenLocaleFile: string;
  #translator: I18n;
  /** Never stored: true once a switch has reloaded the page. */
  #skipUserLanguageCheck = false;

  constructor(options: LocaleOptions) {
    this.languages = options.languages ?? offeredLanguages;
    this.#localesData = generateLocalesData(options.catalogueFolder, options.reportError);
    this.#chosenLocaleFile = options.chosenLocaleFile;
    const chosen = readText(options.chosenLocaleFile);
    this.#translator = this.#createTranslator(chosen || findBestLocale(this.languages, options.systemLanguages));
  }

  get locale(): string {
    return this.#translator.locale;
  }

  getSingular(source: string, placeholders?: Placeholders): string {
    return this.#translator.getSingular(source, placeholders);
  }

  /** The caller builds the menu anew and reloads the page. */
  switchLocale(locale: string): void {
    writeFileSync(this.#chosenLocaleFile, locale);
    this.#translator = this.#createTranslator(locale);
    this.#skipUserLanguageCheck = true;
  }

  /** What the page asks while it starts. */
  getPageValues(): Pick<Getters, 'get-locale' | 'get-locales-data' | 'get-languages' | 'get-skip-user-language-check'> {
    return {
      'get-locale': this.locale,
      'get-locales-data': this.#localesData,
      'get-languages': [...this.languages],
      'get-skip-user-language-check': this.#skipUserLanguageCheck,
    };
  }

  #createTranslator(locale: string): I18n {
    return new I18n({ locale, localesData: this.#localesData, languages: this.languages });
  }
}

/** Empty without such a file. */
function readText(path: string): string {
  try {
    return readFileSync(path, 'utf8').trim();
  } catch {
    return '';
  }
}
