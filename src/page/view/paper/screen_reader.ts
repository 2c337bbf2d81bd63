import { i18n } from '../../../shared/i18n/current';
import type { PaperView } from './paper';

/** To a screen reader the map is a tree whose selected item has the focus, however the map is drawn. */
export function tellSelection(map: PaperView): void {
  const { focusEl, model, paperItems, selectionHandler } = map;
  const entry = document.createElement('div');
  entry.role = 'treeitem';
  focusEl.role = 'tree';
  focusEl.ariaMultiSelectable = 'true';
  focusEl.append(entry);
  const idea = map.getCentralIdea();
  let told = idea;
  const tell = (): void => {
    const count = selectionHandler.getSelectedCount();
    const item = told ?? idea;
    focusEl.ariaLabel = model.getName() || i18n.getSingular('Mind Map');
    focusEl.ariaDescription = map.may('paperItem/create')
      ? i18n.getSingular(
          'Press Enter to select a branch, Tab to add one and Escape to let go. Without a selection, Tab leads out.',
        )
      : i18n.getSingular('Press Enter to select a branch and Escape to let go. Without a selection, Tab leads out.');
    if (!item) return;
    const parentId = item.getParentId();
    const siblings = parentId ? paperItems.childrenOf(parentId) : [item];
    const child = paperItems.childrenOf(item.id)[0];
    // Another id, or nothing would be read out.
    entry.id = `map-entry-${item.id}`;
    entry.textContent = item.getWords(map.entityManager, item.getFriendlyTypeName());
    entry.ariaDescription = count > 1 ? i18n.getSingular('{{count}} selected', { count }) : null;
    entry.ariaLevel = String(paperItems.getParentIds(item).length + 1);
    entry.ariaPosInSet = String(siblings.indexOf(item) + 1);
    entry.ariaSetSize = String(siblings.length);
    entry.ariaExpanded = child ? String(!child.marks.collapsed) : null;
    entry.ariaSelected = String(count > 0);
    focusEl.setAttribute('aria-activedescendant', entry.id);
  };
  tell();
  map.on('selectionChanged', (change) => {
    told = change.new.at(-1);
    tell();
  });
  // After the layout that follows from the change, which knows the folds.
  map.listenTo(paperItems, 'settled', ({ changed }) => told && changed.includes(told) && map.after(50, tell));
  map.listenTo(model, 'change:name', tell);
  map.listenToDom(focusEl, 'keydown', (event) => {
    if (event.key !== 'Enter' || !idea || selectionHandler.getSelectedCount()) return;
    event.preventDefault();
    event.stopPropagation();
    selectionHandler.selectModel(idea);
  });
}
