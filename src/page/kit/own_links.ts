/**
 * A link that leads within the program is `<a role="link" tabindex="0">`, without an address: the browser would show that under the
 * pointer, and offer to open it in a tab. This lets Enter follow such links as it does others. Called once, at the start.
 */
export function followOwnLinksByEnter(): void {
  window.addEventListener('keydown', (event) => {
    const { key, target, defaultPrevented } = event;
    if (key !== 'Enter' || defaultPrevented || !(target instanceof HTMLAnchorElement) || target.href) return;
    event.preventDefault();
    target.click();
  });
}
