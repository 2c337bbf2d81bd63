/*
 * Works out what an item looks like and writes changes to that look. Reads go through layers with
 * `??`, which steps past null and undefined only: for a colour first the preview in the marks,
 * then the item's own attribute, then `styleProps`. Writes end in `updateProperty`, or in a
 * `PatchBuilder` that the caller sends when it has passed one in. With `cascade` the value also
 * goes to `cascadeStyleProperty`, which is empty here and takes effect only where a subclass
 * overrides it.
 */
import type {
  BoxShape,
  EdgeShape,
  EdgeStyle,
  PaperItemFields,
  TextProperties,
} from '../../../shared/protocol/fields/paper_item';
import type { EntityRecord } from '../../../shared/protocol/kinds';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { EntityStore } from '../../collection/entities';
import type { StyleProps } from './marks';
import { PlacedPaperItem } from './placed';

type Attributes = EntityRecord<'PAPER_ITEM'>;
/**
 * Each key must name both an attribute of the item and an entry of `StyleProps`, since `#setStyle`
 * writes the one and cascades the other.
 */
type ColourKey =
  | 'textColour'
  | 'fillStartColour'
  | 'fillEndColour'
  | 'strokeColour'
  | 'edgeStartColour'
  | 'edgeEndColour';
type ArrowKey = 'arrowStartStyle' | 'arrowEndStyle';

/** What an item looks like: its own style, else the one that its map gives it. */
export abstract class StyledPaperItem extends PlacedPaperItem {
  /** Set by the style of the map. */
  styleProps: Readonly<StyleProps> = {};

  /**
   * Replaces the whole style and merges nothing: a key missing from the new object leaves the item
   * without a fallback for it. The field is set before the event, so listeners already read the
   * new values. A silent caller has to see to redrawing itself.
   */
  setStyleProps(styleProps: Readonly<StyleProps>, silent = false): void {
    this.styleProps = styleProps;
    if (!silent) this.trigger('styleChanged');
  }

  /** Whether the item has a value of its own, which counts more than the map's style. */
  hasModelStyle(key: keyof PaperItemFields): boolean {
    // Asks about the item's attributes alone; neither a preview nor `styleProps` plays a part.
    return this.has(key);
  }

  getTextColour(): string | undefined {
    // With a preview of '#f00', an own colour of '#0f0' and a map colour of '#00f' this gives
    // '#f00'. The preview only hides the stored colour, so '#0f0' shows again once the preview is
    // gone. The other colour getters work the same way.
    return this.marks.preview?.textColour ?? this.get('textColour') ?? this.styleProps.textColour;
  }

  getFillStartColour(): string | undefined {
    return this.marks.preview?.fillStartColour ?? this.get('fillStartColour') ?? this.styleProps.fillStartColour;
  }

  getFillEndColour(): string | undefined {
    return this.marks.preview?.fillEndColour ?? this.get('fillEndColour') ?? this.styleProps.fillEndColour;
  }

  getStrokeColour(): string | undefined {
    return this.marks.preview?.strokeColour ?? this.get('strokeColour') ?? this.styleProps.strokeColour;
  }

  getEdgeStartColour(): string | undefined {
    return this.marks.preview?.edgeStartColour ?? this.get('edgeStartColour') ?? this.styleProps.edgeStartColour;
  }

  getEdgeEndColour(): string | undefined {
    return this.marks.preview?.edgeEndColour ?? this.get('edgeEndColour') ?? this.styleProps.edgeEndColour;
  }

  /**
   * Edge style, edge shape, arrows and box have no preview layer: the own value comes first, then
   * the map's.
   */
  getEdgeStyle(): EdgeStyle | undefined {
    return this.get('edgeStyle') ?? this.styleProps.edgeStyle;
  }

  getEdgeShape(): EdgeShape | undefined {
    return this.get('edgeShape') ?? this.styleProps.edgeShape;
  }

  getEdgeWidth(): number | undefined {
    // The width comes from the map's style alone; no attribute of the item is asked.
    return this.styleProps.edgeWidth;
  }

  getArrowStartStyle(): PaperItemFields['arrowStartStyle'] | undefined {
    return this.get('arrowStartStyle') ?? this.styleProps.arrowStartStyle;
  }

  getArrowEndStyle(): PaperItemFields['arrowEndStyle'] | undefined {
    return this.get('arrowEndStyle') ?? this.styleProps.arrowEndStyle;
  }

  /** "none" and nothing both mean that the item has no box. */
  getBoxShape(_entityManager?: EntityStore): BoxShape | null | undefined {
    // A stored null falls through to the map's shape, so only "none" keeps an item without a box
    // when its map gives one.
    return this.get('boxShape') ?? this.styleProps.boxShape;
  }

  /** A copy, which the caller may change and hand to `setTextProperties`. */
  getTextProperties(): TextProperties {
    // The object is taken whole from one source. An own { align: 'left' } beside the map's { size:
    // 14 } gives no size at all. With neither source, spreading undefined gives an empty object,
    // so callers can read its keys without a check.
    return { ...(this.get('textProperties') ?? this.styleProps.textProperties) };
  }

  getFontSize(): number | undefined {
    return this.getTextProperties().size;
  }

  getFontAlign(): string | undefined {
    return this.getTextProperties().align;
  }

  setTextProperties(entityManager: EntityStore, textProperties: TextProperties, builder?: PatchBuilder): void {
    // Writes the object as a whole, so a caller that changes one key should start from
    // `getTextProperties` to keep the rest.
    this.updateProperty(entityManager, 'textProperties', textProperties, builder);
  }

  setTextColour(entityManager: EntityStore, colour: string, builder?: PatchBuilder, cascade = false): void {
    this.#setColour(entityManager, 'textColour', colour, builder, cascade);
  }

  setFillStartColour(entityManager: EntityStore, colour: string, builder?: PatchBuilder, cascade = false): void {
    this.#setColour(entityManager, 'fillStartColour', colour, builder, cascade);
  }

  setFillEndColour(entityManager: EntityStore, colour: string, builder?: PatchBuilder, cascade = false): void {
    this.#setColour(entityManager, 'fillEndColour', colour, builder, cascade);
  }

  setStrokeColour(entityManager: EntityStore, colour: string, builder?: PatchBuilder, cascade = false): void {
    this.#setColour(entityManager, 'strokeColour', colour, builder, cascade);
  }

  setEdgeStartColour(entityManager: EntityStore, colour: string, builder?: PatchBuilder, cascade = false): void {
    this.#setColour(entityManager, 'edgeStartColour', colour, builder, cascade);
  }

  setEdgeEndColour(entityManager: EntityStore, colour: string, builder?: PatchBuilder, cascade = false): void {
    this.#setColour(entityManager, 'edgeEndColour', colour, builder, cascade);
  }

  setEdgeStyle(
    entityManager: EntityStore,
    edgeStyle: EdgeStyle | null | undefined,
    builder?: PatchBuilder,
    cascade = false,
  ): void {
    // Undefined becomes an explicit null in the patch. The getter passes over null, so the map's
    // edge style applies again.
    this.#setStyle(entityManager, 'edgeStyle', edgeStyle ?? null, builder, cascade);
  }

  setEdgeShape(
    entityManager: EntityStore,
    edgeShape: EdgeShape | null | undefined,
    builder?: PatchBuilder,
    cascade = false,
  ): void {
    this.#setStyle(entityManager, 'edgeShape', edgeShape ?? null, builder, cascade);
  }

  setArrowStartStyle(
    entityManager: EntityStore,
    style: NonNullable<PaperItemFields['arrowStartStyle']>,
    builder?: PatchBuilder,
    cascade = false,
  ): void {
    this.#setArrow(entityManager, 'arrowStartStyle', style, builder, cascade);
  }

  setArrowEndStyle(
    entityManager: EntityStore,
    style: NonNullable<PaperItemFields['arrowEndStyle']>,
    builder?: PatchBuilder,
    cascade = false,
  ): void {
    this.#setArrow(entityManager, 'arrowEndStyle', style, builder, cascade);
  }

  /** A box takes the place of a sticker. */
  setBoxShape(
    entityManager: EntityStore,
    boxShape: BoxShape | null | undefined,
    builder?: PatchBuilder,
    cascade = false,
  ): void {
    // The box and the sticker change share one list of patches, so they go out as one edit.
    const patches = (builder ?? new PatchBuilder()).update('boxShape', boxShape ?? null);
    if (this.has('sticker')) patches.update('sticker', null);
    // Ends the edit only for a builder made here; a caller's builder may still be collecting other
    // changes.
    if (!builder) this.endEdit(entityManager, patches);
    if (cascade) this.cascadeStyleProperty(entityManager, 'boxShape', boxShape ?? null);
  }

  /** Hands a value down to the items below. Only branches do. */
  cascadeStyleProperty<K extends keyof PaperItemFields & keyof StyleProps>(
    _entityManager: EntityStore,
    _key: K,
    _value: Attributes[K],
    _replace = true,
  ): void {}

  /**
   * Writes the item first, then hands the value down. `cascadeStyleProperty` takes no builder, so
   * what it changes below is not part of the caller's patches.
   */
  #setStyle<K extends keyof PaperItemFields & keyof StyleProps>(
    entityManager: EntityStore,
    key: K,
    value: Attributes[K],
    builder: PatchBuilder | undefined,
    cascade: boolean,
  ): void {
    this.updateProperty(entityManager, key, value, builder);
    if (cascade) this.cascadeStyleProperty(entityManager, key, value);
  }

  /** The same colour again still counts as a change: the item makes its map's colour its own. */
  #setColour(
    entityManager: EntityStore,
    key: ColourKey,
    colour: string,
    builder: PatchBuilder | undefined,
    cascade: boolean,
  ): void {
    // A value that is not a string is logged and dropped here, so it is neither written nor
    // cascaded.
    if (isText(key, colour)) this.#setStyle(entityManager, key, colour, builder, cascade);
  }

  #setArrow(
    entityManager: EntityStore,
    key: ArrowKey,
    style: NonNullable<PaperItemFields[ArrowKey]>,
    builder: PatchBuilder | undefined,
    cascade: boolean,
  ): void {
    if (!isText(key, style)) return;
    // Compares with the own attribute, not with the style in effect: an item that merely shows the
    // map's arrow still gets the value as its own. An unchanged style is not written, yet it is
    // still cascaded, since the items below may differ.
    if (style !== this.get(key)) this.updateProperty(entityManager, key, style, builder);
    if (cascade) this.cascadeStyleProperty(entityManager, key, style);
  }
}

/** Pickers of other components hand values over unchecked. */
function isText(key: string, value: unknown): boolean {
  // Checks the type only: every string passes, the empty one too.
  if (typeof value === 'string') return true;
  // The number 5 for `textColour` logs "PAPER: invalid value for textColour provided, expected
  // string"; null and undefined get the text without that ending.
  const expected = value === null || value === undefined ? '' : ', expected string';
  console.log(`PAPER: invalid value for ${key} provided${expected}`, value);
  return false;
}
