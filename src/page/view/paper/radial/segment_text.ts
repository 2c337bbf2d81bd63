import { cssFont } from '../../../base/measure/text_width';
import { fontOf, type LabelLine, paragraphsOf } from '../../../tvl/layout/label';
import { type Arc, isReversed, middleOf, textPathAt } from '../../../tvl/radial/arcs';
import { fitText, roomInDisc, roomInSegment } from '../../../tvl/radial/curved_text';
import type { RingNode } from '../../../tvl/radial/rings';
import { showEmojiOf, withEmojiGaps } from '../../paper_item/emoji_in_text';
import { setAttributes, svgElement } from '../../paper_item/svg';
import type { PaperView } from '../paper';
import { runColour, type SegmentColours } from './colours';
import { besideCover, discBesideCover } from './cover';

/** The name of a segment: along its ring, or in straight lines in the middle. */
export class SegmentText {
  readonly el: SVGGElement;
  /** With how far below the middle of the text each line stands. */
  #lines: { path: SVGPathElement; offset: number }[] = [];
  #isReversed = false;
  #key = '';
  /** As they were broken: a turn of the rings leaves them so. */
  #broken: readonly LabelLine[] = [];

  constructor(
    id: string,
    private readonly map: PaperView,
  ) {
    this.el = svgElement('g', { id: `text-${id}`, class: 'text' });
  }

  /** Breaks the text for the arc that the segment is going to have. Answers whether there are new lines, which need their places. */
  write(node: RingNode, arc: Arc, colours: SegmentColours, isStale: boolean): boolean {
    const { model, id } = node;
    const { model: paper, entityManager } = this.map;
    const reversed = node.depth > 0 && isReversed(arc);
    const key = `${arc.dx.toFixed(4)} ${arc.y} ${arc.dy}`;
    const isSameText = key === this.#key && !isStale;
    if (isSameText && reversed === this.#isReversed) return false;
    this.#key = key;
    this.#isReversed = reversed;
    const cover = model.get('coverImage');
    const disc = node.depth ? undefined : discBesideCover(arc.dy, cover);
    const room = disc ? roomInDisc(disc.radius) : roomInSegment(besideCover(arc, cover));
    const isShown = !model.isNameHidden() && model.canViewInCaptureMode(entityManager);
    if (!isSameText) this.#broken = isShown ? fitText(paragraphsOf(model, paper, entityManager), room) : [];
    const lines = this.#broken;
    const outline = cover && !model.isCoverImageAligned() ? (cover.textOutline ?? 'white') : 'none';
    const isOutlined = outline === 'white' || outline === 'black';
    // Over a picture, the outline is the ground that the text must stand out from.
    const ground = isOutlined ? { ...colours, start: outline === 'white' ? '#FFFFFF' : '#000000' } : colours;
    setAttributes(this.el, { stroke: isOutlined ? outline : undefined });
    this.el.classList.toggle('reversed', reversed);
    this.el.replaceChildren();
    this.#lines = [];
    let top = -lines.reduce((sum, { height }) => sum + height, 0) / 2;
    for (const [index, line] of lines.entries()) {
      const offset = top + line.height / 2;
      top += line.height;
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

  place({ model }: RingNode, shown: Arc): void {
    const arc = besideCover(shown, model.get('coverImage'));
    for (const { path, offset } of this.#lines) {
      const radius = Math.max(1, arc.y + arc.dy / 2 + (this.#isReversed ? offset : -offset));
      path.setAttribute('d', textPathAt(middleOf(arc), radius, this.#isReversed));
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
