import type { EntityStore } from '../../collection/entities';
import type { PaperItem } from '../../model/paper_item';
import type { StyleProps } from '../../model/paper_item/marks';
import type { Style } from './style';
import type { StyleProperty, StyleRecord, StyleTable, StyleTables } from './tables';

/** Deeper items get a record of their own. */
const sharedLevels = 64;

/** The look-up of one preset for one item. Where the item stands is worked out once for all its properties. */
export class Lookup {
  readonly #preset: typeof Style;
  readonly #entityManager: EntityStore;
  readonly #item: PaperItem;
  readonly #tables: StyleTables;
  /** From the parent upwards. */
  #ancestors: PaperItem[] | undefined;
  #mainIndex: number | undefined;
  /** Nothing found so far came from the present looks of an item above, or from a place that its last layout no longer tells. */
  #isLasting = true;

  constructor(
    preset: typeof Style,
    entityManager: EntityStore,
    item: PaperItem,
    readonly depth: number,
    readonly index: number,
    readonly isLeaf: boolean,
    readonly isMainBranch: boolean,
  ) {
    this.#preset = preset;
    this.#entityManager = entityManager;
    this.#item = item;
    this.#tables = tablesOf(preset).tables;
  }

  /** What the caller knows already about the place of the item it may tell. */
  static of(
    preset: typeof Style,
    entityManager: EntityStore,
    item: PaperItem,
    depth = preset.getDepth(entityManager, item),
    index = preset.getIndex(entityManager, item, depth),
    isLeaf = tablesOf(preset).hasLeaves && item.isLeaf(entityManager),
    // Only the branches of the central idea stand at this depth; all others are spared the question.
    isMainBranch = depth === 1 && item.isMainBranch(entityManager),
  ): Lookup {
    return new Lookup(preset, entityManager, item, depth, index, isLeaf, isMainBranch);
  }

  /** Items below the same main branch and equally deep look alike, so they share one record: a map of thousands has some dozens. */
  sharedRecord(): Readonly<StyleProps> {
    const { records } = tablesOf(this.#preset);
    const seat = this.#seat();
    const known = seat === undefined ? undefined : records.get(seat);
    if (known) return known;
    const record = Object.freeze(this.recordWithLine());
    if (seat !== undefined && this.#isLasting) records.set(seat, record);
    return record;
  }

  /** All that the look depends on, as one number; none where leaves look different, and for what is not below a central idea. */
  #seat(): number | undefined {
    const { depth } = this;
    if (tablesOf(this.#preset).hasLeaves || depth < 1 || depth >= sharedLevels) return undefined;
    if (this.#ancestorAt(0)?.attributes.type !== 'mainidea') return undefined;
    return (depth === 1 ? this.index : this.#indexOfMain()) * sharedLevels + depth;
  }

  /** What the preset says, else how the parent looks now: the item's own one, or the given one. */
  find<K extends StyleProperty>(name: K, givenParent?: PaperItem | null): StyleRecord[K] | undefined {
    const table: StyleTable<StyleRecord[K]> = this.#tables[name];
    const value = this.findIn(table);
    if (value !== undefined) return value;
    const parent = givenParent === undefined ? this.#ancestorAt(this.depth - 1) : givenParent;
    if (parent) this.#isLasting = false;
    return parent ? valuesInForce[name](parent, this.#entityManager) : undefined;
  }

  /** For the central idea, which has no line to a parent. */
  record(parent?: PaperItem | null): StyleProps {
    return {
      strokeColour: this.find('strokeColour', parent),
      fillStartColour: this.find('fillStartColour', parent),
      fillEndColour: this.find('fillEndColour', parent),
      textColour: this.find('textColour', parent),
      textProperties: this.find('textProperties', parent),
      boxShape: this.find('boxShape', parent),
    };
  }

  /** Not made from the other one: there are thousands of them, and spreading it takes ten times as long. */
  recordWithLine(parent?: PaperItem | null): StyleProps {
    return {
      strokeColour: this.find('strokeColour', parent),
      fillStartColour: this.find('fillStartColour', parent),
      fillEndColour: this.find('fillEndColour', parent),
      textColour: this.find('textColour', parent),
      textProperties: this.find('textProperties', parent),
      boxShape: this.find('boxShape', parent),
      arrowStartStyle: this.find('arrowStartStyle', parent),
      arrowEndStyle: this.find('arrowEndStyle', parent),
      edgeStyle: this.find('edgeStyle', parent),
      edgeShape: this.find('edgeShape', parent),
      edgeStartColour: this.find('edgeStartColour', parent),
      edgeEndColour: this.find('edgeEndColour', parent),
      edgeWidth: this.find('edgeWidth', parent),
    };
  }

  findIn<T>(table: StyleTable<T>): T | undefined {
    const { depth, index } = this;
    if (this.isMainBranch && table.mainBranch) return entryOf(table.mainBranch, index);
    if (this.isLeaf && table.leaf) return entryOf(table.leaf, index);
    if (depth > 0 && table.byDepth) return entryOf(table.byDepth, depth - 1);
    if (table.inheritFrom) {
      const parent = this.#ancestorAt(depth - 1);
      const source = entryOf(table.inheritFrom, index);
      if (!parent || !source) return undefined;
      const above = Lookup.of(this.#preset, this.#entityManager, parent);
      // The table's type says that the other property holds values of the same type.
      const value = above.find(source) as T | undefined;
      this.#isLasting &&= above.#isLasting && above.depth === depth - 1;
      return value;
    }
    // Where the table says nothing about a depth, its items follow their ancestors.
    for (let level = depth; level >= 0; level--) {
      const entries = table[level];
      if (entries) return level === depth ? entryOf(entries, index) : this.#entryAbove(entries, level);
    }
    return undefined;
  }

  /** The entry that the ancestor at this level takes. */
  #entryAbove<T>(entries: readonly T[], level: number): T | undefined {
    const ancestor = this.#ancestorAt(level);
    return ancestor && entryOf(entries, level === 1 ? this.#indexOfMain() : 0);
  }

  /** Of the ancestor just below the central idea. */
  #indexOfMain(): number {
    const main = this.#ancestorAt(1);
    return (this.#mainIndex ??= main ? this.#preset.getIndex(this.#entityManager, main, 1) : 0);
  }

  #ancestorAt(level: number): PaperItem | undefined {
    return (this.#ancestors ??= this.#findAncestors())[this.depth - 1 - level];
  }

  /** No more than the depth tells: two people may have moved items into each other. */
  #findAncestors(): PaperItem[] {
    const items = this.#entityManager.getCollection('PAPER_ITEM');
    const ancestors: PaperItem[] = [];
    let item = items.get(this.#item.attributes.parentId);
    while (item && ancestors.length < Math.max(1, this.depth)) {
      ancestors.push(item);
      item = items.get(item.attributes.parentId);
    }
    return ancestors;
  }
}

/** A list is never empty; indexes count round and round. */
const entryOf = <T>(entries: readonly T[], index: number): T | undefined =>
  entries[((index % entries.length) + entries.length) % entries.length];

interface PresetTables {
  tables: StyleTables;
  /** Whether any of them asks for it: looking for an item's children takes longer than all else. */
  hasLeaves: boolean;
  /** By the place in a map. */
  records: Map<number, Readonly<StyleProps>>;
}

const tablesOfPresets = new WeakMap<typeof Style, PresetTables>();

function tablesOf(preset: typeof Style): PresetTables {
  const known = tablesOfPresets.get(preset);
  if (known) return known;
  const tables: StyleTables = {
    strokeColour: preset.StrokeColours,
    fillStartColour: preset.FillStartColours,
    fillEndColour: preset.FillEndColours,
    textColour: preset.TextColours,
    textProperties: preset.TextProperties,
    boxShape: preset.BoxShapes,
    arrowStartStyle: preset.ArrowStartStyles,
    arrowEndStyle: preset.ArrowEndStyles,
    edgeStyle: preset.EdgeStyles,
    edgeShape: preset.EdgeShapes,
    edgeStartColour: preset.EdgeStartColours,
    edgeEndColour: preset.EdgeEndColours,
    edgeWidth: preset.EdgeWidths,
  };
  const hasLeaves = Object.values(tables).some((table) => table.leaf !== undefined);
  const made: PresetTables = { tables, hasLeaves, records: new Map() };
  tablesOfPresets.set(preset, made);
  return made;
}

/** What an item looks like now: its own value, else the one of its style. */
const valuesInForce: {
  readonly [K in StyleProperty]: (item: PaperItem, entityManager: EntityStore) => StyleRecord[K] | undefined;
} = {
  strokeColour: (item) => item.getStrokeColour(),
  fillStartColour: (item) => item.getFillStartColour(),
  fillEndColour: (item) => item.getFillEndColour(),
  textColour: (item) => item.getTextColour(),
  textProperties: (item) => item.getTextProperties(),
  boxShape: (item, entityManager) => item.getBoxShape(entityManager) ?? undefined,
  arrowStartStyle: (item) => item.getArrowStartStyle() ?? undefined,
  arrowEndStyle: (item) => item.getArrowEndStyle() ?? undefined,
  edgeStyle: (item) => item.getEdgeStyle(),
  edgeShape: (item) => item.getEdgeShape(),
  edgeStartColour: (item) => item.getEdgeStartColour(),
  edgeEndColour: (item) => item.getEdgeEndColour(),
  edgeWidth: (item) => item.getEdgeWidth(),
};
