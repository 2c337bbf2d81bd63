/*
 * Draws `Bubble` and `Arrow` into a real page and checks the widths, offsets and inline styles
 * that they end up with, which needs a browser's layout. Bubbles go through `show`, which fills in
 * default options, attaches the element and waits a moment before handing it out. Views put into
 * `views` are removed after each test and the body is emptied, so that nothing reaches the next
 * one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import '../../css/index.css';
import { Emitter } from '../../base/halvoran/emitter';
import { Arrow } from './arrow';
import { Bubble } from './bubble';
import type { OnboardingArrow, OnboardingBubble, TourButton } from './records';

const views: { remove(): void }[] = [];
afterEach(() => {
  // `splice(0)` empties the shared list as it hands out the views, so a later test doesn't remove
  // them again.
  for (const view of views.splice(0)) view.remove();
  document.body.replaceChildren();
});
const nextTurn = (): Promise<void> => new Promise((done) => setTimeout(done, 5));

async function show(options: Partial<OnboardingBubble>): Promise<HTMLElement> {
  const bubble = new Bubble({
    animationDataKey: 'onboardingFirstProject',
    contentPercent: { top: 10, width: 50, height: 60 },
    ...options,
  });
  views.push(bubble);
  document.body.append(bubble.render().el);
  await nextTurn();
  return bubble.el;
}
const part = (el: HTMLElement, selector: string): HTMLElement => {
  const found = el.querySelector<HTMLElement>(selector);
  if (!found) throw new Error(`There is no ${selector}`);
  return found;
};

test('a bubble needs a picture', () => {
  expect(() => new Bubble({ contentPercent: { top: 0, width: 50, height: 50 } })).toThrow(/animationDataKey.*svgName/);
});

test('a bubble grows until its words fit, within limits, and centres them', async () => {
  const widthOf = (el: HTMLElement): number => Number.parseFloat(part(el, '.animation').style.width);
  // The explicit `undefined` overrides the default key that `show` sets, which leaves `svgName` as
  // the picture.
  const short = await show({ svgName: 'x', animationDataKey: undefined, text: 'Short' });
  const long = await show({ svgName: 'x', animationDataKey: undefined, text: 'Very long. '.repeat(500) });
  // 0.72 of 560 is about 403 pixels and 0.83 about 465; even 5,500 characters don't push the width
  // beyond that.
  expect([widthOf(short) / 560, widthOf(long) / 560]).toEqual([expect.closeTo(0.72), expect.closeTo(0.83)]);
  const content = part(short, '.bubble-content');
  // The words take 50 percent of the width, so centring leaves a quarter on either side: about 101
  // of 403 pixels.
  expect(content.offsetLeft).toBeCloseTo(widthOf(short) / 4, 0);
});

test('buttons and texts that are known later come then', async () => {
  // These do nothing until the bubble calls the functions given below, which swap in its own
  // callbacks.
  let answer = (_button?: TourButton): void => {};
  let tell = (_text: string): void => {};
  const el = await show({
    text: (done) => (tell = done),
    actionButtons: [(done) => (answer = done), (done) => done(), { text: 'Now' }],
  });
  answer({ text: 'Later' });
  tell('Done by <b>Lena</b><script></script>');
  // The function that answers without a button adds none, and the late one lands behind "Now"
  // though it is listed first.
  expect([...el.querySelectorAll('button')].map(({ textContent }) => textContent)).toEqual(['Now', 'Later']);
  expect(part(el, '.text').querySelector('b')?.textContent).toBe('Lena');
  expect(part(el, '.text').querySelector('script')).toBeNull();
});

test.each<[string, OnboardingBubble['position'], (el: HTMLElement) => unknown, unknown]>([
  ['in the corner', undefined, ({ style }) => [style.left, style.bottom], ['5%', '5%']],
  [
    'from the right and the top',
    { x: { align: 'right', offset: 50 }, y: { align: 'top', offset: 20 } },
    ({ style }) => [style.right, style.top],
    ['50px', '20px'],
  ],
  [
    'in the middle, a little to the left',
    { x: { align: 'center', offset: 40 }, y: { align: 'center' } },
    (el) => Number.parseFloat(el.style.marginLeft) + el.offsetWidth / 2,
    -40,
  ],
])('a bubble stands %s', async (_name, position, measure, expected) => {
  // In the centred case a bubble 400 pixels wide gets a margin of -240, and adding half its width
  // back gives -40, whatever the width.
  expect(measure(await show(position ? { position } : {}))).toEqual(expected);
});

class Selection extends Emitter<{ selectionChanged: unknown[] }> {
  selected = ['a'];
  getSelectedCount = (): number => this.selected.length;
  getSelectedModel = (): unknown => this.selected[0];
  select(...items: string[]): void {
    // The items are replaced before the event, so that a listener that asks for the selection gets
    // the new one.
    this.selected = items;
    this.trigger('selectionChanged');
  }
}

test('an arrow points at its element while that is the one selected, and follows the canvas again when shown again', async () => {
  const target = document.createElement('div');
  Object.assign(target.style, { position: 'fixed', left: '200px', top: '100px', width: '50px', height: '30px' });
  document.body.append(target);
  const selection = new Selection();
  const scroller = new Emitter<{ 'scroll-changed': unknown[] }>();
  const options: OnboardingArrow = {
    animationDataKey: 'onboardingArrowYellowTop',
    attachTo: target,
    position: { x: { align: 'right', offset: 10 }, y: { align: 'bottom', offset: -5 } },
    selection,
    scroller,
  };
  const arrow = new Arrow(options);
  views.push(arrow);
  document.body.append(arrow.render().el);
  arrow.show();
  await nextTurn();
  const state = (): unknown[] => [arrow.el.className.includes('show'), arrow.el.style.left, arrow.el.style.top];
  // The target's right edge is at 200 + 50 and its bottom at 100 + 30; the offsets 10 and -5 make
  // 260 and 125.
  expect(state()).toEqual([true, '260px', '125px']);

  selection.select('b');
  expect(state()[0]).toBe(false);
  selection.select('a', 'b');
  expect(state()[0]).toBe(false);
  selection.select('a');
  target.style.left = '300px';
  // Moving the target by its style sends no event; the scroller's makes the arrow measure again:
  // 300 + 50 + 10.
  scroller.trigger('scroll-changed');
  expect(state()).toEqual([true, '360px', '125px']);

  // The arrow is still in `views`, so `remove` runs a second time after the test and must bear
  // that.
  arrow.remove();
  const place = vi.spyOn(target, 'getBoundingClientRect');
  scroller.trigger('scroll-changed');
  selection.select('a');
  expect(place).not.toHaveBeenCalled();
});

test('an arrow that is told its element late lets go of all that it has followed', async () => {
  const target = document.body.appendChild(document.createElement('div'));
  const selection = new Selection();
  const answers: ((found: Element) => void)[] = [];
  const attachTo: OnboardingArrow['attachTo'] = (answer) => answers.push(answer);
  const arrow = new Arrow({ animationDataKey: 'onboardingArrowYellowTop', attachTo, selection });
  document.body.append(arrow.render().el);
  await nextTurn();
  selection.select('a');
  // The arrow has asked twice by now and both answers arrive; a single `remove` must undo what
  // either of them set up.
  for (const answer of answers) answer(target);

  arrow.remove();
  const place = vi.spyOn(target, 'getBoundingClientRect');
  window.dispatchEvent(new Event('resize'));
  expect([answers.length, place.mock.calls.length]).toEqual([2, 0]);
});
