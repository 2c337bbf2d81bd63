import type { PaperItemType } from '../../../shared/protocol/fields/paper_item';
import { Events } from '../../base/halvoran/events';
import { Listener } from '../../base/halvoran/listener';
import { textFields } from '../../base/overlay/focus';
import type { EntityStore } from '../../collection/entities';
import { isTypedOn } from '../../kit/typed_on';
import type { PaperItem } from '../../model/paper_item';
import type { SelectionOptions } from '../../model/paper_item/events';

export interface SelectionChange {
  new: readonly PaperItem[];
  old: readonly PaperItem[];
}

export interface SelectionEvents {
  selectionChanged: [change: SelectionChange, options: SelectionOptions];
}

declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    'paper:selectionChange': [ids: readonly string[], change: SelectionChange];
  }
}

/** For a request without any options. */
const defaults: SelectionOptions = { multi: false, centre: false, pan: true, animated: true };

const isLine = (item: PaperItem): boolean => item.getType() === 'category' || item.getType() === 'relationship';

/** Which items of one open map are selected. Every real change is announced, once. */
export class SelectionHandler extends Listener<SelectionEvents> {
  /** In the order in which they were selected. */
  #selection = new Map<string, PaperItem>();
  #lastSelection: readonly PaperItem[] | undefined;
  protected readonly entityManager: EntityStore;

  constructor({ entityManager, paperId }: { entityManager: EntityStore; paperId: string }) {
    super();
    this.entityManager = entityManager;
    const items = entityManager.getCollection('PAPER_ITEM');
    const isOfMap = (item: PaperItem): boolean => item.getPaperId() === paperId;
    this.listenTo(items, 'requestSelection', (item, options) => isOfMap(item) && this.selectModel(item, options));
    this.listenTo(items, 'requestDeselection', (item, options) => this.deselectModel(item, options));
  }

  getSelectedModel(): PaperItem | undefined {
    return this.#selection.values().next().value;
  }

  getSelectedCount(): number {
    return this.#selection.size;
  }

  getSelectionModels(): PaperItem[] {
    return [...this.#selection.values()];
  }

  isModelSelected(id: string): boolean {
    return this.#selection.has(id);
  }

  isTypeInSelection(type: PaperItemType): boolean {
    return this.getSelectionModels().some((item) => item.getType() === type);
  }

  isMainideaInSelection(): boolean {
    return this.isTypeInSelection('mainidea');
  }

  /** With `multi` the item joins the selection, or leaves it. */
  selectModel(item: PaperItem, options = defaults): void {
    if (!options.multi) return this.selectModels([item], options);
    const others = this.getSelectionModels().filter(({ id }) => id !== item.id);
    this.selectModels(this.isModelSelected(item.id) ? others : [...others, item], options);
  }

  /** In place of what is selected. Categories and relationships are only selected alone. */
  selectModels(items: readonly PaperItem[], options: SelectionOptions = {}): void {
    const allowed = items.filter((item) => !item.isDeleted() && item.canEditInCaptureMode(this.entityManager));
    this.#lastSelection = this.getSelectionModels();
    this.#replace(allowed.length > 1 ? allowed.filter((item) => !isLine(item)) : allowed, options);
    Events.trigger('keyhandler:toggle', { active: true });
  }

  deselectModel(item: PaperItem, options: SelectionOptions = {}): void {
    this.deselectWhere(({ id }) => id === item.id, options);
  }

  deselectWhere(isLeaving: (item: PaperItem) => boolean, options: SelectionOptions = {}): void {
    this.#replace(
      this.getSelectionModels().filter((item) => !isLeaving(item)),
      options,
    );
  }

  /** Answers what was selected. */
  deselectAllModels(announce = true): readonly PaperItem[] | undefined {
    if (!this.#selection.size) return undefined;
    const before = this.getSelectionModels();
    this.#lastSelection = before;
    if (announce) this.#replace([], {});
    else this.#selection.clear();
    return before;
  }

  restorePreviousSelection(): void {
    const restored = this.#lastSelection?.filter((item) => !item.isDeleted());
    if (!restored) return;
    this.#lastSelection = this.getSelectionModels();
    this.#replace(restored, { centre: false, pan: false, animated: true });
  }

  /**
   * Items have left the map. For the only selected one the item that was selected before it steps in, or else its parent; but none
   * does while somebody types: the rest of a word about the old one would become a part of its name.
   */
  removeModels(isGone: (item: PaperItem) => boolean): void {
    const isTyping = isTypedOn() || document.activeElement?.matches(textFields) === true;
    const only = this.#selection.size === 1 && !isTyping ? this.getSelectedModel() : undefined;
    const [last, another] = this.#lastSelection ?? [];
    if (!only || !isGone(only) || !last || another) return this.deselectWhere(isGone);
    const heir = isGone(last) ? only.getParentModel(this.entityManager) : last;
    this.#lastSelection = undefined;
    // Nobody has asked for it: what is in sight stays where it is.
    this.#replace(heir && !isGone(heir) ? [heir] : [], { ...defaults, pan: false });
  }

  cleanup(): void {
    this.stopListening();
    this.#selection.clear();
  }

  #replace(items: readonly PaperItem[], options: SelectionOptions): void {
    const before = this.#selection;
    this.#selection = new Map(items.map((item) => [item.id, item]));
    if (before.size === this.#selection.size && items.every(({ id }) => before.has(id))) return;
    const change = { new: this.getSelectionModels(), old: [...before.values()] };
    this.trigger('selectionChanged', change, options);
    const ids = change.new.map(({ id }) => id);
    Events.trigger('paper:selectionChange', ids, change);
  }
}
