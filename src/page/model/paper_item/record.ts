/*
 * Gives map items their default values, their reading methods and the path by which they are
 * changed. Reads go through `get`, where values tried by a running gesture hide the stored ones.
 * Changes become patches that `edit` hands to the entity store, either at once or, when the caller
 * passes a builder, after the caller gives that builder to `endEdit`. State of this screen alone,
 * such as a temporary fold, lives in `marks` and bypasses the patches.
 */
import { updatePatch } from '../../../shared/derive/change';
import { plainLabel } from '../../../shared/derive/label';
import { textOfHtml } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import type { Point } from '../../../shared/protocol/fields/entries';
import type {
  NodeHeight,
  NodeWidth,
  PaperItemFields,
  PaperItemType,
  RichTextDocument,
} from '../../../shared/protocol/fields/paper_item';
import type { EntityRecord, Replaceable } from '../../../shared/protocol/kinds';
import type { Patch } from '../../../shared/protocol/patch';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { conf } from '../../base/conf';
import { Model } from '../../base/halvoran/model';
import type { EntityStore } from '../../collection/entities';
import { isBlankText, notesAsHtml } from '../notes';
import type { Paper } from '../paper';
import type { PaperItem } from '../paper_item';
import type { PaperItemEvents } from './events';
import type { PaperItemMarks } from './marks';

const maxTextLength = 1000;

/** Texts are looked up when they are read: the person's language is known only after this file has been loaded. */
export const friendlyNames: Readonly<Record<PaperItemType, string>> = {
  get mainidea() {
    return i18n.getSingular('Central Idea');
  },
  get node() {
    return i18n.getSingular('Branch');
  },
  get relationship() {
    return i18n.getSingular('Relationship');
  },
  get category() {
    return i18n.getSingular('Category');
  },
  get floatingidea() {
    return i18n.getSingular('Floating Idea');
  },
};

/**
 * A function, so that each call makes new arrays and points; one shared constant would hand the
 * same `attachments` or `position` object to many items. `type` and `paperId` are left out because
 * they have no sensible default, and the constructor demands them.
 */
const defaults = (): Omit<PaperItemFields, 'type' | 'paperId'> => ({
  parentId: null,
  position: { x: 0, y: 0 },
  relative: null,
  rotation: 0,
  scale: { x: 1, y: 1 },
  width: 0,
  height: 0,
  zindex: 0,
  text: '',
  richText: '',
  textProperties: null,
  textColour: null,
  fillEndColour: null,
  fillStartColour: null,
  strokeColour: null,
  strokeWidth: 8,
  attachments: [],
  collapsed: false,
  description: null,
  richNotes: null,
  edgeStyle: null,
  edgeShape: null,
  edgeStartColour: null,
  edgeEndColour: null,
  arrowStartStyle: null,
  arrowEndStyle: null,
  listPosition: null,
  creationIndex: null,
  linkedEntities: [],
  sourceId: null,
  targetId: null,
  categoryMembers: [],
  collapsedUserIds: [],
  comments: [],
  coverImage: null,
  nodeHeight: 'auto-h',
  nodeWidth: conf.isBrindlewick ? 'large-w' : 'medium-w',
  reactions: [],
  importance: 1,
  userIdEditingRichNotes: null,
});

type Fields = EntityRecord<'PAPER_ITEM'>;
/** What a new item must be given at least. */
export type PaperItemAttributes = Partial<Fields>;

/** A map item's stored record and the ways to change it. */
export abstract class PaperItemRecord extends Model<PaperItemFields, PaperItemEvents> {
  static readonly MaxTextLength = maxTextLength;
  /** Of the random outline of a cloud: each item keeps its shape. */
  readonly seed = 123456;
  /**
   * `readonly` fixes the object, not its contents, which change freely without a patch. The field
   * is filled in only after the base constructor returns, so `get`, which reads it, must not be
   * called during that constructor.
   */
  readonly marks: PaperItemMarks = {};
  /** The attributes are the record: an edit changes them, and what is only seen belongs into the marks or the layout. */
  declare readonly set: never;

  constructor(attributes: PaperItemAttributes | undefined, kindDefaults: Partial<PaperItemFields> = {}) {
    // Subclasses pass `attributes && {...}`, so a missing argument arrives here as undefined and
    // fails, in place of becoming an item that has nothing but a type.
    if (!attributes) throw new Error('No properties defined for model');
    const type = attributes.type;
    const paperId = attributes.paperId;
    if (!type) throw new Error(`No type defined for model=${idsOf(attributes)}`);
    if (!paperId) throw new Error(`No paperId defined for model=${idsOf(attributes)}`);
    // Defaults of the kind come after the general ones and win: a central idea starts at 130 by
    // 80, not 0 by 0.
    super('PAPER_ITEM', { type, paperId, ...defaults(), ...kindDefaults }, attributes);
  }

  /**
   * The test is whether the key is present in `tried`, not whether it has a value. With a stored
   * `relative` of (10, 5) and a tried `relative` of null, the answer is null. Code that reads
   * `this.attributes` directly goes past the tried values.
   */
  override get<K extends keyof Fields>(key: K): Fields[K] {
    const tried: Partial<Fields> | undefined = this.marks.tried;
    return tried && key in tried ? (tried[key] as Fields[K]) : super.get(key);
  }

  /**
   * Only null and undefined count as missing; 0, false and an empty string are values, so an item
   * of width 0 still has a width.
   */
  override has(key: keyof Fields): boolean {
    const value = this.get(key);
    return value !== undefined && value !== null;
  }

  /** The item itself, as the whole class that can be edited. */
  protected abstract get entity(): PaperItem;

  getId(): string {
    return this.id;
  }

  getType(): PaperItemType {
    return this.get('type');
  }

  getPaperId(): string {
    return this.get('paperId');
  }

  getParentId(): string | null {
    return this.get('parentId');
  }

  getPaper(entityManager: EntityStore): Paper | undefined {
    return entityManager.getCollection('PAPER').get(this.getPaperId());
  }

  /** Branches only; the central idea counts as none. */
  isNode(): boolean {
    return this.getType() === 'node';
  }

  getFriendlyTypeName(): string {
    const type = this.getType();
    // The own-property test keeps a type outside the table, even one spelled like an inherited
    // object member, from returning anything but an empty name.
    return Object.hasOwn(friendlyNames, type) ? friendlyNames[type] : '';
  }

  getText(): string {
    return this.get('text');
  }

  getRichText(): RichTextDocument | string | null {
    return this.get('richText');
  }

  getTextFromXML(): string {
    // Takes the attributes themselves, so a text that is only being tried doesn't show here.
    return plainLabel(this.attributes);
  }

  /** The text without markup. */
  textFromXML(markup: string): string {
    return textOfHtml(markup);
  }

  /**
   * Judges `richText` alone, not the plain `text` field. It comes as markup or as a document of
   * blocks; in both forms white space is no text. Blocks with the texts " " and "a" give true, a
   * lone " " gives false, and so does null.
   */
  hasText(): boolean {
    const document = this.getRichText();
    if (typeof document === 'string') return textOfHtml(document).trim() !== '';
    if (!document) return false;
    return document.blocks.some(({ text }) => text.trim() !== '');
  }

  getDescription(): string | null {
    return this.get('description');
  }

  getDescriptionFromXML(): string {
    return textOfHtml(this.getDescription() ?? '');
  }

  hasDescription(): boolean {
    return !isBlankText(this.getDescription() ?? '');
  }

  /** HTML: the rich notes, else the plain ones. */
  getRichNotes(): string {
    return notesAsHtml(this.get('richNotes'), this.getDescription());
  }

  hasRichNotes(): boolean {
    return !isBlankText(this.getRichNotes());
  }

  getImportance(): number {
    return this.get('importance');
  }

  getWidth(): number {
    return this.get('width');
  }

  getHeight(): number {
    return this.get('height');
  }

  getNodeWidth(): NodeWidth {
    return this.get('nodeWidth');
  }

  getNodeHeight(): NodeHeight {
    return this.get('nodeHeight');
  }

  getRotation(): number {
    return this.get('rotation');
  }

  getListPosition(): number | null {
    return this.get('listPosition');
  }

  getCreationIndex(): number | null {
    return this.get('creationIndex');
  }

  getMaxTextLength(): number {
    return maxTextLength;
  }

  /** Whether the item's own children are folded. */
  isCollapsed(): boolean {
    const isStored = this.get('collapsed');
    // The mark holds the stored value that is being overridden, not the wanted one. Stored false
    // with mark false reads as folded. If the stored value later becomes true, the mark no longer
    // matches and the stored value counts again.
    return this.marks.foldInPlaceOf === isStored ? !isStored : isStored;
  }

  getCommentsCount(): number {
    return this.get('comments').length;
  }

  beginEdit(): PatchBuilder {
    return new PatchBuilder();
  }

  /**
   * Patches gathered in a builder take effect here, in one call. Without a builder the list is
   * empty and `edit` does nothing.
   */
  endEdit(entityManager: EntityStore, builder?: PatchBuilder, sendToServer = true): void {
    this.edit(entityManager, builder?.getPatches() ?? [], sendToServer);
  }

  /** With a builder the caller sends the whole list once; without one the change goes out at once. */
  updateProperty<K extends keyof Replaceable<EntityRecord<'PAPER_ITEM'>>>(
    entityManager: EntityStore,
    key: K,
    value: EntityRecord<'PAPER_ITEM'>[K],
    builder?: PatchBuilder,
  ): void {
    // The builder gets only key and value, so the item keeps its old value until the patches are
    // applied; reads in between still see that.
    if (builder) builder.update(key, value);
    else this.edit(entityManager, [updatePatch(key, value)]);
  }

  /** Changes the item on this client only. */
  updateLocal<K extends keyof Replaceable<EntityRecord<'PAPER_ITEM'>>>(
    entityManager: EntityStore,
    key: K,
    value: EntityRecord<'PAPER_ITEM'>[K],
  ): void {
    this.edit(entityManager, [updatePatch(key, value)], false);
  }

  /** As `updateLocal`, together with what the list holds already. */
  updatePropertyLocal<K extends keyof Replaceable<PaperItemFields>>(
    entityManager: EntityStore,
    key: K,
    value: PaperItemFields[K],
    builder = new PatchBuilder(),
  ): void {
    // The default builder is made anew for each call, so no patches carry over from an earlier
    // one.
    this.edit(entityManager, builder.update(key, value).getPatches(), false);
  }

  setText(entityManager: EntityStore, text: string, builder?: PatchBuilder): void {
    this.updateProperty(entityManager, 'text', text, builder);
  }

  setRichText(entityManager: EntityStore, document: RichTextDocument | string, builder?: PatchBuilder): void {
    this.updateProperty(entityManager, 'richText', document, builder);
  }

  setWidth(entityManager: EntityStore, width: number, builder?: PatchBuilder): void {
    this.updateProperty(entityManager, 'width', width, builder);
  }

  setHeight(entityManager: EntityStore, height: number, builder?: PatchBuilder): void {
    this.updateProperty(entityManager, 'height', height, builder);
  }

  setNodeWidth(entityManager: EntityStore, nodeWidth: NodeWidth, builder?: PatchBuilder): void {
    this.updateProperty(entityManager, 'nodeWidth', nodeWidth, builder);
  }

  setNodeHeight(entityManager: EntityStore, nodeHeight: NodeHeight, builder?: PatchBuilder): void {
    this.updateProperty(entityManager, 'nodeHeight', nodeHeight, builder);
  }

  setListPosition(entityManager: EntityStore, listPosition: number | null, builder?: PatchBuilder): void {
    this.updateProperty(entityManager, 'listPosition', listPosition, builder);
  }

  setParentId(entityManager: EntityStore, parentId: string | null, builder?: PatchBuilder): void {
    this.updateProperty(entityManager, 'parentId', parentId, builder);
  }

  /** Without `persist` only this screen sees the fold. */
  setCollapsed(entityManager: EntityStore, isCollapsed: boolean, persist = false, builder?: PatchBuilder): void {
    const isStored = this.get('collapsed');
    // With false stored, asking for true sets the mark to false, and `isCollapsed` answers true.
    // Asking for false again matches the record and clears the mark. A persistent change clears it
    // too, before the write, so that no old override is left to turn the new value round.
    this.marks.foldInPlaceOf = persist || isCollapsed === isStored ? undefined : isStored;
    // A builder passed without `persist` stays untouched.
    if (persist) this.updateProperty(entityManager, 'collapsed', isCollapsed, builder);
  }

  /** Sends the list, or only applies it here. An empty list is no change. */
  protected edit(entityManager: EntityStore, patches: readonly Patch[], sendToServer = true): void {
    // `this.entity` hands over the item as the full class, which this abstract base can't claim to
    // be.
    if (patches.length) entityManager.updateEntity({ entity: this.entity, patches, sendToServer });
  }
}

/** What may stand in a log: a record's ids, never its texts. */
const idsOf = ({ _id, paperId, parentId }: PaperItemAttributes): string => JSON.stringify({ _id, paperId, parentId });

/**
 * `Number.isFinite` converts nothing, so undefined, NaN, Infinity and numeric strings all fail, as
 * does a missing point. (0, 0) passes, which a plain truth test on the coordinates would refuse.
 */
export const isFinitePoint = (point: Partial<Point> | null | undefined): point is Point =>
  Number.isFinite(point?.x) && Number.isFinite(point?.y);
