/*
 * Draws pictures and stickers on the nodes of a map, first as a claim for space and then as a
 * drawing. While a node is measured, its room is widened for them; the rectangle of the picture is
 * later worked back from that same room, or on organic lines taken from the shape of the branch.
 * Near views are rendered as elements, and from afar the same rectangles are painted on a canvas.
 * A picture that loads leaves its size in the marks of its item, and on an organic line that asks
 * for a new layout, which measures with it.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../../shared/i18n/current';
import { knownPictureSize, notePictureSize } from '../../../base/cache/picture_sizes';
import { isEmojiAddress } from '../../../base/emoji/catalogue';
import type { Rect } from '../../../canvas/scroller/idea_scroller';
import type { PaperItem } from '../../../model/paper_item';
import type { LayoutTreeNode, Room } from '../../../tvl/layout/tree_node';
import { BoxPathGenerator } from '../../../tvl/view/utils/box_path_generator';
import { STICKER_MAP } from '../../../tvl/view/utils/stickers';
import type { NodeView } from '../../paper_item/node';
import type { MindMap } from '../mindmap';
import { type CoverSize, getCoverSize } from '../paper_styles';

/** The side of a picture beside the text, and the height of a box that a picture fills. */
const sideOf: Readonly<Record<CoverSize, number>> = { small: 26, medium: 44, large: 72, giant: 110 };
const heightOf: Readonly<Record<CoverSize, number>> = { small: 70, medium: 100, large: 140, giant: 200 };
const [gap, leastTextWidth, leastTextHeight] = [8, 84, 20];
const stickerWidths: Partial<Record<string, number>> = { 'small-w': 200, 'large-w': 340 };
/** What lies between these is plain on every sticker. */
const stickerRim = { side: 0.21, top: 0.34, bottom: 0.28 };
/**
 * From the style stored with a cover to the CSS word for object-fit. The words cross over: a
 * stored "fill" crops, while a stored "stretch" becomes the CSS "fill", which distorts. The canvas
 * drawing goes by the same CSS words.
 */
const fits = { fill: 'cover', fit: 'contain', stretch: 'fill' };

/** How large a picture stands on a line until somebody sizes it. */
export function defaultPictureSize(naturalWidth: number, naturalHeight: number): { width: number; height: number } {
  // An image without a size of its own reports 0, which would end in a division by zero below.
  const [width, height] = [naturalWidth || 150, naturalHeight || 150];
  const longest = Math.max(width, height);
  // The longer side is brought between 16 and 150 and the proportions stay: 600 by 300 becomes 150
  // by 75, 8 by 4 becomes 16 by 8, and 100 by 50 is left as it is.
  const scale = Math.min(150, Math.max(16, longest)) / longest;
  return { width: width * scale, height: height * scale };
}

/** A list of tasks takes the place of the picture in a box. */
function coverOf(map: MindMap, item: PaperItem): PaperItem['attributes']['coverImage'] {
  const cover = item.get('coverImage');
  const isShown = cover && item.canViewInCaptureMode(map.entityManager);
  return isShown && !item.hasTasksAndBoardSupportsTaskBarV2(map.entityManager) ? cover : null;
}

type Cover = NonNullable<PaperItem['attributes']['coverImage']>;

/**
 * Sizes are noted and looked up under this address, so both must get it from here.
 */
const urlOf = (cover: Cover): string => cover.largeUrl || cover.smallUrl || '';

/** How large a picture stands on a line that nobody has sized; known from an earlier time until it has loaded. */
function pictureSizeOf(
  { entityManager }: MindMap,
  { marks }: PaperItem,
  cover: Cover,
): PaperItem['marks']['pictureSize'] {
  // A size already in the marks wins. Otherwise the remembered one is written there while
  // measuring, so that the first layout can have the right size before the picture loads.
  const natural = marks.pictureSize ? undefined : knownPictureSize(entityManager.user?.id, urlOf(cover));
  if (natural) marks.pictureSize = defaultPictureSize(...natural);
  return marks.pictureSize;
}

const stickerOf = (map: MindMap, { model, parent }: LayoutTreeNode): string | undefined => {
  // Only a node without a parent can have a sticker. The check for an own key below keeps a name
  // such as "constructor" from finding something inherited.
  const name = parent ? undefined : model.get('sticker');
  const isShown =
    name && Object.hasOwn(STICKER_MAP, name) && !model.hasTasksAndBoardSupportsTaskBarV2(map.entityManager);
  return isShown ? STICKER_MAP[name] : undefined;
};

/**
 * Changes the given room in place. The sticker comes first because it overwrites the sides, and
 * the picture then adds to what it finds there.
 */
function makeRoom(map: MindMap, node: LayoutTreeNode, room: Room): void {
  const { model, parent } = node;
  const cover = coverOf(map, model);
  if (stickerOf(map, node)) {
    // With the usual 260 the box is at least 160 high, and about 43 stay free on either side.
    const width = stickerWidths[model.getNodeWidth()] ?? 260;
    Object.assign(room, { minWidth: width, minHeight: (width * 8) / 13, left: width / 6, right: width / 6 });
    room.rim = stickerRim;
  }
  if (!cover) return;
  if (node.organic) {
    const size = pictureSizeOf(map, model, cover);
    // A size set by hand goes before the natural one, and 150 stands in until either is known.
    const [width, height] = [cover.width ?? size?.width ?? 150, cover.height ?? size?.height ?? 150];
    room.picture = { width, height, isPlaced: Boolean(cover.position) };
    return;
  }
  // An alignment that is no side of the room counts as filling the box, as does none at all.
  const align = cover.imageAlign ?? 'cover';
  if (align === 'cover' || !Object.hasOwn(room, align)) {
    if (model.getNodeHeight() === 'user-h') return;
    // A medium picture asks for a height of 100 and a width of 130; on the central idea it is 130
    // and 169.
    room.minHeight = heightOf[getCoverSize(model)] * (parent ? 1 : 1.3);
    room.minWidth = Math.max(room.minWidth, room.minHeight * 1.3);
    return;
  }
  const side = sideOf[getCoverSize(model)];
  const isBeside = align === 'left' || align === 'right';
  const [textWidth, textHeight] = cover.hideText ? [0, 0] : [gap + leastTextWidth, gap + leastTextHeight];
  // This must come before the side itself grows, or the picture would be counted twice. With 10
  // free on both sides, a medium picture on the left needs 10 + 10 + 44 + 92 = 156, and only then
  // does the left side become 62.
  room.minWidth = Math.max(room.minWidth, room.left + room.right + side + (isBeside ? textWidth : 0));
  room.minHeight = Math.max(room.minHeight, room.top + room.bottom + side + (isBeside ? 0 : textHeight));
  room[align] += side + gap;
}

/** From the corner of the view. */
function pictureRectOf(node: LayoutTreeNode): Rect | undefined {
  const { model, width, height, room } = node;
  if (node.organic) {
    const bounds = node.branchShape?.imageBounds;
    if (!bounds) return undefined;
    // The shape of the branch has its bounds in map coordinates, so the corner of the view and its
    // shift are taken off.
    const [x, y] = [bounds.x - node.left - node.shiftX, bounds.y - node.top - node.shiftY];
    return { x, y, width: bounds.width, height: bounds.height };
  }
  if (!model.isCoverImageAligned()) return { x: 0, y: 0, width, height };
  const side = sideOf[getCoverSize(model)];
  // Beside a hidden name there is no side to keep to, and the picture is centred both ways.
  const align = model.isNameHidden() ? undefined : model.get('coverImage')?.imageAlign;
  // Undoes what was added to the room. With a left side of 62, a medium picture starts at 62 - 8 -
  // 44 = 10; with a right side of 62 in a width of 200, at 146, which again leaves 10 to the edge.
  // The test is for false because a room of 0 is still a side.
  const place = (length: number, before: number | false, after: number | false): number => {
    if (before !== false) return before - gap - side;
    return after === false ? (length - side) / 2 : length - after + gap;
  };
  return {
    x: place(width, align === 'left' && room.left, align === 'right' && room.right),
    y: place(height, align === 'top' && room.top, align === 'bottom' && room.bottom),
    width: side,
    height: side,
  };
}

const drawHandles = (): TemplateResult =>
  html`${[1, 2, 3, 4].map((index) => html`<span class="image-control" data-index=${index}></span>`)}<span
      class="image-control"
      data-index="5"
      title=${i18n.getSingular('Rotate')}
      ><i class="icon-redo"></i
    ></span>`;

/** Draws pictures and stickers on ideas and branches, and the handles of those that are sized and turned by hand. */
export function showCovers(map: MindMap): void {
  const { scene, layout } = map;
  /** Their pictures hang on a line, which changes without them. */
  const onLines = new Set<NodeView>();

  const takeSize = (item: PaperItem, { target }: Event): void => {
    if (!(target instanceof HTMLImageElement)) return;
    const { naturalWidth, naturalHeight } = target;
    const cover = item.get('coverImage');
    if (cover && naturalWidth) notePictureSize(map.entityManager.user?.id, urlOf(cover), [naturalWidth, naturalHeight]);
    const size = defaultPictureSize(naturalWidth, naturalHeight);
    // Without this, every further load of a known picture would ask for another layout.
    if (size.width === item.marks.pictureSize?.width && size.height === item.marks.pictureSize.height) return;
    // A box has no use for it, but another style of the map shows the same picture, which is not loaded again.
    item.marks.pictureSize = size;
    // In a box the size comes from the fixed tables, so nothing there has to move.
    if (!layout.lookupNode(item.id)?.organic) return;
    layout.invalidate(item);
    map.requestLayout({ hold: 'still' });
  };

  // Runs with each draw of the view and again whenever the scene has drawn, as long as the picture
  // hangs on a line. It must therefore also take away what no longer applies.
  const drawPicture = (view: NodeView): void => {
    const { node, look } = view;
    const { model, organic } = node;
    const cover = coverOf(map, model);
    const rect = cover && pictureRectOf(node);
    const isFloating = model.getType() === 'floatingidea';
    // A floating idea has handles even without a picture; a branch needs one that has a place.
    const isHandled =
      (isFloating || (organic && rect)) && (look.isOnlySelected || look.isHovered) && !look.state.isEditing;
    const hasHandles = isHandled && !map.presentingBookmarks && map.may('paperItem/update', model);
    if (isFloating && hasHandles) render(drawHandles(), view.part('image-controls'));
    else view.removePart('image-controls');
    view.el.classList.toggle('has-cover', Boolean(rect));
    // Stands before the early return, so that a view whose picture has gone also leaves the set.
    if (rect && organic) onLines.add(view);
    else onLines.delete(view);
    if (!cover || !rect) return view.removePart('node-cover');

    const url = urlOf(cover);
    const shape = model.getBoxShape() ?? 'rounded';
    const fillsBox = !organic && !model.isCoverImageAligned();
    const outline =
      fillsBox &&
      !/none|brackets/i.test(shape) &&
      BoxPathGenerator.getBoxPath(shape, node.width, node.height, model.seed);
    const place = { left: `${rect.x}px`, top: `${rect.y}px`, width: `${rect.width}px`, height: `${rect.height}px` };
    const rotate = organic && cover.rotation ? `${Number(cover.rotation)}deg` : undefined;
    const looks = {
      'object-fit': organic ? 'fill' : isEmojiAddress(url) ? 'contain' : fits[cover.imageStyle ?? 'fill'],
      'clip-path': outline ? `path("${outline}")` : undefined,
    };
    // The small picture shows until the large one has loaded, and is left out where both are the
    // same.
    const small = cover.smallUrl && cover.smallUrl !== url && !organic ? cover.smallUrl : undefined;
    const onLoad = (event: Event): void => {
      if (event.target instanceof Element) event.target.previousElementSibling?.setAttribute('hidden', '');
      takeSize(model, event);
    };
    const picture = html`<div
      class="branch-image ${fillsBox ? 'fills-box' : ''}"
      style=${styleMap({ ...place, rotate })}
    >
      ${small ? html`<img src=${small} alt="" draggable="false" style=${styleMap(looks)} />` : nothing}
      <img src=${url} alt="" draggable="false" style=${styleMap(looks)} @load=${onLoad} />
      ${organic && hasHandles ? html`<div class="image-controls">${drawHandles()}</div>` : nothing}
    </div>`;
    // The height is counted from the middle of the node, not from its top as in the rectangle.
    const [x, y] = [rect.x + rect.width / 2, rect.y + rect.height / 2 - node.height / 2];
    const connector = html`<svg class="image-connector" width="1" height="1"><line x2=${x} y2=${y} /></svg>`;
    render([organic && hasHandles ? connector : nothing, picture], view.part('node-cover'));
  };

  /** A sticker stretches with a long text. */
  const stretched = (sticker: string): string => `${map.assetUrl(sticker)}#svgView(preserveAspectRatio(none))`;
  const images = new Map<string, HTMLImageElement>();
  const drawFrom = (src: string, fit: string, rect: Rect, context: CanvasRenderingContext2D): void => {
    let image = images.get(src);
    if (!image) {
      // Stored before it has loaded, so that further drawings don't start it again. The first call
      // paints nothing; the redraw on load does.
      images.set(src, (image = new Image()));
      image.onload = () => map.isRemoved || !scene.isFar || scene.redraw();
      image.src = src;
    }
    const { naturalWidth: width, naturalHeight: height } = image;
    // A picture that failed is complete as well, but has no size and can't be drawn.
    if (!image.complete || !width || !height) return;
    const [x, y] = [rect.width / width, rect.height / height];
    // For 200 by 100 in a square of 100 the ratios are 0.5 and 1. "cover" takes 1 and the clip
    // cuts off the sides; "contain" takes 0.5 and leaves bands above and below.
    const scale = fit === 'cover' ? Math.max(x, y) : Math.min(x, y);
    const [scaleX, scaleY] = fit === 'fill' ? [x, y] : [scale, scale];
    context.save();
    context.beginPath();
    context.rect(rect.x, rect.y, rect.width, rect.height);
    context.clip();
    context.translate(rect.x + rect.width / 2, rect.y + rect.height / 2);
    context.scale(scaleX, scaleY);
    context.drawImage(image, -width / 2, -height / 2, width, height);
    context.restore();
  };
  const drawFar = (node: LayoutTreeNode, context: CanvasRenderingContext2D): void => {
    const { model, organic, width, height } = node;
    const [x, y] = [node.left + node.shiftX, node.top + node.shiftY];
    const sticker = stickerOf(map, node);
    if (sticker) drawFrom(stretched(sticker), 'fill', { x, y, width, height }, context);
    const cover = coverOf(map, model);
    const rect = cover && pictureRectOf(node);
    // The small picture is preferred here, the other way round than near by.
    const url = cover?.smallUrl || cover?.largeUrl;
    if (!url || !rect) return;
    // Its size is known once it has been seen from near.
    const isWhole = organic ? !cover.width && !model.marks.pictureSize : isEmojiAddress(url);
    const fit = isWhole ? 'contain' : organic ? 'fill' : fits[cover.imageStyle ?? 'fill'];
    drawFrom(url, fit, { ...rect, x: x + rect.x, y: y + rect.y }, context);
  };

  scene.decorate({
    drawFar,
    measure: (node, room) => makeRoom(map, node, room),
    draw: (view) => {
      const sticker = stickerOf(map, view.node);
      view.el.classList.toggle('has-sticker', sticker !== undefined);
      const src = sticker && stretched(sticker);
      if (src) render(html`<img src=${src} alt="" draggable="false" />`, view.part('node-sticker'));
      else view.removePart('node-sticker');
      drawPicture(view);
    },
    // A view that is gone would otherwise be drawn again after each drawing of the scene.
    drop: (view) => onLines.delete(view),
  });
  map.listenTo(scene, 'drawn', () => onLines.forEach(drawPicture));
}
