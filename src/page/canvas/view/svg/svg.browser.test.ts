/*
 * Checks the life of an SVG drawing with the Styleable mixin: style changes and moves raise
 * events, and removal ends its listening.
 */
import { expect, test } from 'vitest';
import { Emitter } from '../../../base/halvoran/emitter';
import { Styleable } from '../mixin/styleable';
import { SVG } from './svg';

/**
 * The mixin goes into a class in between, so that `SVG.prototype` stays without its methods, as
 * the first test confirms.
 */
class Dot extends class extends SVG {}.include(Styleable<{ name: string }>()) {}
const [red, blue] = [{ name: 'red' }, { name: 'blue' }];

test('a drawing takes on another style for a while, and draws no more often than it must', () => {
  const dot = new Dot();
  const drawn: unknown[] = [];
  dot.on('change:style', (style) => drawn.push(style));
  // The second `setTempStyle(blue)` returns early, so `drawn` gets blue once.
  dot.setStyle(red).setTempStyle(blue).setTempStyle(blue);
  expect([dot.getCurrentStyle(), dot.getStyle(), dot.hasTempStyle()]).toEqual([blue, red, true]);
  dot.revertStyle();
  expect([dot.getCurrentStyle(), dot.hasTempStyle()]).toEqual([red, false]);
  expect(drawn).toEqual([red, blue, red]);
  expect(SVG.prototype).not.toHaveProperty('setStyle');
});

test('a drawing tells where it was put, however small the move, and is silent once it has gone', () => {
  const dot = new Dot({ tooltipText: 'Ask for offers' });
  expect(dot.getElement().el.textContent).toBe('Ask for offers');
  const told: unknown[] = [];
  dot.on('change:position', (at) => told.push(at));
  // No call compares the places, so a move of 0.001 is told too, though `position()` reads back 5.
  dot.position({ x: 5, y: 5 }).position({ x: 5.001, y: 5 });
  expect([told.length, dot.position().x]).toEqual([2, 5]);
  const task = new Emitter<{ change: [] }>();
  dot.listenTo(task, 'change', () => told.push('change'));
  // The second `remove` finds `el` null already and must not throw.
  dot.remove().remove();
  task.trigger('change');
  expect([told.length, dot.el]).toEqual([2, null]);
});
