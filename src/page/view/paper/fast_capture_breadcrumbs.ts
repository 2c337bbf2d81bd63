import { nothing, render } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { conf } from '../../base/conf';
import type { PaperItem } from '../../model/paper_item';
import { type BreadcrumbItem, drawBreadcrumbs } from '../header/breadcrumbs';
import type { PaperView } from './paper';

/** The way from the central idea to the one selected branch, above the map. */
export function showBreadcrumbs(map: PaperView): void {
  const { model, entityManager, paperItems } = map;
  if (entityManager.user?.isRenderer() || model.isTypeTemplate() || conf.isBrindlewick) return;
  const bar = Object.assign(document.createElement('div'), { className: 'breadcrumb-bar-container' });
  bar.dataset['keepsDetails'] = '';
  map.el.append(bar);
  const crumbOf = (item: PaperItem): BreadcrumbItem => ({
    class: 'capture-breadcrumb-item',
    label: item.getWords(entityManager, '…'),
    onClickLabelCallback: () => {
      if (item.isNode()) map.selectionHandler.selectModel(item);
      else map.deselectAllModels();
      map.focus();
    },
  });
  const draw = (): void => {
    const [item, another] = map.getSelectionModels();
    if (!item || another || model.getPresentation() || model.get('archived')) return void render(nothing, bar);
    const above = paperItems.getParentIds(item).flatMap((id) => paperItems.get(id) ?? []);
    const name = i18n.getSingular('Way to the branch');
    render(drawBreadcrumbs({ items: [...above, item].map(crumbOf), showHome: false, name }), bar);
  };
  map.on('selectionChanged', draw);
  map.listenTo(paperItems, 'settled', draw);
  for (const name of ['presentation', 'archived'] as const) map.listenTo(model, `change:${name}`, draw);
}
