import type { Point } from '../protocol/fields/entries';
import type { PaperItemFields } from '../protocol/fields/paper_item';
import { isOrganicStyle, Styles } from '../protocol/map_styles';
import { inListOrder } from './list_position';

/** The service keeps no empty fields. */
type Branch = Readonly<{ _id: string } & Partial<Pick<PaperItemFields, 'listPosition' | 'relative' | 'position'>>>;

/** Whether a place from the central idea, or from a branch, lies on its left side. Straight above and below count as left. */
export const isLeftSide = (x: number): boolean => x <= 0;

const origin: Point = { x: 0, y: 0 };
const placeOf = ({ relative, position }: Branch): Point => relative ?? position ?? origin;

/** The branches below one item as people have put them; those without a list position from top to bottom. */
export const siblingsInOrder = <B>(branches: readonly B[], recordOf: (branch: B) => Branch): B[] =>
  inListOrder(branches, (branch) => {
    const record = recordOf(branch);
    return { id: record._id, listPosition: record.listPosition, fallback: placeOf(record).y };
  });

/** As they are seen to stand below a branch: on an organic map each has a height of its own. */
export function fromTop<B>(siblings: readonly B[], recordOf: (branch: B) => Branch, themeId: string | null): B[] {
  const ordered = siblingsInOrder(siblings, recordOf);
  const heightOf = (branch: B): number => placeOf(recordOf(branch)).y;
  return isOrganicStyle(themeId) ? ordered.sort((a, b) => heightOf(a) - heightOf(b)) : ordered;
}

/** As they are seen to stand around the central idea: down its right side, then up its left side. Some styles have no sides. */
export function clockwise<B>(siblings: readonly B[], recordOf: (branch: B) => Branch, themeId: string | null): B[] {
  const ordered = fromTop(siblings, recordOf, themeId);
  if (themeId === Styles.radial || themeId === Styles.capture) return ordered;
  const isLeft = (branch: B): boolean => isLeftSide(placeOf(recordOf(branch)).x);
  return [...ordered.filter((branch) => !isLeft(branch)), ...ordered.filter(isLeft).reverse()];
}
