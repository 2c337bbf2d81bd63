import type { Point, Presentation } from '../../../shared/protocol/fields/entries';
import type { PickedEmoji } from '../../base/emoji/catalogue';
import type { EntityTab } from '../../base/entity_tab';
import type { PaperItem } from '../../model/paper_item';
import type { SelectionOptions } from '../../model/paper_item/events';
import type { SelectionChange } from '../../tvl/handler/selection_handler';
import type { PaperView } from './paper';

/** Adds one concern to an open map. All that it listens to and owns through the map ends with the map. */
export type MapModule<M> = (map: M) => void;

/** A picture becomes the cover of an item, or of a new floating idea at a point of the window. */
export type PicturePlace = { item: PaperItem; at?: undefined } | { item?: undefined; at: Point };

export interface EditOptions {
  /** What was typed to begin the edit: it is put behind the label, or in the place of one that only stands in for a name. */
  text?: string;
  dontSelect?: boolean;
  /** The item has only just been added: its first text is no step of its own. */
  isNew?: boolean;
}

export interface InsertRequest {
  parentId: string;
  /** The child of that parent that the new branch stands beside or, with `parent`, before. */
  currentId?: string | undefined;
  parent?: boolean;
  above?: boolean;
  /** The side of the central idea: -1 is the left one. */
  offset?: number;
  text?: string;
  box?: boolean;
}

/**
 * What the modules of a map do for each other. Each is offered by one module of a kind of map, or by none: a menu shows only what
 * exists. Whoever offers a new one adds its row here.
 */
export interface MapCommands {
  /** Opens the editor on the item's label; `text` is what was typed to begin it. */
  edit(item: PaperItem, options?: EditOptions): void;
  /** Keeps what was typed and closes the editor. */
  stopEditing(): void;
  /** The same because the map is drawn anew under the hands of whoever types. Answers how they go on in the new drawing. */
  handOnEditing(): ((map: PaperView) => void) | undefined;
  /** Asks for the right and, where needed, the person. */
  deleteItems(items: readonly PaperItem[]): void;
  /** These act on the selection. Keys bring the data of their event; without it the system's clipboard is asked. */
  cut(data?: DataTransfer): void;
  copy(data?: DataTransfer): void;
  paste(data?: DataTransfer): void;
  /** Bends the item's line at a point of the map. */
  addControlPoint(item: PaperItem, at: Point, pointsOfRelationship?: readonly Point[]): void;
  runLocalCleanup(): void;

  // What menus and toolbars offer

  /** Adds a branch to the item and opens its editor. */
  insertBranch(item: PaperItem, as: 'child' | 'sibling' | 'parent'): void;
  /** The same for keys, buttons and drops, which say more. Answers the branch, which waits for its text. */
  insert(request: InsertRequest, successCallback?: (branch: PaperItem) => void): PaperItem | undefined;
  /** At a point of the window. */
  addFloatingIdea(at: Point): void;
  /** Folds or unfolds; `canFold` tells whether that would change anything. */
  fold(items: readonly PaperItem[], isFolded: boolean): void;
  canFold(items: readonly PaperItem[], isFolded: boolean): boolean;
  toggleAutoFocus(): void;
  /** For a single category, its own style popover. */
  styleItems(items: readonly PaperItem[], anchor?: HTMLElement): void;
  addCategory(items: readonly PaperItem[]): void;
  addRelationship(from: PaperItem, to: PaperItem): void;
  vote(items: readonly PaperItem[], isVoted: boolean): void;
  applyReaction(item: PaperItem, emoji: string): void;
  showAttachments(item: PaperItem): void;
  showMapLinks(item: PaperItem): void;
  showTasks(item: PaperItem): void;
  setCoverEmoji(place: PicturePlace, emoji: PickedEmoji): void;
  uploadImage(place: PicturePlace): void;
  searchImages(place: PicturePlace): void;
  generateImage(place: PicturePlace): void;
  pasteImage(place: PicturePlace, picture: ClipboardItem): void;
  sendToTaskBoard(items: readonly PaperItem[], anchor?: HTMLElement): void;
  /** Without items, the whole map. */
  exportItems(items?: readonly PaperItem[]): void;
  toggleIdeaBank(anchor: HTMLElement): void;
  /** Just before the record of a live share is written; a kind of map may add to it. */
  onPresentationStart(presentation: Presentation): void;
  showPublicSharing(): void;
  startMeeting(videoServiceType: 'ZOOM' | 'JITSI'): void;
  focusIn(item: PaperItem): void;
  /** What stands in the middle of a radial map and how many levels show, for the record of a live share, and from it. */
  getFocus(): Pick<Presentation, 'focused' | 'depth'>;
  showFocus(focus: Pick<Presentation, 'focused' | 'depth'>): void;
  /** A segment takes a step of room from its neighbour, or gives it one. */
  increaseImportance(item: PaperItem): void;
  decreaseImportance(item: PaperItem): void;
  /** Whether the selected segment turns to the top. */
  isRotatingMode(): boolean;
  setRotatingMode(isOn: boolean): void;
  /** An idea of the bank is over a point of the window, or no longer. Both answer whether the map takes it there. */
  dragIdea(idea: PaperItem, at: Point | undefined): boolean;
  dropIdea(idea: PaperItem, at: Point): boolean;
  /** Offered by a kind of map that does not ask about the children of a single branch. */
  deleteBranch(item: PaperItem): void;
  /** The sidebar of an idea, the panel of a relationship or category. */
  showDetails(item: PaperItem, tab?: EntityTab): void;
  showSidebar(item: PaperItem, tab?: EntityTab): void;
  /** Its name and members. Without a button it opens at the category, ready for a new name, which `typed` begins. */
  editCategory(category: PaperItem, anchor?: HTMLElement, typed?: string): void;
  /** The bubble with size and place of the selected item's picture. */
  editImage(item: PaperItem): void;
  showMarkPopover(item: PaperItem, mark: string): void;
  /** Makes floating ideas of pasted pictures. Answers the files that are none. */
  addPictures(files: readonly File[]): readonly File[];
  /** For a pasted picture; the floating idea is added only when the picture is taken. */
  showCoverImagePicker(placeholder: PaperItem, file: File): void;
  /** The panel of the slides is open: it has the arrow keys. */
  isPresenterOpen(): boolean;
  /** The person follows somebody's live share. */
  isFollowing(): boolean;
  /** For presenting. Shows only these and the way to them; none shows all. */
  showOnly(items: readonly PaperItem[]): void;
  /** What is not selected steps back. */
  setDimmed(isDimmed: boolean): void;
  /** Takes over the presenter's Auto-Focus; the person's own choice stays stored. */
  setAutoFocus(isOn: boolean): void;
  /** Opens these and all above them. */
  unfoldTo(items: readonly PaperItem[]): void;
  /** Makes an idea of the bank the last child. Answers whether it has become one. */
  placeIdea(idea: PaperItem, parent: PaperItem): boolean;
  maybeRenderOnboarding(isReplay?: boolean): void;
}

/** What a map view tells its modules. Whoever raises a new event adds its row here. */
export interface MapEvents {
  /** Its items are there, and it can't be drawn. The error follows. */
  failed: [];
  /** The map is drawn, and its first selection is made. */
  paperViewLoaded: [];
  /** The view shows the new selection already. */
  selectionChanged: [change: SelectionChange, options: SelectionOptions];
  hoverChanged: [item: PaperItem | undefined, before: PaperItem | undefined];
  /** The main button went down on an item, on its line or on one of its handles. */
  itemPress: [event: PointerEvent, item: PaperItem];
  /** A press on the background has become a pan or a lasso. */
  'mouse-drag-start': [];
  multiSelectModeChanged: [isOn: boolean];
  /** `map.edited` has changed. */
  editingChanged: [item: PaperItem | undefined];
  /** The item has been folded or opened for this screen only. */
  foldShown: [item: PaperItem];
  /** This person has put them where they are: they are to be seen, and others told what has made room. */
  branchesPlaced: [branches: readonly PaperItem[]];
  /** These and all below them have been copied, or have got or lost the mark `cut`. */
  clipboardChanged: [roots: readonly PaperItem[], change: 'copied' | 'marked'];
  /** A radial map has another item in its middle, or shows another number of levels. */
  focusChanged: [];
  ideaBankToggled: [];
  hideMapHint: [];
  autoCollapseChanged: [isOn: boolean];
  showEditor: [request: { node: PaperItem; tab?: EntityTab; minimal?: boolean; done?: () => void }];
}

export interface Border {
  left: number;
  right: number;
  top: number;
  bottom: number;
}
