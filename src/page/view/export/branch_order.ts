import { fromTop } from '../../../shared/derive/branch_order';
import type { PaperItem } from '../../model/paper_item';
import type { PaperView } from '../paper/paper';

/** The branches that the person sees on an item, as they are read: clockwise around the centre, further out from the top. */
export function branchesOf(map: PaperView, item: PaperItem): PaperItem[] {
  const { model, entityManager, paperItems } = map;
  const children = paperItems.filterChildModelsById(item.id);
  const ordered = item.get('parentId')
    ? fromTop(children.models, ({ attributes }) => attributes, model.getThemeId())
    : children.orderByPositionClockwise(map).models;
  return ordered.filter((child) => child.isNode() && child.canViewInCaptureMode(entityManager));
}
