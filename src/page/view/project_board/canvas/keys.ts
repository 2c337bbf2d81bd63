import { i18n } from '../../../../shared/i18n/current';
import { Events } from '../../../base/halvoran/events';
import { letterOf } from '../../../base/shell/letter_of';
import { announce } from '../../../kit/announce';
import { isPrintable, takeFirstLetters } from '../../../kit/first_letters';
import { isCollection, isSection, type Item } from '../elements';
import type { Canvas } from './canvas';
import { distance, nearestTo, nearestTowards, type Point } from './geometry';
import { beginResize } from './gestures';
import { describePlace } from './place';

const directions: Readonly<Record<string, Point | undefined>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};
const [smallStep, largeStep] = [4, 40];

export function takeKeys(canvas: Canvas): void {
  const { focusEl: el, scroller, entityManager } = canvas;
  // A key that is held makes one undo step of all its repeats.
  let endHold: (() => void) | undefined;
  let tellMove: (() => void) | undefined;
  const release = (): void => {
    endHold?.();
    tellMove?.();
    endHold = tellMove = undefined;
  };
  // Only who comes by Tab needs to be shown that the keys are here now.
  canvas.listenToDom(
    el,
    'keyup',
    ({ key }) => key === 'Tab' && !canvas.selection.size && scroller.el.classList.add('is-tabbed-to'),
  );
  canvas.listenToDom(el, 'blur', () => scroller.el.classList.remove('is-tabbed-to'));
  canvas.listenToDom(el, 'keyup', release);
  canvas.listenToDom(el, 'blur', release);
  canvas.listenToDom(scroller.el, 'pointerdown', release);
  const attach = takeFirstLetters(canvas, {
    el,
    findItem: () => canvas.typedItem,
    rectOf: (item) => canvas.scene.elOf(item)?.getBoundingClientRect(),
    beginEdit: (item, text) => canvas.overlay.isBusy || canvas.editing.begin(item, text),
  });
  canvas.listenTo(Events, 'projectboard:selectionChange', attach);
  canvas.listenToDom(el, 'keydown', (event) => {
    if (event.defaultPrevented || event.isComposing || canvas.overlay.isBusy) return;
    if (!event.repeat) release();
    // Its letter comes as text.
    if (isPrintable(event) && canvas.typedItem) return;
    const run = findCommand(canvas, event);
    if (!run) return;
    event.preventDefault();
    if (directions[event.key] && !endHold) {
      entityManager.beginCompoundUpdate();
      endHold = canvas.own(() => entityManager.endCompoundUpdate());
      tellMove = followMove(canvas);
    }
    run();
  });
}

/** Answers how to say where the selection has gone, if it has. */
function followMove(canvas: Canvas): () => void {
  const { selection, selected, scene } = canvas;
  const from = scene.boundsOf(selected);
  return () => {
    const place = canvas.selection === selection ? scene.boundsOf(selected) : undefined;
    if (from && place && distance(from, place) > 0) announce(describePlace(canvas));
  };
}

type Commands = Readonly<Record<string, (() => unknown) | undefined>>;

const hasControl = ({ ctrlKey, metaKey }: KeyboardEvent): boolean => ctrlKey || metaKey;

/** While slides are shown no key edits: whoever steers them does not look at the keys. */
const findCommand = (canvas: Canvas, event: KeyboardEvent): (() => unknown) | undefined =>
  (canvas.isPresenting ? undefined : findEdit(canvas, event)) ?? findWay(canvas, event);

function findEdit(canvas: Canvas, event: KeyboardEvent): (() => unknown) | undefined {
  const { key, shiftKey, altKey } = event;
  const { only, actions, editing, insertion, selection } = canvas;
  const direction = directions[key];
  if (direction) {
    if (!selection.size || altKey || !canvas.edits.may('update')) return undefined;
    if (hasControl(event)) return () => only && resizeBy(canvas, only, direction);
    const far = shiftKey ? largeStep : smallStep;
    return () => {
      actions.moveBy({ x: direction.x * far, y: direction.y * far });
      canvas.reveal();
    };
  }
  if (hasControl(event) && !altKey) {
    const commands: Commands = {
      d: () => canvas.clipboard.duplicate(),
      g: () => insertion.addSectionAround(actions.unlocked.filter((item) => !isSection(item))),
      enter: () => only && (isCollection(only) ? editing.addRow(only) : actions.toggleComments(only)),
    };
    return commands[letterOf(event)];
  }
  if (altKey) return undefined;
  const commands: Commands = {
    enter: only && (() => actions.open(only)),
    f2: () => only && editing.begin(only),
    delete: () => actions.remove(),
    backspace: () => actions.remove(),
    pageup: () => actions.stack('front'),
    pagedown: () => actions.stack('back'),
    n: () => insertion.addNote(),
    s: () => insertion.write({ type: 'section' }),
    l: () => insertion.write({ type: 'list' }),
    p: () => canvas.setTool(canvas.tool === 'pen' ? 'hand' : 'pen'),
  };
  return commands[letterOf(event)];
}

/** Through the board, and to what is on it. */
function findWay(canvas: Canvas, event: KeyboardEvent): (() => unknown) | undefined {
  const { key, shiftKey, altKey } = event;
  const { scroller, scene, selection } = canvas;
  const direction = directions[key];
  if (direction) return selection.size ? () => goTowards(canvas, direction) : undefined;
  if (altKey) return undefined;
  const commands: Commands = hasControl(event)
    ? {
        a: () => {
          canvas.select(scene.outermost(scene.items));
          announce(i18n.getSingular('{{count}} selected', { count: canvas.selection.size }));
        },
      }
    : {
        enter: selection.size ? undefined : () => goTo(canvas, nearestToMiddle(canvas)),
        // Without a selection Tab leaves the board.
        tab: selection.size ? () => goOn(canvas, shiftKey ? -1 : 1) : undefined,
        escape: () => letGo(canvas),
        '+': () => scroller.zoomIn(),
        '=': () => scroller.zoomIn(),
        '-': () => scroller.zoomOut(),
        '0': () => scroller.zoomTo(1),
        home: () => scroller.fit(),
      };
  return commands[letterOf(event)];
}

function letGo(canvas: Canvas): void {
  if (canvas.tool !== 'hand') canvas.setTool('hand');
  else if (canvas.selection.size) canvas.select([]);
  else Events.trigger('newSidebar/hide', true);
}

function goTo(canvas: Canvas, item: Item | undefined): void {
  if (!item) return;
  canvas.select([item]);
  canvas.reveal();
}

function goOn(canvas: Canvas, by: number): void {
  const order = canvas.scene.inReadingOrder();
  const at = order.findIndex((item) => canvas.selection.has(item));
  goTo(canvas, order.at((at + by) % order.length));
}

function goTowards(canvas: Canvas, direction: Point): void {
  const { scene, selection, selected } = canvas;
  const from = scene.boundsOf(selected);
  const others = scene.items.filter((item) => !selection.has(item) && isSection(item) === selected.every(isSection));
  const placed = others.map((item) => [item, scene.rectOf(item)] as const);
  goTo(canvas, from && nearestTowards(from, direction, placed));
}

const nearestToMiddle = ({ scene, middle }: Canvas): Item | undefined =>
  nearestTo(
    middle,
    scene.items.map((item) => [item, scene.rectOf(item)]),
  );

function resizeBy(canvas: Canvas, item: Item, { x, y }: Point): void {
  if (item.get('locked') || canvas.scene.collectionOf(item)) return;
  const pull = beginResize(canvas, item, { x: Math.abs(x), y: Math.abs(y) }, { x: 0, y: 0 });
  pull?.step({ x: x * 20, y: y * 20 }, new PointerEvent('pointermove'));
  pull?.end(false);
}
