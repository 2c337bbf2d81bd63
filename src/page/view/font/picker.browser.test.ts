import '../../css/index.css';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MemoryStore } from '../../collection/memory_store';
import { FontPicker } from './picker';

let store: MemoryStore;
let picker: FontPicker;
const onSelect = vi.fn<() => void>();

function open(defaultFontFamily?: string): void {
  store = new MemoryStore({ _id: 'me', settings: { ...(defaultFontFamily && { defaultFontFamily }) } });
  document.body.innerHTML = '<div id="font">old</div>';
  picker = new FontPicker({ entityManager: store, elementId: 'font', onSelect });
}

const button = (): HTMLElement | null => document.querySelector('#font button');
const choose = (family: string): void => {
  button()?.click();
  const items = [...document.querySelectorAll<HTMLElement>('.font-families .menu-item')];
  items.find(({ textContent }) => textContent.trim() === family)?.click();
};
const written = (): unknown[] => store.updates.flatMap(({ patches }) => patches);
const patch = (value: string) => ({ op: 'UPDATE', path: '/settings/defaultFontFamily', value });

beforeEach(() => {
  vi.useFakeTimers();
  onSelect.mockReset();
});
afterEach(() => {
  picker.remove();
  vi.useRealTimers();
});

test('somebody without a choice sees the usual font, and choosing it changes nothing', () => {
  open();
  expect(document.getElementById('font')?.textContent.trim()).toBe('Open Sans');
  choose('Open Sans');
  vi.runAllTimers();
  expect([onSelect.mock.calls.length, written()]).toEqual([0, []]);
});

test('each choice is told first and then written, in order', () => {
  open('Lato');
  onSelect.mockImplementation(() => expect(written()).toEqual([]));
  choose('Lora');
  choose('Caveat');
  expect(button()?.textContent.trim()).toBe('Caveat');
  expect(button()?.querySelector('span')?.style.fontFamily).toMatch(/^"?Caveat"?,/);
  vi.runAllTimers();
  expect([onSelect.mock.calls.length, written()]).toEqual([2, [patch('Lora'), patch('Caveat')]]);
});

test('what another device chose is not written again, and a choice survives the end of the picker', () => {
  open();
  store.user?.set({ settings: { defaultFontFamily: 'Oswald' } });
  choose('Oswald');
  vi.runAllTimers();
  expect(written()).toEqual([]);
  choose('Nunito');
  picker.remove();
  expect(written()).toEqual([patch('Nunito')]);
});
