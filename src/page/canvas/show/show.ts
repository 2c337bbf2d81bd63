/*
 * Puts a sample board into a scroller, lets its tasks be dragged, and adds a bar for choosing the
 * theme. Drags arrive in page coordinates; they are turned into window coordinates to pan at the
 * edge, and into those of the drawing for the drop. The current canvas is a variable that the drag
 * handlers read anew, so they go on working after a change of theme. The stage waits for the font
 * before it makes the board.
 */
import { html, render } from 'lit-html';
import { loadFonts } from '../../base/measure/text_width';
import { MemoryStore } from '../../collection/memory_store';
import { makeDraggable } from '../../kit/drag/drag';
import { segmented } from '../../kit/tabs';
import { palettes } from '../../style/theme/themes';
import { HalvoranScroller } from '../scroller/scroller';
import { SampleCanvas } from './board';
import { sampleBoard } from './sample';

type ThemeName = keyof typeof palettes;
const themes: readonly { id: ThemeName; label: string }[] = [
  { id: 'DEFAULT', label: 'Default' },
  { id: 'CLASSIC', label: 'Classic' },
  { id: 'OUTLINE', label: 'Outline' },
  { id: 'NEON', label: 'Neon' },
  { id: 'VEY', label: 'Vey' },
];

/** A dragged circle this close to the edge lets the canvas go on. */
const edge = 25;

/** Makes a window onto a full board in an element of any size. */
export function showBoard(place: HTMLElement, theme: ThemeName = 'DEFAULT') {
  const storage = { get: () => null, remove: () => {} };
  const entityManager = Object.assign(new MemoryStore({ _id: 'me' }), { getStorage: () => storage });
  const scroller = new HalvoranScroller({ entityManager });
  place.append(scroller.render().el);
  let canvas: SampleCanvas | undefined;
  // Makes the sample data anew as well, so tasks that were moved are back in their first
  // categories after a change of theme. The scroller stays, and with it the handlers set up below.
  const draw = (name: ThemeName): void => {
    canvas?.remove();
    canvas = new SampleCanvas(sampleBoard(60, 2000), palettes[name]);
    canvas.root.appendTo(scroller.getContentEl());
  };
  // The drawing has to be in place before the scroller is asked to show all of it.
  draw(theme);
  scroller.setupEventHandlers();
  scroller.panToAll(false);

  const content = scroller.getContentEl().getElement();
  // The press is the task's: the canvas stays where it is.
  content.addEventListener('pointerdown', (event) => {
    if (event.target instanceof Element && event.target.closest('.task-circle')) event.preventDefault();
  });
  scroller.own(
    makeDraggable(scroller.el, {
      items: '.task-circle',
      ifMissed: 'vanish',
      makeHelper: (item) => pictureOf(item, scroller.getScrollerValues().zoom),
      onStart: ({ item }) => item.classList.add('lifted'),
      onStep({ point }) {
        const { x, y } = scroller.getPosition();
        const [width, height] = [scroller.getWidth(), scroller.getHeight()];
        const [px, py] = [point.x - x, point.y - y];
        const isAtEdge = px < edge || py < edge || px > width - edge || py > height - edge;
        const [dx, dy] = [px - width / 2, py - height / 2];
        // In the very centre the length is 0, and the 1 avoids a division by zero.
        const length = Math.hypot(dx, dy) || 1;
        // Pans away from the centre at the same strength in all directions. In a window of 1000 by
        // 600, a pointer at 990, 300 gives dx = 490, dy = 0 and so a pan of 15, 0.
        if (isAtEdge) scroller.autoPan({ x: (dx / length) * 15, y: (dy / length) * 15 });
        else scroller.stopAutoPan();
      },
      onEnd({ item, point }, outcome) {
        scroller.stopAutoPan();
        item.classList.remove('lifted');
        const { x, y } = scroller.getPosition();
        const task = canvas?.findTask(item);
        const at = scroller.getScroller().toContent({ x: point.x - x, y: point.y - y });
        // Every outcome but a cancelled one puts the task down. It is looked up by its id on the
        // current canvas, since each drop draws it as a new element.
        if (task && outcome !== 'cancelled') canvas?.drop(task, at);
      },
    }),
  );
  return { scroller, draw };
}

/** A drawing of its own that looks like the circle does now. */
function pictureOf(item: Element, zoom: number): HTMLElement {
  const disc = item.querySelector('.disc');
  const [cx, cy] = [Number(disc?.getAttribute('cx')), Number(disc?.getAttribute('cy'))];
  const picture = document.createElement('div');
  const svg = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  // Reaches 64 units each way from the disc's centre, enough for the layout radius of 62 that a
  // task with details has. At zoom 0.5 the picture is 64 pixels wide.
  svg.setAttribute('viewBox', `${cx - 64} ${cy - 64} 128 128`);
  svg.setAttribute('width', String(128 * zoom));
  svg.setAttribute('height', String(128 * zoom));
  // A copy, because appending the item itself would take it out of the board.
  svg.append(item.cloneNode(true));
  picture.className = 'canvas-picture';
  picture.append(svg);
  return picture;
}

export function show(place: HTMLElement): () => void {
  let chosen: ThemeName = 'DEFAULT';
  let board: ReturnType<typeof showBoard> | undefined;
  const bar = document.createElement('div');
  const stage = document.createElement('div');
  place.className = 'canvas-stage';
  bar.className = 'canvas-stage-bar';
  place.append(bar, stage);
  const drawBar = (): void => {
    render(
      html`<strong>2,000 tasks in 60 categories</strong> ${segmented(themes, chosen, (name) => {
          chosen = name;
          board?.draw(name);
          drawBar();
        })}`,
      bar,
    );
  };
  drawBar();
  // The stage may be closed before the font arrives. Without this flag a board would then be made
  // that nobody removes.
  let isOver = false;
  void loadFonts([{ family: 'Open Sans' }]).then(() => {
    if (!isOver) board = showBoard(stage, chosen);
  });
  return () => {
    isOver = true;
    board?.scroller.remove();
  };
}
