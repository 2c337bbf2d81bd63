/**
 * A picture that can't be loaded shows what lies below it, not the browser's sign of damage. It keeps its place, so that a new
 * address still counts as seen; those of drawings, which tell of their first alone, need a new element for it. One with words says
 * them. Called once, at the start.
 */
export function hideMissingPictures(): void {
  const note =
    (isMissing: boolean) =>
    ({ target }: Event): void => {
      const isPicture = target instanceof HTMLImageElement || target instanceof SVGImageElement;
      if (isPicture) target.toggleAttribute('data-missing', isMissing);
    };
  document.addEventListener('error', note(true), { capture: true });
  document.addEventListener('load', note(false), { capture: true });
}
