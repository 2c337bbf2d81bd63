/** Moves an element, or brings in a new one. Whoever writes or stands in it goes on there, in every browser. */
export function putBefore(parent: Element, el: Element, next: Node | null): void {
  const { activeElement: focused } = document;
  // Keeps the most, but needs both places to be in the page. Safari lacks it, and Firefox loses the focus of fields all the same.
  if (el.isConnected && parent.isConnected && 'moveBefore' in parent) parent.moveBefore(el, next);
  else parent.insertBefore(el, next);
  if (focused === document.activeElement) return;
  if (focused instanceof HTMLElement && el.contains(focused)) focused.focus({ preventScroll: true });
}
