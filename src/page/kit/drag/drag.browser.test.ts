import { html } from 'lit-html';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../css/index.css';
import { RowList } from '../row_list';
import { currentDrag, drags, makeDraggable } from './drag';
import { makeDropTarget } from './drop_target';
import { fingerRestMs } from './pointer_hold';
import { makeSortable, type SortOptions } from './sortable';
import { dragByFinger, nextFrame, TestMouse } from './test_mouse';

const mouse = new TestMouse();
const ends: (() => void)[] = [];
const told: string[] = [];

beforeEach(() => {
  told.length = 0;
  document.body.style.margin = '0';
});
afterEach(async () => {
  await mouse.release();
  for (const end of ends.splice(0)) end();
  document.body.replaceChildren();
});

const addBox = (left: number, parent: Element = document.body): HTMLElement => {
  const box = document.createElement('div');
  box.style.cssText = `position: absolute; left: ${left}px; top: 20px; width: 200px; min-height: 400px`;
  parent.append(box);
  return box;
};

/** A list of rows, 40 pixels high each, that tells what it hears. */
function aList(name: string, keys: string, left: number, options: SortOptions = {}, parent?: Element): RowList<string> {
  const list = new RowList<string>(
    (key) => key,
    (key) => html`<button style="height: 40px; width: 100%; display: block">${key}</button>`,
  );
  list.el.className = 'sortables';
  list.el.style.cssText = 'margin: 0; padding: 0; list-style: none';
  const area = addBox(left, parent);
  area.append(list.el);
  list.show(keys.split(''));
  const end = makeSortable(list.el, {
    area,
    connectWith: '.sortables',
    onUpdate: ({ sender, item }) => told.push(`${name}: ${item.dataset['id']}${sender ? ' received' : ''}`),
    onEnd: (_, outcome) => told.push(outcome),
    ...options,
  });
  ends.push(end);
  return list;
}
const keysOf = ({ el }: RowList<string>): string =>
  [...el.children].map((row) => (row instanceof HTMLElement ? row.dataset['id'] : '?')).join('');
const rowOf = ({ el }: RowList<string>, key: string): HTMLElement => {
  const row = el.querySelector<HTMLElement>(`[data-id="${key}"]`);
  if (!row) throw new Error(`There is no row ${key}`);
  return row;
};
const settled = (): Promise<void> => expect.poll(leftovers).toBe(0);
const leftovers = (): number =>
  document.querySelectorAll('.drag-picture, .dragged, .landing, .drag-pressed, .is-dragging').length;

describe('a list put in order by hand', () => {
  it('moves a row to where it is dropped and tells so once', async () => {
    const list = aList('A', 'abcd', 20);
    await mouse.drag(rowOf(list, 'a'), rowOf(list, 'c'));
    await settled();
    expect([keysOf(list), told, leftovers()]).toEqual(['bcad', ['A: a', 'dropped'], 0]);
  });

  it('hands a row to a linked list and tells both', async () => {
    const [from, to] = [aList('A', 'abc', 20), aList('B', 'xyz', 300)];
    await mouse.drag(rowOf(from, 'b'), rowOf(to, 'y'));
    expect([keysOf(from), keysOf(to), told]).toEqual(['ac', 'xbyz', ['A: b', 'B: b received', 'dropped']]);
  });

  it('hands a row to a linked list also by a finger that has rested; one that moves at once scrolls', async () => {
    const strip = addBox(0);
    strip.style.cssText += 'width: 600px; overflow: auto';
    strip.append(Object.assign(document.createElement('p'), { style: 'width: 2000px' }));
    const [from, to] = [aList('A', 'abc', 20, {}, strip), aList('B', 'xyz', 300, {}, strip)];
    await dragByFinger(rowOf(from, 'b'), rowOf(to, 'y'), 2 * fingerRestMs);
    await settled();
    expect([keysOf(from), keysOf(to), strip.scrollLeft]).toEqual(['ac', 'xbyz', 0]);
    await dragByFinger(rowOf(to, 'y'), rowOf(from, 'c'), 0);
    await expect.poll(() => strip.scrollLeft).toBeGreaterThan(0);
    expect([keysOf(from), keysOf(to)]).toEqual(['ac', 'xbyz']);
  });

  it('takes a row into an empty list', async () => {
    const [from, to] = [aList('A', 'abc', 20), aList('B', '', 300)];
    await mouse.drag(rowOf(from, 'b'), { x: 400, y: 300 });
    expect([keysOf(from), keysOf(to)]).toEqual(['ac', 'b']);
  });

  it.each([
    ['Escape', () => userEvent.keyboard('{Escape}')],
    ['a lost pointer', async () => document.documentElement.releasePointerCapture(1)],
  ])('puts the row back after %s', async (_, interrupt) => {
    const [from, to] = [aList('A', 'abc', 20), aList('B', 'xyz', 300)];
    await mouse.press(rowOf(from, 'b'));
    await mouse.move(rowOf(to, 'y'));
    expect(keysOf(to)).toBe('xbyz');
    await interrupt();
    await mouse.move({ x: 600, y: 100 });
    await settled();
    await mouse.release();
    expect([keysOf(from), keysOf(to), told, leftovers()]).toEqual(['abc', 'xyz', ['cancelled'], 0]);
  });

  it('puts the row back when its list refuses the new place', async () => {
    const list = aList('A', 'abc', 20, { onUpdate: (drag) => drag.cancel() });
    await mouse.drag(rowOf(list, 'a'), rowOf(list, 'c'));
    expect([keysOf(list), told]).toEqual(['abc', ['cancelled']]);
  });

  it.each<[string, (from: RowList<string>, to: RowList<string>) => void, string, string]>([
    ['its entity is removed', (from) => from.show(['a', 'c']), 'ac', 'xyz'],
    ['the list it came from goes', ({ el }) => el.parentElement?.remove(), 'abc', 'xyz'],
    ['the list it is shown in goes', (_, { el }) => el.parentElement?.remove(), 'abc', 'xyz'],
    ['sorting ends', () => ends.shift()?.(), 'abc', 'xyz'],
  ])('ends the drag when %s', async (_, remove, left, right) => {
    const [from, to] = [aList('A', 'abc', 20), aList('B', 'xyz', 300)];
    await mouse.press(rowOf(from, 'b'));
    await mouse.move(rowOf(to, 'y'));
    remove(from, to);
    await nextFrame();
    await settled();
    expect([keysOf(from), keysOf(to), told, leftovers(), currentDrag()]).toEqual([
      left,
      right,
      ['cancelled'],
      0,
      undefined,
    ]);
  });

  it('leaves the row to the hand while others change both lists', async () => {
    const [from, to] = [aList('A', 'abcd', 20), aList('B', 'xyz', 300)];
    await mouse.press(rowOf(from, 'b'));
    await mouse.move(rowOf(to, 'y'));
    from.show('dcba'.split(''));
    to.show('zyxw'.split(''));
    expect([keysOf(from), keysOf(to)]).toEqual(['dca', expect.stringMatching(/^z[^y]*y[^x]*x[^w]*w$/)]);
    await mouse.release();
    from.show('dca'.split(''));
    to.show('zybxw'.split(''));
    expect([keysOf(from), keysOf(to)]).toEqual(['dca', 'zybxw']);
  });

  it('moves rows up and down only where they are bound', async () => {
    const [from, to] = [aList('A', 'abc', 20, { isBound: true }), aList('B', 'xyz', 300)];
    await mouse.press(rowOf(from, 'a'));
    await mouse.move(rowOf(to, 'z'));
    expect(document.querySelector('.drag-picture')?.getBoundingClientRect().left).toBe(20);
    await mouse.release();
    expect([keysOf(from), keysOf(to)]).toEqual(['bca', 'xyz']);
  });

  it('follows the pointer inside a zoomed layer', async () => {
    const layer = addBox(0);
    layer.style.cssText += 'transform: scale(0.5); transform-origin: 0 0';
    const list = aList('A', 'abcdef', 40, {}, layer);
    const { width, height } = rowOf(list, 'a').getBoundingClientRect();
    await mouse.press(rowOf(list, 'a'));
    await mouse.move(rowOf(list, 'e'));
    const picture = document.querySelector('.drag-picture')?.getBoundingClientRect();
    expect([width, height, picture?.width, picture?.height]).toEqual([100, 20, 100, 20]);
    await mouse.release();
    expect(keysOf(list)).toBe('bcdeaf');
  });

  it('scrolls a long list near its edge, also for a hand that is there at once', async () => {
    const list = aList('A', 'abcdefghijklmnopqrstuvwxyz', 20);
    const area = list.el.parentElement ?? list.el;
    area.style.cssText += 'height: 300px; min-height: 0; overflow: auto';
    await mouse.press(rowOf(list, 'a'));
    await mouse.move({ x: 100, y: 315 }, 1);
    await vi.waitFor(() => expect(area.scrollTop).toBe(area.scrollHeight - area.clientHeight));
    await mouse.release();
    expect(keysOf(list)).toMatch(/^b.*[x-z]a/);
  });

  it('does not click what lies under the release', async () => {
    const list = aList('A', 'abc', 20);
    document.body.addEventListener('click', () => told.push('click'), { once: true });
    await mouse.drag(rowOf(list, 'a'), rowOf(list, 'b'));
    await mouse.drag(rowOf(list, 'a'), rowOf(list, 'a'));
    expect(told).toEqual(['A: a', 'dropped', 'click']);
  });
});

describe('a list put in order by keys', () => {
  it('moves rows by Alt and an arrow, keeps the focus and says where the row is', async () => {
    const [from, to] = [aList('A', 'abc', 20), aList('B', 'xyz', 300)];
    const row = rowOf(from, 'a');
    row.querySelector('button')?.focus();
    await userEvent.keyboard('{Alt>}{ArrowDown}{ArrowRight}{ArrowDown}{ArrowDown}{/Alt}');
    await nextFrame();
    expect([keysOf(from), keysOf(to), document.activeElement?.textContent]).toEqual(['bc', 'xyza', 'a']);
    await vi.waitFor(() => expect(document.querySelector('[aria-live]')?.textContent).toBe('Position 4 of 4'));
    expect(told.slice(0, 5)).toEqual(['A: a', 'dropped', 'A: a', 'B: a received', 'dropped']);
  });

  it('leaves a row where it is when the list beside it refuses', async () => {
    const to = aList('B', 'xyz', 300);
    const from = aList('A', 'abc', 20, { canDrop: (target) => target !== to.el });
    document.body.prepend(from.el.parentElement ?? from.el);
    rowOf(from, 'a').querySelector('button')?.focus();
    await userEvent.keyboard('{Alt>}{ArrowRight}{ArrowDown}{/Alt}');
    expect([keysOf(from), keysOf(to), told]).toEqual(['bac', 'xyz', ['A: a', 'dropped']]);
  });
});

describe('a drop target', () => {
  const aTarget = (name: string, parent?: Element, canDrop?: () => boolean): HTMLElement => {
    const el = addBox(parent ? 20 : 400, parent);
    if (parent) el.style.width = '100px';
    ends.push(
      makeDropTarget(el, {
        accept: '.member',
        canDrop,
        onOver: () => told.push(`over ${name}`),
        onDrop: () => told.push(`drop ${name}`),
        onOut: () => told.push(`out ${name}`),
      }),
    );
    return el;
  };
  const aMember = (): HTMLElement => {
    const el = addBox(20);
    el.className = 'member';
    el.style.minHeight = '40px';
    ends.push(makeDraggable(el, { onEnd: (_, outcome) => told.push(outcome) }));
    return el;
  };

  it('gives the drop to the innermost that accepts it', async () => {
    const outer = aTarget('outer');
    const inner = aTarget('inner', outer);
    aTarget('refusing', inner, () => false);
    const member = aMember();
    for (const event of ['start', 'end'] as const) drags.once(event, () => told.push(event));
    await mouse.press(member);
    await mouse.move({ x: 590, y: 200 }, 1);
    await mouse.move(inner, 1);
    await mouse.release();
    const steps = ['start', 'over outer', 'out outer', 'over inner', 'drop inner', 'out inner', 'end', 'dropped'];
    expect(told).toEqual(steps);
  });

  it('hears no more of a drag that was cancelled at its start', async () => {
    const member = aMember();
    aTarget('around').append(member);
    drags.once('start', (drag) => drag.cancel());
    await mouse.drag(member, { x: 500, y: 200 });
    expect(told).toEqual(['cancelled']);
  });

  it('begins no drag of what has gone since it was pressed', async () => {
    const member = aMember();
    const start = (): number => told.push('start');
    drags.on('start', start);
    await mouse.press(member);
    member.remove();
    await mouse.move({ x: 500, y: 200 });
    drags.off('start', start);
    expect([told, leftovers()]).toEqual([[], 0]);
  });

  it('sends back in 200 ms what is dropped beside all targets', async () => {
    const member = aMember();
    const animate = vi.spyOn(Element.prototype, 'animate');
    await mouse.drag(member, { x: 500, y: 500 });
    await settled();
    expect(told).toEqual(['missed']);
    expect(animate).toHaveBeenCalledWith(expect.anything(), expect.objectContaining({ duration: 200 }));
    animate.mockRestore();
  });

  it('takes rows out of lists, which keep them in place', async () => {
    const target = aTarget('header');
    const list = aList('A', 'abc', 20);
    rowOf(list, 'b').classList.add('member');
    await mouse.drag(rowOf(list, 'b'), target);
    expect([keysOf(list), told]).toEqual(['abc', ['over header', 'drop header', 'out header', 'dropped']]);
    expect(leftovers()).toBe(0);
  });

  it('lets an item inside a row be dragged by itself', async () => {
    const list = aList('A', 'abc', 20);
    const inner = rowOf(list, 'a').querySelector('button');
    if (!inner) throw new Error('Rows have buttons');
    inner.className = 'member';
    ends.push(makeDraggable(inner));
    await mouse.drag(inner, aTarget('task'));
    expect([keysOf(list), told]).toEqual(['abc', ['over task', 'drop task', 'out task']]);
  });
});
