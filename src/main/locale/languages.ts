import type { Language } from '../../shared/bridge/values';

/** The languages on offer. One joins when its catalogue in the folder `locale` holds all texts of the program. */
export const offeredLanguages: readonly Language[] = [{ locale: 'en', label: 'English' }];

/** The offered locale for a list of wished ones, the dearest first: `pt-BR` is met by `pt_BR`, else by `pt`. */
export function findBestLocale(languages: readonly Language[], wishes: readonly string[]): string {
  for (const wish of wishes.map(normalise)) {
    const match =
      languages.find(({ locale }) => normalise(locale) === wish) ??
      languages.find(({ locale }) => getLanguagePart(locale) === getLanguagePart(wish));
    if (match) return match.locale;
  }
  return languages[0]?.locale ?? 'en';
}

function normalise(locale: string): string {
  return locale.replaceAll('_', '-').toLowerCase();
}

function getLanguagePart(locale: string): string | undefined {
  return normalise(locale).split('-')[0];
}
