import { Events } from '../../../base/halvoran/events';
import { PresenterHandler } from '../../../tvl/handler/presenter_handler';
import type { Stage } from '../../slides/stage';
import { isBranchOrCentre, isIdea } from '../menus/item_entries';
import type { PaperView } from '../paper';

export function showSlides(map: PaperView): void {
  if (map.entityManager.user?.isRenderer()) return;
  const handler = new PresenterHandler(map);
  map.provide({ isPresenterOpen: () => handler.enabled });
}

/** The map, as the panel of the slides sees it. */
export function stageOf(map: PaperView): Stage {
  const { paperItems, model, entityManager } = map;
  return {
    getSelection: () => map.getSelectionIds(),
    getShown: (ids) => paperItems.presentedBy(paperItems.filterByIds(ids).models).map(({ id }) => id),
    findName: (id) => paperItems.get(id)?.getWords(entityManager),
    getFigures: () =>
      paperItems.filterByPaperId(model.id).models.flatMap((item) => {
        const bounds = isIdea(item) && map.getBoundsForModel(item);
        const parent = isBranchOrCentre(item) ? paperItems.get(item.getParentId()) : undefined;
        return bounds ? { id: item.id, bounds, from: parent && map.getBoundsForModel(parent) } : [];
      }),
    focus: () => map.focus(),
    show: ({ index }) => Events.trigger('presenter:requestSelection', { index }),
    follow(view, changed) {
      view.listenTo(map, 'selectionChanged', () => changed('selection'));
      view.listenTo(paperItems, 'settled', () => changed('content'));
    },
  };
}
