/** The nearest place on a whole pixel of the display, whatever its scale: between them texts and pictures are blurred. */
export const onPixels = (at: number): number => Math.round(at * devicePixelRatio) / devicePixelRatio;
