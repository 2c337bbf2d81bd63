/*
 * Checks BasePopover in a real browser, where focus, layout and scrolling can be measured. A small
 * subclass supplies a button and a very tall list, and open() puts it on the page and waits until
 * it can be seen. The tests then cover closing, fitting into the window, following the anchor
 * after a resize and staying put once the anchor is gone.
 */
import { html, type TemplateResult } from 'lit-html';
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../css/index.css';
import { BasePopover, type BasePopoverOptions } from './base_popover';

class List extends BasePopover {
  protected override content(): TemplateResult {
    return html`<button>First</button>
      <div class="rows" style="overflow: auto"><div style="width: 200px; height: 2000px"></div></div>`;
  }
  /**
   * Names the part whose height the popover may cut down; at 2000 pixels of content, the list has
   * to scroll.
   */
  protected override wrappable(): HTMLElement | null {
    return this.el.querySelector('.rows');
  }
}

const popovers: List[] = [];
afterEach(() => {
  // splice(0) empties the shared array while handing over its items, so no popover is removed
  // again after the next test.
  for (const popover of popovers.splice(0)) popover.remove();
  document.body.replaceChildren();
});

async function open(options: BasePopoverOptions): Promise<{ popover: List; box: HTMLElement }> {
  const popover = new List(options);
  popovers.push(popover);
  document.body.append(popover.render().el);
  const box = popover.el.querySelector<HTMLElement>('.base-popover');
  if (!box) throw new Error('The popover has no box');
  // The box is in the page but hidden right after the draw and becomes visible later, so measuring
  // has to wait for that.
  expect(getComputedStyle(box).visibility).toBe('hidden');
  await vi.waitFor(() => expect(getComputedStyle(box).visibility).toBe('visible'));
  return { popover, box };
}

/**
 * Fixed to the window and 30 pixels high, so its lower edge lies at top + 30; the expected
 * positions below build on this.
 */
function addAnchor(top: number): HTMLElement {
  const anchor = document.createElement('button');
  anchor.id = 'anchor';
  Object.assign(anchor.style, { position: 'fixed', left: '600px', top: `${top}px`, width: '80px', height: '30px' });
  document.body.append(anchor);
  return anchor;
}

test('takes the focus, closes once by Escape and gives the focus back', async () => {
  const anchor = addAnchor(100);
  anchor.focus();
  const { popover } = await open({ attachTo: '#anchor' });
  const closed = vi.fn();
  popover.on('view:closed', closed);
  expect(document.activeElement?.textContent).toBe('First');
  // The second Escape checks that a popover already closed doesn't report it again.
  await userEvent.keyboard('{Escape}{Escape}');
  expect(closed).toHaveBeenCalledOnce();
  expect(document.activeElement).toBe(anchor);
});

test('a press beside it closes it', async () => {
  const { popover } = await open({});
  const closed = vi.fn();
  popover.on('view:closed', closed);
  // A point near the corner of the backdrop, away from the box.
  await userEvent.click(document.querySelector('.popover-backdrop') ?? document.body, { position: { x: 5, y: 5 } });
  expect(closed).toHaveBeenCalledOnce();
});

test('a list that is too long scrolls inside the window, but keeps a least height', async () => {
  addAnchor(100);
  const { popover, box } = await open({ attachTo: '#anchor' });
  const height = (): number => popover.el.querySelector<HTMLElement>('.rows')?.offsetHeight ?? 0;
  // The box ends 20 pixels above the lower edge of the window.
  expect(box.offsetTop + box.offsetHeight).toBe(window.innerHeight - 20);
  expect(height()).toBeGreaterThan(600);
  const rows = popover.el.querySelector('.rows');
  rows?.scrollTo(0, 300);
  popover.render();
  // Drawing again keeps the same list element and its scroll position.
  expect(rows?.scrollTop).toBe(300);
  // This anchor ends 60 pixels above the window's lower edge, too little for the list, so the
  // least height of 100 applies.
  popover.repositionPopoverToElement(addAnchor(window.innerHeight - 90));
  expect(height()).toBe(100);
});

test('stands again under its anchor some time after the last change of the window', async () => {
  const anchor = addAnchor(100);
  const { box } = await open({ attachTo: anchor });
  anchor.style.top = '200px';
  // Switched on after open(), which waits for the box in real time.
  vi.useFakeTimers();
  window.dispatchEvent(new Event('resize'));
  vi.advanceTimersByTime(200);
  // Starts the wait afresh. After 299 more milliseconds, 499 have passed since the first resize,
  // yet the box hasn't moved.
  window.dispatchEvent(new Event('resize'));
  vi.advanceTimersByTime(299);
  // Still the old place: 100 + 30 for the anchor's lower edge and 1 pixel more.
  expect(box.offsetTop).toBe(131);
  vi.advanceTimersByTime(1);
  vi.useRealTimers();
  // One millisecond later the 300 are full, and the box follows the anchor to 200 + 30 + 1.
  expect(box.offsetTop).toBe(231);
});

test('stays where it is when it is drawn anew after its anchor has gone', async () => {
  const anchor = addAnchor(100);
  const { popover, box } = await open({ attachTo: anchor });
  // Copied as strings before the anchor goes, because `box.style` itself would show later changes.
  const { left, top } = box.style;
  anchor.remove();
  popover.render();
  expect([box.style.left, box.style.top]).toEqual([left, top]);
});
