/*
 * Checks the placement arithmetic with plain numbers, without a DOM. `placeAtAnchor` cases change
 * single fields of one standard request and state only what differs from a plain place below;
 * `placeAtPoint` cases cover the middle and the edges of the window.
 */
import { expect, test } from 'vitest';
import { type AnchorRequest, placeAtAnchor, placeAtPoint } from './popover_placement';

const window = { width: 1000, height: 800 };
/**
 * The standard box is centred at 400 - (200 - 100) / 2 = 350 and stands at 100 + 40 + 1 = 141. A
 * given field replaces the standard one whole, which is why `at` builds complete anchors.
 */
const place = (given: Partial<AnchorRequest>): Record<string, unknown> => {
  const { left, top, arrowCss, adjustedHeight, isAbove } = placeAtAnchor({
    window,
    box: { width: 200, height: 300 },
    anchor: { left: 400, top: 100, width: 100, height: 40 },
    bleed: 20,
    ...given,
  });
  return { left, top, arrow: arrowCss?.right, height: adjustedHeight, isAbove };
};
const below = { arrow: undefined, height: undefined, isAbove: false };
const at = (left: number, top: number, width = 100): AnchorRequest['anchor'] => ({ left, top, width, height: 40 });

// At 880 the centred box would end at 1030, so it moves to 780 and its arrow to 780 + 200 - 930 -
// 7 = 43 from the right. An anchor at 600 leaves 800 - 641 - 20 = 139 pixels below; one at 745
// leaves none, so the box goes to 745 - 1 - 300 = 444.
test.each<[string, Partial<AnchorRequest>, Record<string, unknown>]>([
  ['centred below its anchor', {}, { left: 350, top: 141 }],
  ['a pixel lower with an arrow', { arrow: 14 }, { left: 350, top: 142 }],
  ['centred below a wider anchor', { anchor: at(300, 100, 400) }, { left: 400, top: 141 }],
  ['from the anchor on with a fixed arrow', { arrow: 14, hasFixedArrow: true }, { left: 400, top: 142 }],
  ['right edges meet at the right', { anchor: at(880, 100) }, { left: 780, top: 141 }],
  ['the arrow still points at the middle', { anchor: at(880, 100), arrow: 14 }, { left: 780, top: 142, arrow: 43 }],
  ['a fixed arrow is left alone', { anchor: at(880, 100), arrow: 14, hasFixedArrow: true }, { left: 780, top: 142 }],
  ['never left of the window', { anchor: at(10, 100), arrow: 14 }, { left: 0, top: 142, arrow: 133 }],
  ['fitted above the bottom', { anchor: at(400, 600) }, { left: 350, top: 641, height: 139 }],
  [
    'fitted, but no higher than allowed',
    { anchor: at(400, 600), maxHeight: 120 },
    { left: 350, top: 641, height: 120 },
  ],
  ['above an anchor with no room below', { anchor: at(400, 745) }, { left: 350, top: 444, isAbove: true }],
  [
    'fitted above it, too',
    { anchor: at(400, 745), box: { width: 200, height: 900 } },
    { left: 350, top: 20, height: 724, isAbove: true },
  ],
])('a popover stands %s', (_name, given, expected) => {
  expect(place(given)).toEqual({ ...below, ...expected });
});

// In the corner, 890 is capped at 1000 - 200 = 800 and 790 at 800 - 300 = 500. A box 900 high gets
// top -100, which puts its bottom edge on that of the window.
test.each([
  ['below the point', { x: 500, y: 100 }, { width: 200, height: 300 }, { left: 400, top: 100 }],
  ['flush in the lower right corner', { x: 990, y: 790 }, { width: 200, height: 300 }, { left: 800, top: 500 }],
  ['at the left edge when it is too wide', { x: 500, y: -5 }, { width: 1200, height: 300 }, { left: 0, top: 0 }],
  [
    'with its end in sight when it is too high',
    { x: 500, y: 10 },
    { width: 200, height: 900 },
    { left: 400, top: -100 },
  ],
])('a popover at the pointer stands %s', (_name, point, box, expected) => {
  expect(placeAtPoint(window, box, point)).toEqual(expected);
});
