/**
 * Enter presses a button once, however long it is held: otherwise it would also press what has the focus next, such as the answer
 * to a question. Called once, at the start.
 */
export function ignoreHeldEnter(): void {
  window.addEventListener(
    'keydown',
    (event) => {
      const { key, repeat, target } = event;
      if (key !== 'Enter' || !repeat || !(target instanceof Element)) return;
      if (target.matches('a, button, input, summary')) event.preventDefault();
    },
    true,
  );
}
