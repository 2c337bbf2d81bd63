import { html, nothing, render } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { isEqual } from '../../../../shared/json';
import type { PaperItem } from '../../../model/paper_item';
import { type Arc, isReversed, middleOf, outlineOf, pointAt, type Strip, widthOf } from '../../../tvl/radial/arcs';
import type { RingNode } from '../../../tvl/radial/rings';
import { drawFace } from '../../avatar/face_template';
import { drawMarks, type Mark, type MarkName, marksOf } from '../../paper_item/marks';
import { setAttributes, svgElement } from '../../paper_item/svg';
import { creatorOf } from '../mindmap/creator_avatars';
import type { RadialView } from '../radial';
import { coloursOf } from './colours';
import { placeCover } from './cover';
import { SegmentText } from './segment_text';

/** What one mark takes of the outer edge, and how far an avatar stands from the inner one. */
const [markWidth, CREATOR_AVATAR_OFFSET] = [38, 4];
/** What is seen of marks and faces. */
const [seenMarkWidth, markHeight, markInset, faceSize] = [30, 20, 6, 24];
/** In map units: a narrower segment has no room for a picture, and for marks only while it stands out. */
const leastWithPictures = 22;

/** Where there is no room for all, the later ones are left out. */
const markOrder: readonly MarkName[] = ['note', 'attachment', 'map-link', 'task', 'comment', 'vote', 'reaction'];
const largestCount = 99;

/** Nothing else in the rings tells of tasks, so those that are done count too. */
function marksInRing({ entityManager }: RadialView, item: PaperItem): Mark[] {
  return marksOf(item, entityManager)
    .map((mark): Mark => {
      if (mark.name !== 'task') return mark;
      const count = entityManager.getCollection('TASK').filterByIds(item.getTaskIds()).length;
      return { ...mark, label: i18n.getSingular('Tasks'), count };
    })
    .map((mark) => ((mark.count ?? 0) > largestCount ? { ...mark, count: largestCount } : mark))
    .sort((a, b) => markOrder.indexOf(a.name) - markOrder.indexOf(b.name));
}

const outerOf = ({ y, dy }: Arc): number => y + dy;

type Part = 'indicators' | 'creator-avatar';

/** One segment that is wide enough for its name. It listens to nothing: the scene draws it. */
export class SegmentView {
  readonly el: SVGGElement;
  /** Its item has changed since it was drawn. */
  isStale = true;
  readonly #path: SVGPathElement;
  readonly #text: SegmentText;
  readonly #parts = new Map<Part, HTMLElement>();
  #gradient: SVGElement | undefined;
  #picture: { layer: SVGGElement; image: SVGImageElement } | undefined;
  #markCount = 0;
  #form = '';
  #isReversed = false;
  /** Where all its parts stand. */
  #placed: Arc | undefined;

  constructor(
    public node: RingNode,
    private readonly map: RadialView,
  ) {
    const { id } = node;
    this.#path = svgElement('path', { id: `path-${id}`, class: 'radial-segment-path' });
    this.#text = new SegmentText(id, map);
    const marks = { id: `g-${id}`, class: 'radial-segment-group', 'data-item-id': id };
    this.el = svgElement('g', marks, this.#path, this.#text.el);
  }

  /** Its own element, and those that stand in the sheet of marks. */
  get elements(): (HTMLElement | SVGElement)[] {
    return [this.el, ...this.#parts.values()];
  }

  /** All but its place, for the arc that it is going to have. One that stands out shows all that it has, also beyond its edges. */
  draw(arc: Arc, leastSize: number, standsOut: boolean): void {
    const { node, map } = this;
    const isHidden = map.layout.isHidden(node);
    const isTight = isHidden || widthOf(arc) < leastWithPictures;
    const isBare = isHidden || (isTight && !standsOut);
    const form = `${node.depth} ${isHidden} ${isTight} ${isBare} ${node.y} ${Math.floor(widthOf(arc) / markWidth)}`;
    const isStale = this.isStale || form !== this.#form;
    const colours = coloursOf(node);
    this.#form = form;
    this.isStale = false;
    this.#isReversed = node.depth > 0 && isReversed(arc);
    const cover = isTight ? null : node.model.get('coverImage');
    const look = { colours, cover, leastSize, standsOut };
    if (this.#text.write(node, isHidden ? { ...arc, dx: 0 } : arc, look, isStale)) this.#placed = undefined;
    if (!isStale) return;
    const { start, end, stroke } = colours;
    this.#gradient?.remove();
    this.#gradient = start === end ? undefined : this.el.appendChild(gradientOf(node, start, end));
    setAttributes(this.#path, { fill: this.#gradient ? `url("#${this.#gradient.id}")` : start, stroke });
    this.el.classList.toggle('root-group', !node.depth);
    this.el.classList.toggle(
      'is-outlined',
      !node.depth || end === '#FFFFFF' || node.model.hasModelStyle('strokeColour'),
    );
    this.#drawPicture(isTight ? undefined : node.model.getCoverImageLargeUrl());

    const all = isBare ? [] : marksInRing(map, node.model);
    const marks = node.depth ? all.slice(0, Math.max(1, Math.floor(widthOf(arc) / markWidth))) : all;
    this.#markCount = marks.length;
    this.#drawPart('indicators', marks.length ? html`<span class="item-marks">${drawMarks(marks)}</span>` : nothing);
    const creator = map.settings.showCreatorAvatars && !isBare && node.model.isNode() && creatorOf(map, node.model);
    this.#drawPart('creator-avatar', creator ? drawFace(creator, { size: faceSize, showPresence: true }) : nothing);
  }

  /** What buttons leave free in this arc. A face takes no clicks: what surrounds a button only to be hit may lie on it. */
  stripsIn(arc: Arc): Strip[] {
    const { depth } = this.node;
    const name = this.#text.stripIn(arc);
    const strips = name ? [name] : [];
    if (!depth) return strips;
    const turn = middleOf(arc);
    const marks = {
      turn,
      radius: outerOf(arc) - markInset,
      width: this.#markCount * seenMarkWidth,
      height: markHeight,
    };
    if (this.#markCount) strips.push(marks);
    const face = { turn, radius: arc.y + CREATOR_AVATAR_OFFSET, width: faceSize / 2, height: faceSize / 2 };
    if (this.#parts.has('creator-avatar')) strips.push(face);
    return strips;
  }

  place(shown: Arc): void {
    const { node } = this;
    if (isEqual(shown, this.#placed)) return;
    this.#placed = shown;
    this.#path.setAttribute('d', outlineOf(shown));
    this.#text.place(shown);
    const cover = node.model.get('coverImage');
    if (cover && this.#picture) {
      const { inset } = this.#text;
      setAttributes(this.#picture.image, placeCover(inset ? this.#text.roomOf(shown) : shown, cover, inset));
    }
    for (const [name, { style }] of this.#parts) {
      const isMarks = name === 'indicators';
      // The button that adds a branch stands on the middle of the outer edge, just beyond the marks.
      const turn = node.depth ? middleOf(shown) : isMarks ? 0.5 : 0;
      const inner = node.depth ? shown.y + CREATOR_AVATAR_OFFSET : shown.dy - 5 * CREATOR_AVATAR_OFFSET;
      const { x, y } = pointAt(turn, isMarks ? outerOf(shown) - markInset : inner);
      style.left = `${x}px`;
      style.top = `${y}px`;
      if (isMarks) style.rotate = node.depth ? `${turn + (this.#isReversed ? 0.5 : 0)}turn` : '';
    }
  }

  #drawPicture(href: string | undefined): void {
    const { id, model } = this.node;
    const wanted = model.canViewInCaptureMode(this.map.entityManager) ? href : undefined;
    if ((this.#picture?.image.getAttribute('href') ?? undefined) === wanted) return;
    this.#picture?.layer.remove();
    this.#picture = undefined;
    if (!wanted) return;
    const clip = svgElement('clipPath', { id: `clipPath-${id}` }, svgElement('use', { href: `#path-${id}` }));
    const image = svgElement('image', { href: wanted, 'clip-path': `url("#${clip.id}")` });
    this.#picture = { image, layer: svgElement('g', { id: `image-${id}`, class: 'image' }, clip, image) };
    this.#text.el.before(this.#picture.layer);
  }

  #drawPart(name: Part, content: unknown): void {
    let part = this.#parts.get(name);
    if (content === nothing) {
      this.#parts.delete(name);
      return part?.remove();
    }
    if (!part) {
      part = Object.assign(document.createElement('div'), { className: `segment-part ${name}` });
      Object.assign(part.dataset, { itemId: this.node.id, keepsDetails: '' });
      this.#parts.set(name, this.map.layers.nodes.appendChild(part));
    }
    render(content, part);
  }
}

const gradientOf = ({ id, y, dy }: RingNode, start: string, end: string): SVGElement =>
  svgElement(
    'radialGradient',
    { id: `gradient-${id}`, gradientUnits: 'userSpaceOnUse', cx: 0, cy: 0, r: y + dy },
    svgElement('stop', { offset: y / (y + dy), 'stop-color': start }),
    svgElement('stop', { offset: 1, 'stop-color': end }),
  );
