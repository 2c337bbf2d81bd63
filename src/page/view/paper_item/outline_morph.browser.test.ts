/*
 * Runs the morph in a real browser from the rounded box to each listed shape and compares its
 * bounding box with that of the final outline, halfway and just before the end.
 */
import { expect, onTestFinished, test } from 'vitest';
import { BoxPathGenerator } from '../../tvl/view/utils/box_path_generator';
import { morphOutlines } from './outline_morph';
import { svgElement } from './svg';

test.each(['box', 'oval', 'cloud', 'speech', 'stadium', 'flag', 'disc', 'curlyBrackets'])(
  'on its way to "%s" an outline keeps its extent',
  async (shape) => {
    const [from = '', to = ''] = ['rounded', shape].map((name) => BoxPathGenerator.getBoxPath(name, 200, 90, 1));
    const path = svgElement('path', { d: to }) as SVGPathElement;
    const svg = document.body.appendChild(svgElement('svg', {}, path));
    onTestFinished(() => svg.remove());
    // Measured before the animation starts, as the box would follow the animated outline
    // afterwards.
    const end = path.getBBox();
    morphOutlines([path], from, to);
    const [morph] = path.getAnimations();
    if (!morph) throw new Error('It does not move');
    morph.pause();
    for (const [time, tolerance] of [
      [150, 20],
      [299, 4],
    ] as const) {
      morph.currentTime = time;
      const now = path.getBBox();
      for (const name of ['x', 'y', 'width', 'height'] as const)
        expect(Math.abs(now[name] - end[name]), `${name} at ${time} ms`).toBeLessThan(tolerance);
    }
    // A paused morph would keep its place among the four that may run at once, and later cases
    // would find no animation.
    morph.finish();
    await morph.finished;
  },
);
