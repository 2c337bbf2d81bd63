import type { LevelWidth } from '../../../shared/protocol/fields/paper';
import type { EntityStore } from '../../collection/entities';
import type { PaperItem } from '../../model/paper_item';
import type { StyleProps } from '../../model/paper_item/marks';
import { Lookup } from './lookup';
import { mediumWidths } from './palettes';
import type { StyleProperty, StyleRecord, StyleTable, StyleTables } from './tables';

type KnownPlace = [depth?: number, index?: number, parent?: PaperItem | null, isLeaf?: boolean, isMainBranch?: boolean];

/** Finds the look that a preset gives an item. The presets are its subclasses and hold nothing but tables. */
export class Style {
  static readonly Background: string | undefined = undefined;
  static readonly BranchThickness: number | undefined = undefined;
  static readonly LevelWidths: Readonly<Record<number, LevelWidth | undefined>> = mediumWidths;
  static readonly StrokeColours: StyleTable<string> = {};
  static readonly FillStartColours: StyleTable<string> = {};
  static readonly FillEndColours: StyleTable<string> = {};
  static readonly TextColours: StyleTable<string> = {};
  static readonly TextProperties: StyleTables['textProperties'] = {};
  static readonly BoxShapes: StyleTables['boxShape'] = {};
  static readonly ArrowStartStyles: StyleTables['arrowStartStyle'] = { 1: ['straight'] };
  static readonly ArrowEndStyles: StyleTables['arrowEndStyle'] = { 1: ['straight'] };
  static readonly EdgeStyles: StyleTables['edgeStyle'] = { 1: ['solid'] };
  static readonly EdgeShapes: StyleTables['edgeShape'] = { 1: ['curve'] };
  static readonly EdgeStartColours: StyleTable<string> = {};
  static readonly EdgeEndColours: StyleTable<string> = {};
  static readonly EdgeWidths: StyleTable<number> = { 1: [2] };

  /** How many items stand above this one; what the last layout counted, when there was one. */
  static getDepth(entityManager: EntityStore, item: PaperItem): number {
    return Math.abs(item.marks.depth ?? 0) || entityManager.getCollection('PAPER_ITEM').getParentIds(item).length;
  }

  /** Which of the values for its depth the item takes. Only the branches of the central idea take turns. */
  static getIndex(entityManager: EntityStore, item: PaperItem, depth: number): number {
    if (depth !== 1) return 0;
    const index = item.getCreationIndex();
    if (index !== null) return index;
    // In the order in which they were made, which is the same for everybody.
    const ageOf = ({ attributes, id }: PaperItem): string => `${attributes.createdAt} ${id}`;
    const siblings = entityManager.getCollection('PAPER_ITEM').childrenOf(item.getParentId() ?? '');
    return siblings.filter((other) => ageOf(other) < ageOf(item)).length;
  }

  static getStyleByDepthAndIndex<K extends StyleProperty>(
    entityManager: EntityStore,
    _name: K,
    table: StyleTable<StyleRecord[K]>,
    depth: number,
    index: number,
    isLeaf: boolean,
    isMainBranch: boolean,
    item: PaperItem,
  ): StyleRecord[K] | undefined {
    return new Lookup(this, entityManager, item, depth, index, isLeaf, isMainBranch).findIn(table);
  }

  /** What the caller knows already about the place of the item it may tell; `null` stands for no parent. */
  static getStyleProperty<K extends StyleProperty>(
    entityManager: EntityStore,
    item: PaperItem,
    name: K,
    ...[depth, index, parent, isLeaf, isMainBranch]: KnownPlace
  ): StyleRecord[K] | undefined {
    return Lookup.of(this, entityManager, item, depth, index, isLeaf, isMainBranch).find(name, parent);
  }

  static getStyleProperties(entityManager: EntityStore, item: PaperItem, ...place: KnownPlace): Readonly<StyleProps> {
    const [depth, index, parent, isLeaf, isMainBranch] = place;
    const lookup = Lookup.of(this, entityManager, item, depth, index, isLeaf, isMainBranch);
    if (item.attributes.type === 'mainidea') return lookup.record(parent);
    return place.length ? lookup.recordWithLine(parent) : lookup.sharedRecord();
  }
}
