/*
 * Draws a link from a branch to another branch or map, and removes it on request. `readMapLink`
 * resolves the target in the store to a name and a route; without a route the row cannot be
 * followed but can still be deleted. Following raises a router event, while deletion patches the
 * branch that holds the link and leaves the target alone.
 */
import { html, type TemplateResult } from 'lit-html';
import { escapeHtml } from '../../../../shared/html_text';
import { i18n } from '../../../../shared/i18n/current';
import type { LinkedEntity } from '../../../../shared/protocol/fields/entries';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { Alert } from '../../../base/alert/alert';
import { Events } from '../../../base/halvoran/events';
import { View } from '../../../base/halvoran/view';
import type { EntityStore } from '../../../collection/entities';
import type { PaperItem } from '../../../model/paper_item';
import { drawTool } from '../../common/tool_button';
import { editItem, mayOnBranch } from '../item';

export interface MapLinkOptions {
  entityManager: EntityStore;
  /** One of the branch's links. */
  data: LinkedEntity;
  /** The branch that holds the link. */
  parentModel: PaperItem;
}

/**
 * Counted in code points. A name of 40 keeps its first 16 and its last 15, with dots between them.
 */
const longestName = 33;

/** What a link is called, and where it leads if its target is held here. */
export function readMapLink(
  store: EntityStore,
  { entityType, entityId }: LinkedEntity,
): { name: string; route?: string } {
  const branch = entityType === 'PAPER_ITEM' ? store.getCollection('PAPER_ITEM').get(entityId) : undefined;
  // A link to a branch stores just the branch's id, so its map is found through the branch's
  // `paperId`.
  const paper = store.getCollection('PAPER').get(entityType === 'PAPER' ? entityId : (branch?.get('paperId') ?? ''));
  let name = paper ? paper.getName() || i18n.getSingular('Unnamed map') : '';
  const words = branch?.getWords(store);
  // Map "Plan" with branch "Costs" gives "Plan > Costs"; a branch worded like its map gives "Plan"
  // once.
  if (words && words !== name) name += ` > ${words}`;
  // Returned without a route, which is what disables the button in the row.
  if (!name) return { name: i18n.getSingular('Link unavailable') };
  // `Array.from` splits by code point, so the cut cannot fall inside a surrogate pair such as an
  // emoji.
  const letters = Array.from(name);
  if (letters.length > longestName) name = `${letters.slice(0, 16).join('')}... ${letters.slice(-15).join('')}`;
  return { name, route: `${branch ? 'branches' : 'mindmaps'}/${entityId}` };
}

/** The link belongs to the branch that holds it: so one whose target is gone can be removed too. */
function removeLink({ entityManager, data, parentModel }: MapLinkOptions, name: string): void {
  // Asked when the button is pressed, since the row draws it for everybody; a refusal ends with
  // the warning and no question.
  if (!mayOnBranch(entityManager, parentModel, 'paperItem/update/linkedEntities')) {
    return Alert.warn(i18n.getSingular('You do not have the permission to delete this link.'));
  }
  const question = { entityType: i18n.getSingular('Link'), name: escapeHtml(name), canBeUndone: true };
  Alert.deleteConfirm(question, (isConfirmed) => {
    // The link is matched by target id and type together.
    const { entityId, entityType } = data;
    if (isConfirmed)
      editItem(
        entityManager,
        parentModel,
        new PatchBuilder().removeByObject('linkedEntities', { entityId, entityType }),
      );
  });
}

/** A link from a branch to another branch or map, as a row. */
export function drawMapLink(options: MapLinkOptions): TemplateResult {
  const { name, route } = readMapLink(options.entityManager, options.data);
  const follow = (): unknown => route && Events.trigger('router/navigate', route, { trigger: true });
  return html`<div
    class="attachments-list-item mind-map-link-list-item ${route ? 'has-link' : ''}"
    id="link-${options.data.entityId}"
  >
    <button type="button" class="attachment-link follow-link" ?disabled=${!route} @click=${follow}>
      <span class="file-badge"><i class="icon-mind-map"></i></span><bdi class="attachment-name clip">${name}</bdi>
    </button>
    ${drawTool('delete', i18n.getSingular('Delete'), () => removeLink(options, name), { className: 'small delete-link' })}
  </div>`;
}

export class MapLinkListItem extends View {
  constructor(private readonly options: MapLinkOptions) {
    super();
  }

  protected override template(): TemplateResult {
    return drawMapLink(this.options);
  }
}
