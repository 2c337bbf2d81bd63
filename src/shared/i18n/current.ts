import { I18n } from './i18n';

/** The translator of this program; English sources until `useI18n` sets the person's language. */
export let i18n = new I18n({ locale: 'en', localesData: {}, languages: [{ locale: 'en', label: 'English' }] });

/** Called once, before anything is shown. */
export function useI18n(translator: I18n): void {
  i18n = translator;
}
