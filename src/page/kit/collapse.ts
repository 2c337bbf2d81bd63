let lastId = 0;

/** Opens or closes a `.collapse` element; its toggle tells which it is. */
export function setExpanded(toggle: Element, panel: HTMLElement, isExpanded: boolean): void {
  panel.id ||= `panel-${++lastId}`;
  panel.classList.add('collapse');
  panel.classList.toggle('in', isExpanded);
  toggle.setAttribute('aria-expanded', String(isExpanded));
  toggle.setAttribute('aria-controls', panel.id);
}

export function isExpanded(panel: Element): boolean {
  return panel.classList.contains('in');
}

/** Lets a button open and close a panel. Answers how to end that. */
export function makeCollapsible(
  toggle: HTMLElement,
  panel: HTMLElement,
  onToggle?: (isExpanded: boolean) => void,
): () => void {
  setExpanded(toggle, panel, isExpanded(panel));
  const onClick = (): void => {
    setExpanded(toggle, panel, !isExpanded(panel));
    onToggle?.(isExpanded(panel));
  };
  toggle.addEventListener('click', onClick);
  return () => toggle.removeEventListener('click', onClick);
}
