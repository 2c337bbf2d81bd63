import { html, render } from 'lit-html';
import { addDays } from '../../../shared/days';
import { today } from '../../base/date/today';
import { Calendar } from '../calendar';
import { RangeSlider } from '../range_slider';
import { specimen, specimens } from './specimen';

export function show(place: HTMLElement): () => void {
  const [from, to] = [addDays(today(), -3), addDays(today(), 4)];
  const range = new Calendar({ selected: to, dayClass: (day) => (day > from && day < to ? 'between' : '') });
  const bounded = new Calendar({ min: addDays(today(), -2), max: addDays(today(), 9), weekStart: 1, canClear: true });
  render(
    specimens(
      specimen('Calendar', 6, range.el, 'Days may have classes of their own, such as those between two dates.'),
      specimen('With bounds, from Monday', 6, bounded.el),
      specimen(
        'Slider',
        6,
        html`<input id="slider" type="number" min="0" max="100" step="5" value="60" aria-label="Progress" />
          <p class="small muted numbers" id="moves">60, set by the program</p>`,
        'It tells a hand’s move from the program’s.',
      ),
      specimen(
        'In the colour of a category, and disabled',
        6,
        html`<input class="hue-8" id="hued" type="range" value="35" aria-label="Progress" /><input
            id="off"
            type="range"
            value="35"
            disabled
            aria-label="Progress"
          />`,
      ),
    ),
    place,
  );
  const sliders = ['slider', 'hued', 'off'].flatMap((id) => {
    const input = place.querySelector<HTMLInputElement>(`#${id}`);
    return input ? [new RangeSlider(input)] : [];
  });
  const moves = place.querySelector('#moves');
  sliders[0]?.on('slide', ({ value }) => {
    if (moves) moves.textContent = `${value}, moving`;
  });
  sliders[0]?.on('slideEnd', ({ value }) => {
    if (moves) moves.textContent = `${value}, moved by hand`;
  });
  return () => {
    for (const slider of sliders) slider.destroy();
  };
}
