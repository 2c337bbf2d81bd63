/*
 * Draws the small marks of the kit for comparison: badges, chips, filters, avatars, progress bars
 * and spinners. It is fixed markup in one `render`, without state or listeners, so `show` returns
 * nothing to clean up. The numbers and names are samples written into the template, and the looks
 * come from the classes.
 */
import { html, render } from 'lit-html';
import { specimen, specimens } from './specimen';

export function show(place: HTMLElement): void {
  // States such as `hover` and `active` are set as classes, so they can be seen without a pointer.
  // The note under the people names them in the order of the first line, so both have to change
  // together: the fourth avatar is 'offline' because its mark has no further class. A progress bar
  // takes its value from `--value`, as in 35% and 70%. Some closing tags are broken across lines,
  // because a line break between two inline elements would show as a space.
  render(
    specimens(
      specimen(
        'Counts and labels',
        6,
        html`<div class="line">
            <span class="badge">3</span><span class="badge">12</span><span class="badge calm">28</span
            ><span class="badge dot"></span>
            <span class="chip label-warning"><i class="icon-lock"></i>Read Only</span>
            <span class="chip label-primary">Template</span>
          </div>
          <div class="line">
            <span class="chip hue-7">Design</span>
            <span class="chip hue-1"
              >Permit<button class="remove" title="Remove"><i class="icon-close"></i></button
            ></span>
            <span class="chip hue-6">Volunteers</span>
            <span class="chip">No category</span>
          </div>`,
        'Red numbers are news, nothing else.',
      ),
      specimen(
        'Filters',
        6,
        html`<div class="line">
          <button class="chip filter"><i class="icon-user"></i>Assignee</button>
          <button class="chip filter active"><i class="icon-due"></i>This week</button>
          <button class="chip filter hover">Tags</button>
          <button class="chip filter" disabled>Status</button>
        </div>`,
      ),
      specimen(
        'People',
        6,
        html`<div class="line">
            <span class="avatar l hue-3">ML<i class="presence online"></i></span>
            <span class="avatar m hue-10">TR<i class="presence away"></i></span>
            <span class="avatar hue-8">LM<i class="presence busy"></i></span>
            <span class="avatar hue-9">KB<i class="presence"></i></span>
            <span class="avatar s hue-2">OP</span>
            <span class="avatar pending">?</span>
            <span class="avatar hue-5 faded">SV</span>
          </div>
          <div class="line">
            <div class="avatar-group">
              <span class="avatar hue-4">NH</span><span class="avatar hue-6">BO</span
              ><span class="avatar hue-7">LM</span><span class="avatar more">+4</span>
            </div>
          </div>`,
        'Online, away, busy, offline, small, invited, faded.',
      ),
      specimen(
        'Progress',
        6,
        html`<span class="progress" style="--value: 35%"><i></i></span>
          <span class="progress hue-8" style="--value: 70%"><i></i></span>
          <div class="line"><span class="spinner"></span><span class="spinner small"></span></div>`,
      ),
    ),
    place,
  );
}
