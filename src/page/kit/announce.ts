let region: HTMLElement | undefined;
let silence: ReturnType<typeof setTimeout> | undefined;

/** Tells screen readers what can otherwise only be seen. */
export function announce(text: string): void {
  region ??= document.createElement('div');
  const told = region;
  told.className = 'screen-reader-only';
  told.ariaLive = 'assertive';
  told.textContent = '';
  // Outside of an open dialog nothing is heard.
  const place = [...document.querySelectorAll('[aria-modal="true"]')].at(-1) ?? document.body;
  if (told.parentNode !== place) place.append(told);
  // Only a change of what is already there is told, also when the text is the same as before.
  setTimeout(() => (told.textContent = text), 50);
  // Whoever signs in next must not come upon it.
  clearTimeout(silence);
  silence = setTimeout(() => (told.textContent = ''), 5000);
}
