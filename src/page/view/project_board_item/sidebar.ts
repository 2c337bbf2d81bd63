/*
 * Shows one whiteboard element in a sidebar: a header with its title and the path to it, and a
 * single tab of comments. `makeSidebar` checks the model and builds the view; `EntitySidebar` does
 * the rest and gets the header and the tab from the overrides here. Settled items or boards cause
 * a redraw, since title and path are read from those collections at each draw.
 */
import { html, type TemplateResult } from 'lit-html';
import { Events } from '../../base/halvoran/events';
import { ProjectBoardItem } from '../../model/project_board_item';
import type { DetailsOptions } from '../app/details_views';
import { EntitySidebar, type SidebarOptions } from '../entity/sidebar';
import { CommentsTab } from '../paper_item/sidebar/chat';
import { papers, titleOf } from '../project_board/elements';

/**
 * Counts code points rather than UTF-16 units, so an emoji made of two units is not cut in half.
 * With a limit of 5, `Plan for May` is cut to `Plan ` and trimmed, which gives `Plan…`.
 */
function clipped(text: string): string {
  const [characters, most] = [Array.from(text), EntitySidebar.entityNameMaxLength];
  return characters.length > most ? `${characters.slice(0, most).join('').trim()}…` : text;
}

/** One element of a whiteboard, with what people say about it. */
export class TaskSidebar extends EntitySidebar<ProjectBoardItem, 'comment'> {
  constructor(options: SidebarOptions<ProjectBoardItem>) {
    super(options, { validTabs: ['comment'], defaultActiveTab: 'comment' });
    this.el.id = 'entity-sidebar-whiteboard-elements';
    for (const kind of ['PROJECT_BOARD_ITEM', 'PROJECT_BOARD'] as const) {
      this.listenTo(this.entityManager.getCollection(kind), 'settled', () => this.requestRender());
    }
  }

  override render(): this {
    // The hue is looked up by the fill colour; a fill that is not among the papers leaves the
    // class out.
    const hue = papers().find(({ fill }) => fill === this.model.get('fill'))?.hue;
    this.el.className = `task-sidebar element-sidebar ${hue ? `hue-${hue}` : ''}`;
    return super.render();
  }

  protected drawHeader(): TemplateResult {
    const { model, entityManager } = this;
    const items = entityManager.getCollection('PROJECT_BOARD_ITEM');
    // Holders that the collection does not have are dropped, so the path may be shorter than the
    // list of ids.
    const holders = items.getParentIds(model).flatMap((id) => items.get(id) ?? []);
    const boardName = model.getProjectBoard(entityManager)?.getName() ?? '';
    const path = [boardName, ...holders.map((holder) => titleOf(entityManager, holder))].map(clipped).join(' / ');
    const open = (): unknown => Events.trigger('entity/details/view', model, { ensureEntityParentLoaded: true });
    // The path is a link only if the element lies on another board than the open one.
    const isOnScreen = this.openProjectBoard === model.getProjectBoardId();
    return html`<div class="titles">
      <h2 dir="auto">${clipped(titleOf(entityManager, model))}</h2>
      <p>${isOnScreen ? path : html`<button type="button" class="link" @click=${open}>${path}</button>`}</p>
    </div>`;
  }

  protected makeTab(): CommentsTab {
    return new CommentsTab({ entityManager: this.entityManager, model: this.model });
  }
}

export function makeSidebar({
  model,
  ...options
}: Pick<DetailsOptions, 'model'> & Omit<SidebarOptions<ProjectBoardItem>, 'model'>): TaskSidebar {
  // The options allow other kinds of model, so the kind is checked at run time, which also narrows
  // the type.
  if (!(model instanceof ProjectBoardItem)) throw new Error(`No whiteboard element to show: ${model.id}`);
  return new TaskSidebar({ ...options, model });
}
