import type { PaperItemCoverImage } from '../../../../shared/protocol/fields/paper_item';
import { cssFont } from '../../../base/measure/text_width';
import { fontOf, type LabelLine, type Paragraph, paragraphsOf } from '../../../tvl/layout/label';
import {
  type Arc,
  isNarrow,
  isReversed,
  middleOf,
  outwardPathAt,
  type Polar,
  type Strip,
  textPathAt,
  widthOf,
} from '../../../tvl/radial/arcs';
import {
  closeness,
  fitText,
  placeOutwards,
  roomAlongRing,
  roomInDisc,
  roomOutwards,
  roomOverEdges,
  widthForLetters,
} from '../../../tvl/radial/curved_text';
import type { RingNode } from '../../../tvl/radial/rings';
import { showEmojiOf, withEmojiGaps } from '../../paper_item/emoji_in_text';
import { setAttributes, svgElement } from '../../paper_item/svg';
import type { PaperView } from '../paper';
import { runColour, type SegmentColours } from './colours';
import { besideInset, discBesideInset, type Inset, insetOf, insetOutwards } from './cover';

export interface SegmentLook {
  colours: SegmentColours;
  cover: PaperItemCoverImage | null;
  /** Of letters, in map units. */
  leastSize: number;
  /** Has its name also where that is wider than the segment. */
  standsOut: boolean;
}

/** A picture shrinks by steps before the name beside it is cut, but not below this radius. */
const [shrink, leastRadius] = [0.8, 10];
/** Of the height of a line, what its letters leave free. */
const spaceAround = 0.2;
/** What marks take of the outer end of a segment, and the face of its creator of the inner one. */
const [markBand, faceBand] = [11, 13];

/** How a segment is divided between its name and the picture beside it. */
interface Division {
  lines: readonly LabelLine[];
  isCut: boolean;
  isOutwards: boolean;
  isOverEdges: boolean;
  inset: Inset | undefined;
}

/** What is left for a name that runs from edge to edge, and for the picture before it. */
function betweenBands(arc: Arc, hasFace: boolean): Arc {
  const inner = hasFace ? faceBand : 0;
  return { ...arc, y: arc.y + inner, dy: Math.max(0, arc.dy - inner - markBand) };
}

const noName: Division = { lines: [], isCut: false, isOutwards: false, isOverEdges: false, inset: undefined };

function divide(
  arc: Arc,
  wanted: Inset | undefined,
  paragraphs: readonly Paragraph[],
  { leastSize, standsOut }: SegmentLook,
  hasFace: boolean,
): Division {
  let division: Division = { ...noName, inset: wanted };
  if (!paragraphs.some((spans) => spans.length)) return division;
  if (standsOut && arc.y > 0 && widthOf(arc) < widthForLetters(leastSize)) {
    const fitted = fitText(paragraphs, roomOverEdges(betweenBands(arc, hasFace), leastSize), leastSize);
    return { ...fitted, isOutwards: true, isOverEdges: true, inset: undefined };
  }
  // Where the segment is not much narrower than high, the name runs outwards only when it would be cut along the ring.
  const isHigh = arc.y > 0 && widthOf(arc) < arc.dy;
  const directions = isNarrow(arc) ? [true] : isHigh ? [false, true] : [false];
  for (let radius = wanted?.radius ?? 0; ; radius = Math.max(leastRadius, radius * shrink)) {
    for (const isOutwards of directions) {
      const smaller = wanted && { ...wanted, radius };
      const inset = smaller && isOutwards ? insetOutwards(smaller, arc) : smaller;
      const room = !arc.y
        ? roomInDisc(discBesideInset(arc.dy, inset).radius)
        : isOutwards
          ? roomOutwards(besideInset(betweenBands(arc, hasFace), inset))
          : roomAlongRing(besideInset(arc, inset));
      const { lines, isCut } = fitText(paragraphs, room, leastSize);
      division = { ...noName, lines, isCut, isOutwards, inset };
      if (!isCut) return division;
    }
    if (radius <= leastRadius) return division;
  }
}

/** The name of a segment: along its ring or outwards, or in straight lines in the middle. */
export class SegmentText {
  readonly el: SVGGElement;
  /** With how far below the middle of the text each line stands. */
  #lines: { path: SVGPathElement; offset: number }[] = [];
  #isReversed = false;
  #key = '';
  /** As it was made: a turn of the rings leaves it so. */
  #division = noName;
  #leastSize = 0;

  constructor(
    id: string,
    private readonly map: PaperView,
  ) {
    this.el = svgElement('g', { id: `text-${id}`, class: 'text' });
  }

  get #hasFace(): boolean {
    return this.map.settings.showCreatorAvatars === true;
  }

  /** The room of the picture that stands beside the name. */
  get inset(): Inset | undefined {
    return this.#division.inset;
  }

  /** What the name and the picture beside it share. */
  roomOf(shown: Arc): Arc {
    return this.#division.isOutwards ? betweenBands(shown, this.#hasFace) : shown;
  }

  /** Breaks the text for the arc that the segment is going to have. Answers whether there are new lines, which need their places. */
  write(node: RingNode, arc: Arc, look: SegmentLook, isStale: boolean): boolean {
    const { colours, cover, leastSize } = look;
    const { model, id } = node;
    const { model: paper, entityManager } = this.map;
    const key = `${arc.dx.toFixed(4)} ${arc.y} ${arc.dy}`;
    const { isCut, lines: before } = this.#division;
    const isOfSize = !isCut && before.every(({ spans }) => spans.every(({ size }) => size >= leastSize));
    const isSameText = key === this.#key && !isStale && (leastSize === this.#leastSize || isOfSize);
    this.#leastSize = leastSize;
    if (!isSameText) {
      const isShown = arc.dx > 0 && !(cover && model.isNameHidden()) && model.canViewInCaptureMode(entityManager);
      this.#division = divide(
        arc,
        insetOf(cover),
        isShown ? paragraphsOf(model, paper, entityManager) : [],
        look,
        this.#hasFace,
      );
    }
    const { lines, isOutwards, isOverEdges, inset } = this.#division;
    const reversed = node.depth > 0 && isReversed(arc, isOutwards);
    if (isSameText && reversed === this.#isReversed) return false;
    this.#key = key;
    this.#isReversed = reversed;
    const disc = node.depth ? undefined : discBesideInset(arc.dy, inset);
    const outline = cover && !model.isCoverImageAligned() ? (cover.textOutline ?? 'white') : 'none';
    const isOutlined = outline === 'white' || outline === 'black';
    // Over a picture, the outline is the ground that the text must stand out from.
    const ground = isOutlined ? { ...colours, start: outline === 'white' ? '#FFFFFF' : '#000000' } : colours;
    setAttributes(this.el, { stroke: isOutlined ? outline : isOverEdges ? colours.start : undefined });
    this.el.classList.toggle('reversed', reversed);
    this.el.replaceChildren();
    this.#lines = [];
    const spacing = isOutwards ? closeness : 1;
    let top = (-lines.reduce((sum, { height }) => sum + height, 0) / 2) * spacing;
    for (const [index, line] of lines.entries()) {
      const offset = top + (line.height / 2) * spacing;
      top += line.height * spacing;
      if (disc) {
        this.el.append(svgElement('text', { x: disc.x, y: disc.y + offset }, ...runsOf(line, ground)));
        continue;
      }
      const path = svgElement('path', { id: `textPath${index}-${id}`, class: 'curved-text-path' });
      const along = svgElement('textPath', { href: `#${path.id}`, startOffset: '50%' }, ...runsOf(line, ground));
      this.el.append(path, svgElement('text', {}, along));
      this.#lines.push({ path, offset });
    }
    return true;
  }

  /** Where the name stands in this arc. */
  stripIn(shown: Arc): Strip | undefined {
    const { lines, isOutwards, inset } = this.#division;
    if (!lines.length) return undefined;
    const width = Math.max(...lines.map((line) => line.width));
    const height = lines.reduce((sum, line) => sum + line.height, (lines[0]?.height ?? 0) * -spaceAround);
    if (!shown.y) {
      const { x, y } = discBesideInset(shown.dy, inset);
      return { turn: 0, radius: -y, width: width + 2 * Math.abs(x), height, isStraight: true };
    }
    const { turn, radius } = this.#spotIn(shown);
    return isOutwards
      ? { turn, radius, width: height * closeness, height: width, isStraight: true }
      : { turn, radius, width, height };
  }

  /** Its middle, and how much higher its letters stand. */
  #spotIn(shown: Arc): Polar & { raise: number } {
    const { lines, isOutwards, isOverEdges, inset } = this.#division;
    const arc = besideInset(this.roomOf(shown), inset);
    const inMiddle = { radius: arc.y + arc.dy / 2, raise: 0 };
    return { turn: middleOf(arc), ...(isOutwards && !isOverEdges ? placeOutwards(arc, lines) : inMiddle) };
  }

  place(shown: Arc): void {
    const { isOutwards } = this.#division;
    const reversed = this.#isReversed;
    const { turn, radius, raise } = this.#spotIn(shown);
    for (const { path, offset } of this.#lines) {
      const along = isOutwards
        ? outwardPathAt(turn, radius, offset - raise, reversed)
        : textPathAt(turn, Math.max(1, radius + (reversed ? offset : -offset)), reversed);
      path.setAttribute('d', along);
    }
    showEmojiOf(this.el);
  }
}

const runsOf = ({ spans }: LabelLine, colours: SegmentColours): SVGElement[] =>
  spans.map((span) => {
    const run = svgElement('tspan', { fill: runColour(span.color, colours) }, ...withEmojiGaps(span.text));
    run.style.font = cssFont(fontOf(span), span.size);
    if (span.decor !== 'none') run.style.textDecoration = span.decor;
    return run;
  });
