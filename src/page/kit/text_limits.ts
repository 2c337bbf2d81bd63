import { i18n } from '../../shared/i18n/current';
import { limits } from '../../shared/protocol/limits';
import { showToast } from '../base/overlay/toast';

/** Whoever types or pastes looks at the text, and would take a part for the whole. */
export function tellFull(most: number): void {
  showToast(i18n.getSingular('No more than {{count}} characters fit here.', { count: most.toLocaleString('en') }));
}

/**
 * Of what is typed or pasted, a field keeps what fits. The browser says nothing of the rest, and knows no limit where the field has
 * none of its own. Called once, at the start.
 */
export function tellFullFields(): void {
  document.addEventListener(
    'beforeinput',
    ({ target: field, data }) => {
      const isField = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;
      if (!isField || !data) return;
      const selected = (field.selectionEnd ?? 0) - (field.selectionStart ?? 0);
      const most = field.maxLength < 0 ? limits.text : field.maxLength;
      if (field.value.length - selected + data.length <= most) return;
      field.maxLength = most;
      tellFull(most);
    },
    { capture: true },
  );
}
