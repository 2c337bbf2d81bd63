import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AnimateImage } from '../image/animate';
import { focusInput, removeAllErrorsAndMessages, showFormMessage, showInputError } from './util';

let form: HTMLElement;
beforeEach(() => {
  form = document.createElement('form');
  form.innerHTML = `<div class="form-group"><input type="email" value="ann@example.org"></div>`;
  document.body.append(form);
});
afterEach(() => {
  form.remove();
  vi.restoreAllMocks();
});

it('shows messages as text in one list, and takes all away again', () => {
  const clean = form.innerHTML;
  const input = form.querySelector('input');
  showFormMessage(form, 'Not <b>this</b>', 'warning');
  showFormMessage(form, 'Sent', 'success');
  if (input) showInputError(input, 'Please enter an address');
  expect([...form.querySelectorAll('#messages > ul.warning > li')].map((line) => line.textContent)).toEqual([
    'Not <b>this</b>',
    'Sent',
  ]);
  expect(form.querySelectorAll('li > i')).toHaveLength(1);
  expect(form.querySelector('.form-group.has-error > .error-message')?.textContent).toBe('Please enter an address');
  removeAllErrorsAndMessages(form);
  expect(form.innerHTML).toBe(clean);
});

it('puts the caret behind the text', () => {
  focusInput(form);
  document.execCommand('insertText', false, '!');
  expect(form.querySelector('input')?.value).toBe('ann@example.org!');
});

it.each([
  [{ initialDelay: 500, framesPerSecond: 10, repeat: true }, [499, 1800, 2800], ['0px', '30px', '30px'], 0],
  [{ framesPerSecond: 10 }, [0, 850, 900], ['0px', '80px', '90px'], 1],
])('plays frames by the time that has gone', (options, times, positions, ends) => {
  let next: FrameRequestCallback | undefined;
  vi.spyOn(globalThis, 'requestAnimationFrame').mockImplementation((step) => {
    next = step;
    return 1;
  });
  const onEnd = vi.fn<() => void>();
  const animation = new AnimateImage({
    animationElement: form,
    totalFrames: 10,
    frameSize: 10,
    frameOrder: 'HORIZONTAL',
    onAnimationCompleteCallback: onEnd,
    ...options,
  });
  animation.startAnimation();
  next?.(1000);
  const seen = times.map((time) => {
    next?.(1000 + time);
    return form.style.backgroundPositionX;
  });
  expect([seen, onEnd.mock.calls.length, form.isConnected]).toEqual([positions, ends, !ends]);
});
