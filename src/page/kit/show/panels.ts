import { html, render } from 'lit-html';
import { makeCollapsible } from '../collapse';
import { chooseFiles, makeDropZone } from '../drop_zone';
import { Waypoint } from '../waypoint';
import { specimen, specimens } from './specimen';

export function show(place: HTMLElement): () => void {
  const find = (selector: string): HTMLElement => {
    const el = place.querySelector<HTMLElement>(selector);
    if (!el) throw new Error(`The page shows no ${selector}`);
    return el;
  };
  const list = (files: readonly File[]): void => {
    find('#files').textContent = files.map(({ name }) => name).join(', ') || 'No file';
  };
  render(
    specimens(
      specimen(
        'Panel that opens',
        6,
        html`<div>
          <button class="btn btn-quiet" id="toggle">Reminders<i class="icon-chevron-down"></i></button>
          <div id="panel"><p class="muted" style="padding: 8px 14px">One day before it is due, at 9:00.</p></div>
        </div>`,
      ),
      specimen(
        'Files from outside',
        6,
        html`<div class="drop-zone" id="zone">
          <i class="icon-attach"></i>
          <p>Drop files here or <a href="#files" @click=${choose}>choose them</a></p>
          <p class="small" id="files"></p>
        </div>`,
      ),
      specimen(
        'A line that tells when it is passed',
        6,
        html`<div id="scroller" style="height: 160px; overflow: auto; border-radius: 12px; background: var(--sunken)">
            <div style="height: 400px"></div>
            <p id="marker" style="padding: 0 16px"><strong>More is loaded when this comes into view</strong></p>
            <div style="height: 400px"></div>
          </div>
          <p class="small muted" id="crossed">Scroll</p>`,
      ),
    ),
    place,
  );
  function choose(event: Event): void {
    event.preventDefault();
    void chooseFiles().then(list);
  }
  const waypoint = new Waypoint(find('#marker'), {
    context: find('#scroller'),
    offset: 'end',
    onCross: (direction) => (find('#crossed').textContent = `Passed while scrolling ${direction}`),
  });
  const ends = [
    makeCollapsible(find('#toggle'), find('#panel')),
    makeDropZone(find('#zone'), { onFiles: list }),
    () => waypoint.destroy(),
  ];
  return () => {
    for (const end of ends) end();
  };
}
