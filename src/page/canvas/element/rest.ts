interface Movable {
  rest(): void;
}

const restMs = 200;
const moving = new Set<Movable>();
let lastMoveAt = 0;
let timer = 0;

/** Notes that a group moves. Once none has moved for a moment, all of them write their new place into their shapes. */
export function noteMove(group: Movable): void {
  moving.add(group);
  lastMoveAt = performance.now();
  timer ||= window.setTimeout(restWhenQuiet, restMs);
}

function restWhenQuiet(): void {
  const leftMs = lastMoveAt + restMs - performance.now();
  timer = leftMs > 0 ? window.setTimeout(restWhenQuiet, leftMs) : 0;
  if (!timer) restAll();
}

/** For those who can't wait for the moment of quiet, such as an export of the drawing. */
export function restAll(): void {
  for (const group of moving) {
    moving.delete(group);
    group.rest();
  }
}
