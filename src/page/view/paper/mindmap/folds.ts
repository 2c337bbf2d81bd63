import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { Events } from '../../../base/halvoran/events';
import { settle } from '../../../base/halvoran/settle';
import type { PaperItem } from '../../../model/paper_item';
import type { MindMap } from '../mindmap';

/**
 * Folds and unfolds branches. By hand that is stored for everybody, where the person may; with Auto-Focus, which keeps only the way
 * to the selection open, nothing is written.
 */
export class Folds {
  readonly #map: MindMap;

  constructor(map: MindMap) {
    this.#map = map;
  }

  isFolded(item: PaperItem): boolean {
    const { opened } = this.#map.layout;
    return item.isNode() && (opened ? !opened.has(item.id) : item.isCollapsed()) && this.#childrenOf(item).length > 0;
  }

  /** The central idea stands for its branches. */
  expandItem(item: PaperItem): void {
    this.#fold(item.isNode() ? [item] : this.#childrenOf(item), false);
  }

  collapseItem(item: PaperItem): void {
    this.#fold(item.isNode() ? [item] : this.#childrenOf(item), true);
  }

  /** Of a branch and one below it only the upper one is folded. */
  expandOrCollapseMany(items: readonly PaperItem[], expand: boolean): void {
    const branches = items.filter((item) => item.isNode());
    const ids = new Set(branches.map(({ id }) => id));
    const isTopmost = (item: PaperItem): boolean => !this.#map.paperItems.getParentIds(item).some((id) => ids.has(id));
    this.#fold(expand ? branches : branches.filter(isTopmost), !expand);
  }

  /** Opens the items and the way to them for a presenter's sake, which is no step of the person's to undo. */
  expandForPresenter(items: readonly PaperItem[]): void {
    const { paperItems } = this.#map;
    const ids = new Set(items.flatMap((item) => [item.id, ...paperItems.getParentIds(item)]));
    this.#fold(paperItems.filterByIds([...ids]).models, false, { undoable: false });
  }

  ensureAncestorsExpanded(items: readonly PaperItem[]): void {
    const { paperItems } = this.#map;
    this.#fold(
      paperItems.filterByIds([...new Set(items.flatMap((item) => paperItems.getParentIds(item)))]).models,
      false,
    );
  }

  /** Depths count from the central idea, negative on its left. */
  expandLevel(depth: number): void {
    this.#fold(this.#level(depth), false);
  }

  collapseLevel(depth: number): void {
    this.#fold(this.#level(depth), true);
  }

  #level(depth: number): PaperItem[] {
    return this.#map.layout.visibleNodes.filter((node) => node.depth === depth).map(({ model }) => model);
  }

  #childrenOf(item: PaperItem): readonly PaperItem[] {
    return this.#map.paperItems.childrenOf(item.id);
  }

  #fold(given: readonly PaperItem[], isFolded: boolean, { undoable = true } = {}): void {
    const map = this.#map;
    const { layout, entityManager } = map;
    const items = given.filter(
      (item) => item.isNode() && this.#childrenOf(item).length > 0 && this.isFolded(item) !== isFolded,
    );
    if (!items.length) return;
    if (layout.opened) {
      const opened = new Set(layout.opened);
      for (const { id } of items) opened[isFolded ? 'delete' : 'add'](id);
      layout.setOpened(opened);
    } else {
      const foldAll = (): void => {
        for (const item of items) {
          const isStored = !map.presentingBookmarks && map.may('paperItem/update/collapsed', item);
          const builder = new PatchBuilder();
          item.setCollapsed(entityManager, isFolded, isStored, builder);
          const patches = builder.getPatches();
          if (patches.length) entityManager.updateEntity({ entity: item, patches, undoable });
          layout.invalidate(item);
        }
      };
      entityManager.compound(() => settle(foldAll));
    }
    map.runLayout();
  }

  // Auto-Focus

  /** What the button does: the choice is kept for the next time. */
  toggleAutoFocus(): void {
    const map = this.#map;
    if (map.model.isOrganicTheme()) return;
    this.setAutoCollapse(!map.autoCollapse);
    map.updateSettings('autohide', map.autoCollapse);
    const selected = map.getSelectedModel();
    if (selected) map.centreOnNode(selected);
    else if (map.autoCollapse) map.scroller.fit();
  }

  /** As the person has chosen it; organic maps have none. */
  followSetting(): void {
    const { settings, model } = this.#map;
    this.setAutoCollapse(settings.autohide === true && !model.isOrganicTheme(), false);
  }

  setAutoCollapse(isOn: boolean, laysOut = true): void {
    const map = this.#map;
    if (isOn === map.autoCollapse) return;
    map.autoCollapse = isOn;
    map.layout.setOpened(isOn ? this.#wayToSelection() : undefined);
    if (laysOut) map.runLayout();
    map.trigger('autoCollapseChanged', isOn);
    Events.trigger('paper:collapse:changed', isOn);
  }

  followSelection(): void {
    const map = this.#map;
    if (!map.autoCollapse) return;
    map.layout.setOpened(this.#wayToSelection());
    map.requestLayout();
  }

  #wayToSelection(): Set<string> {
    const map = this.#map;
    return new Set(map.getSelectionModels().flatMap((item) => [item.id, ...map.paperItems.getParentIds(item)]));
  }
}
