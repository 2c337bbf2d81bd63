/*
 * Shows an item's links to other maps and, in the same place, a form for adding one. While there
 * is a draft the form is drawn, otherwise the list. A draft goes from the choice of a map, through
 * loading its contents if needed, to an optional branch and the confirmation that writes the link.
 * Each step puts a new draft object in place of the old one through #show, and late answers are
 * told apart by that. Changes to the links or rights only ask for another drawing.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { conf } from '../../base/conf';
import { View } from '../../base/halvoran/view';
import { closePopupOf, openPopup } from '../../kit/popover';
import { Paper } from '../../model/paper';
import type { PaperItem } from '../../model/paper_item';
import { createBoard } from '../board/actions';
import { drawSpinner } from '../common/states';
import { EntityList, type EntityRow } from '../component_kit/entity_list';
import { drawMapLink } from '../entity/attachments/map_link_list_item';
import { followItem, followRights, mayOnBranch } from '../entity/item';
import { isOnMap, type ItemContext } from './context';

/** A link that is being put together. Each choice of a map begins a new one. */
interface Draft {
  paper?: Paper;
  /** It was made for this link, and gets one back. */
  isNew?: boolean;
  /**
   * Set while the map's contents are on their way or have failed to come. Until it is unset there
   * is neither a choice of branch nor a link to confirm.
   */
  state?: 'loading' | 'failed';
  /**
   * Left out, the link goes to the map's central idea.
   */
  branch?: PaperItem;
}

const nameOfMap = (paper: Paper): string => paper.getName() || i18n.getSingular('Unnamed map');

/** The links from an item to other maps and their branches: followed, deleted and added. */
export class MapLinks extends View {
  readonly #context: ItemContext;
  readonly #mayAdd: () => boolean;
  #draft: Draft | undefined;

  constructor({ entityManager, model, isListOnly = false }: ItemContext & { isListOnly?: boolean }) {
    super();
    this.#context = { entityManager, model };
    // A function and not a value, as the right may change: it is asked at each drawing of the list
    // and again on confirming.
    this.#mayAdd = () => !isListOnly && mayOnBranch(entityManager, model, 'paperItem/update/linkedEntities/add');
    this.el.className = 'mind-map-links';
    followItem(this, model, ['linkedEntities'], () => this.requestRender());
    this.listenTo(entityManager.needs, 'changed', () => this.requestRender());
    followRights(this, entityManager, model, () => this.requestRender());
    // The contents of a new map may come after the map.
    this.listenTo(entityManager.getCollection('PAPER_ITEM'), 'settled', () => this.#draft && this.requestRender());
  }

  protected override template(): TemplateResult {
    const { entityManager, model } = this.#context;
    if (this.#draft) return this.#drawDraft(this.#draft);
    const { needs } = entityManager;
    // Links to tasks are left out here.
    const links = model.get('linkedEntities').filter(({ entityType }) => entityType !== 'TASK');
    // A spinner stands in until the targets are there, but not when the needs are cut off, as it
    // might then never end.
    const isComing = !needs.targetsOf(links) && !needs.isCutOff;
    return html`<div class="mind-map-links-list">
        ${isComing ? drawSpinner() : links.map((data) => drawMapLink({ entityManager, data, parentModel: model }))}
        ${links.length ? nothing : html`<p class="muted">${i18n.getSingular('No links to other maps yet.')}</p>`}
      </div>
      ${
        this.#mayAdd()
          ? html`<button type="button" class="btn add-link-button" @click=${() => this.#show({}, '.map-chooser')}>
              <i class="icon-plus"></i>${i18n.getSingular('Add link')}
            </button>`
          : nothing
      }`;
  }

  /**
   * Choosing a branch is offered only once the map is ready, and the link can be confirmed only
   * while #targetOf finds a target.
   */
  #drawDraft(draft: Draft): TemplateResult {
    const { paper, state, branch } = draft;
    const chooser = (name: string, text: string, open: (button: Element) => void): TemplateResult =>
      html`<button
        type="button"
        class="btn link-chooser ${name}"
        aria-haspopup="listbox"
        @click=${({ currentTarget }: Event) => currentTarget instanceof Element && open(currentTarget)}
      >
        <bdi class="clip">${text}</bdi><i class="icon-chevron-down"></i>
      </button>`;
    const mapName = paper ? nameOfMap(paper) : i18n.getSingular('Select a Mind Map...');
    const branchName = branch
      ? branch.getWords(this.#context.entityManager)
      : i18n.getSingular('Select a branch (optional)...');
    const failure = i18n.getSingular('This Mind Map could not be loaded. Check your connection and try again.');
    return html`${chooser('map-chooser', mapName, (button) => this.#offerMaps(button))}
      ${state === 'loading' ? drawSpinner() : nothing}
      ${state === 'failed' ? html`<p class="link-failure" role="alert">${failure}</p>` : nothing}
      ${paper && !state ? chooser('branch-chooser', branchName, (button) => this.#offerBranches(button, draft)) : nothing}
      <div class="link-actions">
        <button type="button" class="btn btn-quiet" @click=${() => this.#show(undefined, '.add-link-button')}>
          ${i18n.getSingular('Cancel')}
        </button>
        <button
          type="button"
          class="btn btn-primary confirm-button"
          ?disabled=${!this.#targetOf(draft)}
          @click=${() => this.#confirm(draft)}
        >
          ${i18n.getSingular('Add link')}
        </button>
      </div>`;
  }

  /**
   * Renders before it looks for the element to focus, because that may exist only in the new
   * drawing. No draft means back to the list.
   */
  #show(draft: Draft | undefined, focused?: string): void {
    this.#draft = draft;
    this.render();
    if (focused) this.el.querySelector<HTMLElement>(focused)?.focus();
  }

  /**
   * Opens a searchable list at a button. Closing the popup removes the list, and a list that
   * reports itself closed closes its popup.
   */
  #offer(anchor: Element, placeholder: string, rows: readonly EntityRow[]): void {
    // A press on a button whose popup was open only closes it.
    if (closePopupOf(anchor)) return;
    const list = this.replaceView('list', new EntityList(placeholder, i18n.getSingular('No results found.')));
    list.setRows(rows);
    const onClose = (): void => list.remove();
    const popup = openPopup(list.el, { anchor, placement: 'bottom-start', hasAnchorWidth: true, onClose });
    list.on('view:closed', popup.close);
    list.own(popup.close);
  }

  #offerMaps(anchor: Element): void {
    const { entityManager } = this.#context;
    const { user } = entityManager;
    // Without a user there is no order of last opening, so only the row for a new map is offered.
    const papers = user
      ? entityManager.getCollection('PAPER').filterByType('NORMAL').orderByLastOpened(user).models
      : [];
    this.#offer(anchor, i18n.getSingular('Type to search Mind Maps'), [
      {
        name: i18n.getSingular('Create new Mind Map...'),
        mark: html`<i class="icon-plus"></i>`,
        isChosen: false,
        isAlwaysShown: true,
        run: () => void this.#createMap(),
      },
      ...papers.map((paper) => ({
        name: nameOfMap(paper),
        mark: html`<i class="icon-mind-map"></i>`,
        isChosen: paper === this.#draft?.paper,
        run: () => this.#chooseMap({ paper }),
      })),
    ]);
  }

  #offerBranches(anchor: Element, draft: Draft): void {
    const { entityManager, model } = this.#context;
    // Leaves out the item itself, which can't be linked to itself, and those that may not be seen
    // in capture mode.
    const rows = entityManager
      .getCollection('PAPER_ITEM')
      .filterOutOrphansForPaperId(draft.paper?.id ?? '')
      .models.filter((item) => item !== model && item.canViewInCaptureMode(entityManager))
      .map((branch) => ({
        name: branch.getWords(entityManager),
        mark: nothing,
        isChosen: branch === draft.branch,
        // Copies the rest of the draft, so that a new map still gets its link back.
        run: () => this.#show({ ...draft, branch }),
      }));
    this.#offer(anchor, i18n.getSingular('Type to search Branches'), rows);
  }

  async #createMap(): Promise<void> {
    const paper = await createBoard(this.#context.entityManager, 'PAPER');
    // The view may have been removed while the map was being made. Any result other than a map
    // ends the matter too.
    if (paper instanceof Paper && !this.isRemoved) this.#chooseMap({ paper, isNew: true });
  }

  /**
   * Takes a map whose contents are there at once, and fetches them first for any other.
   */
  #chooseMap({ paper, isNew = false }: { paper: Paper; isNew?: boolean }): void {
    const { entityManager } = this.#context;
    if (paper.loaded) return this.#show({ paper, isNew });
    const draft: Draft = { paper, isNew, state: 'loading' };
    const end = (next: Draft): void => {
      // Only the draft that began the loading may be replaced. If the person chose map B while A
      // was loading, or cancelled, the answer for A changes nothing.
      if (this.#draft === draft && !this.isRemoved) this.#show(next);
    };
    // Has to come before the request, since an answer is dropped unless its draft is the present
    // one.
    this.#show(draft);
    entityManager.retrieveEntity({
      type: 'PAPER',
      id: paper.id,
      force: true,
      success: () => {
        entityManager.setPaperLoaded(paper, conf.supportOffline);
        end({ paper, isNew });
      },
      // The map stays in the draft, so its name remains on the button beside the message.
      error: () => end({ ...draft, state: 'failed' }),
    });
  }

  /** Without a branch, the central idea. */
  #targetOf({ paper, state, branch }: Draft): PaperItem | undefined {
    const { entityManager, model } = this.#context;
    if (!paper || state) return undefined;
    // May find nothing while the new map's items are still to come. The button then stays disabled
    // until the collection settles and the form is drawn again.
    const target =
      branch ?? entityManager.getCollection('PAPER_ITEM').filterByPaperIdAndType(paper.id, 'mainidea').first();
    // Happens when a central idea is the item and its own map is chosen without a branch.
    return target === model ? undefined : target;
  }

  #confirm(draft: Draft): void {
    const { entityManager, model } = this.#context;
    const target = this.#targetOf(draft);
    // Target, right and item are checked anew, as each may have changed since the button was
    // drawn.
    if (target && this.#mayAdd() && isOnMap(this.#context)) {
      // Groups the two links that a new map calls for: one from its target back to this item, and
      // one from the item to the target.
      entityManager.compound(() => {
        if (draft.isNew) target.addLinkedPaperItem(entityManager, model.id);
        model.addLinkedPaperItem(entityManager, target.id);
      });
    }
    // The form closes even if nothing was written.
    this.#show(undefined, '.add-link-button');
  }
}
