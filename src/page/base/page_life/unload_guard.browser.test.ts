/*
 * Sends cancelable `beforeunload` events to the window and reads from the returned boolean whether
 * the listener has prevented the leaving.
 */
import { expect, onTestFinished, test } from 'vitest';
import { Events } from '../halvoran/events';
import { tellOnScreen } from '../on_screen';
import { warnOfUnsent } from './unload_guard';

test('a browser tab asks before it goes with a sketch or unsent changes, those that its closing writes among them', () => {
  let unsent = 0;
  const mayLeave = (): boolean => dispatchEvent(new Event('beforeunload', { cancelable: true }));
  onTestFinished(warnOfUnsent(() => unsent > 0));
  expect(mayLeave()).toBe(true);
  tellOnScreen({ unsavedSketch: document.body });
  expect(mayLeave()).toBe(false);
  tellOnScreen();
  // Nothing is unsent until the handler itself raises this event, so it has to do that before it
  // asks `hasUnsent`.
  Events.once('app:closing', () => unsent++);
  expect(mayLeave()).toBe(false);
});
