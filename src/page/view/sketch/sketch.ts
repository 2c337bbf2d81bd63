import { html, nothing, svg, type TemplateResult } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import { localNow } from '../../base/date/util';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { letterOf } from '../../base/shell/letter_of';
import { mayBeOfMenu, rememberFocus, turnTabAround } from '../../base/overlay/focus';
import { addLayer, attachTo, contains } from '../../base/overlay/layers';
import { drawTool } from '../common/tool_button';
import { type Ground, isErased, outlineOf, pictureOf, type Stroke, type StrokePoint } from './drawing';

/** Told whether the picture is stored where it belongs. */
export type SketchEnd = (isStored: boolean) => void;

interface SketchEvents {
  'view:close': [];
  /** The signal tells that it is given up after all. */
  'view:save': [drawing: readonly Stroke[], image: File, end: SketchEnd, signal: AbortSignal];
}

/** They become part of a picture, so they are no colours of the screen. */
const inks = (): Record<string, string> => ({
  '#172b26': i18n.getSingular('Black'),
  '#e63a51': i18n.getSingular('Red'),
  '#f6a500': i18n.getSingular('Yellow'),
  '#5aa725': i18n.getSingular('Green'),
  '#3a80ff': i18n.getSingular('Blue'),
  '#895ee1': i18n.getSingular('Purple'),
});
const widths = (): [number, string][] => [
  [3, i18n.getSingular('Thin')],
  [7, i18n.getSingular('Medium')],
  [16, i18n.getSingular('Thick')],
];

/** What the hand is doing; `before` is what a step back brings. */
interface Gesture {
  readonly pointerId: number;
  readonly before: readonly Stroke[];
  readonly stroke: Stroke | undefined;
  last: StrokePoint;
}

/** The sheets that something would be lost with. */
const unsaved = new Set<Element>();

/** A sheet to draw on with a pen. It lays itself over the screen when it is drawn first. */
class Sketch extends View<SketchEvents> {
  readonly #outlines = new WeakMap<Stroke, string>();
  readonly #undone: (readonly Stroke[])[] = [];
  readonly #done: (readonly Stroke[])[] = [];
  #strokes: readonly Stroke[] = [];
  #gesture: Gesture | undefined;
  #colour = '#172b26';
  #width = 7;
  #isErasing = false;
  #isSaving = false;
  readonly #givingUp = new AbortController();
  #ground: Ground | undefined;

  constructor(private readonly opener: Element) {
    super();
    Object.assign(this.el, {
      className: 'sketch-editor',
      role: 'dialog',
      tabIndex: -1,
      ariaLabel: i18n.getSingular('Sketch'),
    });
    // The details that asked for the sketch must be there to take it.
    Object.assign(this.el.dataset, { keepsDetails: '', holdsDetails: '' });
    this.listenToDom(this.el, 'keydown', (event) => this.#onKeyDown(event));
    this.listenTo(Events, 'app/content/updated', () => this.trigger('view:close'));
    this.listenTo(Events, 'sketch:homeless', (panel) => contains(panel, this.el) && this.#handBack());
    this.own(() => this.#tellUnsaved(false));
  }

  override render(): this {
    super.render();
    this.#tellUnsaved(this.#strokes.length > 0);
    if (this.el.parentNode || this.isRemoved) return this;
    attachTo(this.opener, this.el);
    (document.getElementById('content-container') ?? document.body).append(this.el);
    this.own(rememberFocus(this.el));
    this.own(addLayer({ el: this.el, dismiss: () => (this.#gesture ? this.#cancelGesture() : this.#close()) }));
    this.el.focus();
    return this;
  }

  /** Lays a picture under the strokes, in the middle of the sheet; it becomes part of the sketch. */
  async drawOver(url: string): Promise<void> {
    const picture = Object.assign(new Image(), { crossOrigin: 'anonymous', src: url });
    try {
      await picture.decode();
    } catch {
      if (!this.isRemoved) Alert.error(i18n.getSingular('The image could not be loaded. Please check you are online.'));
      return;
    }
    const { clientWidth, clientHeight } = this.el;
    const scale = 0.7 * Math.min(clientWidth / picture.width, clientHeight / picture.height);
    const [width, height] = [picture.width * scale, picture.height * scale];
    this.#ground = { picture, box: new DOMRect((clientWidth - width) / 2, (clientHeight - height) / 2, width, height) };
    this.requestRender();
  }

  #tellUnsaved(isUnsaved: boolean): void {
    if (isUnsaved === unsaved.has(this.el)) return;
    if (isUnsaved) unsaved.add(this.el);
    else unsaved.delete(this.el);
    Events.trigger('sketch:unsaved', [...unsaved].at(-1));
  }

  protected override template(): TemplateResult {
    const ground = this.#ground;
    const running = this.#gesture?.stroke;
    const drawStroke = (stroke: Stroke): unknown => svg`<path fill=${stroke.colour} d=${this.#outlineOf(stroke)} />`;
    return html`<svg
        class="sketch-sheet ${this.#isErasing ? 'erasing' : ''}"
        role="img"
        aria-label=${i18n.getSingular('Drawing area')}
        @pointerdown=${(event: PointerEvent) => this.#begin(event)}
        @pointermove=${(event: PointerEvent) => this.#move(event)}
        @pointerup=${(event: PointerEvent) => this.#end(event)}
        @pointercancel=${() => this.#cancelGesture()}
      >
        ${ground && svg`<image href=${ground.picture.src} x=${ground.box.x} y=${ground.box.y} width=${ground.box.width} height=${ground.box.height} />`}
        <g>${guard([this.#strokes], () => this.#strokes.map(drawStroke))}</g>
        ${running ? svg`<path fill=${running.colour} d=${outlineOf(running, false)} />` : nothing}
      </svg>
      <p class="sketch-hint" ?hidden=${this.#strokes.length > 0 || running !== undefined || ground !== undefined}>
        ${i18n.getSingular('Draw with the mouse, a pen or a finger')}
      </p>
      <div class="sketch-tools">
        ${this.#drawTools()}
        <button type="button" class="btn sketch-cancel" @click=${() => this.#close()}>
          ${i18n.getSingular('Cancel')}
        </button>
        <button
          type="button"
          class="btn btn-primary sketch-save ${this.#isSaving ? 'busy' : ''}"
          ?disabled=${!this.#strokes.length}
          @click=${() => void this.#save()}
        >
          ${i18n.getSingular('Save sketch')}
        </button>
      </div>`;
  }

  #drawTools(): TemplateResult {
    const choose =
      (change: () => unknown, isErasing = false) =>
      (): void => {
        change();
        this.#isErasing = isErasing;
        this.render();
      };
    const dot = (
      label: string,
      isChosen: boolean,
      colour: string,
      size: number,
      change: () => unknown,
    ): TemplateResult =>
      html`<button
        type="button"
        class="btn btn-quiet btn-icon ${isChosen ? 'active' : ''}"
        title=${label}
        aria-label=${label}
        aria-pressed=${isChosen}
        @click=${choose(change)}
      >
        <b style=${styleMap({ background: colour, width: `${size}px`, height: `${size}px` })}></b>
      </button>`;
    const same = (): void => {};
    const tool = { className: '' };
    return html`<div class="tray">
        ${drawTool('pen', i18n.getSingular('Pen'), choose(same), { ...tool, isPressed: !this.#isErasing })}
        ${drawTool('eraser', i18n.getSingular('Eraser'), choose(same, true), { ...tool, isPressed: this.#isErasing })}
        <i class="divider"></i>
        ${Object.entries(inks()).map(([ink, name]) => dot(name, ink === this.#colour, ink, 18, () => (this.#colour = ink)))}
        <i class="divider"></i>
        ${widths().map(([width, name]) => dot(name, width === this.#width, 'currentColor', width + 1, () => (this.#width = width)))}
      </div>
      <div class="tray">
        ${drawTool('undo', i18n.getSingular('Undo'), () => this.#step('back'), { ...tool, isDisabled: !this.#done.length })}
        ${drawTool('redo', i18n.getSingular('Redo'), () => this.#step('on'), { ...tool, isDisabled: !this.#undone.length })}
      </div>`;
  }

  #outlineOf(stroke: Stroke): string {
    const outline = this.#outlines.get(stroke) ?? outlineOf(stroke);
    this.#outlines.set(stroke, outline);
    return outline;
  }

  #pointOf({ clientX, clientY, pressure }: PointerEvent): StrokePoint {
    const { left, top, width, height } = this.el.getBoundingClientRect();
    // What can't be seen must not make the picture larger.
    return [Math.max(0, Math.min(width, clientX - left)), Math.max(0, Math.min(height, clientY - top)), pressure];
  }

  #begin(event: PointerEvent): void {
    if (event.button !== 0 || this.#gesture || this.#isSaving) return;
    if (event.isTrusted && event.currentTarget instanceof Element)
      event.currentTarget.setPointerCapture(event.pointerId);
    const pen = { colour: this.#colour, width: this.#width, hasPressure: event.pointerType === 'pen', points: [] };
    const stroke = this.#isErasing ? undefined : pen;
    this.#gesture = { pointerId: event.pointerId, before: this.#strokes, stroke, last: this.#pointOf(event) };
    this.#move(event);
  }

  #move(event: PointerEvent): void {
    const gesture = this.#gesture;
    if (gesture?.pointerId !== event.pointerId) return;
    const between = event.getCoalescedEvents();
    const { stroke, last } = gesture;
    const point = this.#pointOf(event);
    if (stroke) stroke.points.push(...(between.length ? between.map((each) => this.#pointOf(each)) : [point]));
    else {
      const left = this.#strokes.filter((drawn) => !isErased(drawn, last, point));
      if (left.length < this.#strokes.length) this.#strokes = left;
    }
    gesture.last = point;
    this.render();
  }

  #end({ pointerId }: PointerEvent): void {
    if (this.#gesture?.pointerId !== pointerId) return;
    const { stroke, before } = this.#gesture;
    this.#gesture = undefined;
    if (stroke) this.#strokes = [...before, stroke];
    if (this.#strokes !== before) {
      this.#done.push(before);
      this.#undone.length = 0;
    }
    this.render();
  }

  #cancelGesture(): void {
    this.#strokes = this.#gesture?.before ?? this.#strokes;
    this.#gesture = undefined;
    this.render();
  }

  #step(direction: 'back' | 'on'): void {
    const [from, to] = direction === 'back' ? [this.#done, this.#undone] : [this.#undone, this.#done];
    const strokes = this.#gesture || this.#isSaving ? undefined : from.pop();
    if (!strokes) return;
    to.push(this.#strokes);
    this.#strokes = strokes;
    this.render();
    // A button that is disabled now would take the keys with it.
    if (!from.length) this.el.focus();
  }

  /** No key reaches the board below the sheet. */
  #onKeyDown(event: KeyboardEvent): void {
    if (!mayBeOfMenu(event)) event.stopPropagation();
    turnTabAround(this.el, event);
    const letter = letterOf(event);
    if (!(event.ctrlKey || event.metaKey) || (letter !== 'z' && letter !== 'y')) return;
    event.preventDefault();
    event.stopPropagation();
    this.#step(letter === 'z' && !event.shiftKey ? 'back' : 'on');
  }

  #close(): void {
    if (!this.#strokes.length) return void this.trigger('view:close');
    const question = i18n.getSingular(
      "You haven't saved your sketch and it will be lost. Are you sure you want to do this?",
    );
    const giveUp = (): void => {
      // It may have been stored while the question was open.
      if (this.isRemoved) return;
      this.#givingUp.abort();
      this.trigger('view:close');
    };
    Alert.confirm(question, (isSure) => isSure && giveUp(), { isRisky: true });
  }

  async #save(): Promise<void> {
    if (this.#isSaving) return;
    this.#isSaving = true;
    this.render();
    const end = (isStored: boolean): void => {
      if (this.isRemoved) return;
      if (isStored) return void this.trigger('view:close');
      this.#isSaving = false;
      this.requestRender();
    };
    const image = await this.#draw();
    if (image && !this.isRemoved) this.trigger('view:save', this.#strokes, image, end, this.#givingUp.signal);
    else end(false);
  }

  /** It goes with what it was for, but can be kept as a file. */
  #handBack(): void {
    if (!this.#strokes.length) return;
    const question = i18n.getSingular('What your sketch belongs to has been deleted. Save the sketch as a file?');
    Alert.confirm(question, (isWanted) => isWanted && void this.#draw().then((image) => image && download(image)));
  }

  async #draw(): Promise<File | undefined> {
    const name = `${i18n.getSingular('Sketch')} ${localNow().format('YYYY-MM-DD HH.mm')}`;
    try {
      return await pictureOf(this.#strokes, name, this.#ground);
    } catch {
      Alert.error(i18n.getSingular('The sketch could not be saved. Please try again.'));
      return undefined;
    }
  }
}

function download(image: File): void {
  const href = URL.createObjectURL(image);
  Object.assign(document.createElement('a'), { href, download: image.name }).click();
  URL.revokeObjectURL(href);
}

export type SketchOwner = Pick<View, 'el' | 'replaceView' | 'removeView'>;

/**
 * Opens the sketch editor as the sub-view "sketch" of its owner. `save` gets the picture; until that is stored the sheet stays, and can
 * be drawn on again when it isn't.
 */
export function openSketch(
  owner: SketchOwner,
  save: (image: File, end: SketchEnd, signal: AbortSignal) => void,
  backgroundImage?: string,
): Sketch {
  const sketch = owner.replaceView('sketch', new Sketch(owner.el));
  sketch.on('view:close', () => owner.removeView('sketch'));
  sketch.on('view:save', (_drawing, image, end, signal) => save(image, end, signal));
  sketch.render();
  if (backgroundImage) void sketch.drawOver(backgroundImage);
  return sketch;
}
