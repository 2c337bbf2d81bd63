/*
 * Draws the toolbar for a selection of two or more items, and shows the hint of multi-select mode
 * while fewer are selected. showSelectionTools puts the toolbar on the map and keeps the hint in
 * step with the map's events. drawFor takes several of its tools from map.commands, so a command
 * that no module has provided leaves its button out. Whether a category or a connection is offered
 * is decided by two exported checks, which both rest on mayJoin.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { PaperItem } from '../../model/paper_item';
import { deleteEntry, isBranchOrCentre, mayEdit } from './menus/item_entries';
import { SelectionToolbar } from './menus/selection_toolbar';
import { linkedTasksLabel } from './menus/task_entries';
import type { PaperView } from './paper';

type Items = readonly PaperItem[];

/** Floats over the map while several items are selected. */
export class MultiSelectToolbar extends SelectionToolbar {
  constructor(map: PaperView) {
    super(map);
    this.el.id = 'multi-select-toolbar-container';
    this.el.ariaLabel = i18n.getSingular('Selected ideas');
    const { user } = map.entityManager;
    // map.settings is read from this user, so a change to presenterActive has to draw the toolbar
    // again even though the selection stays the same.
    if (user) this.listenTo(user, 'change:paperSettings2', () => this.requestRender());
  }

  protected drawFor(items: Items): TemplateResult | undefined {
    const { map } = this;
    const [first, second] = items;
    if (!first || !second || map.settings.presenterActive) return undefined;
    const { styleItems, addCategory, addRelationship, sendToTaskBoard, fold, canFold } = map.commands;
    const isEditable = mayEdit(map, items);
    const deletion = deleteEntry(map, items)?.onClick;
    // canFold is asked once for each direction, and a missing command or a refusal gives a falsy
    // entry in place of a tool. Folding leaves the selection as it is, so run asks for the new
    // drawing itself.
    const foldTool = (isFolded: boolean, icon: string, label: string) =>
      canFold?.(items, isFolded) && {
        icon,
        label,
        run: () => {
          fold?.(items, isFolded);
          this.requestRender();
        },
      };
    return html`<span class="selected-count numbers" role="status"
        >${i18n.getSingular('{{count}} selected', { count: items.length })}</span
      ><span class="divider"></span>
      ${this.drawTools([
        styleItems &&
          isEditable && {
            icon: 'brush',
            label: i18n.getSingular('Style'),
            run: (button) => styleItems(items, button),
          },
        addCategory &&
          showCategoryButton(map, items) && {
            icon: 'category',
            label: i18n.getSingular('Make a category'),
            run: () => addCategory(items),
          },
        addRelationship &&
          showConnectionButton(map, items) && {
            icon: 'draw',
            label: i18n.getSingular('Connect'),
            run: () => addRelationship(first, second),
          },
        sendToTaskBoard &&
          isEditable && {
            icon: 'send',
            label: linkedTasksLabel(items.length),
            run: (button) => sendToTaskBoard(items, button),
          },
      ])}
      ${this.drawVote(items)}
      ${this.drawTools([
        foldTool(true, 'fold', i18n.getSingular('Collapse')),
        foldTool(false, 'unfold', i18n.getSingular('Expand')),
        deletion && { icon: 'delete', label: i18n.getSingular('Delete'), run: deletion },
        this.moreTool(items),
      ])}
      <span class="divider"></span>
      ${this.drawTools([{ icon: 'close', label: i18n.getSingular('Clear selection'), run: () => map.deselectAllModels() }])}`;
  }
}

/**
 * One selected item that is neither a branch nor a centre is enough to rule out both joining
 * tools, whatever the others are.
 */
const mayJoin = (map: PaperView, items: Items): boolean =>
  !map.model.isRadialTheme() &&
  !map.model.isArchived() &&
  !map.entityManager.user?.isAnonUser() &&
  map.may('paperItem/update') &&
  items.every(isBranchOrCentre);

/** An item belongs to one category at most. */
export function showCategoryButton(map: PaperView, items: Items): boolean {
  if (!mayJoin(map, items)) return false;
  const categories = map.paperItems.filterByPaperIdAndType(map.model.id, 'category').models;
  // The members of all the map's categories go into one set, so a single selected item that
  // already belongs somewhere hides the button for the whole selection.
  const members = new Set(categories.flatMap((category) => category.getCategoryMembers()));
  return !items.some(({ id }) => members.has(id));
}

/** A relationship the other way round is no hindrance. */
export function showConnectionButton(map: PaperView, items: Items): boolean {
  // Exactly two items pass; a third one ends the check. Their order matters, as drawFor hands them
  // to addRelationship in the same order: for A and B, an existing line from A to B refuses, while
  // one from B to A does not.
  const [from, to, third] = items;
  if (!from || !to || third || !mayJoin(map, items)) return false;
  const relationships = map.paperItems.filterRelationshipsById(from.id).models;
  return !relationships.some((line) => line.get('sourceId') === from.id && line.get('targetId') === to.id);
}

/** The toolbar of several items, and the hint of the mode that selects them. */
export function showSelectionTools(map: PaperView): void {
  const prompt = document.createElement('p');
  prompt.className = 'tray multi-select-prompt';
  prompt.role = 'status';
  prompt.textContent = i18n.getSingular('Click ideas, or drag around them, to select several');
  const showPrompt = (): void => {
    // Appending an element that is already in place only moves it, so repeated events never show
    // two prompts. It goes as soon as the second item is selected.
    if (map.multiSelectMode && map.selectionHandler.getSelectedCount() < 2) map.el.append(prompt);
    else prompt.remove();
  };
  map.el.append(map.addView('overlay-toolbar', new MultiSelectToolbar(map)).render().el);
  map.on('multiSelectModeChanged', showPrompt);
  map.on('selectionChanged', (change, { isInitialising }) => {
    showPrompt();
    // With at most one item selected, popovers stay open while the more-options view exists. The
    // selection made at the start closes none.
    if (!isInitialising && (change.new.length > 1 || !map.hasView('more-options'))) map.hidePopovers();
  });
}
