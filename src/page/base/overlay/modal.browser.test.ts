/*
 * Drives dialogs in a real browser by key, click and focus call, and checks who holds the focus,
 * what the promise of `openDialog` answers and whether a dialog counts as open. One button stays
 * in the body throughout as the screen behind, and tests focus it first where the way back
 * matters. Dialogs still open when a test ends are taken away after it, so that none lies on top
 * in the next.
 */
import { html, type TemplateResult } from 'lit-html';
import { afterEach, describe, expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Dialog, openDialog } from './dialog';
import { dialogs, hasOpenDialogs } from './modal';
import '../../css/index.css';

/**
 * Its Tab order is the close button, the input, Ok. The focus still starts in the input, because
 * `focusFirst` prefers a field to what stands before it.
 */
class Question extends Dialog<{ answer: string }> {
  protected override template(): TemplateResult {
    return html`<div class="modal">
      <h2>Name the board</h2>
      <button class="close" title="Close"></button>
      <input />
      <button class="ok" @click=${() => this.close({ answer: 'ok' })}>Ok</button>
    </div>`;
  }
}
const opener = document.createElement('button');
opener.textContent = 'Open';
document.body.append(opener);

const open: Question[] = [];
/**
 * Hands out the promise without waiting for it: it settles only when the dialog has ended, and the
 * test has to act before that.
 */
const ask = (options = {}): { question: Question; closed: Promise<unknown> } => {
  const question = new Question(options);
  open.push(question);
  return { question, closed: openDialog(question) };
};
// `splice(0)` empties the list while handing over its content, so no question is removed again
// after a later test.
afterEach(() => open.splice(0).forEach((question) => question.remove()));
const focused = (): string | undefined => document.activeElement?.tagName;

describe('a dialog', () => {
  it('takes the focus, keeps it going round, and gives it back with the answer', async () => {
    opener.focus();
    const { closed } = ask();
    expect([focused(), document.body.classList.contains('modal-open')]).toEqual(['INPUT', true]);
    // From the input the browser itself goes on to Ok; there `turnTabAround` leaps to the close
    // button, and the third Tab reaches the input again.
    await userEvent.keyboard('{Tab}{Tab}{Tab}');
    expect(focused()).toBe('INPUT');
    opener.focus();
    expect(focused()).toBe('INPUT');
    await page.getByRole('button', { name: 'Ok' }).click();
    expect(await closed).toEqual({ answer: 'ok' });
    expect([document.activeElement, document.querySelector('.modal')]).toEqual([opener, null]);
    expect(document.body.classList.contains('modal-open')).toBe(false);
  });

  it('keeps the focus in the same field when the screen behind asks for it', () => {
    const { question } = ask();
    // Ok and not the input, which `focusFirst` would choose as well: only so does the check tell
    // giving back the former place from starting anew.
    const second = question.el.querySelector<HTMLElement>('.ok');
    second?.focus();
    opener.focus();
    expect(document.activeElement).toBe(second);
  });

  it('lets keys into a film, and back out of it', async () => {
    const { question } = ask();
    const film = '<iframe title="Film" srcdoc="<button>Play</button>"></iframe>';
    question.el.querySelector('.modal')?.insertAdjacentHTML('beforeend', film);
    // The button within the frame exists only once the frame has loaded.
    await new Promise((done) => question.el.querySelector('iframe')?.addEventListener('load', done));
    question.el.querySelector<HTMLElement>('.ok')?.focus();
    await userEvent.keyboard('{Tab}');
    expect(focused()).toBe('IFRAME');
    opener.focus();
    // Ok had the focus before the film, yet the input is expected: out of a frame the dialog gets
    // no former element to go back to, and falls back on `focusFirst`.
    expect(focused()).toBe('INPUT');
  });

  it('keeps its first answer while it fades away', async () => {
    const { question, closed } = ask();
    // The second call meets a dialog that is fading, for which `hide` answers true as well; its
    // missing answer must not replace the first.
    expect([question.close({ answer: 'ok' }), question.close()]).toEqual([true, true]);
    expect(await closed).toEqual({ answer: 'ok' });
  });

  it('keeps the focus going round when it ends with a choice', async () => {
    const { question } = ask();
    // Tab reaches only the checked one of a group. It therefore is the last stop, though another
    // radio button follows it; were that one counted, Tab would leave the dialog here.
    const choices = '<input type="radio" name="a" checked><input type="radio" name="a">';
    question.el.querySelector('.modal')?.insertAdjacentHTML('beforeend', choices);
    question.el.querySelector<HTMLElement>('[type="radio"]')?.focus();
    const first = question.el.querySelector('input, button');
    await userEvent.keyboard('{Tab}');
    expect(document.activeElement).toBe(first);
  });

  it('closes by Escape from the top, and not while a listener refuses', async () => {
    let closings = 0;
    const count = (): void => {
      closings++;
    };
    dialogs.on('allClosed', count);
    const lower = ask();
    const upper = ask();
    await userEvent.keyboard('{Escape}');
    expect(await upper.closed).toBeUndefined();
    // The last argument marks whose listener this is, so that `off` can remove it further down
    // without having the function.
    lower.question.modal.on('hide', (request) => request.refuse(), lower);
    await userEvent.keyboard('{Escape}');
    expect([lower.question.modal.isOpen, closings]).toEqual([true, 0]);
    lower.question.modal.off('hide', undefined, lower);
    await userEvent.keyboard('{Escape}');
    await lower.closed;
    dialogs.off('allClosed', count);
    expect([hasOpenDialogs(), closings]).toEqual([false, 1]);
  });

  it('closes by a click beside it, unless it is static', async () => {
    const fixed = ask({ isStatic: true });
    await userEvent.click(fixed.question.el, { position: { x: 2, y: 2 } });
    expect(fixed.question.modal.isOpen).toBe(true);
    fixed.question.remove();
    expect(await fixed.closed).toBeUndefined();
    const free = ask();
    // With this padding the box begins 24 pixels from the corner, so a press at 2, 2 hits the
    // backdrop itself, the one target that closes.
    free.question.el.style.cssText = 'position:fixed;inset:0;padding:24px';
    await userEvent.click(free.question.el, { position: { x: 2, y: 2 } });
    expect(await free.closed).toBeUndefined();
  });

  it('is answered once, however often Enter is pressed', async () => {
    // With nothing focused before, there is no place to give the focus back to. Ok must lose it
    // all the same while it fades, or the second Enter would press it again.
    opener.blur();
    const { question, closed } = ask({ focus: '.ok' });
    let answers = 0;
    question.el.querySelector('.ok')?.addEventListener('click', () => answers++);
    await userEvent.keyboard('{Enter}{Enter}');
    await closed;
    expect(answers).toBe(1);
  });

  it('leaves it to the shell where the focus goes on the screen as a whole', () => {
    // A `main` takes the focus from a script only with a `tabIndex`. `rememberFocus` passes over
    // it on the way back, which leaves the body.
    const screen = Object.assign(document.createElement('main'), { tabIndex: -1 });
    document.body.append(screen);
    screen.focus();
    const { question } = ask();
    expect(focused()).toBe('INPUT');
    question.remove();
    expect(focused()).toBe('BODY');
    screen.remove();
  });

  it('gives the focus back past a dialog that has gone before', async () => {
    opener.focus();
    const lower = ask();
    const upper = ask();
    // The upper dialog had the focus from the input of this one. As this one ends, it hands on its
    // own origin, the opener; otherwise the upper would later turn to a field that has left the
    // page.
    lower.question.close();
    await lower.closed;
    upper.question.close();
    await upper.closed;
    expect(document.activeElement).toBe(opener);
  });
});
