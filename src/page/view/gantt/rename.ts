import { InlineEdit } from '../../kit/inline_edit';
import { openPopover } from '../../kit/popover';

interface Renaming {
  value: string;
  label: string;
  /** Why it can't be left empty. */
  refusal: string;
  save: (name: string) => void;
}

/** Opens a field under the name of the row in which `part` stands. A click beside it saves. */
export function renameRow(part: Element, { value, label, refusal, save }: Renaming): void {
  const validate = (text: string): string | undefined => (text ? undefined : refusal);
  const field = new InlineEdit(document.createElement('div'), { value, label, hasButtons: true, validate });
  // The button shows only while the pointer is on its row.
  const anchor = part.closest('.gantt-row')?.querySelector('.name') ?? part;
  const onDismiss = (): unknown => field.submit() || field.cancel();
  const popup = openPopover(field.el, { anchor, placement: 'bottom-start', className: 'rename-row', label, onDismiss });
  field.on('save', save);
  field.on('hidden', () => popup?.close());
  field.open();
}
