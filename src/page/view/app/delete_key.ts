import { hasOpenDialogs } from '../../base/overlay/modal';
import type { DetailsView } from './contracts';

/** What stands over the screen and may use the key for itself. */
const floating = '.popover, .dropdown-menu';

/** Whether a key belongs to no field and to nothing above the screen. */
export function isFree(): boolean {
  const { activeElement: at, body } = document;
  const isInField =
    at !== null &&
    at !== body &&
    !at.matches(
      'a, button, #content, .edge-panel, #people-sidebar, #menu-sidebar, [data-keeps-details]:not(input, textarea, [contenteditable])',
    );
  return !isInField && !hasOpenDialogs() && !document.querySelector(floating);
}
/** Whoever is among other people's messages does not mean the details. */
const isForDetails = (): boolean => isFree() && !document.activeElement?.closest('#people-sidebar');

const isDelete = ({ key }: KeyboardEvent): boolean => key === 'Delete' || key === 'Del';

/** Deletes what the open details show, unless the key belongs to a field or to something above. Answers how to stop. */
export function listenForDelete(getDetails: () => DetailsView | undefined): () => void {
  let isTaken = false;
  // Whoever pressed it in a field may have left that one before letting it go.
  const onKeyDown = (event: KeyboardEvent): void => {
    if (isDelete(event)) isTaken = !isForDetails();
  };
  const onKeyUp = (event: KeyboardEvent): void => {
    if (event.defaultPrevented || !isDelete(event)) return;
    const wasTaken = isTaken;
    isTaken = false;
    if (wasTaken || !isForDetails()) return;
    const details = getDetails();
    if (!details?.onClickDeleteEntity) return;
    event.preventDefault();
    event.stopPropagation();
    details.onClickDeleteEntity();
  };
  document.addEventListener('keydown', onKeyDown, true);
  document.addEventListener('keyup', onKeyUp);
  return () => {
    document.removeEventListener('keydown', onKeyDown, true);
    document.removeEventListener('keyup', onKeyUp);
  };
}
