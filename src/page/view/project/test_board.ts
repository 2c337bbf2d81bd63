import { expect, vi } from 'vitest';
import { find } from '../../base/test_page';
import type { UpdateEntityOptions } from '../../collection/entities';
import type { TestScreen } from '../../test_screen';

// Reading a board in tests.

export const toursSeen = {
  seenInfoMessages: [
    'WEBAPP_ONBOARDING_CANVAS',
    // These are due once the tour of the canvas has been seen.
    'WEBAPP_FIRST_RATE_POPUP',
    'WEBAPP_SECOND_RATE_POPUP',
    'WEBAPP_ONBOARDING_WORKFLOW',
    'WEBAPP_ONBOARDING_URGENCY_LISTS',
  ],
};

export const cardOf = ({ id }: { id: string }): HTMLElement => find(`.task-list > [data-id="${id}"]`);

/** The names on the cards of one list, or of all. */
export const namesIn = (list?: string): string[] =>
  [...document.querySelectorAll(`.task-list${list ? `[data-id="${list}"]` : ''} .title`)].map((el) =>
    el.textContent.trim(),
  );

export const expectNames = (list: string | undefined, names: readonly string[]): Promise<void> =>
  expect.poll(() => namesIn(list)).toEqual(names);

/** A point near the upper edge of an element, or just below its lower one. */
export function pointAt(el: Element, side: 'top' | 'below'): { x: number; y: number } {
  const { left, top, bottom, width } = el.getBoundingClientRect();
  return { x: left + width / 2, y: side === 'top' ? top + 4 : bottom + 4 };
}

/** From now on: the paths of each edit that goes to the service. */
export function watchWrites({ entityManager }: TestScreen): () => string[][] {
  const spy = vi.spyOn(entityManager, 'updateEntity');
  const isSent = ({ sendToServer }: UpdateEntityOptions): boolean => sendToServer !== false;
  return () => spy.mock.calls.flatMap(([edit]) => (isSent(edit) ? [edit.patches.map(({ path }) => path)] : []));
}
