/*
 * Shows a panel that opens and a zone for files. Dropped files and chosen ones end in the same
 * `list`, which writes their names into the page. The zone is made after `render`, and what
 * `makeDropZone` returns is handed to the caller.
 */
import { html, render } from 'lit-html';
import { chooseFiles, makeDropZone } from '../drop_zone';
import { specimen, specimens } from './specimen';

export function show(place: HTMLElement): () => void {
  const find = (selector: string): HTMLElement => {
    const el = place.querySelector<HTMLElement>(selector);
    if (!el) throw new Error(`The page shows no ${selector}`);
    return el;
  };
  const list = (files: readonly File[]): void => {
    // Two files give 'a.txt, b.txt'; no files join to an empty text, and 'No file' is shown
    // instead.
    find('#files').textContent = files.map(({ name }) => name).join(', ') || 'No file';
  };
  render(
    specimens(
      specimen(
        'Panel that opens',
        6,
        html`<div>
          <button class="btn btn-quiet" aria-expanded="false" @click=${toggle}>
            Reminders<i class="icon-chevron-down"></i>
          </button>
          <div class="collapse"><p class="muted" style="padding: 8px 14px">One day before it is due, at 9:00.</p></div>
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
    ),
    place,
  );
  function toggle({ currentTarget }: Event): void {
    if (!(currentTarget instanceof HTMLElement)) return;
    // The panel must directly follow its button. `toggle` returns true if it has just added the
    // class, so `aria-expanded` tells the new state.
    const isOpen = currentTarget.nextElementSibling?.classList.toggle('in') ?? false;
    currentTarget.ariaExpanded = String(isOpen);
  }
  function choose(event: Event): void {
    // Otherwise the link would change the address to '#files'.
    event.preventDefault();
    void chooseFiles().then(list);
  }
  return makeDropZone(find('#zone'), { onFiles: list });
}
