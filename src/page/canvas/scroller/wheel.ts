const pixelsOfLine = 20;
/** A notch of a mouse wheel zooms by about a fifth. */
const wheelShare = 0.0018;
/** A pinch on a trackpad comes as a wheel with Ctrl, in many small steps. */
const pinchShare = 0.01;

export interface WheelMove {
  dx: number;
  dy: number;
  /** What the zoom is multiplied by; 1 for a sideways swipe. */
  zoom: number;
}

/** What a turn of the wheel, or two fingers on a trackpad, ask for. */
export function readWheel({ deltaX, deltaY, deltaMode, ctrlKey }: WheelEvent): WheelMove {
  const unit = deltaMode === 0 ? 1 : pixelsOfLine;
  const dy = deltaY * unit;
  const isPinch = ctrlKey && Math.abs(dy) < 50;
  const delta = Math.max(-200, Math.min(200, dy));
  return { dx: deltaX * unit, dy, zoom: Math.exp(-delta * (isPinch ? pinchShare : wheelShare)) };
}
