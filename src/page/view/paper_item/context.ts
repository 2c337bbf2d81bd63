import type { RightTo } from '../../../shared/protocol/rights';
import { Events } from '../../base/halvoran/events';
import type { Paper } from '../../model/paper';
import type { PaperItem } from '../../model/paper_item';
import type { ShellEntityManager } from '../app/contracts';
import { mayOnBranch } from '../entity/item';
import { inOneStep } from '../paper/edit/step';
import type { PaperView } from '../paper/paper';
import type { StyleRule } from '../paper/paper_styles';

/** All that the tabs, popovers and dialogs of one item need: they work whether or not its map is open. */
export interface ItemContext {
  entityManager: ShellEntityManager;
  model: PaperItem;
}

/** The view of the map with this id, while it is on screen. */
export function findOpenMap(paperId: string): PaperView | undefined {
  let found: PaperView | undefined;
  const take = (map: PaperView): void => {
    if (map.model.id === paperId) found = map;
  };
  Events.on('paper:returnedView', take);
  Events.trigger('paper:requestView');
  Events.off('paper:returnedView', take);
  return found;
}

export const mayChange = (
  { entityManager, model }: ItemContext,
  path: RightTo<'PAPER_ITEM'> = 'paperItem/update',
): boolean => mayOnBranch(entityManager, model, path) && model.canEditInCaptureMode(entityManager);

export const isOnMap = ({ entityManager, model }: ItemContext): boolean =>
  entityManager.getCollection('PAPER_ITEM').get(model.id) === model;

/** Writes what the rule asks for on each item of one map, as one step to undo. Without the right to all of them, nothing. */
export function changeItems(entityManager: ShellEntityManager, items: readonly PaperItem[], rule: StyleRule): void {
  const paper: Paper | undefined = items[0]?.getPaper(entityManager);
  const isAllowed = (model: PaperItem): boolean =>
    isOnMap({ entityManager, model }) && mayChange({ entityManager, model });
  if (!paper || !items.every(isAllowed)) return;
  inOneStep({ model: paper, entityManager }, (step) => {
    for (const item of items) step.update(item, rule(item));
  });
}

export const changeItem = ({ entityManager, model }: ItemContext, rule: StyleRule): void =>
  changeItems(entityManager, [model], rule);
