import { i18n } from '../../shared/i18n/current';
import { hasSurplusSigns, withoutSurplusSigns } from '../../shared/joining_signs';
import { limits } from '../../shared/protocol/limits';
import { showToast } from '../base/overlay/toast';

/** Letters, unless it says otherwise. The browser lays out all of them with each change: a million would stop the window for half a minute. */
export const mostInField = limits.written;

/** Whoever types or pastes looks at the text, and would take a part for the whole. */
export function tellFull(most: number): void {
  showToast(i18n.getSingular('No more than {{count}} characters fit here.', { count: most.toLocaleString('en') }));
}

const isField = (target: EventTarget | null): target is HTMLInputElement | HTMLTextAreaElement =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;

/** Puts in what is sound of a text before the browser would have to lay it out. */
function insertSound(field: HTMLInputElement | HTMLTextAreaElement, event: InputEvent): void {
  const [start, end] = [field.selectionStart ?? 0, field.selectionEnd ?? 0];
  const before = field.value.slice(Math.max(0, start - 100), start);
  if (!event.data || !event.cancelable || !hasSurplusSigns(before + event.data)) return;
  event.preventDefault();
  const sound = withoutSurplusSigns(before + event.data).slice(before.length);
  const room = field.maxLength - field.value.length + end - start;
  field.setRangeText(sound.slice(0, room), start, end, 'end');
  field.dispatchEvent(new InputEvent('input', { bubbles: true }));
}

/** Of what is typed or pasted, a field keeps what fits. The browser says nothing of the rest. Called once, at the start. */
export function tellFullFields(): void {
  const capture = { capture: true };
  document.addEventListener(
    'beforeinput',
    (event) => {
      const { target: field, data, inputType, isComposing } = event;
      if (!isField(field)) return;
      if (field.maxLength < 0) field.maxLength = mostInField;
      const isNewLine = inputType === 'insertLineBreak' && field instanceof HTMLTextAreaElement;
      const added = isNewLine ? 1 : (data ?? '').replaceAll('\r\n', '\n').length;
      const selected = (field.selectionEnd ?? 0) - (field.selectionStart ?? 0);
      if (added && !isComposing && field.value.length - selected + added > field.maxLength) tellFull(field.maxLength);
      insertSound(field, event);
    },
    capture,
  );
  // The letters of a word that is being put together may be more than it has in the end.
  document.addEventListener(
    'compositionend',
    ({ target: field, data }) => {
      if (!isField(field)) return;
      const isWhole = field.value.slice(0, field.selectionEnd ?? undefined).endsWith(data);
      if (!isWhole) tellFull(field.maxLength);
    },
    capture,
  );
}
