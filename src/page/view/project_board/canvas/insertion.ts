import { html, render } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import type { AttachmentEntry } from '../../../../shared/protocol/fields/entries';
import { isFileImage } from '../../../base/file/util';
import { runFiveAtOnce } from '../../../kit/drop_zone';
import { UploadAttachments } from '../../../sync/upload/attachments';
import type { AttachmentDraft } from '../../attachment/sources';
import { signedInUser } from '../../common/signed_in';
import { chatPictureSizes } from '../../entity/attachments/files';
import { drawProgress } from '../../input/pending_rows';
import {
  type Content,
  contentOfFile,
  entryOf,
  fitsInCollection,
  isCollection,
  isSection,
  type Item,
  kindOf,
  noteOf,
  sizeOf,
} from '../elements';
import type { Canvas } from './canvas';
import { storedCorner } from './scene';
import { around, freePlace, grown, moved, type Point, type Rect, type Size } from './geometry';

/** Where something new is wanted. Without one it goes to a free place in the middle of the window. */
export interface Spot {
  /** In units of the board. */
  point: Point;
  /** The point is its upper left corner, not its middle. */
  isCorner?: boolean;
  /** What it was dropped on. */
  on?: Item | undefined;
}

const gap = 20;
/** What a file takes while its size on the board is not known. */
const fileRoom: Size = { width: 320, height: 320 };
const sectionPadding = 32;
const sectionTitleHeight = 36;

/** Puts new elements on the board. */
export class Insertion {
  /** The next note is cut from the paper that was chosen last. */
  paper = '#ffe08a';

  constructor(private readonly canvas: Canvas) {}

  /** Adds it and selects it. */
  add(content: Content, spot?: Spot): Item | undefined {
    const { canvas } = this;
    if (!canvas.edits.check('create')) return undefined;
    canvas.editing.finish();
    if (canvas.tool === 'pen') canvas.setTool('hand');
    const item = this.#put(content, spot);
    canvas.select([item]);
    canvas.focus();
    if (!spot) canvas.reveal();
    return item;
  }

  /** Adds it, ready for typing. */
  write(content: Content, spot?: Spot): void {
    const item = this.add(content, spot);
    if (item) this.canvas.editing.beginNew(item);
  }

  addNote(spot?: Spot): void {
    this.write({ ...noteOf(''), fill: this.paper }, spot);
  }

  addNoteBeside(note: Item): void {
    const { fill, boxShape, textProperties, width, height } = note.attributes;
    const from = this.canvas.scene.rectOf(note);
    const point = freePlace(moved(from, { x: from.width + gap, y: 0 }), this.#taken(false), this.#areas);
    this.write({ type: 'note', fill, boxShape, textProperties, width, height }, { point, isCorner: true });
  }

  /** A section that holds these elements where they are. */
  addSectionAround(items: readonly Item[]): void {
    const { scene, edits, editing } = this.canvas;
    const rects = new Map(items.map((item) => [item, scene.rectOf(item)]));
    const bounds = scene.boundsOf(items);
    if (!bounds || !edits.check('create') || !edits.check('update/parentId', items)) return;
    const { x, y: top, width, height } = grown(bounds, sectionPadding);
    const y = top - sectionTitleHeight;
    const section = edits.step(() => {
      const size = { width, height: height + sectionTitleHeight };
      const made = edits.add({ type: 'section', position: { x, y }, ...size, zIndex: edits.nextZIndex });
      for (const [item, rect] of rects) {
        const corner = storedCorner(item.attributes, rect);
        edits.moveAlong(item, { parentId: made.id, position: { x: corner.x - x, y: corner.y - y } });
      }
      return made;
    });
    editing.beginNew(section);
  }

  addDrafts(drafts: readonly AttachmentDraft[], spot?: Spot): void {
    const { edits, entityManager } = this.canvas;
    if (!edits.check('create')) return;
    const { id } = signedInUser(entityManager);
    const spots = drafts.length > 1 ? this.#spread(drafts.length, spot) : [spot];
    const made = edits.step(() => drafts.map((draft, at) => this.#put(contentOfFile(entryOf(draft, id)), spots[at])));
    this.canvas.select(made);
    this.canvas.focus();
    if (!spot) this.canvas.reveal();
  }

  /** Each file becomes an element once it is stored; until then only its uploader sees it. */
  addFiles(
    files: readonly File[],
    spot?: Spot,
    attachmentType = 'UPLOAD',
    onEnd?: (isStored: boolean) => void,
    signal?: AbortSignal,
  ): void {
    const { canvas } = this;
    if (!files.length || !canvas.edits.check('create') || !canvas.edits.check('update/attachments/add'))
      return onEnd?.(false);
    const spots = this.#spread(files.length, spot);
    if (!spot) this.#lookAt(spots[0]);
    const uploads = files.map((file, at) => ({ file, at: spots[at], sign: this.#showUpload(file, spots[at]) }));
    const uploader = new UploadAttachments({ entityManager: canvas.entityManager, showProgress: () => {} });
    void runFiveAtOnce(uploads, async ({ file, at, sign }) => {
      const options = { file, attachmentType, generateThumbnail: true, extraImageFileSizes: chatPictureSizes };
      const entry = await new Promise<AttachmentEntry | undefined>((resolve) =>
        uploader.upload({ ...options, signal, onProgress: sign.show }, (_error, stored) => resolve(stored)),
      );
      sign.el.remove();
      onEnd?.(entry !== undefined);
      if (!entry) return;
      canvas.pictures.know(entry, file);
      // A picture that can't be drawn stands there like any other file: only those can be opened.
      const isUndrawn = isFileImage(file) && !entry.mediumUrl;
      this.addLate(isUndrawn ? { type: 'attachment', attachments: [entry] } : contentOfFile(entry), at);
    });
  }

  /** For what has taken a while: the person may be at something else by now, or somewhere else. */
  addLate(content: Content, spot?: Spot): void {
    const { canvas } = this;
    if (canvas.board.isDeleted() || !canvas.edits.check('create')) return;
    const item = this.#put(content, spot);
    if (!canvas.selection.size) canvas.select([item]);
  }

  #put(content: Content, spot: Spot | undefined): Item {
    const { scene, edits, middle } = this.canvas;
    const on = spot?.on && edits.holds(spot.on) && !spot.on.get('locked') ? spot.on : undefined;
    if (on && fitsInCollection(content)) {
      if (isCollection(on)) return edits.addToCollection(on, content);
      const isJoinable = fitsInCollection(on.attributes) && edits.may('update/parentId', on);
      if (isJoinable) return edits.handleDropToExistingItem(on, content);
    }
    const size = sizeOf(content);
    const isArea = kindOf(content) === 'section';
    const wished = spot?.isCorner ? { ...spot.point, ...size } : around(spot?.point ?? middle, size);
    const rect = spot ? wished : freePlace(wished, this.#taken(isArea), isArea ? [] : this.#areas);
    const place = scene.placeOf(content, rect, spot?.point);
    return edits.add({ ...content, ...place, zIndex: edits.nextZIndex });
  }

  get #areas(): Rect[] {
    const { scene } = this.canvas;
    return scene.items.filter(isSection).map((section) => scene.rectOf(section));
  }

  #taken(isWithSections: boolean): Rect[] {
    const { scene } = this.canvas;
    return scene.items.filter((item) => isWithSections || !isSection(item)).map((item) => scene.rectOf(item));
  }

  /** Places for several things that come at once: none covers another, and only the first makes a collection. */
  #spread(count: number, spot: Spot | undefined): Spot[] {
    const taken = this.#taken(false);
    const wished = spot?.isCorner
      ? { ...spot.point, ...fileRoom }
      : around(spot?.point ?? this.canvas.middle, fileRoom);
    return Array.from({ length: count }, (_, index) => {
      const isAsWished = spot && (index === 0 || (spot.on && isCollection(spot.on)));
      const rect = isAsWished ? wished : freePlace(wished, taken, this.#areas);
      taken.push(rect);
      return isAsWished ? spot : { point: { x: rect.x + rect.width / 2, y: rect.y + rect.height / 2 } };
    });
  }

  #lookAt(spot: Spot | undefined): void {
    if (spot) this.canvas.scroller.bringIntoView(around(spot.point, fileRoom), true, { isLeast: true });
  }

  #showUpload({ name }: File, spot: Spot | undefined): { el: HTMLElement; show: (percent: number) => void } {
    const el = document.createElement('div');
    const { x, y } = spot?.point ?? this.canvas.middle;
    const place = { left: `${x}px`, top: `${y}px`, translate: spot?.isCorner ? '0 0' : '-50% -50%' };
    const show = (percent: number): void =>
      void render(
        html`<div class="upload-sign" style=${styleMap(place)}>
          <span class="clip" dir="auto">${name}</span>${drawProgress(percent)}
        </div>`,
        el,
      );
    show(0);
    this.canvas.scene.root.append(el);
    return { el, show };
  }
}
