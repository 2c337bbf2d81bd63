import type { Point } from '../../shared/protocol/fields/entries';
import type { Paper } from '../model/paper';
import type { PaperItem } from '../model/paper_item';

/** What the layout knows of a branch that it has drawn. */
interface DrawnBranch {
  x: number;
  y: number;
  width: number;
  height: number;
  parent?: DrawnBranch | null | undefined;
  branchShape?:
    | { curve: { getCurvePoints(index: number): readonly Point[] | undefined } | undefined }
    | null
    | undefined;
}

/** The open map, with its layout once there is one. */
export interface MapView {
  model: Pick<Paper, 'isOrganicTheme' | 'areControlPointsEnabled'>;
  layout?: { lookupNode(id: string): DrawnBranch | undefined } | undefined;
}

const isInside = ({ x, y }: Point, box: DrawnBranch): boolean =>
  Math.abs(x - box.x) < box.width / 2 && Math.abs(y - box.y) < box.height / 2;

/** At which height a branch is seen to leave its parent: a bent one may end far from there. */
export function heightOfBranch(item: PaperItem, { model, layout }: MapView): number {
  const isBent = model.isOrganicTheme() && model.areControlPointsEnabled();
  const branch = isBent ? layout?.lookupNode(item.id) : undefined;
  const parent = branch?.parent;
  const points = parent ? branch.branchShape?.curve?.getCurvePoints(0) : undefined;
  const first = points?.find((point) => parent && !isInside(point, parent));
  return first?.y ?? item.getAbsoluteY() ?? 0;
}
