import type {
  ArrowStyle,
  BoxShape,
  EdgeShape,
  EdgeStyle,
  TextProperties,
} from '../../../shared/protocol/fields/paper_item';

/** What the map's style says about one item. */
export interface StyleRecord {
  strokeColour: string;
  fillStartColour: string;
  fillEndColour: string;
  textColour: string;
  textProperties: TextProperties;
  boxShape: BoxShape;
  arrowStartStyle: ArrowStyle;
  arrowEndStyle: ArrowStyle;
  edgeStyle: EdgeStyle;
  edgeShape: EdgeShape;
  edgeStartColour: string;
  edgeEndColour: string;
  edgeWidth: number;
}
export type StyleProperty = keyof StyleRecord;

/** The properties that hold values of this type. */
type PropertyOf<T> = { [K in StyleProperty]: StyleRecord[K] extends T ? K : never }[StyleProperty];

/** Values of one property by depth: the central idea is at 0, its branches are at 1. Deeper items follow their ancestors. */
export interface StyleTable<T> {
  readonly [depth: number]: readonly T[] | undefined;
  /** For the branches of the central idea, in turn. */
  readonly mainBranch?: readonly T[];
  /** For items without children. */
  readonly leaf?: readonly T[];
  /** One for each depth from 1 on, again and again. */
  readonly byDepth?: readonly T[];
  /** The value is what the parent has for this property. */
  readonly inheritFrom?: readonly PropertyOf<T>[];
}

export type StyleTables = { readonly [K in StyleProperty]: StyleTable<StyleRecord[K]> };
