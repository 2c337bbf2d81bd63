let region: HTMLElement | undefined;

/** Tells screen readers what can otherwise only be seen. */
export function announce(text: string): void {
  region ??= document.createElement('div');
  region.className = 'screen-reader-only';
  region.ariaLive = 'assertive';
  if (!region.isConnected) document.body.append(region);
  // The same text again would not be told.
  region.textContent = region.textContent === text ? `${text}\u00A0` : text;
}
