import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { isEqual } from '../../../../shared/json';
import { Alert } from '../../../base/alert/alert';
import type { Settled } from '../../../base/halvoran/collection';
import { Events } from '../../../base/halvoran/events';
import { View } from '../../../base/halvoran/view';
import { hasOpenDialogs } from '../../../base/overlay/modal';
import { letterOf } from '../../../base/shell/letter_of';
import { debounce } from '../../../base/timing/debounce';
import type { PaperItem } from '../../../model/paper_item';
import { drawTool } from '../../common/tool_button';
import { setFullscreen } from '../../presentation/full_screen';
import type { MindMap } from '../mindmap';
import { BookmarkList } from './bookmarks_list';

const storeAfterMs = 500;
const centred = { multi: false, centre: true, animated: true };

/** The person's own bookmarks of a map: steps from one to the next, and presents them by uncovering the map bit by bit. */
export class Bookmarks extends View {
  presenting = false;
  /** The bookmark that was reached last. */
  lastSelection: PaperItem | undefined;
  /** Changed here, and not written yet. */
  #unstored: readonly PaperItem[] | undefined;
  #areKeysActive = true;
  readonly #store = debounce(() => this.#write(), storeAfterMs);

  constructor(readonly map: MindMap) {
    super();
    this.el.id = 'bookmarks-container';
    this.el.className = 'tray bookmarks-bar';
    Object.assign(this.el.dataset, { keepsDetails: '', mapControl: '' });
    const { user } = map.entityManager;
    this.own(() => this.#store.flush());
    this.own(() => this.presenting && setFullscreen(false));
    this.listenTo(Events, 'app:closing', () => this.#store.flush());
    this.listenTo(Events, 'keyhandler:toggle', ({ active }) => (this.#areKeysActive = active));
    this.listenTo(Events, 'presenter:change', (isOpen) => isOpen && this.setPresenting(false));
    this.listenTo(map.model, 'subheader:moreButtonClicked', () => this.showList(false));
    this.listenTo(map, 'selectionChanged', () => this.#onSelectionChanged());
    this.listenTo(map.paperItems, 'settled', (news) => this.#onItemsSettled(news));
    if (user) this.listenTo(user, 'change:paperSettings2', () => this.requestRender());
    this.listenToDom(document, 'keydown', (event) => this.#onKeyDown(event), { capture: true });
    map.once('paperViewLoaded', () => this.#resume());
  }

  get bookmarks(): PaperItem[] {
    const { paperItems, settings } = this.map;
    const ids = this.#unstored?.map(({ id }) => id) ?? settings.bookmarks ?? [];
    return ids.flatMap((id) => paperItems.get(id) ?? []);
  }

  /** The one selected item, when it is no bookmark yet. */
  get candidate(): PaperItem | undefined {
    const [item, another] = this.map.getSelectionModels();
    return item && !another && !item.marks.localAdd && !this.bookmarks.includes(item) ? item : undefined;
  }

  setBookmarks(items: readonly PaperItem[]): void {
    this.#unstored = items;
    this.#store();
    if (!items.length) this.setPresenting(false);
    this.render();
  }

  addItem(): void {
    const { candidate } = this;
    if (!candidate) return;
    this.lastSelection = candidate;
    this.setBookmarks([...this.bookmarks, candidate]);
    this.showList(true);
  }

  /** Clockwise around the central idea, each branch before those below it. */
  addAllItems(): void {
    const { map } = this;
    const from = (item: PaperItem): PaperItem[] => [
      item,
      ...map.paperItems.filterChildModelsById(item.id).orderByPositionClockwise(map).models.flatMap(from),
    ];
    const idea = map.getCentralIdea();
    if (idea) this.setBookmarks(from(idea));
  }

  #write(): void {
    const { map, presenting } = this;
    const ids = this.bookmarks.map(({ id }) => id);
    this.#unstored = undefined;
    if (!map.entityManager.getOutboundMessageManager().user || map.model.isDeleted()) return;
    if (!isEqual(ids, map.settings.bookmarks ?? [])) map.updateSettings('bookmarks', ids);
    if (presenting !== (map.settings.bookmarksActive ?? false)) map.updateSettings('bookmarksActive', presenting);
  }

  // Stepping and presenting

  selectBookmark(item: PaperItem): void {
    this.map.reveal(this.map.paperItems.presentedBy([item]));
    this.#reach(item);
    this.map.selectionHandler.selectModel(item, centred);
  }

  #step(by: number): void {
    const { bookmarks } = this;
    const at = bookmarks.findIndex((item) => item === this.lastSelection);
    const next = bookmarks.at(at < 0 ? 0 : (at + by) % bookmarks.length);
    if (next) this.selectBookmark(next);
    else this.showList(true);
  }

  /** What is no bookmark shows besides those that have been reached. */
  #reach(item: PaperItem): void {
    const { bookmarks, map } = this;
    if (bookmarks.includes(item)) this.lastSelection = item;
    const count = bookmarks.findIndex((each) => each === this.lastSelection) + 1;
    const reached = [...bookmarks.slice(0, count || undefined), item];
    if (this.presenting) map.scene.setFilter(map.paperItems.presentedBy(reached));
    this.requestRender();
  }

  #resume(): void {
    const { settings } = this.map;
    if (this.bookmarks.length < (settings.bookmarks?.length ?? 0)) this.#store();
    if (settings.bookmarksActive && !settings.presenterActive) this.setPresenting(true);
    if (settings.bookmarksActive) this.#store();
  }

  setPresenting(isOn: boolean): void {
    const { map, bookmarks } = this;
    const first = bookmarks.find((item) => item === this.lastSelection) ?? bookmarks[0];
    if (isOn === this.presenting || (isOn && !(first && this.#mayStart()))) return;
    this.presenting = isOn;
    map.setPresenting('bookmarks', isOn);
    setFullscreen(isOn);
    this.#store();
    this.showList(false);
    if (!isOn || !first) return map.scene.setFilter([]);
    // The map has just got more room.
    map.scroller.reflow();
    this.selectBookmark(first);
  }

  #mayStart(): boolean {
    const { map, bookmarks } = this;
    const { model, paperItems, entityManager } = map;
    if (map.autoCollapse) {
      Alert.info(i18n.getSingular('Please disable Auto-Focus before starting your presentation'));
      return false;
    }
    const presented = paperItems.presentedBy(bookmarks);
    const above = paperItems.filterByIds([...new Set(presented.flatMap((item) => paperItems.getParentIds(item)))]);
    if (above.models.some((item) => map.folds.isFolded(item))) {
      Alert.confirm(
        i18n.getSingular('Before presenting, we need to expand any collapsed bookmarks. Would you like to continue?'),
        (isConfirmed) => isConfirmed && !map.isRemoved && map.reveal(presented),
      );
      return false;
    }
    const mayEdit = (id: string): boolean =>
      id !== entityManager.user?.id && model.getUserPermission(id) !== 'READ_ONLY';
    if (model.getMemberUserIds().some(mayEdit)) {
      Alert.warn(
        i18n.getSingular('This map is shared with others. Any changes made to the map may affect your presentation'),
      );
    }
    return true;
  }

  // Following

  #onSelectionChanged(): void {
    const [item, another] = this.map.getSelectionModels();
    if (item && !another) this.#reach(item);
    else this.requestRender();
  }

  #onItemsSettled(news: Settled<PaperItem>): void {
    if (this.hasView('list')) this.requestRender();
    const isEdited = (item: PaperItem): boolean =>
      item.getPaperId() === this.map.model.id &&
      ((news.hasChanged(item, 'text', 'richText') && item.getLabel() !== '') ||
        (news.hasChanged(item, 'collapsed') && item.isCollapsed()));
    if (!this.presenting || !news.changed.some(isEdited)) return;
    this.setPresenting(false);
    Alert.info(i18n.getSingular('The mind map has been edited, please restart your presentation'));
  }

  #onKeyDown(event: KeyboardEvent): void {
    const { map } = this;
    const { target } = event;
    if (!this.#areKeysActive || hasOpenDialogs() || map.layout.isBusy() || !(target instanceof Element)) return;
    const isOnBar = this.el.contains(target) && event.key !== ' ';
    const run = (isOnBar || target === map.focusEl || target.contains(map.el)) && this.#findAction(event);
    if (!run) return;
    event.preventDefault();
    event.stopPropagation();
    run();
  }

  #findAction(event: KeyboardEvent): (() => void) | false {
    const { key, ctrlKey, metaKey } = event;
    const { map, presenting } = this;
    const count = map.selectionHandler.getSelectedCount();
    const hasCommand = ctrlKey || metaKey;
    if (letterOf(event) === 'd' && hasCommand) return count === 1 && (() => this.addItem());
    if (key === 'Escape' && this.hasView('list')) return () => this.showList(false);
    // The slides have the same keys.
    if (map.commands.isPresenterOpen?.() || !(this.#unstored ?? map.settings.bookmarks)?.length) return false;
    if (letterOf(event) === 'p') return !presenting && !count && !hasCommand && (() => this.setPresenting(true));
    if (key === 'Escape') return presenting && (() => this.#end());
    const by = { PageUp: -1, PageDown: 1, ' ': hasCommand ? -1 : 1, ...(presenting && { Backspace: -1 }) }[key];
    return by !== undefined && (() => this.#step(by));
  }

  #end(): void {
    this.setPresenting(false);
    this.lastSelection = undefined;
    this.map.deselectAllModels();
    this.map.focus();
  }

  // Drawing

  showList(isShown: boolean): void {
    if (isShown && !this.hasView('list')) this.addView('list', new BookmarkList(this));
    if (!isShown && this.getView('list')?.el.contains(document.activeElement)) this.map.focus();
    if (!isShown) this.removeView('list');
    this.render();
  }

  override render(): this {
    super.render();
    this.getView('list')?.render();
    return this;
  }

  protected override template(): TemplateResult {
    const isOpen = this.hasView('list');
    const step = (by: number) => (): void => {
      this.#step(by);
      if (this.el.querySelector(':focus-visible') === null) this.map.focus();
    };
    return html`${drawTool('bookmark', i18n.getSingular('Bookmarks'), () => this.showList(!isOpen), {
      className: 'bookmark-button',
      isPressed: isOpen,
    })}${this.slot('list')}
    ${drawTool('chevron-left', i18n.getSingular('Previous bookmark'), step(-1), { className: '' })}
    ${drawTool('chevron-right', i18n.getSingular('Next bookmark'), step(1), { className: '' })}
    ${
      this.presenting
        ? html`<span class="divider"></span>
            <button type="button" class="btn btn-quiet" @click=${() => this.#end()}>${i18n.getSingular('End')}</button>`
        : nothing
    }`;
  }
}

export function showBookmarks(map: MindMap): void {
  if (map.entityManager.user?.isRenderer()) return;
  map.el.append(map.addView('bookmarks', new Bookmarks(map)).render().el);
}
