import { html, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../../shared/i18n/current';
import type { PaperItem } from '../../../model/paper_item';
import { generationEntries } from '../ai/branches';
import { detailTools, itemsActedOn, mayEdit, pictureEntries, styleTools } from '../menus/item_entries';
import { SelectionToolbar } from '../menus/selection_toolbar';
import { linkedTasksLabel } from '../menus/task_entries';
import { drawArrowChoosers } from './arrow_choosers';

/** The tools of the one selected item, in the sub-header. */
export class SubheaderToolbar extends SelectionToolbar {
  protected drawFor(items: readonly PaperItem[]): TemplateResult | undefined {
    const { map } = this;
    const [item, another] = items;
    if (!item || another) return undefined;
    this.el.ariaLabel = i18n.getSingular('Selected idea');
    const { editCategory, sendToTaskBoard, focusIn } = map.commands;
    const background = item.isNode() ? item.getEdgeEndColour() : item.getStrokeColour();
    const members = item.getType() === 'category' ? itemsActedOn(map, items) : [];
    return html`<button
        type="button"
        class="btn btn-quiet selected-idea"
        title=${i18n.getSingular('Show on the map')}
        @click=${() => map.centreOnNode(item)}
      >
        <span class="colour-dot" style=${styleMap({ background })}></span>
        <span class="clip tool-label" dir="auto">${item.getWords(map.entityManager, item.getFriendlyTypeName())}</span>
      </button>
      <span class="divider"></span>
      ${drawArrowChoosers(map, item)}
      ${this.drawTools([
        editCategory &&
          item.getType() === 'category' && {
            icon: 'edit',
            label: i18n.getSingular('Edit category'),
            run: (button) => editCategory(item, button),
          },
        ...styleTools(map, items),
        pictureEntries(map, { item }).some(Boolean) &&
          this.menuTool('image', i18n.getSingular('Image'), () => pictureEntries(map, { item })),
        generationEntries(map, item).length > 0 &&
          this.menuTool('credits', i18n.getSingular('Generate branches'), () => generationEntries(map, item)),
      ])}
      ${this.drawVote(items)}
      ${this.drawTools([
        ...detailTools(map, item),
        sendToTaskBoard &&
          members.length > 0 &&
          mayEdit(map, members) && {
            icon: 'send',
            label: linkedTasksLabel(members.length),
            run: (button) => sendToTaskBoard(members, button),
          },
        focusIn && item.isNode() && { icon: 'focus-in', label: i18n.getSingular('Focus in'), run: () => focusIn(item) },
        this.moreTool(items),
      ])}`;
  }
}
