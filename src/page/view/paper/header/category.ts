/*
 * Finds the categories in use on a map and turns them into menu entries that lead to their
 * members. A category counts as used if at least one member id still has an item, so leftover ids
 * alone don't keep it in the menu.
 */
import { html, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../../shared/i18n/current';
import { sortedByName } from '../../../base/halvoran/sorting';
import type { PaperItem } from '../../../model/paper_item';
import type { ContextMenuItems } from '../../component_kit/context_menu';
import type { PaperView } from '../paper';

/** The categories that have something in them, by name. */
export function findCategories({ paperItems, model }: PaperView): PaperItem[] {
  const used = paperItems
    .filterByPaperIdAndType(model.id, 'category')
    .models.filter((category) => category.getCategoryMembers().some((id) => paperItems.get(id)));
  return sortedByName(used, (category) => category.getText());
}

/**
 * A name that is empty or only spaces is replaced by a general word. The bdi element keeps a
 * right-to-left name from upsetting the text around it.
 */
const drawName = (category: PaperItem): TemplateResult =>
  html`<span class="colour-dot" style=${styleMap({ background: category.getStrokeColour() })}></span
    ><bdi>${category.getText().trim() || i18n.getSingular('Category')}</bdi>`;

/** The chooser: each entry selects its category and brings what is in it into sight. */
export const categoryEntries = (map: PaperView): ContextMenuItems =>
  findCategories(map).map((category) => {
    // Looked up when the menu is built; the count and the click both use this list.
    const members = map.paperItems.filterByIds(category.getCategoryMembers()).models;
    return {
      label: drawName(category),
      rightLabel: String(members.length),
      onClick: () => {
        // Revealed before the view moves, so that the move works on members that are already
        // showing.
        map.reveal(members);
        map.selectionHandler.selectModel(category, {});
        map.bringNodesIntoView(members);
      },
    };
  });
