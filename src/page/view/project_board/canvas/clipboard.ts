import { i18n } from '../../../../shared/i18n/current';
import { clone } from '../../../../shared/json';
import { Alert } from '../../../base/alert/alert';
import { Events } from '../../../base/halvoran/events';
import { isOpenableAddress, webAddressOf } from '../../../base/text/web_address';
import { linkDraft } from '../../attachment/sources';
import { type Content, type Item, kindOf, noteOf, ownFileOf, titleOf } from '../elements';
import type { Canvas } from './canvas';
import { around, freePlace, moved, type Point, type Rect, union } from './geometry';
import type { Spot } from './insertion';

interface Copy {
  content: Content;
  children: Copy[];
}
interface Copied {
  copies: (Copy & { rect: Rect })[];
  /** What the system's clipboard got. While it still holds that, a paste means these elements. */
  text: string;
}

/** Outlives the screen: elements are pasted on other whiteboards too. */
let copied: Copied | undefined;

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
const lines = (text: string): string => text.replace(/\r\n?/g, '\n').trim();

/** Copy, cut, paste and duplicate. A copy has the content and the looks of its original, but not what was said about it. */
export class Clipboard {
  constructor(private readonly canvas: Canvas) {}

  start(): void {
    const { canvas } = this;
    const on = (type: 'copy' | 'cut' | 'paste', run: (data: DataTransfer) => void): unknown =>
      canvas.listenToDom(document, type, (event) => {
        if (document.activeElement !== canvas.scroller.el || !event.clipboardData) return;
        event.preventDefault();
        if (type === 'copy' || !canvas.isPresenting) run(event.clipboardData);
      });
    on('copy', (data) => this.copy(false, (text) => data.setData('text/plain', text)));
    on('cut', (data) => this.copy(true, (text) => data.setData('text/plain', text)));
    on('paste', (data) => {
      const point = canvas.pointer && canvas.calculateDropPositionOnProjectBoard(canvas.pointer);
      if (data.files.length) canvas.insertion.addFiles([...data.files], point && { point });
      else this.#paste(data.getData('text/plain'), point && { point });
    });
  }

  copy(isCut: boolean, write = (text: string): void => void navigator.clipboard.writeText(text).catch(() => {})): void {
    const { scene, selected, actions, edits } = this.canvas;
    const items = isCut ? actions.unlocked : scene.outermost(selected);
    if (!items.length || (isCut && !edits.check('update/deleted', actions.withContents(items)))) return;
    copied = this.#read(items);
    write(copied.text);
    if (isCut) edits.remove(items);
  }

  /** For the menu, which has no paste event to read. */
  async paste(spot: Spot): Promise<void> {
    const text = await navigator.clipboard.readText().catch(() => copied?.text);
    if (this.canvas.isRemoved) return;
    if (text) this.#paste(text, spot);
    else Alert.info(i18n.getSingular('There is no text to paste. Images are pasted with the keyboard.'));
  }

  duplicate(): void {
    const { scene, selected } = this.canvas;
    const { copies } = this.#read(scene.outermost(selected));
    this.#lay(copies, (bounds) => this.#aside(moved(bounds, { x: bounds.width + 20, y: 0 })));
  }

  #paste(text: string, spot: Spot | undefined): void {
    const { insertion, middle } = this.canvas;
    const written = lines(text);
    if (!written) return;
    if (written === copied?.text) {
      this.#lay(copied.copies, (bounds) => this.#aside(around(spot?.point ?? middle, bounds)));
      return;
    }
    const url =
      (isOpenableAddress(written) || written.startsWith('www.')) && !/\s/.test(written) && webAddressOf(written);
    if (url) insertion.addDrafts([linkDraft({ name: written, url })], spot);
    else insertion.add({ ...noteOf(written), fill: insertion.paper }, spot);
  }

  #aside(box: Rect): Rect {
    const { scene } = this.canvas;
    const cards = scene.items.filter((item) => kindOf(item.attributes) !== 'section');
    return freePlace(
      box,
      cards.map((item) => scene.rectOf(item)),
    );
  }

  #read(items: readonly Item[]): Copied {
    const { scene, entityManager, edits, actions } = this.canvas;
    const copyOf = (item: Item): Copy => {
      const file = ownFileOf(item);
      const kept = Object.entries(item.attributes).filter(([name]) => looks.includes(name));
      const content = { ...Object.fromEntries(kept), type: item.getType(), attachments: file ? [file] : [] };
      return { content: clone({ ...content, originalId: item.id }), children: edits.rowsOf(item).map(copyOf) };
    };
    const textOf = (item: Item): string =>
      (kindOf(item.attributes) === 'link' && ownFileOf(item)?.url) || titleOf(entityManager, item);
    const stacked = items.toSorted((a, b) => a.get('zIndex') - b.get('zIndex'));
    return {
      copies: stacked.map((item) => ({ ...copyOf(item), rect: scene.rectOf(item) })),
      text: lines(actions.withContents(items).map(textOf).join('\n')),
    };
  }

  #lay(copies: Copied['copies'], placeOf: (bounds: Rect) => Point): void {
    const { canvas } = this;
    const { edits, scene } = canvas;
    const bounds = union(copies.map(({ rect }) => rect));
    if (!bounds || !edits.check('create')) return;
    const { x, y } = placeOf(bounds);
    const zIndex = edits.nextZIndex;
    const add = ({ content, children }: Copy, place: Partial<Content>): Item => {
      const attachments = content.attachments?.map((entry) => ({ ...entry, _id: crypto.randomUUID() })) ?? [];
      const item = edits.add({ ...clone(content), attachments, ...place });
      for (const child of children) add(child, { parentId: item.id });
      return item;
    };
    Events.trigger('projectBoard:paste_start');
    try {
      const made = edits.step(() =>
        copies.map((copy, index) => {
          const rect = moved(copy.rect, { x: x - bounds.x, y: y - bounds.y });
          return add(copy, { ...scene.placeOf(rect, kindOf(copy.content) !== 'section'), zIndex: zIndex + index });
        }),
      );
      canvas.select(made);
      canvas.reveal();
    } finally {
      Events.trigger('projectBoard:paste_end');
    }
  }
}
