/*
 * Checks who may empty a place in the sub-header when two modes fill it in turn. Bare views stand
 * in for modes and tools, and removing a mode sets off the emptying.
 */
import { expect, test } from 'vitest';
import { View } from '../../base/halvoran/view';
import { SubHeaderSlots } from './sub_header_slots';

test('a place in the sub-header empties itself with the mode that filled it, unless the next one has it already', () => {
  const subHeader = document.createElement('div');
  subHeader.innerHTML = '<div id="tools" hidden></div>';
  const slots = new SubHeaderSlots(subHeader);
  const [canvas, workflow, zoom, columns] = [new View(), new View(), new View(), new View()];
  slots.fill('tools', zoom, canvas);
  slots.fill('tools', columns, workflow);
  // The canvas goes after the workflow has filled the place, so the columns must stay.
  canvas.remove();
  const place = subHeader.firstElementChild;
  expect([place?.firstElementChild === columns.el, place?.hasAttribute('hidden')]).toEqual([true, false]);
  // Other tools of the same mode.
  const empty = slots.fill('tools', zoom, workflow);
  // The owner is the same as before, so the place must tell fillings apart, not owners.
  slots.fill('tools', columns, workflow);
  empty();
  expect([place?.firstElementChild === columns.el, place?.hasAttribute('hidden')]).toEqual([true, false]);
  workflow.remove();
  expect([place?.childElementCount, place?.hasAttribute('hidden')]).toEqual([0, true]);
  expect(() => slots.fill('nowhere', zoom, canvas)).toThrow('nowhere');
});
