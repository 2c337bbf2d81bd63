/*
 * Turns the id of a found branch or whiteboard element into a row that can be drawn and opened.
 * Both find functions look the id up in the store and return undefined when there is nothing to
 * show, so a caller can drop it; drawHit then draws either kind alike. Opening works through
 * events and a request, and the work is done when the row is clicked.
 */
import { html, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import type { ProjectBoardItemType } from '../../../shared/protocol/fields/project_board_item';
import { Events } from '../../base/halvoran/events';
import { highlightMatches } from '../../base/search/util';
import { clipAndEscape } from '../../base/text/clip';
import { drawHtml } from '../../base/text/draw_html';
import type { EntityStore } from '../../collection/entities';
import { PaperItem } from '../../model/paper_item';
import { ProjectBoardItem } from '../../model/project_board_item';
import { requestIdeaBank } from '../paper/quickcapture/bank_request';

/** A found branch or whiteboard element, as its row shows it. */
export interface Hit {
  id: string;
  sign: TemplateResult;
  text: string;
  maxLength: number;
  /** Empty when the board is not held here. */
  boardName: string;
  open: () => void;
}

/**
 * Types that are missing here get the whiteboard icon in findElementHit.
 */
const elementIcons: Partial<Record<ProjectBoardItemType, string>> = {
  note: 'note',
  image: 'picture',
  attachment: 'attach',
  link: 'link',
  list: 'list',
  list_item: 'list',
  paper: 'mind-map',
  project: 'task-board',
};

function navigate(path: string): void {
  // The details of a task would stay, over a board that it has nothing to do with.
  Events.trigger('close/entity/details');
  Events.trigger('router/navigate', path, { trigger: true, isSearch: true });
}

export function findBranchHit(store: EntityStore, id: string): Hit | undefined {
  const item = store.getCollection('PAPER_ITEM').get(id);
  // One test covers two cases: a branch that the store doesn't hold, and one that may not be
  // viewed.
  if (!item?.canViewInCaptureMode(store)) return undefined;
  const paperId = item.get('paperId');
  // A node without a parent opens the idea bank of its map; any other branch has a route of its
  // own.
  const isIdea = item.get('type') === 'node' && !item.get('parentId');
  return {
    id,
    sign: html`<i class="stem" style=${styleMap({ backgroundColor: item.get('edgeEndColour') })}></i>`,
    text: item.getLabel(),
    maxLength: PaperItem.MaxTextLength,
    boardName: store.getCollection('PAPER').get(paperId)?.getName() ?? '',
    open: () => (isIdea ? requestIdeaBank(paperId) : navigate(`branches/${id}`)),
  };
}

export function findElementHit(store: EntityStore, id: string): Hit | undefined {
  const item = store.getCollection('PROJECT_BOARD_ITEM').get(id);
  if (!item) return undefined;
  // An empty plain text falls through to the name, and a name that is null or undefined to the
  // type.
  return {
    id,
    sign: html`<span class="kind"><i class="icon-${elementIcons[item.get('type')] ?? 'whiteboard'}"></i></span>`,
    text: item.getPlainText() || (item.getName() ?? item.getFriendlyTypeName()),
    maxLength: ProjectBoardItem.MaxTextLength,
    boardName: store.getCollection('PROJECT_BOARD').get(item.get('projectBoardId'))?.getName() ?? '',
    open: () => {
      // Sent before the navigation, so listeners know the element by the time the route changes.
      Events.trigger('projectboard:search', id);
      navigate(`whiteboard-elements/${id}`);
    },
  };
}

export function drawHit({ id, sign, text, maxLength, boardName, open }: Hit, searchText: string): TemplateResult {
  // The order matters: the text is clipped and escaped before the marks go in. Escaping afterwards
  // would show the marks as text, and clipping afterwards could cut through one.
  const label = drawHtml(highlightMatches(clipAndEscape({ text, maxLength }), searchText));
  return html`<li>
    <button type="button" class="row search-result" data-id=${id} @click=${open}>
      ${sign}<span class="main"><strong>${label}</strong><bdi class="small clip">${boardName}</bdi></span>
    </button>
  </li>`;
}
