import { isRichText } from '../../../shared/rich_text';
import type { PaperItem } from '../../model/paper_item';

/** What the map shows as the item's label, on one line. The plain `text` of older records may lag behind it. */
export function labelOf(item: PaperItem): string {
  const rich = item.getRichText();
  return (isRichText(rich) ? rich.blocks.map(({ text }) => text).join(' ') : item.getText()).trim();
}
