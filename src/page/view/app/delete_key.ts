import { hasOpenDialogs } from '../../base/overlay/modal';
import type { DetailsView } from './contracts';

/** What stands over the screen and may use the key for itself. */
const floating = '.projects-popover, .popover, .dropdown-menu';

const isFree = (element: Element | null): boolean =>
  element === null || element === document.body || element.matches('a, button, #content');

/** Deletes what the open details show, unless the key belongs to a field or to something above. Answers how to stop. */
export function listenForDelete(getDetails: () => DetailsView | undefined): () => void {
  const onKeyUp = (event: KeyboardEvent): void => {
    if (event.defaultPrevented || !['Delete', 'Del'].includes(event.key)) return;
    if (!isFree(document.activeElement) || hasOpenDialogs() || document.querySelector(floating)) return;
    const details = getDetails();
    if (!details?.onClickDeleteEntity) return;
    event.preventDefault();
    event.stopPropagation();
    details.onClickDeleteEntity();
  };
  document.addEventListener('keyup', onKeyUp);
  return () => document.removeEventListener('keyup', onKeyUp);
}
