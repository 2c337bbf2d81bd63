import { Events } from '../halvoran/events';

/** Whether the person has the window before them: what stands in a window behind another counts as unseen. */
export const isAppVisible = (): boolean => !document.hidden && document.hasFocus();

/** Raises "app:visibility" whenever `isAppVisible` has changed. */
export function watchVisibility(): void {
  let wasVisible = isAppVisible();
  const check = (): void => {
    const isVisible = isAppVisible();
    if (isVisible === wasVisible) return;
    wasVisible = isVisible;
    Events.trigger('app:visibility', isVisible);
  };
  document.addEventListener('visibilitychange', check);
  // Going into an embedded page counts as leaving until the browser has moved the focus.
  for (const type of ['focus', 'blur']) addEventListener(type, () => setTimeout(check));
}
