import type { PaperItem } from '../../model/paper_item';
import type { PaperView } from '../paper/paper';

/** The branches that the person sees on an item, as they are read: clockwise around the centre, further out from the top. */
export function branchesOf(map: PaperView, item: PaperItem): PaperItem[] {
  const { model, entityManager, paperItems } = map;
  const children = paperItems.filterChildModelsById(item.id);
  const placeOf = (child: PaperItem): number =>
    model.isOrganicTheme() ? child.getY() : (child.get('listPosition') ?? 0);
  const isAround = !item.get('parentId') && !model.isRadialTheme() && !model.isCaptureTheme();
  const ordered = isAround
    ? children.orderByPositionClockwise(map).models
    : children.models.toSorted((a, b) => placeOf(a) - placeOf(b));
  return ordered.filter((child) => child.isNode() && child.canViewInCaptureMode(entityManager));
}
