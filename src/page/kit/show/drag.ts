/*
 * Fills a given element with working drag examples: three linked lists, a list of steps, people to
 * drop on nested targets, and a list in a scaled layer. The lists are built first, because their
 * elements are put into the template. Sorting and dropping begin only after `render`, since they
 * look up the column around a list and the targets in the drawn page. After a drag a list reads
 * its order from its own rows and shows it again. What the makers return is collected, and the
 * function that `show` hands back calls it all.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { makeDraggable } from '../drag/drag';
import { makeDropTarget } from '../drag/drop_target';
import { makeSortable, type SortOptions } from '../drag/sortable';
import { RowList } from '../row_list';
import { specimen, specimens } from './specimen';

interface Card {
  id: string;
  title: string;
  note: string;
  hue: number;
}

const titles = [
  'Measure the shed',
  'Sketch three shelf layouts',
  'Ask the council about the permit, and whether the old sign may stay where it is until spring',
  'Find a name for the library',
  'Paint the sign',
  'Order shelves',
  'Invite the neighbours',
  'Print labels',
];
/**
 * The title is also the id, so titles have to differ: `onUpdate` finds a card by its id and would
 * take the first of two equal ones. Hues count from 1, for 'Measure the shed', to 8, for 'Print
 * labels'.
 */
const allCards = titles.map((title, at): Card => ({ id: title, title, note: 'Friday', hue: at + 1 }));

const drawTask = ({ title, note, hue }: Card): TemplateResult =>
  html`<div class="pill-task hue-${hue}" tabindex="0">
    <input type="checkbox" class="complete" aria-label="Complete" />
    <p class="title">${title}</p>
    <div class="meta"><span>${note}</span></div>
  </div>`;
const drawStep = ({ title }: Card): TemplateResult =>
  html`<div class="row" tabindex="0"><i class="icon-grip"></i><span class="main">${title}</span></div>`;

/** Like a screen, it reads the new order from the page, stores it and draws anew. */
function makeList(
  name: string,
  items: readonly Card[],
  template: (card: Card) => TemplateResult,
): { el: HTMLElement; sort: (options?: SortOptions) => () => void } {
  const list = new RowList<Card>(
    ({ id }) => id,
    template,
    (row) => row.classList.add('pill-task-wrapper'),
  );
  const { el } = list;
  // Assigning `className` replaces all classes that the element had, so other classes must be
  // added after this line.
  el.className = 'stack demo-list';
  el.ariaLabel = name;
  el.style.listStyle = 'none';
  list.show(items);
  // Looks among all cards instead of `items`, because a linked list may have received a row that
  // it did not begin with. A key without a card is left out. Rows with the ids 'Paint the sign'
  // and 'Measure the shed' give the cards with the hues 5 and 1, in that order.
  const onUpdate = (): void => {
    const keys = [...el.children].map((row) => row.getAttribute('data-id'));
    const order = keys.flatMap((key) => allCards.find(({ id }) => id === key) ?? []);
    // The order has been read by now; only the drawing waits, until the code that called
    // `onUpdate` has run to its end.
    queueMicrotask(() => list.show(order));
  };
  // Sorting starts when the caller asks, not here, as the element is not in the page yet. The
  // options are spread last, so an `onUpdate` among them would replace the one above.
  return { el, sort: (options) => makeSortable(el, { onUpdate, ...options }) };
}

export function show(place: HTMLElement): () => void {
  // Four cards, then three, then none, so that a drop into an empty list can be tried. `steps` and
  // `zoomed` show some of the same cards again; that does no harm to the order, since each list
  // reads only the children of its own element.
  const columns = [
    makeList('Next', allCards.slice(0, 4), drawTask),
    makeList('Now', allCards.slice(4, 7), drawTask),
    makeList('Later', [], drawTask),
  ];
  const steps = makeList('Steps', allCards.slice(0, 6), drawStep);
  const zoomed = makeList('Tasks', allCards.slice(2, 7), drawTask);

  render(
    specimens(
      specimen(
        'Linked lists',
        12,
        html`<div style="display: grid; grid-template-columns: repeat(3, 1fr); gap: 16px">
          ${columns.map(
            ({ el }) =>
              html`<div
                class="demo-column"
                style="min-height: 320px; padding: 12px; border-radius: 18px; background: var(--sunken)"
              >
                <strong class="label">${el.ariaLabel}</strong>${el}
              </div>`,
          )}
        </div>`,
        'Drag a task, or focus it and press Alt and an arrow. Escape puts it back.',
      ),
      specimen('Up and down only', 6, steps.el, 'Starts after 100 ms.'),
      specimen(
        'People onto tasks, and a target inside a target',
        6,
        html`<p style="display: flex; gap: 8px">
            ${['AT', 'MB', 'JO'].map((name, at) => html`<span class="avatar member-draggable hue-${at * 3 + 1}">${name}</span>`)}
          </p>
          <div class="demo-target card" style="padding: 16px; margin-top: 12px">
            <span class="demo-told">Board</span>
            <div class="demo-target card" style="padding: 16px; margin-top: 12px">
              <span class="demo-told">Task</span>
            </div>
          </div>`,
      ),
      specimen(
        'Inside a zoomed layer',
        12,
        html`<div style="height: 260px">
          <div style="width: 420px; scale: 0.7; transform-origin: 0 0">${zoomed.el}</div>
        </div>`,
      ),
    ),
    place,
  );

  // Takes the first match in document order. The outer target has its own line before the inner
  // target, so a drop on the outer one changes 'Board' and a drop on the inner one changes 'Task'.
  const told = (target: Element, text: string): void => {
    const line = target.querySelector('.demo-told');
    if (line) line.textContent = text;
  };
  // Has to stay below `render`: before it, `closest` finds no column and falls back to the list
  // itself, and `querySelectorAll` finds no targets.
  const ends = [
    ...columns.map(({ el, sort }) =>
      sort({ connectWith: '.demo-column .demo-list', area: el.closest<HTMLElement>('.demo-column') ?? el }),
    ),
    steps.sort({ isBound: true, delayMs: 100 }),
    zoomed.sort(),
    makeDraggable(place, { items: '.member-draggable' }),
    ...[...place.querySelectorAll('.demo-target')].map((el) =>
      makeDropTarget(el, {
        accept: '.member-draggable',
        onOver: (_, target) => target.classList.add('selected'),
        onDrop: ({ item }, target) => told(target, `${item.textContent} was dropped here`),
        onOut: (_, target) => target.classList.remove('selected'),
      }),
    ),
  ];
  return () => {
    for (const end of ends) end();
  };
}
