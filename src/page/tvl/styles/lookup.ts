import type { EntityStore } from '../../collection/entities';
import type { PaperItem } from '../../model/paper_item';
import type { StyleProps } from '../../model/paper_item/marks';
import type { Style } from './style';
import type { StyleProperty, StyleRecord, StyleTable, StyleTables } from './tables';

/** The look-up of one preset for one item. Where the item stands is worked out once for all its properties. */
export class Lookup {
  readonly #preset: typeof Style;
  readonly #entityManager: EntityStore;
  readonly #item: PaperItem;
  readonly #tables: StyleTables;
  /** From the parent upwards. */
  #ancestors: PaperItem[] | undefined;
  #mainIndex: number | undefined;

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

  /** What the preset says, else how the parent looks now: the item's own one, or the given one. */
  find<K extends StyleProperty>(name: K, givenParent?: PaperItem | null): StyleRecord[K] | undefined {
    const table: StyleTable<StyleRecord[K]> = this.#tables[name];
    const value = this.findIn(table);
    if (value !== undefined) return value;
    const parent = givenParent === undefined ? this.#ancestorAt(this.depth - 1) : givenParent;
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
      // The table's type says that the other property holds values of the same type.
      return parent && source && (this.#preset.getStyleProperty(this.#entityManager, parent, source) as T | undefined);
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
    if (!ancestor || level !== 1) return ancestor && entries[0];
    this.#mainIndex ??= this.#preset.getIndex(this.#entityManager, ancestor, level);
    return entryOf(entries, this.#mainIndex);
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
}

const tablesOfPresets = new WeakMap<typeof Style, PresetTables>();

export function tablesOf(preset: typeof Style): PresetTables {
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
  const made = { tables, hasLeaves: Object.values(tables).some((table) => table.leaf !== undefined) };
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
