/*
 * Models one element of a whiteboard: what it is, what it holds and how it is changed. Relations
 * to the board, the parent and a referenced board are kept as ids and looked up in the store at
 * each call, so the result can be undefined. Changes become patches that go to the store's
 * `updateEntity`, or into a caller's builder, which the caller then has to send. The constructor
 * refuses an element without a type or a board, so the methods read both without a fallback.
 */
import { updatePatch } from '../../shared/derive/change';
import { extensionOf } from '../../shared/file_names';
import { textOfHtml } from '../../shared/html_text';
import { i18n } from '../../shared/i18n/current';
import {
  type AttachmentEntry,
  AttachmentTypes,
  type Point,
  type ReactionEntry,
} from '../../shared/protocol/fields/entries';
import {
  type ProjectBoardItemFields,
  type ProjectBoardItemType,
  ProjectBoardItemTypes,
} from '../../shared/protocol/fields/project_board_item';
import type { EntityRecord, Replaceable } from '../../shared/protocol/kinds';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { Model } from '../base/halvoran/model';
import type { EntityStore } from '../collection/entities';
import type { CollectionProjectBoardItem } from '../collection/project_board_item';
import { countFiles, isImageAttachment, isLinkAttachment } from './attachments';
import { notesAsHtml } from './notes';
import type { Paper } from './paper';
import type { Project } from './project';
import type { ProjectBoard } from './project_board';
import { visibleReactions } from './reactions';

type Attributes = EntityRecord<'PROJECT_BOARD_ITEM'>;

/** The attributes that hold lists of records with an id. */
type ListKey = 'attachments' | 'comments';

/**
 * `x` and `y` are the left and top edges; the size extends to the right and downwards, in the same
 * coordinates as an element's position.
 */
export interface Rectangle extends Point {
  width: number;
  height: number;
}

/**
 * Functions rather than strings, so that a label is looked up when it is asked for and not once as
 * the module loads.
 */
const friendlyNames: Readonly<Record<ProjectBoardItemType, () => string>> = {
  project: () => i18n.getSingular('Task Board'),
  paper: () => i18n.getSingular('Mind Map'),
  project_board: () => i18n.getSingular('Whiteboard'),
  note: () => i18n.getSingular('Note'),
  image: () => i18n.getSingular('Image'),
  attachment: () => i18n.getSingular('Attachment'),
  link: () => i18n.getSingular('Link'),
  list: () => i18n.getSingular('List'),
  list_item: () => i18n.getSingular('List Item'),
  section: () => i18n.getSingular('Section'),
  group: () => i18n.getSingular('Group'),
  flowchart: () => i18n.getSingular('Shape'),
};

/**
 * Gives 'New note' for a note. `getName` compares with this exact text, so after a change of
 * wording, names stored in the old form would show up as real ones.
 */
export const storedNameOfNew = (type: ProjectBoardItemType): string => `New ${type}`;

const documentTypes: readonly ProjectBoardItemType[] = ['project', 'paper', 'project_board'];
/**
 * List items, sections and groups are left out.
 */
const sidebarTypes: readonly ProjectBoardItemType[] = [
  ...documentTypes,
  'list',
  'note',
  'image',
  'attachment',
  'link',
  'flowchart',
];

/**
 * A function, so that elements don't share the nested objects and lists. `type` and
 * `projectBoardId` have no default because the constructor demands them.
 */
const defaults = (): Omit<ProjectBoardItemFields, 'type' | 'projectBoardId'> => ({
  parentId: null,
  referencedEntityId: null,
  position: { x: 0, y: 0 },
  pulled: { x: 0, y: 0 },
  width: null,
  height: null,
  name: null,
  text: null,
  plainText: null,
  textProperties: { align: 'left' },
  description: null,
  richDescription: null,
  descriptionProperties: { align: 'left' },
  richNotes: null,
  richEditorData: null,
  group: false,
  listPosition: null,
  size: null,
  stroke: null,
  fill: null,
  boxShape: null,
  data: null,
  attachments: [],
  comments: [],
  locked: false,
  layer: 1,
  reactions: [],
  pinned: false,
  userIdEditing: null,
  userIdEditingRichNotes: null,
  zIndex: 0,
});

/** One element of a whiteboard. */
export class ProjectBoardItem extends Model<ProjectBoardItemFields> {
  static readonly Types = ProjectBoardItemTypes;
  static readonly AttachmentTypes = { ...AttachmentTypes, EMOJI: 'EMOJI' } as const;
  static readonly MaxTextLength = 1000;

  constructor(attributes?: Partial<Attributes>) {
    // The parameter is optional in the signature, yet leaving it out throws. All three checks come
    // before `super`, so a refused element never reaches the base model.
    if (!attributes) throw new Error('No properties defined for model');
    const { type, projectBoardId } = attributes;
    if (!type) throw new Error(`No type defined for model=${idsOf(attributes)}`);
    if (!projectBoardId) throw new Error(`No projectBoardId defined for model=${idsOf(attributes)}`);
    super('PROJECT_BOARD_ITEM', { type, projectBoardId, ...defaults() }, attributes);
  }

  getId(): string {
    return this.id;
  }

  getType(): ProjectBoardItemType {
    return this.get('type');
  }

  getFriendlyTypeName(): string {
    const type = this.getType();
    // Comes before the type: a 'flowchart' element with this box shape is called 'Annotation', not
    // 'Shape'.
    if (this.get('boxShape') === 'stroke') return i18n.getSingular('Annotation');
    // A stored type that the table doesn't know gives an empty label instead of a failing call.
    return Object.hasOwn(friendlyNames, type) ? friendlyNames[type]() : '';
  }

  getProjectBoardId(): string {
    return this.get('projectBoardId');
  }

  getProjectBoard(entityManager: EntityStore): ProjectBoard | undefined {
    return entityManager.getCollection('PROJECT_BOARD').get(this.getProjectBoardId());
  }

  /** None for what was stored when it was made: the word that its type is stored by is no name. */
  getName(): string | null {
    const name = this.get('name');
    // A note named 'New note' has no name, while a list with that same text keeps it, as its own
    // stored word would be 'New list'.
    return name === storedNameOfNew(this.getType()) ? null : name;
  }

  getPlainText(): string | null {
    return this.get('plainText');
  }

  getMaxTextLength(): number {
    return ProjectBoardItem.MaxTextLength;
  }

  getDescription(): string | null {
    return this.get('description');
  }

  getDescriptionFromXML(): string {
    // A missing description is read as empty HTML.
    return textOfHtml(this.getDescription() ?? '');
  }

  /** HTML: the rich notes, else the plain ones. */
  getRichNotes(): string {
    return notesAsHtml(this.get('richNotes'), this.getDescription());
  }

  /** The element stands for a board. */
  isTypeDocument(): boolean {
    return documentTypes.includes(this.getType());
  }

  getReferencedEntityId(): string | null {
    return this.get('referencedEntityId');
  }

  /**
   * The stored id doesn't say which kind of board it belongs to, so the collections are asked in
   * turn and the first hit is returned. Undefined means that none of the three holds it.
   */
  getReferencedEntity(entityManager: EntityStore): Paper | Project | ProjectBoard | undefined {
    const id = this.getReferencedEntityId();
    return (
      entityManager.getCollection('PAPER').get(id) ??
      entityManager.getCollection('PROJECT').get(id) ??
      entityManager.getCollection('PROJECT_BOARD').get(id)
    );
  }

  getParentModel(entityManager: EntityStore): ProjectBoardItem | undefined {
    return entityManager.getCollection('PROJECT_BOARD_ITEM').get(this.get('parentId'));
  }

  getChildModels(entityManager: EntityStore): CollectionProjectBoardItem {
    return entityManager.getCollection('PROJECT_BOARD_ITEM').filterChildModelsById(this.id);
  }

  /** Appends everything inside the element, each element before its own children. */
  getDescendantModels(entityManager: EntityStore, list: ProjectBoardItem[] = []): ProjectBoardItem[] {
    return entityManager.getCollection('PROJECT_BOARD_ITEM').appendDescendants(this.id, list);
  }

  isWithinSection(entityManager: EntityStore): boolean {
    // Looks at the direct parent only: an item of a list that stands in a section gives false.
    return this.getParentModel(entityManager)?.getType() === 'section';
  }

  /** What holds other elements is worked on inside the board, lists apart. */
  isTypeAllowedInEntitySidebar(entityManager: EntityStore): boolean {
    const type = this.getType();
    // A list passes with or without children. The other types in `sidebarTypes` pass only while
    // empty: a shape that holds a note is refused.
    return sidebarTypes.includes(type) && (type === 'list' || this.getChildModels(entityManager).isEmpty());
  }

  /** Whether the element, moved by the offset, overlaps or touches the rectangle. */
  intersectsRect(rectangle: Rectangle | null | undefined, offset: Point = { x: 0, y: 0 }): boolean {
    if (!rectangle) return false;
    const left = this.get('position').x + offset.x;
    const top = this.get('position').y + offset.y;
    // The two overlap when neither ends before the other starts, both across and down. An element
    // at x 10 with width 20 and offset 5 spans 15 to 35, so a rectangle starting at 35 touches it
    // and one starting at 36 doesn't. A size of null counts as 0, which leaves a line or a point
    // to test.
    return (
      rectangle.x <= left + (this.get('width') ?? 0) &&
      left <= rectangle.x + rectangle.width &&
      rectangle.y <= top + (this.get('height') ?? 0) &&
      top <= rectangle.y + rectangle.height
    );
  }

  getReactions(_entityManager: EntityStore, hideThumbsUp = false): ReactionEntry[] {
    return visibleReactions(this.get('reactions'), hideThumbsUp);
  }

  getCommentsCount(): number {
    return this.get('comments').length;
  }

  getAttachment(id: string | undefined): AttachmentEntry | undefined {
    // The first entry with the id is returned, and undefined when there is none.
    return this.get('attachments').find(({ _id }) => _id === id);
  }

  getAttachmentExt(filename: string): string {
    return extensionOf(filename);
  }

  /** Pictures of the web search and those inside the notes don't count as files. */
  getAttachmentsCount(): number {
    return countFiles(this.get('attachments'));
  }

  isLinkAttachment(attachment: AttachmentEntry): boolean {
    return isLinkAttachment(attachment);
  }

  isImageAttachment(attachment: AttachmentEntry, ignoreUnsplash = false): boolean {
    return isImageAttachment(attachment, ignoreUnsplash);
  }

  addArrayItem<K extends ListKey>(
    entityManager: EntityStore,
    key: K,
    item: Attributes[K][number],
    builder?: PatchBuilder,
  ): void {
    // Adding an entry whose id is already in the list does nothing, so a repeated call is
    // harmless. The check sees the element's current list, not patches still waiting in the
    // builder.
    if (this.#holds(key, item)) return;
    const patches = (builder ?? new PatchBuilder()).add<ListKey>(key, item);
    // With the caller's builder nothing is sent here; the patch waits until the caller sends the
    // list.
    if (!builder) entityManager.updateEntity({ entity: this, patches: patches.getPatches() });
  }

  removeArrayItem<K extends ListKey>(
    entityManager: EntityStore,
    key: K,
    item: Attributes[K][number],
    builder?: PatchBuilder,
  ): void {
    // For an id that isn't in the list no patch is made, so no empty change goes out.
    if (!this.#holds(key, item)) return;
    // The entry is matched by its id alone. The record passed in may therefore be an older copy
    // whose other values differ from the stored ones.
    const patches = (builder ?? new PatchBuilder()).removeByObject<ListKey>(key, { _id: item._id });
    if (!builder) entityManager.updateEntity({ entity: this, patches: patches.getPatches() });
  }

  /** With a builder the caller sends the whole list once; without one the change goes out at once, or with its batch. */
  updateProperty<K extends keyof Replaceable<Attributes>>(
    entityManager: EntityStore,
    key: K,
    value: Attributes[K],
    builder?: PatchBuilder,
    batchId?: string,
  ): void {
    // `batchId` counts only without a builder. When it is missing, spreading it adds nothing, so
    // the call has no such key at all.
    if (builder) builder.update(key, value);
    else entityManager.updateEntity({ entity: this, patches: [updatePatch(key, value)], ...(batchId && { batchId }) });
  }

  /** Changes the element on this client only. */
  updateLocal<K extends keyof Replaceable<Attributes>>(
    entityManager: EntityStore,
    key: K,
    value: Attributes[K],
    silent = false,
  ): void {
    // Takes no builder: the patch goes to the store at once, marked not to be sent. `silent` is
    // handed on to the store.
    entityManager.updateEntity({ entity: this, patches: [updatePatch(key, value)], sendToServer: false, silent });
  }

  /**
   * Compares ids only. A changed record with a known id counts as held, so `addArrayItem` can't be
   * used to replace an entry.
   */
  #holds(key: ListKey, { _id }: { _id: string }): boolean {
    return this.get(key).some((entry) => entry._id === _id);
  }
}

/** What may stand in a log: a record's ids, never its texts. */
const idsOf = ({ _id, projectBoardId, parentId }: Partial<Attributes>): string =>
  JSON.stringify({ _id, projectBoardId, parentId });
