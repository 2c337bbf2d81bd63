/*
 * Times how long it takes to fit 5000 made-up names into small boxes, and sets this beside the
 * browser's own layout of the same names. The fonts are loaded first, so that the widths belong to
 * the real font.
 */
import { expect, test } from 'vitest';
import { medianMs, report } from '../../../../tools/bench/figure';
import { layoutTextBox } from './text_box';
import { loadFonts } from './text_width';

const words =
  'Repaint the reading corner order new shelves ask Mia about lamps and move all plants before Friday'.split(' ');

test('figures of texts in boxes', async () => {
  const font = { family: "'Open Sans', Arial, sans-serif" };
  await loadFonts([font]);
  // Names have 2 to 10 words and are the same in each run. Steps of 5 through 17 words repeat none
  // within a name.
  const names = Array.from({ length: 5000 }, (_, index) =>
    Array.from({ length: 2 + (index % 9) }, (_word, at) => words[(index * 7 + at * 5) % words.length]).join(' '),
  );
  expect(layoutTextBox(names[0] ?? '', { font, width: 84, height: 60, minSize: 9, maxSize: 16 }).isCut).toBe(false);
  const value = await medianMs(9, () => {
    for (const name of names) {
      layoutTextBox(name, { font, width: 84, height: 60, minSize: 9, maxSize: 16, maxLines: 4 });
    }
  });
  report({
    name: 'lay out the names of 5000 circles',
    value,
    unit: 'ms',
    limit: 60,
    yardstick: { name: 'the page, in one size', value: await medianMs(5, () => layOutByPage(names)) },
    minRatio: 1,
  });
});

/** What the browser takes for the same texts, without looking for the size that fits. */
function layOutByPage(names: readonly string[]): number {
  const host = document.createElement('div');
  host.style.font = "12px 'Open Sans'";
  for (const name of names) {
    const box = document.createElement('div');
    box.style.width = '84px';
    box.textContent = name;
    host.append(box);
  }
  document.body.append(host);
  // Reading the height forces the layout. Without it the host would be removed before the browser
  // had done the work to be timed.
  const { offsetHeight } = host;
  host.remove();
  return offsetHeight;
}
