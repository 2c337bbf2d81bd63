/*
 * Opens menus, popovers, bare popups and dialogs in a real browser and checks their focus, their
 * place, what closes them and what quick repeated presses do. A test usually gets its opener from
 * `aButton`, acts by mouse, finger or key, and then reads the document. Open popups and the list
 * `chosen` outlive a single test: the first are closed after each one, the second is emptied only
 * where a test needs it. Tests about quick presses replace the time stamp of events, so that the
 * speed of the machine does not decide them.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Dialog, openDialog } from '../base/overlay/dialog';
import { addLayer, isInside } from '../base/overlay/layers';
import '../css/index.css';
import { middleOf, TestFingers, TestMouse } from './drag/test_mouse';
import { openMenu } from './menu';
import { closePopups, openPopover, openPopup } from './popover';
import { ignoreSurplusPresses } from './surplus_presses';

class Question extends Dialog {
  protected override template(): TemplateResult {
    return html`<div class="modal"><button @click=${() => this.close()}>Yes</button></div>`;
  }
}
/**
 * The handler gets the button itself, so a function that takes an anchor can be passed as it is.
 * `parent` lets a button lie within a popover's content.
 */
const aButton = (onClick: (button: HTMLElement) => void, parent: Element = document.body): HTMLElement => {
  const button = document.createElement('button');
  button.textContent = 'Open';
  button.addEventListener('click', () => onClick(button));
  parent.append(button);
  return button;
};
afterEach(async () => {
  // Comes before the body is emptied, so that each popup ends in order, with its listeners and its
  // layer taken away, while its opener is still on the page.
  closePopups();
  document.body.replaceChildren();
  // The next test begins with a press of its own.
  await userEvent.keyboard('{Shift}');
});
/**
 * With nothing focused the active element is the body, and this answers with the text of the whole
 * page.
 */
const focused = (): string | undefined => document.activeElement?.textContent.trim();
const chosen: string[] = [];
const entry = (label: string, more = {}): { label: string; run: () => void } => ({
  label,
  // The focus is read at the moment the entry runs, which shows whether the menu had given it back
  // by then.
  run: () => chosen.push(`${label}, focus on ${focused()}`),
  ...more,
});

describe('a menu', () => {
  const open = (button: HTMLElement): void => {
    openMenu(button, [entry('Copy'), 'divider', entry('Paste', { isDisabled: true }), entry('Cut'), entry('Delete')]);
  };

  it('is steered by arrows and letters, and gives the focus back before it acts', async () => {
    const button = aButton(open);
    await userEvent.click(button);
    const path = [focused()];
    // From Copy, up goes round to Delete and down comes back to Copy. The letter c leads on to the
    // next entry that begins with it, Cut. End and Home go to Delete and Copy, and from there cu
    // finds Cut again.
    for (const key of ['{ArrowUp}', '{ArrowDown}', 'c', '{End}', '{Home}', 'cu']) {
      await userEvent.keyboard(key);
      path.push(focused());
      // Keeps this c apart from the later letters: if they were still collected together, they
      // would read ccu and fit no entry.
      if (key === 'c') await new Promise((done) => setTimeout(done, 750));
    }
    expect(path).toEqual(['Copy', 'Delete', 'Copy', 'Cut', 'Delete', 'Copy', 'Cut']);
    await userEvent.keyboard('{Enter}');
    expect([chosen, button.ariaExpanded, document.querySelector('.dropdown-menu')]).toEqual([
      ['Cut, focus on Open'],
      'false',
      null,
    ]);
  });

  it('closes by a second press on its button and does not act on a disabled entry', async () => {
    const button = aButton(open);
    await userEvent.click(button);
    // The test before has left its own line here.
    chosen.length = 0;
    // Forced, as the click would otherwise wait for the entry to become enabled.
    await page.getByRole('menuitem', { name: 'Paste' }).click({ force: true });
    expect([chosen, button.ariaExpanded]).toEqual([[], 'true']);
    await userEvent.click(button);
    expect(document.querySelector('.dropdown-menu')).toBeNull();
  });
});

describe('a popover', () => {
  it('stays while another one is open within it, and counts as part of its opener', async () => {
    const host = document.createElement('div');
    document.body.append(host);
    const inner = (button: HTMLElement): void => {
      openMenu(button, [{ label: 'Within', run: () => {} }]);
    };
    const content = document.createElement('div');
    aButton(inner, content);
    const button = aButton((anchor) => openPopover(content, { anchor }), host);
    const heard: boolean[] = [];
    // Calls of `click()` send no pointerdown, so the one heard is the real press on the menu
    // entry. It counts as inside `host` by way of two openers: the menu belongs to a button in the
    // popover, and the popover to a button in `host`.
    document.addEventListener('pointerdown', (event) => heard.push(isInside(event, host)), { once: true });
    button.click();
    content.querySelector('button')?.click();
    await page.getByRole('menuitem').click();
    // One of the two is left: the entry has closed its menu, but the press on it was none beside
    // the popover.
    expect([heard, document.querySelectorAll('.popover, .dropdown-menu').length]).toEqual([[true], 1]);
    await userEvent.click(document.body, { position: { x: 1, y: 1 } });
    expect(document.querySelector('.popover')).toBeNull();
  });

  it('lies below a dialog that it opened, and stays when that one is used', async () => {
    const question = new Question();
    const button = aButton((anchor) =>
      openPopover(html`<button @click=${() => void openDialog(question)}>Ask</button>`, { anchor }),
    );
    // Near the middle of the window, where the dialog appears too, so that both overlap and their
    // order can be told.
    button.style.cssText = 'position: fixed; left: 50%; top: 48%';
    button.click();
    const popover = document.querySelector<HTMLElement>('.popover');
    // The side is set once the popover has been placed. Its rectangle, read below, would not be
    // the final one before that.
    await expect.poll(() => popover?.dataset['side']).toBeDefined();
    popover?.querySelector('button')?.click();
    const { x, y } = popover?.getBoundingClientRect() ?? new DOMRect();
    // A point 20 pixels inside the popover's corner must hit the dialog, or the popover would lie
    // above it.
    expect(question.el.contains(document.elementFromPoint(x + 20, y + 20))).toBe(true);
    await page.getByRole('button', { name: 'Yes' }).click();
    await expect.poll(() => question.isRemoved).toBe(true);
    expect([popover?.isConnected, focused()]).toEqual([true, 'Ask']);
  });

  it('keeps the press that closes it from what lies below its backdrop, and gives the focus back', async () => {
    const heard: string[] = [];
    for (const type of ['mousedown', 'mouseup', 'click']) {
      // `below` is declared further down, but read only when an event comes, and by then it has
      // its value.
      document.body.addEventListener(type, ({ target }) => target === below && heard.push(type));
    }
    const below = aButton(() => {});
    below.style.cssText = 'position: fixed; left: 300px; top: 300px; width: 90px; height: 40px';
    const button = aButton((anchor) => openPopover(html`<input />`, { anchor, hasBackdrop: true }));
    await userEvent.click(button);
    const backdrop = document.querySelector('.popover-backdrop');
    // The button spans 300 to 390 across and 300 to 340 down, so a press at 340, 320 would hit it
    // without the backdrop. That one goes only at the click, after the release, so the button gets
    // no mouseup either.
    await userEvent.click(backdrop ?? below, { position: { x: 340, y: 320 } });
    expect([document.querySelector('.popover'), heard, document.activeElement]).toEqual([null, [], button]);
  });

  it('stays open while Escape ends a search in it', async () => {
    const heard = vi.fn();
    const search = html`<label class="search-field"><input @input=${heard} /></label>`;
    aButton((anchor) => openPopover(search, { anchor })).click();
    await userEvent.click(page.getByRole('textbox'));
    await userEvent.keyboard('shed{Escape}');
    const field = document.querySelector<HTMLInputElement>('.popover input');
    // Four letters make four input events, and the first Escape makes the fifth by emptying the
    // field. Only the next Escape closes the popover.
    expect([field?.value, heard.mock.calls.length]).toEqual(['', 5]);
    await userEvent.keyboard('{Escape}');
    expect(document.querySelector('.popover')).toBeNull();
  });

  it('closes when its anchor leaves the page', async () => {
    const button = aButton((anchor) => openPopover(html`<input />`, { anchor }));
    button.click();
    expect(document.querySelector('.popover')).not.toBeNull();
    button.remove();
    await expect.poll(() => document.querySelector('.popover')).toBeNull();
  });

  it('leaves nothing behind when its anchor had gone before', async () => {
    const button = aButton(() => {});
    button.remove();
    openPopover(html`<input />`, { anchor: button });
    await expect.poll(() => document.querySelector('.popover')).toBeNull();
    const heard: string[] = [];
    // An Escape that reaches the body shows that no layer of the closed popover still keeps the
    // key for itself.
    document.body.addEventListener('keydown', ({ key }) => heard.push(key), { once: true });
    await userEvent.keyboard('{Escape}');
    expect(heard).toEqual(['Escape']);
  });
});

describe('in a small window', () => {
  beforeEach(async () => {
    await page.viewport(960, 540);
    // Vitest runs a function returned here after each test, which gives the window its larger size
    // back.
    return () => page.viewport(1440, 900);
  });
  // The fixed height gives the sizes meant below: 15 buttons take 450 pixels and fit into a window
  // of 540, 40 take 1200 and can only be reached by scrolling.
  const buttons = (count: number): TemplateResult[] =>
    Array.from({ length: count }, (_, index) => html`<button style="display: block; height: 30px">${index}</button>`);
  // Goes straight to `openPopup`, so the buttons lie in the popover element itself, without the
  // arrow and the inner element that `openPopover` adds.
  const panel = (count: number) => (anchor: HTMLElement) => {
    const el = document.createElement('div');
    el.className = 'popover';
    render(buttons(count), el);
    openPopup(el, { anchor });
  };

  it.each<[string, (anchor: HTMLElement) => void]>([
    [
      'a menu',
      (anchor) =>
        openMenu(
          anchor,
          Array.from({ length: 40 }, (_, at) => entry(String(at))),
        ),
    ],
    ['a popover', (anchor) => openPopover(html`${buttons(40)}`, { anchor })],
    ['a panel', panel(15)],
    ['a panel that is higher than the window', panel(40)],
  ])('all of %s can be reached, wherever its anchor is', async (_title, open) => {
    // Two opposite corners and the middle. With the anchor at 250 there are fewer than 300 pixels
    // above and below it, too few for the 450 of the smaller panel.
    for (const place of ['left: 0; top: 0', 'left: 450px; top: 250px', 'right: 0; bottom: 0']) {
      const anchor = aButton(open);
      anchor.style.cssText = `position: fixed; ${place}`;
      anchor.click();
      const popup = document.querySelector<HTMLElement>('.popover, .dropdown-menu');
      await expect.poll(() => popup?.dataset['side']).toBeDefined();
      const outside = [...(popup?.querySelectorAll('button') ?? [])].filter((button) => {
        // Scrolls only as far as needed, and not where the button is in sight already. What still
        // sticks out afterwards can't be reached by scrolling.
        button.scrollIntoView({ block: 'nearest' });
        const { left, top, right, bottom } = button.getBoundingClientRect();
        return left < 0 || top < 0 || right > innerWidth || bottom > innerHeight;
      });
      expect(outside.map((button) => button.textContent)).toEqual([]);
      closePopups();
    }
  });

  it('what was opened in a larger one stays in sight, also without its anchor', async () => {
    await page.viewport(1440, 900);
    const anchor = aButton(panel(10));
    // At 700 the anchor is in sight while the window is 900 high, and lies below its edge once
    // that shrinks to 540. The panel must then come into sight without it.
    anchor.style.cssText = 'position: fixed; left: 450px; top: 700px';
    anchor.click();
    await page.viewport(960, 540);
    await expect.element(page.getByRole('button', { name: '9' })).toBeInViewport({ ratio: 1 });
    closePopups();
  });
});

it('a dialog stays when a press beside it ends in it', async () => {
  const question = new Question();
  void openDialog(question);
  const mouse = new TestMouse();
  // Pressed in the window's corner and released on the dialog's button, which must not count as a
  // press beside it. The second drag begins and ends beside the dialog and does close it.
  await mouse.drag({ x: 5, y: 5 }, question.el.querySelector('button') ?? question.el);
  expect(question.modal.isOpen).toBe(true);
  await mouse.drag({ x: 5, y: 5 }, { x: 9, y: 9 });
  expect(question.modal.isOpen).toBe(false);
});

it('a press beside a dialog closes first what is open in it', async () => {
  const question = new Question();
  void openDialog(question);
  const button = question.el.querySelector('button');
  if (button) openMenu(button, [{ label: 'Within', run: () => {} }]);
  // The dialog's element reaches beyond its visible frame, so its corner counts as beside the
  // dialog.
  const press = (): Promise<void> => userEvent.click(question.el, { position: { x: 5, y: 5 } });
  await press();
  expect([document.querySelector('.dropdown-menu'), question.modal.isOpen]).toEqual([null, true]);
  await press();
  expect(question.modal.isOpen).toBe(false);
});

// Runs while the tests are being collected, before the first one starts, and so holds for those
// further up as well.
ignoreSurplusPresses();
it.each<[string, (button: HTMLElement, run: () => void) => void]>([
  ['a menu', (button, run) => openMenu(button, [{ label: 'Delete', run }])],
  ['a dialog', (_, run) => void openDialog(new Question()).then(run)],
])('a key that is held after it has opened %s presses nothing in it', async (_title, open) => {
  const run = vi.fn();
  aButton((button) => open(button, run)).focus();
  // Four keydowns and one release, as from a key that repeats while held. The first opens the menu
  // or dialog; the others come when the focus may already be on a button in it.
  await userEvent.keyboard('{Enter>4/}');
  // Gives a wrong run time to show itself before its absence is checked, since the dialog's comes
  // only when a promise is settled.
  await new Promise((done) => setTimeout(done, 300));
  expect(run).not.toHaveBeenCalled();
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => run.mock.calls.length).toBe(1);
});

it.each<[string, string, (button: HTMLElement) => void]>([
  ['Enter in a menu', '{Enter}', (button) => openMenu(button, [entry('Copy')])],
  ['the space bar in a menu', ' ', (button) => openMenu(button, [entry('Copy')])],
  ['Enter in a dialog', '{Enter}', () => void openDialog(new Question())],
])('two quick presses of %s do not open it again, a later one does', async (_title, key, open) => {
  const opened = vi.fn(open);
  // On a busy machine quick presses come slowly.
  const time = vi.spyOn(Event.prototype, 'timeStamp', 'get').mockReturnValue(1000);
  // Restores the clock also when an expectation fails; later tests would otherwise read the fixed
  // time.
  onTestFinished(() => time.mockRestore());
  aButton(opened).focus();
  await userEvent.keyboard('{Enter}');
  // These bear the same time as the press that opened it. One of them closes what is open and the
  // focus returns to the button, where the rest must not open it again.
  await userEvent.keyboard(`${key}${key}${key}`);
  expect([opened.mock.calls.length, focused()]).toEqual([1, 'Open']);
  // 550 milliseconds after the others, which is late enough to count as a press of its own.
  time.mockReturnValue(1550);
  await userEvent.keyboard(key);
  expect(opened).toHaveBeenCalledTimes(2);
});

/** Its button lies where the one was that has opened it. */
const inTheMiddle = 'position:fixed;inset:0;margin:auto;width:40px;height:40px';
class Cover extends Dialog {
  protected override template(): TemplateResult {
    return html`<div class="modal">
      <button style="width:300px;height:200px" @click=${() => this.close()}>Close</button>
    </div>`;
  }
}
const atTheEdge = 'position:fixed;left:8px;top:8px';
it.each<[string, string, string, (button: HTMLElement) => void]>([
  ['a dialog with a button under the pointer', inTheMiddle, '.modal', () => void openDialog(new Cover())],
  ['a dialog beside the pointer', atTheEdge, '.modal', () => void openDialog(new Question())],
  ['a menu', atTheEdge, '.dropdown-menu', (button) => openMenu(button, [entry('Copy')])],
  ['a popover', atTheEdge, '.popover', (anchor) => openPopover(document.createElement('input'), { anchor })],
])('a double click on what opens %s does what a click does', async (_title, place, selector, open) => {
  const time = vi.spyOn(Event.prototype, 'timeStamp', 'get').mockReturnValue(1000);
  onTestFinished(() => time.mockRestore());
  const opened = vi.fn(open);
  const button = aButton(opened);
  button.style.cssText = place;
  await userEvent.dblClick(button);
  // What is inside a closing element is left out, so one match means that the second click has
  // neither closed what the first opened nor opened another.
  expect([opened.mock.calls.length, document.querySelectorAll(`${selector}:not(.closing *)`).length]).toEqual([1, 1]);
  // Whoever has read it is heard at once.
  time.mockReturnValue(1550);
  // The pointer is where it was, but hits different things: the Close button of `Cover`, the space
  // beside `Question`, or the opener of the menu or popover. Each of them closes what is open.
  await new TestMouse().click(middleOf(button));
  await expect.poll(() => document.querySelector(selector)).toBeNull();
});

it('a second tap that strays does not close what the first has opened', async () => {
  const time = vi.spyOn(Event.prototype, 'timeStamp', 'get').mockReturnValue(1000);
  onTestFinished(() => time.mockRestore());
  const button = aButton(() => void openDialog(new Question()));
  button.style.cssText = atTheEdge;
  const { x, y } = middleOf(button);
  const fingers = new TestFingers();
  // The second tap lands 14 pixels to the right of the first, at the same time stamp, when the
  // dialog is already open.
  for (const strayed of [0, 14]) {
    await fingers.press({ x: x + strayed, y });
    await fingers.release();
  }
  expect(document.querySelectorAll('.modal:not(.closing *)')).toHaveLength(1);
});

it('a double click beside a panel that it does not end means what is there', async () => {
  const doubleClicked = vi.fn();
  // A string assigned to `style` is taken as its CSS text, so `Object.assign` can place the panel.
  const panel = Object.assign(document.createElement('div'), { style: atTheEdge });
  const place = Object.assign(document.createElement('p'), { textContent: 'Line', ondblclick: doubleClicked });
  const open = (): void => {
    document.body.append(panel);
    // `addLayer` answers with the function that takes the layer away, which is run here when the
    // test ends.
    onTestFinished(addLayer({ el: panel, dismiss: () => undefined, letsPressesThrough: true }));
  };
  // Only the first click opens the panel. The second finds the layer there and must still reach
  // the paragraph, or the browser's dblclick would not be heard on it.
  place.addEventListener('click', open, { once: true });
  document.body.append(place);
  await userEvent.dblClick(place);
  expect(doubleClicked).toHaveBeenCalledOnce();
});

it('a double click that closes a dialog presses nothing behind it', async () => {
  const behind = vi.fn();
  // Lies behind the dialog's large button, so the second click would land on it once the first has
  // closed the dialog.
  aButton(behind).style.cssText = inTheMiddle;
  void openDialog(new Cover());
  await userEvent.dblClick(page.getByRole('button', { name: 'Close' }));
  expect([behind.mock.calls.length, document.querySelector('.modal-backdrop:not(.closing)')]).toEqual([0, null]);
});

it('a double click on what moves away presses nothing that comes in its place', async () => {
  const moved = vi.fn();
  const other = aButton(moved);
  // The first click moves this button to the top left corner, and the listener added below puts
  // `other` in the middle in its place, before the second click comes.
  const button = aButton(() => (button.style.inset = '0 auto auto 0'));
  button.style.cssText = inTheMiddle;
  button.addEventListener('click', () => (other.style.cssText = inTheMiddle));
  await userEvent.dblClick(button);
  // Finding `other` in the middle proves that it did come under the pointer; the count of 0 would
  // say nothing if it had stayed elsewhere.
  expect([moved.mock.calls.length, document.elementFromPoint(innerWidth / 2, innerHeight / 2)]).toEqual([0, other]);
});

/** Each entry with its button; those of a list without keys take over the elements of the ones before. */
const drawList = (removes: string, names: string[], hasKeys: boolean, parent: HTMLElement): void => {
  // Draws the list anew from a copy without the name, then focuses its first button, so that a
  // further Enter would hit the next entry. An empty list has none to focus.
  const remove = (name: string): void => {
    drawList(removes, names.toSpliced(names.indexOf(name), 1), hasKeys, parent);
    parent.querySelector('button')?.focus();
  };
  const draw = (name: string): TemplateResult =>
    html`<li><button data-removes=${removes} @click=${() => remove(name)}>${name}</button></li>`;
  render(hasKeys ? repeat(names, (name) => name, draw) : names.map(draw), parent);
};
const byMouse = (place: { x: number; y: number }): Promise<void> => new TestMouse().click(place);
/**
 * Leaves out the place, for Enter presses whatever has the focus: the first button at the start,
 * and after each removal the one that `remove` has chosen.
 */
const byEnter = (): Promise<void> => userEvent.keyboard('{Enter}');
describe.each<[string, boolean, typeof byMouse]>([
  ['with keys, by the mouse', true, byMouse],
  ['without keys, by the mouse', false, byMouse],
  ['with keys, by Enter', true, byEnter],
])('in a list %s', (_title, hasKeys, press) => {
  // Pauses in milliseconds before each press, then the names that are left. With 0, 200, 200 the
  // presses come at 1000, 1200 and 1400: the first removes One, the second is ignored, and the
  // third removes Two, being 400 after the press that last counted.
  it.each<[string, number[], string[]]>([
    ['two quick presses on "Delete" remove one entry', [0, 200], ['Two', 'Three']],
    ['of many quick presses every second one removes an entry', [0, 200, 200], ['Three']],
    ['presses one after the other remove all, and nothing that comes in their place', [0, 320, 320, 320], []],
  ])('%s', async (_case, pauses, left) => {
    const [list, below] = [document.createElement('ul'), document.createElement('ul')];
    // The second list moves up when the first is empty, so that its button may come under the
    // mouse. With pauses of 320 the fourth press finds nothing left in the first list, and must
    // not remove Plan.
    document.body.append(list, below);
    drawList('item', ['One', 'Two', 'Three'], hasKeys, list);
    drawList('file', ['Plan', 'Photo'], hasKeys, below);
    const first = list.querySelector('button') ?? list;
    // Measured once, before anything is removed: the mouse stays at this point while the entries
    // move beneath it.
    const place = middleOf(first);
    first.focus();
    const time = vi.spyOn(Event.prototype, 'timeStamp', 'get');
    onTestFinished(() => time.mockRestore());
    let now = 1000;
    for (const pause of pauses) {
      time.mockReturnValue((now += pause));
      await press(place);
    }
    const namesIn = (el: Element): string[] =>
      Array.from(el.querySelectorAll('button'), ({ textContent }) => textContent);
    expect([namesIn(list), namesIn(below)]).toEqual([left, ['Plan', 'Photo']]);
  });
});

it('a double click selects a word in the field of a dialog, also where a list opens below it', async () => {
  const field = document.createElement('input');
  field.value = 'Garden party';
  // Opens an empty list at the first click and leaves the focus in the field. With `once` the
  // second click opens nothing more and only completes the double click.
  field.addEventListener('click', () => openPopup(document.createElement('ul'), { anchor: field, leavesFocus: true }), {
    once: true,
  });
  const dialog = new Question();
  void openDialog(dialog);
  dialog.el.querySelector('.modal')?.prepend(field);
  // Twelve pixels from the left edge lies within the first word.
  await userEvent.dblClick(field, { position: { x: 12, y: 8 } });
  // Trimmed, because some systems select the space after a word along with it.
  expect(field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0).trim()).toBe('Garden');
});
