import { afterEach, expect, test, vi } from 'vitest';
import '../../css/index.css';
import { Events } from '../../base/halvoran/events';
import { MemoryStore } from '../../collection/memory_store';
import { Header } from './header';

const appView = { regions: { subHeader: document.createElement('div') } };
const header = new Header({ appView, entityManager: new MemoryStore({}) });
const dialogs = (): NodeListOf<HTMLElement> => document.querySelectorAll('#modal-navigation-mode');
afterEach(() => header.remove());

test('whoever asks for the navigation mode gets one dialog, which goes when it is closed', async () => {
  Events.trigger('navigation-mode:show');
  Events.trigger('navigation-mode:show');
  expect(dialogs()).toHaveLength(1);
  dialogs()[0]?.querySelector<HTMLElement>('.close')?.click();
  await vi.waitFor(() => expect(header.hasView('navigation-settings')).toBe(false));
  expect(dialogs()).toHaveLength(0);
});
