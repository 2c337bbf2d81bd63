/*
 * Checks the settings dialog against a store in memory whose updates list counts the writes.
 * open() draws a dialog and keeps it in the shared variable, where find(), pick() and valueOf()
 * look for their elements. The tests cover both ways of writing: each choice at once, or a single
 * setting that waits until the dialog closes.
 */
import { afterEach, expect, test } from 'vitest';
import { MemoryStore } from '../../collection/memory_store';
import { Settings, type SettingsOptions } from './settings';

let dialog: Settings;
afterEach(() => dialog.remove());

const ann = { _id: 'ann', fullname: 'Ann', createdAt: '2024-05-01T00:00:00.000Z' };
function open(options: Partial<SettingsOptions> = {}, store = new MemoryStore(ann)): MemoryStore {
  dialog = new Settings({ entityManager: store, ...options }).render();
  return store;
}
/**
 * Throws when the element is missing, so a renamed id fails here by name and not later as a
 * puzzling comparison.
 */
const find = (id: string): HTMLElement => {
  const element = dialog.el.querySelector<HTMLElement>(`#${id}`);
  if (!element) throw new Error(`There is no ${id}`);
  return element;
};
const pick = (id: string, value: string): void => {
  const select = find(id);
  if (select instanceof HTMLSelectElement) select.value = value;
  // Setting the value from code fires no event, so the change that a person would cause is sent by
  // hand.
  select.dispatchEvent(new Event('change', { bubbles: true }));
};
const valueOf = (id: string): string => {
  const select = find(id);
  return select instanceof HTMLSelectElement ? select.value : '';
};

test('somebody who never chose sees how it is', () => {
  open();
  // With nothing stored, archiving is off and reminders are on.
  expect([...dialog.el.querySelectorAll('.active')].map(({ id }) => id)).toEqual([
    'disable-auto-archive-tasks',
    'enable-create-default-date-reminders',
  ]);
  const ids = ['duration', 'type', 'all-day-duration', 'all-day-at-time-hour', 'all-day-at-time-minute'];
  expect(ids.map((id) => valueOf(`default-remind-before-${id}`))).toEqual(['10', 'MINUTES', '1', '9', '0']);
});

test('each choice is written at once, in its own form', () => {
  const { user, updates } = open();
  find('enable-auto-archive-tasks').click();
  pick('default-remind-before-duration', '30');
  pick('default-remind-before-type', 'HOURS');
  // Writes the hour together with the minute in force. The next pick changes only the minute and
  // must keep the 7, which works because each choice draws the dialog again at once.
  pick('default-remind-before-all-day-at-time-hour', '7');
  pick('default-remind-before-all-day-at-time-minute', '5');
  // One click and four picks make five writes, none of them gathered.
  expect(updates).toHaveLength(5);
  expect(user?.get('settings')).toEqual({
    autoArchiveTasks: true,
    defaultRemindBeforeDuration: 30,
    defaultRemindBeforeType: 'HOURS',
    defaultRemindBeforeAllDayAtTime: '07:05',
  });
  find('disable-create-default-date-reminders').click();
  // The details are hidden, not removed, while reminders are off.
  expect(dialog.el.querySelector<HTMLElement>('.default-remind-settings')?.hidden).toBe(true);
});

test('the default font and the job title are chosen here', () => {
  const { user } = open();
  dialog.el.querySelector<HTMLElement>('#default-font-picker button')?.click();
  // The font menu is looked for in the whole document, as it needn't lie within the dialog.
  const [, second] = document.querySelectorAll<HTMLElement>('.font-families [role^=menuitem]');
  second?.click();
  const title = find('job-title');
  if (title instanceof HTMLInputElement) title.value = ' Gardener ';
  // The dialog is closed from within the field.
  title.dispatchEvent(new Event('input', { bubbles: true }));
  // No change event was sent for the field, so only the closing can write what was typed, without
  // the spaces around it.
  dialog.close();
  dialog.remove();
  expect([user?.get('settings').defaultFontFamily, user?.get('jobTitle')]).toEqual([
    second?.textContent?.trim(),
    'Gardener',
  ]);
});

test.each(['.save-btn', '.close'])(
  'a single setting waits until %s, is written once and the dialog closes',
  (button) => {
    const { user, updates } = open({ settingsToShow: ['auto-archive'], initSingleSetting: true, useSaveButton: true });
    expect(dialog.el.querySelectorAll('.app-setting')).toHaveLength(1);
    find('enable-auto-archive-tasks').click();
    // The click has written nothing yet, while the button below already shows the choice.
    expect(updates).toHaveLength(0);
    expect(find('enable-auto-archive-tasks').className).toBe('active');
    dialog.el.querySelector<HTMLElement>(button)?.click();
    // Saving and closing take the same path, and the waiting choice is written once on either.
    expect(updates).toHaveLength(1);
    expect(user?.getSetting('autoArchiveTasks')).toBe(true);
    expect(dialog.modal.isOpen).toBe(false);
  },
);

test('where each choice is written at once, the save button only says so', () => {
  const { updates } = open({ settingsToShow: ['auto-archive'], useSaveButton: true });
  dialog.el.querySelector<HTMLElement>('.save-btn')?.click();
  // The button writes nothing and leaves the dialog open when there is nothing that waits.
  expect([updates.length, dialog.modal.isOpen]).toEqual([0, true]);
  expect(dialog.el.querySelector('.saved')?.textContent).toContain('Saved');
});

test('two settings at once can not wait together', () => {
  const settingsToShow = ['auto-archive', 'date-reminders'];
  // The constructor below throws before it yields a dialog, so this one gives the clean-up
  // something to remove.
  open();
  expect(() => new Settings({ entityManager: new MemoryStore(ann), settingsToShow, initSingleSetting: true })).toThrow(
    'If initSingleSetting is set, only 1 setting should be shown',
  );
});
