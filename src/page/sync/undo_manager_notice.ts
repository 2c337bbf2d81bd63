import { appendToast } from '../base/overlay/toast';

const shownForMs = 3000;
const fadesForMs = 500;

let notice: { element: HTMLElement; fade: Animation } | undefined;

/** Tells shortly why nothing happened. A notice that is on screen already stays for its full time again. */
export function showUndoNotice(text: string): void {
  const element = notice?.element ?? appendToast('toast', text);
  notice?.fade.cancel();
  const fade = element.animate({ opacity: [1, 0] }, { delay: shownForMs, duration: fadesForMs });
  fade.addEventListener('finish', removeUndoNotice);
  notice = { element, fade };
}

export function removeUndoNotice(): void {
  notice?.fade.cancel();
  notice?.element.remove();
  notice = undefined;
}
