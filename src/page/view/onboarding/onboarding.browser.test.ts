/*
 * Runs whole tours in a real browser against a store in memory and checks what a person would
 * meet: which step shows, what is remembered as seen, and who is told when the tour ends. Each
 * test starts its tour through one helper, which appends it to the body and waits until the first
 * step is drawn. Requests to quit go through the shared Events object, as another screen would
 * send them, and the confirm dialog is answered by the words on its buttons.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../css/index.css';
import { Events } from '../../base/halvoran/events';
import { MemoryStore } from '../../collection/memory_store';
import { Onboarding, type OnboardingOptions } from './onboarding';
import type { OnboardingBubble, OnboardingStep } from './records';

const key = 'WEBAPP_ONBOARDING_TEST';
const aBubble = (title: string, given: Partial<OnboardingBubble> = {}): OnboardingBubble => ({
  animationDataKey: 'onboardingMindMapIntro',
  colour: 'blue',
  title,
  contentPercent: { top: 38, width: 72, height: 56 },
  ...given,
});
const aStep = (title: string, given: Partial<OnboardingStep> = {}): OnboardingStep => ({
  bubbles: [aBubble(title)],
  ...given,
});
/**
 * The order of the keys is the order of the steps.
 */
const steps = { ONE: aStep('One'), TWO: aStep('Two'), THREE: aStep('Three') };

let store: MemoryStore;
let tour: Onboarding;
beforeEach(() => {
  store = new MemoryStore({});
});
afterEach(() => {
  // A tour that has already ended ignores a second remove, so tests may end theirs themselves.
  tour.remove();
  document.body.replaceChildren();
});

async function start(options: Partial<OnboardingOptions> = {}): Promise<void> {
  tour = new Onboarding({ entityManager: store, steps, seenInfoMessageKey: key, ...options });
  document.body.append(tour.render().el);
  // Even a step without delay is drawn by a timer, so nothing could be found on the page before
  // this.
  await nextTurn();
}
const nextTurn = (): Promise<void> => new Promise((done) => setTimeout(done, 5));
const titles = (): string[] => [...document.querySelectorAll('.onboarding-bubble h2')].map((el) => el.textContent);
const isMarked = (): boolean => document.body.classList.contains('onboarding-shown');
const seen = (): readonly string[] | undefined => store.user?.get('seenInfoMessages');
async function answer(text: string): Promise<void> {
  const buttons = [...document.querySelectorAll<HTMLElement>('.onboarding-quit-confirm button')];
  // If no button has this text, nothing is pressed and the wait below fails the test.
  buttons.find((button) => button.textContent.trim() === text)?.click();
  await vi.waitFor(() => expect(document.querySelector('.onboarding-quit-confirm')).toBeNull());
}

// Leaving marks a tour as seen only if it is neither replayed nor repeatable; a replay that was
// never seen before therefore leaves the list empty.
test.each<[string, boolean, Partial<OnboardingOptions>, { isShown: boolean; seenAfterQuit: string[] }]>([
  ['new', false, {}, { isShown: true, seenAfterQuit: [key] }],
  ['seen', true, {}, { isShown: false, seenAfterQuit: [key] }],
  ['replayed', true, { replaying: true }, { isShown: true, seenAfterQuit: [key] }],
  ['replayed before it was seen', false, { replaying: true }, { isShown: true, seenAfterQuit: [] }],
  ['repeatable', false, { repeatable: true }, { isShown: true, seenAfterQuit: [] }],
])('a %s tour', async (_name, wasSeen, options, expected) => {
  if (wasSeen) store.user?.set({ seenInfoMessages: [key] });
  const onRemove = vi.fn();
  await start({ ...options, onRemove, showBackdrop: true, ignoreQuitConfirm: true });
  // The mark on the body, the bubble and the backdrop must agree: all three there, or none of
  // them.
  expect([isMarked(), titles().length > 0, document.querySelector('.onboarding-backdrop') !== null]).toEqual(
    Array.from({ length: 3 }, () => expected.isShown),
  );
  // A tour that was seen removes itself while it renders, so its onRemove has already run here.
  expect(onRemove).toHaveBeenCalledTimes(expected.isShown ? 0 : 1);

  const proceed = vi.fn();
  Events.trigger('onboarding:quit', proceed);
  // A tour that has ended no longer listens, so nobody runs the callback.
  expect(proceed).toHaveBeenCalledTimes(expected.isShown ? 1 : 0);
  expect([seen(), isMarked(), document.querySelector('.onboarding-backdrop')]).toEqual([
    expected.seenAfterQuit,
    false,
    null,
  ]);
  expect(onRemove).toHaveBeenCalledOnce();
});

test('another screen waits until the person agrees to leave the tour', async () => {
  await start();
  const left = vi.fn();
  tour.on('event:onboarding:quit', left);
  const proceed = vi.fn();
  Events.trigger('onboarding:quit', proceed);
  await answer('No, continue');
  // Staying changes nothing: the step is still there and the tour is not remembered.
  expect([proceed.mock.calls.length, titles(), seen()]).toEqual([0, ['One'], []]);
  Events.trigger('onboarding:quit', () => expect.unreachable('a later wish replaces it'));
  // The second request takes the place of the first within the same question, so one dialog
  // remains and only this callback may run.
  Events.trigger('onboarding:quit', proceed);
  expect(document.querySelectorAll('.onboarding-quit-confirm')).toHaveLength(1);
  await answer('Yes, quit guide');
  expect([proceed.mock.calls.length, titles(), seen()]).toEqual([1, [], [key]]);
  // The event names the step at which the person left, although the tour is removed by then.
  expect(left).toHaveBeenCalledExactlyOnceWith(steps.ONE);
});

test('nobody is asked any longer about a tour that has gone with its screen', async () => {
  await start();
  const proceed = vi.fn();
  Events.trigger('onboarding:quit', proceed, () => expect.unreachable('there is nothing to stay in'));
  // Removing the tour closes the dialog without an answer. That counts as leaving, so the waiting
  // callback runs and the one for staying does not.
  tour.remove();
  await expect.poll(() => document.querySelector('.onboarding-quit-confirm')).toBeNull();
  expect(proceed).toHaveBeenCalledOnce();
});

test('steps follow one another, may be skipped or forced, and the last one stays until the tour counts as seen', async () => {
  await start();
  // Ignored, since TWO is the step after ONE and nothing forces THREE.
  tour.renderStep('THREE');
  await nextTurn();
  expect(titles()).toEqual(['One']);
  // Hiding keeps the current step id, which is why the next step is TWO and not ONE again.
  tour.hideCurrentStep();
  expect(titles()).toEqual([]);
  tour.renderNextStep();
  await nextTurn();
  expect(titles()).toEqual(['Two']);
  tour.renderStep('ONE', true);
  await nextTurn();
  // Moves the current id on to TWO without drawing, so ONE stays on screen and the next step will
  // be THREE.
  tour.skipNextStep();
  expect([titles(), tour.getCurrentStepId()]).toEqual([['One'], 'TWO']);
  tour.renderNextStep();
  await nextTurn();
  // There is no step after THREE and the tour is not yet seen, so it stays.
  tour.renderNextStep();
  await nextTurn();
  expect(titles()).toEqual(['Three']);
  tour.markAsSeen();
  // Now the same call ends the tour, because it counts as seen.
  tour.renderNextStep();
  expect(tour.isRemoved).toBe(true);
});

test('of two steps that are asked for only the later one is drawn, and none after the end', async () => {
  const drawn: string[] = [];
  const noted = (title: string, delay: number): OnboardingStep =>
    aStep(title, { delay, onRender: () => drawn.push(title) });
  await start({ steps: { ONE: noted('One', 0), TWO: noted('Two', 10), THREE: noted('Three', 10) } });
  tour.renderStep('TWO');
  // Forced, because TWO is still waiting for its delay and the current step is ONE. This request
  // drops the waiting one.
  tour.renderStep('THREE', true);
  await new Promise((done) => setTimeout(done, 40));
  expect(drawn).toEqual(['One', 'Three']);
  tour.renderStep('TWO', true);
  // Removed before the 10 milliseconds are over, so TWO must not be drawn afterwards.
  tour.remove();
  await new Promise((done) => setTimeout(done, 40));
  expect(drawn).toEqual(['One', 'Three']);
});

test('dots show the step, but for the last one', async () => {
  await start();
  const dots = (): string[] => [...document.querySelectorAll('.steps-indicator > i')].map((dot) => dot.className);
  const shown = [dots()];
  for (let step = 0; step < 2; step++) {
    tour.renderNextStep();
    await nextTurn();
    shown.push(dots());
  }
  // Three steps give two dots; on the third step the indicator is missing altogether.
  expect(shown).toEqual([['active', ''], ['', 'active'], []]);
});

test('the keyboard leads through the tour and out of it', async () => {
  const next = (): void => tour.renderNextStep();
  const button = { text: 'Next', onClick: next };
  await start({ steps: { ONE: { bubbles: [aBubble('One', { actionButtons: [button] })] }, TWO: aStep('Two') } });
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('Next'));
  // Works only if the bubble has put the focus on its button and lets the key's default action
  // through.
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(titles()).toEqual(['Two']));
  tour.renderStep('ONE', true);
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('Next'));
  // What the window's menu answers must reach it.
  const heard: string[] = [];
  const hear = ({ key }: KeyboardEvent): number => heard.push(key);
  window.addEventListener('keydown', hear);
  // The bubble keeps the letter to itself and lets F10 pass, so the window hears one key of the
  // two.
  await userEvent.keyboard('a{F10}');
  window.removeEventListener('keydown', hear);
  expect(heard).toEqual(['F10']);
  await userEvent.keyboard('{Escape}');
  expect(document.querySelector('.onboarding-quit-confirm')).not.toBeNull();
  await answer('Yes, quit guide');
});
