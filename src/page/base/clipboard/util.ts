import { i18n } from '../../../shared/i18n/current';
import { ManualTooltip } from '../overlay/tooltip';

/** How long a tooltip about the clipboard stays. */
export const shownMs = 2000;

const pictureType = 'image/png';

/** Office programs add a picture of the text that was copied: then it is the text that counts. */
export function pastedFiles(data: DataTransfer | null): File[] {
  const isText = data?.getData('text/plain') && data.getData('text/html');
  return data && !isText ? [...data.files] : [];
}

export function showFromClipboardTooltip(element: Element, message: string): void {
  new ManualTooltip(element, { placement: 'right' }).show(message, shownMs);
}

/** A board that takes pasted pictures at a place. */
interface PasteTarget<E extends string, P> {
  trigger(event: E, item: ClipboardItem, position: P): unknown;
}

/** Hands the first picture on the clipboard to the board, or tells beside the element why there is none. */
export async function pasteFromClipboardAction<E extends string, P>(
  tooltipElement: Element,
  board: PasteTarget<E, P>,
  eventName: E,
  position: P,
): Promise<void> {
  const items = await readClipboard();
  if (!items) {
    showFromClipboardTooltip(
      tooltipElement,
      i18n.getSingular('Give Zuvo access to your clipboard in your browser settings to enable this feature.'),
    );
    return;
  }
  const picture = items.find(({ types }) => types.includes(pictureType));
  if (picture) board.trigger(eventName, picture, position);
  else showFromClipboardTooltip(tooltipElement, i18n.getSingular("Clipboard doesn't contain a valid image"));
}

async function readClipboard(): Promise<readonly ClipboardItem[] | undefined> {
  // Missing wherever the page is not served securely.
  const clipboard: Partial<Clipboard> | undefined = navigator.clipboard;
  if (!clipboard?.read) {
    console.warn('Clipboard API: Clipboard unavailable');
    return undefined;
  }
  let reading: Promise<ClipboardItems>;
  try {
    reading = clipboard.read();
  } catch (error) {
    console.error('Clipboard API: Failed to read data', error);
    return undefined;
  }
  try {
    return await reading;
  } catch (error) {
    console.error('Clipboard API: Not allowed to read', error);
    return undefined;
  }
}
