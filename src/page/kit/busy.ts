/** Shows a turning ring in a button and takes no further press; the focus stays on it. */
export function setBusy(button: HTMLElement, isBusy: boolean): void {
  button.classList.toggle('busy', isBusy);
  button.ariaBusy = isBusy ? 'true' : null;
  button.ariaDisabled = isBusy ? 'true' : null;
  if (isBusy) button.addEventListener('click', ignore, true);
  else button.removeEventListener('click', ignore, true);
}

/** Keeps a button busy while something runs. */
export async function whileBusy<T>(button: HTMLElement, work: Promise<T>): Promise<T> {
  setBusy(button, true);
  try {
    return await work;
  } finally {
    setBusy(button, false);
  }
}

function ignore(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}
