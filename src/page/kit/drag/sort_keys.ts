import { i18n } from '../../../shared/i18n/current';
import { announce } from '../announce';
import { fields } from './drag';
import type { Flow } from './row_move';

/** One place on or back, within the list or into the list beside it. */
export interface KeyMove {
  isAcross: boolean;
  step: 1 | -1;
}

const arrows = new Map<string, { flow: Flow; step: 1 | -1 }>([
  ['ArrowUp', { flow: 'vertical', step: -1 }],
  ['ArrowDown', { flow: 'vertical', step: 1 }],
  ['ArrowLeft', { flow: 'horizontal', step: -1 }],
  ['ArrowRight', { flow: 'horizontal', step: 1 }],
]);

export interface KeyMoves {
  /** Whether the element belongs to a row that may be moved. */
  canMove: (el: Element) => boolean;
  move: (el: Element, move: KeyMove) => void;
}

/** Hears Alt and an arrow key while the focus is in the list, and tells screen readers of these keys. */
export function followKeys(list: HTMLElement, flow: Flow, { canMove, move }: KeyMoves): () => void {
  const ending = new AbortController();
  const { signal } = ending;
  const keys = [...arrows].filter(([, arrow]) => arrow.flow === flow).map(([key]) => `Alt+${key}`);
  const onFocus = ({ target }: FocusEvent): void => {
    if (target instanceof Element && canMove(target)) target.setAttribute('aria-keyshortcuts', keys.join(' '));
  };
  const onKeydown = (event: KeyboardEvent): void => {
    const arrow = arrows.get(event.key);
    const { target } = event;
    if (!arrow || !event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
    // In texts these keys move the caret.
    if (!(target instanceof Element) || target.closest(fields) || !canMove(target)) return;
    // Not also the browser's way back, nor a list around this one.
    event.preventDefault();
    event.stopPropagation();
    move(target, { isAcross: arrow.flow !== flow, step: arrow.step });
  };
  list.addEventListener('focusin', onFocus, { signal });
  list.addEventListener('keydown', onKeydown, { signal });
  return () => ending.abort();
}

interface Position {
  /** The name of the list, if it has one. */
  list: string | null | undefined;
  position: number;
  count: number;
}

export const describePosition = ({ list, ...values }: Position): string =>
  list
    ? i18n.getSingular('{{list}}: position {{position}} of {{count}}', { ...values, list })
    : i18n.getSingular('Position {{position}} of {{count}}', values);

/** Says where a row is now, and gives it the focus back if drawing it anew took that away. */
export function tellPlace(row: HTMLElement, focused: Element | null): void {
  const rows = [...(row.parentElement?.children ?? [])].filter((el) => el.getClientRects().length);
  if (!focused?.isConnected)
    (row.tabIndex >= 0 ? row : row.querySelector<HTMLElement>('a, button, [tabindex]'))?.focus();
  row.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  const list = row.parentElement?.ariaLabel;
  announce(describePosition({ list, position: rows.indexOf(row) + 1, count: rows.length }));
}
