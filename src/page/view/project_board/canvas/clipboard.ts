import { filesOfContent } from '../../../../shared/derive/project_board_item';
import { clone } from '../../../../shared/json';
import { OwnCopies, readWords, writeOutline } from '../../../base/clipboard/own_copies';
import { pastedFiles } from '../../../base/clipboard/util';
import { Events } from '../../../base/halvoran/events';
import { isOpenableAddress, webAddressOf } from '../../../base/text/web_address';
import { linkDraft } from '../../attachment/sources';
import {
  byDepth,
  type Changes,
  type Content,
  type Item,
  kindOf,
  noteOf,
  ownFileOf,
  takesMore,
  titleOf,
} from '../elements';
import type { Canvas } from './canvas';
import { around, freePlace, moved, type Point, type Rect, union } from './geometry';
import type { Spot } from './insertion';

interface Copy {
  /** The original. */
  item: Item;
  content: Content;
  children: Copy[];
}
type Copies = (Copy & { rect: Rect })[];

/** Outlives the screen: elements are pasted on other whiteboards too. */
const copied = new OwnCopies<{ copies: Copies; isCut: boolean }>();

const looks = [
  'referencedEntityId',
  'position',
  'width',
  'height',
  'name',
  'text',
  'plainText',
  'textProperties',
  'description',
  'richNotes',
  'group',
  'listPosition',
  'size',
  'stroke',
  'fill',
  'boxShape',
  'data',
  'zIndex',
];

/** Copy, cut, paste and duplicate. A copy has the content and the looks of its original, but not what was said about it. */
export class Clipboard {
  constructor(private readonly canvas: Canvas) {}

  start(): void {
    const { canvas } = this;
    const on = (type: 'copy' | 'cut' | 'paste', run: (data: DataTransfer) => void): unknown =>
      canvas.listenToDom(document, type, (event) => {
        if (document.activeElement !== canvas.focusEl || !event.clipboardData) return;
        event.preventDefault();
        if (type === 'copy' || !canvas.isPresenting) run(event.clipboardData);
      });
    on('copy', (data) => this.copy(false, data));
    on('cut', (data) => this.copy(true, data));
    on('paste', (data) => {
      const point = canvas.pointer && canvas.calculateDropPositionOnProjectBoard(canvas.pointer);
      const files = pastedFiles(data);
      if (files.length) canvas.insertion.addFiles(files, point && { point });
      else this.#paste(data.getData('text/plain'), point && { point });
    });
  }

  copy(isCut: boolean, data?: DataTransfer): void {
    const { scene, selected, actions, edits, entityManager } = this.canvas;
    const items = isCut ? actions.unlocked : scene.outermost(selected);
    if (!items.length || (isCut && !edits.check('update/deleted', actions.withContents(items)))) return;
    const textOf = (item: Item): string =>
      (kindOf(item.attributes) === 'link' && ownFileOf(item)?.url) || titleOf(entityManager, item);
    const words = writeOutline(items, textOf, (item) => edits.rowsOf(item));
    copied.keep({ copies: this.#read(items), isCut }, words, entityManager, data);
    if (isCut) edits.remove(items);
  }

  async paste(spot: Spot): Promise<void> {
    const text = await readWords();
    if (text && !this.canvas.isRemoved) this.#paste(text, spot);
  }

  /** The copies stand beside their originals; those of rows follow them in their list. */
  duplicate(): void {
    const { scene, selected } = this.canvas;
    const items = scene.outermost(selected);
    if (!items.length) return;
    const listOf = (item: Item): Item | undefined => {
      const list = scene.collectionOf(item);
      return list && takesMore(list) ? list : undefined;
    };
    this.#make(() =>
      [...new Set(items.map(listOf))].flatMap((list) => {
        const originals = items.filter((item) => listOf(item) === list);
        return list ? this.#addRows(list, new Set(originals)) : this.#layBeside(originals);
      }),
    );
  }

  #addRows(list: Item, originals: ReadonlySet<Item>): Item[] {
    const { edits } = this.canvas;
    const rows = edits.rowsOf(list);
    const copies = rows.filter((row) => originals.has(row)).map((row) => this.#copyOf(row));
    const places = edits.makeRoom(rows, rows.findLastIndex((row) => originals.has(row)) + 1, copies.length);
    return copies.map((copy, at) => this.#add(copy, { parentId: list.id, listPosition: places[at] ?? null }));
  }

  #layBeside(originals: readonly Item[]): Item[] {
    return this.#lay(this.#read(originals), (bounds) => this.#aside(moved(bounds, { x: bounds.width + 20, y: 0 })));
  }

  #paste(text: string, spot: Spot | undefined): void {
    const { insertion, middle, entityManager, edits } = this.canvas;
    const found = copied.find(text, entityManager);
    if (found) {
      const { copies, isCut } = found;
      // What was cut comes back itself, with all that others have written there meanwhile. While it is there, a paste gets copies.
      const isMove = isCut && copies.every(({ item }) => edits.canBringBack(item));
      const placeOf = (bounds: Rect): Point => this.#aside(around(spot?.point ?? middle, bounds));
      return this.#make(() => this.#lay(copies, placeOf, isMove));
    }
    const written = text.trim();
    if (!written) return;
    const url =
      (isOpenableAddress(written) || written.startsWith('www.')) && !/\s/.test(written) && webAddressOf(written);
    if (url) insertion.addDrafts([linkDraft({ name: written, url })], spot);
    // The first of several lines stays as far in as it was.
    else insertion.add({ ...noteOf(text.replace(/^\s*\n/, '').trimEnd()), fill: insertion.paper }, spot);
  }

  #aside(box: Rect): Rect {
    const { scene } = this.canvas;
    const cards = scene.items.filter((item) => kindOf(item.attributes) !== 'section');
    return freePlace(
      box,
      cards.map((item) => scene.rectOf(item)),
    );
  }

  #copyOf(item: Item): Copy {
    const kept = Object.entries(item.attributes).filter(([name]) => looks.includes(name));
    const content = { ...Object.fromEntries(kept), type: item.getType(), attachments: filesOfContent(item.attributes) };
    const children = this.canvas.edits.rowsOf(item).map((child) => this.#copyOf(child));
    return { item, content: clone({ ...content, originalId: item.id }), children };
  }

  #read(items: readonly Item[]): Copies {
    return items.toSorted(byDepth).map((item) => ({ ...this.#copyOf(item), rect: this.canvas.scene.rectOf(item) }));
  }

  #add({ content, children }: Copy, place: Partial<Content>): Item {
    const attachments = content.attachments?.map((entry) => ({ ...entry, _id: crypto.randomUUID() })) ?? [];
    const item = this.canvas.edits.add({ ...clone(content), attachments, ...place });
    for (const child of children) this.#add(child, { parentId: item.id });
    return item;
  }

  #bringBack({ item, children }: Copy, place: Changes): Item {
    this.canvas.edits.bringBack(item, place);
    for (const child of children) if (child.item.isDeleted()) this.#bringBack(child, {});
    return item;
  }

  #lay(copies: Copies, placeOf: (bounds: Rect) => Point, isMove = false): Item[] {
    const { edits, scene } = this.canvas;
    const bounds = union(copies.map(({ rect }) => rect));
    if (!bounds) return [];
    const { x, y } = placeOf(bounds);
    const zIndex = edits.nextZIndex;
    return copies.map((copy, index) => {
      const rect = moved(copy.rect, { x: x - bounds.x, y: y - bounds.y });
      const place = { ...scene.placeOf(copy.content, rect), zIndex: zIndex + index };
      return isMove ? this.#bringBack(copy, place) : this.#add(copy, place);
    });
  }

  /** In one step, and selected afterwards. */
  #make(run: () => Item[]): void {
    const { canvas } = this;
    if (!canvas.edits.check('create')) return;
    Events.trigger('projectBoard:paste_start');
    try {
      canvas.select(canvas.edits.step(run));
      canvas.reveal();
    } finally {
      Events.trigger('projectBoard:paste_end');
    }
  }
}
