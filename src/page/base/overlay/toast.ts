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
