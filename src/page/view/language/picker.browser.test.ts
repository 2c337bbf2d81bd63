/*
 * Checks the language picker in a browser page, with the storage and the switching of the locale
 * replaced by mocks. Each test makes its own picker through aPicker, and afterEach removes it and
 * brings back the i18n from before.
 */
import '../../css/index.css';
import { afterEach, beforeEach, expect, it, type MockInstance, vi } from 'vitest';
import { i18n, useI18n } from '../../../shared/i18n/current';
import { I18n } from '../../../shared/i18n/i18n';
import type { EntityStore } from '../../collection/entities';
import { DocStore } from '../../sync/storage/doc_store';
import { Picker, type PickerOptions } from './picker';

const languages = [
  { locale: 'en', label: 'English' },
  { locale: 'de', label: 'Deutsch' },
];
const before = i18n;
const switchLocale = vi.fn<(locale: string) => void>();
let picker: Picker;
let store: MockInstance<typeof DocStore.set>;

/**
 * The i18n is set first, as the picker draws its label while it is constructed. The word "old" is
 * there to be replaced.
 */
function aPicker(locale: string, options: Partial<PickerOptions> = {}): void {
  useI18n(new I18n({ locale, localesData: {}, languages, switchLocale }));
  document.body.innerHTML = '<div id="language-picker-wrapper">old</div>';
  picker = new Picker({ elementId: 'language-picker-wrapper', languages, ...options });
}
const toggle = (): HTMLElement | null => document.querySelector('#language-picker-wrapper button');
const choose = (locale: string): void => {
  toggle()?.click();
  document.querySelector<HTMLElement>(`[data-locale="${locale}"]`)?.click();
};

beforeEach(() => {
  store = vi.spyOn(DocStore, 'set').mockResolvedValue();
});
afterEach(() => {
  picker.remove();
  useI18n(before);
  vi.restoreAllMocks();
  switchLocale.mockReset();
});

// "ko" is not in languages, so the label falls back to the first entry.
it('shows the present language, or the first one when that is not on offer', () => {
  aPicker('de');
  expect(document.querySelector('#language-picker-wrapper')?.textContent?.trim()).toBe('Deutsch');
  aPicker('ko');
  expect([toggle()?.textContent?.trim(), toggle()?.title]).toEqual(['English', 'English']);
});

it('keeps the choice, then switches, and tells the service for whoever is signed in', async () => {
  const queueCustomMessage = vi.fn<EntityStore['queueCustomMessage']>();
  // Empty, because the picker only looks whether there is a user.
  const user = {} as NonNullable<EntityStore['user']>;
  aPicker('en', { entityManager: { user, queueCustomMessage } });
  choose('de');
  // Right after the click the choice is still being stored, and the switch waits for that.
  expect(switchLocale).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(switchLocale.mock.calls).toEqual([['de']]));
  expect(store.mock.calls).toEqual([['locale', 'de']]);
  expect(queueCustomMessage.mock.calls).toEqual([[{ messageType: 'UPDATE_USER_LANGUAGE', data: { language: 'de' } }]]);
  expect(document.querySelector('.languages-dropdown')).toBeNull();
});

it('switches nothing for the present language, and ends its open list with itself', async () => {
  aPicker('en', { dropup: true });
  choose('en');
  // The choice is stored even when it is the present language.
  await vi.waitFor(() => expect(store).toHaveBeenCalled());
  expect(switchLocale).not.toHaveBeenCalled();
  toggle()?.click();
  // Removed with the list still open, which has to go along.
  picker.remove();
  expect(document.querySelector('.languages-dropdown')).toBeNull();
});
