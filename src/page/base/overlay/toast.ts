/** A short notice over the page, which takes no focus. Its maker removes it. */
export function appendToast(id: string, text: string): HTMLElement {
  const element = document.createElement('div');
  element.id = id;
  element.className = 'toast';
  element.role = 'status';
  element.append(Object.assign(document.createElement('span'), { textContent: text }));
  document.body.append(element);
  return element;
}

const shownForMs = 3000;
const fadesForMs = 500;

let toast: { element: HTMLElement; fade: Animation } | undefined;

/** Tells shortly why nothing happened. The same again stays for its full time. */
export function showToast(text: string): void {
  if (toast?.element.textContent !== text) removeToast();
  const element = toast?.element ?? appendToast('toast', text);
  toast?.fade.cancel();
  const fade = element.animate({ opacity: [1, 0] }, { delay: shownForMs, duration: fadesForMs });
  fade.addEventListener('finish', removeToast);
  toast = { element, fade };
}

export function removeToast(): void {
  toast?.fade.cancel();
  toast?.element.remove();
  toast = undefined;
}
