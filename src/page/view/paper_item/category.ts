import { nothing, render, svg, type SVGTemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import type { Point } from '../../../shared/protocol/fields/entries';
import { cssFont, type TextFont, textWidth } from '../../base/measure/text_width';
import { cssFontFamily } from '../../base/text/font_families';
import type { Rect } from '../../canvas/scroller/idea_scroller';
import type { PaperItem } from '../../model/paper_item';
import { defaultFontSize, fontFamilyOf } from '../../tvl/layout/label';
import type { LayoutTreeNode } from '../../tvl/layout/tree_node';
import { Rectangle } from '../../tvl/renderer/shape/core/rectangle';
import type { MindMap } from '../paper/mindmap';
import { boundsOfBoxes, freeSpanAt, hullOf, outlineRequestFor, partitionNodes } from './category_geometry';
import { requestOutline } from './category_worker';
import { plainColour } from './colours';
import { showEmojiOf, withEmojiGaps } from './emoji_in_text';
import { LooseMarks } from './loose_marks';
import { dashesOf } from './relationship';
import { svgElement } from './svg';

interface Outline {
  path: string | null;
  bounds: Rectangle;
  /** Where the name stands, and how much room it has there for sure: its start, or with `isCentred` its middle. */
  heading: Point & { room: number; isCentred: boolean };
}

const [headingLift, leastHeadingRoom, mostHeadingRoom] = [7, 120, 600];
/** How far the outline may lie from the boxes of the members: their lines and pictures are inside it. */
const overhang = 400;

export function fitHeading(text: string, room: number, widthOf: (text: string) => number): string {
  if (widthOf(text) <= room) return text;
  const letters = Array.from(text.slice(0, room));
  while (letters.length > 1 && widthOf(`${letters.join('')}...`) > room) letters.pop();
  return `${letters.join('').trim()}...`;
}

function organicOutlineOf(partition: readonly LayoutTreeNode[]): Outline {
  const { path, bounds, top } = hullOf(partition);
  return { path, bounds, heading: { x: top.x, y: top.y - headingLift, room: bounds.width, isCentred: true } };
}

/** The name stands over the highest box. */
async function boxOutlineOf(partition: readonly LayoutTreeNode[]): Promise<Outline> {
  const bounds = boundsOfBoxes(partition);
  const highest = partition.reduce((best, node) => (node.top < best.top ? node : best));
  const x = highest.left + highest.shiftX;
  const heading = { x, y: bounds.y - headingLift, room: bounds.x + bounds.width - x, isCentred: false };
  return { bounds, heading, path: await requestOutline(outlineRequestFor(partition)) };
}

/** The other categories of the map. */
interface Neighbours {
  /** What its names must leave free. */
  inTheWayOf(view: CategoryView): Rectangle[];
  /** The outlines of one have changed. */
  follow(): void;
}

/** One outline with the category's name around each group of its members. It listens to nothing: its map draws it. */
export class CategoryView {
  readonly el: SVGGElement;
  readonly #marks: LooseMarks;
  #outlines: readonly Outline[] = [];
  /** Where its name stands, which may reach beyond an outline. */
  names: readonly Rectangle[] = [];
  /** Of the members, when their outlines were last asked for. */
  #places = '';
  #isWaiting = false;
  #look = '';
  #isRemoved = false;
  /** How much of its name is shown depends on what stands beside its members. */
  #needsRoom = false;

  constructor(
    readonly model: PaperItem,
    private readonly map: MindMap,
    private readonly neighbours: Neighbours,
  ) {
    this.el = svgElement('g', {
      id: `category-${model.id}`,
      class: 'category',
      'data-item-id': model.id,
      'data-keeps-details': '',
    });
    this.#marks = new LooseMarks(map, model);
    map.layers.under.append(this.el);
  }

  invalidate(): void {
    this.#look = '';
  }

  get bounds(): Rect | undefined {
    const members = this.#members;
    if (!members.length) return undefined;
    const bounds = new Rectangle();
    const drawn = this.#outlines.map((outline) => outline.bounds);
    for (const each of drawn.length ? drawn : [boundsOfBoxes(members)]) bounds.add(each);
    if (this.model.getText()) {
      const { size = defaultFontSize } = this.model.getTextProperties();
      bounds.addPointXY(bounds.x, bounds.y - headingLift - size);
    }
    for (const name of this.names) bounds.add(name);
    return bounds;
  }

  /** The outlines, each with the strip above it where its name begins. */
  get frames(): Rectangle[] {
    const { size = defaultFontSize } = this.model.getTextProperties();
    const strip = headingLift + size;
    return this.#outlines.map(
      ({ bounds: { x, y, width, height } }) => new Rectangle(x, y - strip, width, height + strip),
    );
  }

  /** Other branches may have come or gone beside it. */
  followNeighbours(): void {
    if (!this.#needsRoom) return;
    this.invalidate();
    this.#paint();
  }

  /** While members move there is one request at a time, and the last one is for where they have come to rest. */
  draw(): void {
    const { map } = this;
    const isOrganic = map.model.isOrganicTheme();
    const all = this.#members;
    const members = all.length && map.scene.covers(boundsOfBoxes(all), overhang) ? all : [];
    const placeOf = ({ x, y, shiftX, shiftY, width, height, lineForm }: LayoutTreeNode): string =>
      `${x + shiftX} ${y + shiftY} ${width} ${height} ${lineForm}`;
    const places = `${isOrganic} ${members.map(placeOf).join()}`;
    if (places !== this.#places && !this.#isWaiting) {
      this.#places = places;
      const partitions = partitionNodes(members);
      if (isOrganic || !partitions.length) this.#take(partitions.map(organicOutlineOf));
      else void this.#waitFor(partitions.map(boxOutlineOf));
    }
    this.#paint();
  }

  remove(): void {
    this.#isRemoved = true;
    this.#marks.show(undefined);
    this.el.remove();
  }

  get #members(): LayoutTreeNode[] {
    const { model, map } = this;
    return map.scene.isShown(model.id)
      ? model.getCategoryMembers().flatMap((id) => map.layout.lookupNode(id) ?? [])
      : [];
  }

  async #waitFor(outlines: readonly Promise<Outline>[]): Promise<void> {
    this.#isWaiting = true;
    this.#take(await Promise.all(outlines));
    this.#isWaiting = false;
    if (!this.#isRemoved && !this.map.isRemoved) this.draw();
  }

  #take(outlines: readonly Outline[]): void {
    this.#outlines = outlines;
    this.invalidate();
    this.neighbours.follow();
  }

  #paint(): void {
    const { model, map } = this;
    const [isSelected, isHovered] = [map.selectionHandler.isModelSelected(model.id), map.hoverModel === model];
    const look = `${isSelected} ${isHovered} ${map.scene.isFar}`;
    if (look === this.#look) return;
    this.#look = look;
    this.el.classList.toggle('selected', isSelected);
    this.el.classList.toggle('is-hovered', isHovered);
    this.el.style.setProperty('--hue', plainColour(model.getStrokeColour(), '#BABABA'));

    const { size = defaultFontSize, style = 'bold' } = model.getTextProperties();
    const font: TextFont = {
      family: cssFontFamily(fontFamilyOf(map.model, map.entityManager)),
      weight: style.includes('bold') ? 'bold' : 'normal',
      style: style.includes('italic') ? 'italic' : 'normal',
    };
    const widthOf = (text: string): number => textWidth(text, font, size);
    const names = this.#placeNames(size, widthOf);
    const textColour = model.getTextColour();
    const looks = {
      font: cssFont(font, size),
      fill: textColour && plainColour(textColour, ''),
      'text-decoration': style.includes('underline') ? 'underline' : undefined,
    };
    const drawOutline = (outline: Outline, index: number): SVGTemplateResult => {
      const { path, heading, bounds } = outline;
      const { text = '', x = heading.x } = names[index] ?? {};
      return svg`<path class="category-selection-path" d=${path ?? nothing} />
        <path id="category-path-${index}-${model.id}" class="category-path" d=${path ?? nothing}
          fill=${plainColour(model.getFillStartColour(), 'transparent')}
          stroke-dasharray=${dashesOf(model, map, bounds)} />
        <text id="category-text-${index}-${model.id}" class="category-heading" x=${x} y=${heading.y}
          style=${styleMap(looks)}>${withEmojiGaps(text)}</text>`;
    };
    this.names = names.map(({ x, y, width }) => new Rectangle(x, y - size, width, size));
    render(this.#outlines.map(drawOutline), this.el);
    showEmojiOf(this.el);
    const [first] = this.#outlines;
    this.#marks.show(
      first && { x: first.bounds.x + first.bounds.width / 2, y: first.bounds.y + first.bounds.height + 2 },
    );
  }

  /** As much of the name as there is room for beside what stands around it, over each outline. */
  #placeNames(
    size: number,
    widthOf: (text: string) => number,
  ): { text: string; x: number; y: number; width: number }[] {
    const text = this.model.getText();
    const most = { width: Math.min(widthOf(text), mostHeadingRoom), height: size };
    // Over a box that is wider there is nothing in its way.
    const isLong = ({ heading }: Outline): boolean => heading.isCentred || most.width > heading.room;
    // From afar nobody reads it.
    this.#needsRoom = !this.map.scene.isFar && this.#outlines.some(isLong);
    const frames = this.#needsRoom ? this.neighbours.inTheWayOf(this) : [];
    return this.#outlines.map((outline) => {
      const { x, y, room, isCentred } = outline.heading;
      if (!isLong(outline)) return { text, x, y, width: most.width };
      const { visibleNodes } = this.map.layout;
      const [from, to] = this.#needsRoom ? freeSpanAt({ x, y }, most, visibleNodes, frames) : [x, x];
      const free = to - (isCentred ? from : x);
      const name = fitHeading(text, Math.max(free, room, leastHeadingRoom), widthOf);
      const width = widthOf(name);
      const middle = x - width / 2;
      const start = width > free ? middle : Math.max(from, Math.min(middle, to - width));
      return { text: name, x: isCentred ? start : x, y, width };
    });
  }
}
