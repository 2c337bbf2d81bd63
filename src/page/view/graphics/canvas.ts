import { render } from 'lit-html';
import { conf } from '../../base/conf';
import { View } from '../../base/halvoran/view';
import type { Point } from '../../canvas/math/vector';
import { onPixels } from '../../canvas/scroller/on_pixels';
import { HalvoranScroller } from '../../canvas/scroller/scroller';
import { motionMs } from '../../kit/slide';
import type { Dependency } from '../../model/dependency';
import type { Project } from '../../model/project';
import type { StorageOwner } from '../../model/user';
import type { StyleId } from '../../style/base';
import { TaskStyle } from '../../style/task';
import type { ThemePalette } from '../../style/theme/palette';
import { getThemeFromProjectId } from '../../style/theme/themes';
import type { UploadStore } from '../../sync/upload/attachments';
import { allThemes, setLook, themeClassOf } from '../list/task_look';
import { type Circle, circleAt, flatten } from './board_tree';
import { Arrows } from './dependency/arrows';
import { makeSvg, paint } from './drawing';
import { type Area, Faces, reaches } from './faces';
import { Glides, isAt } from './glides';
import { GroupNode } from './group/group';
import { NamesFromAfar } from './names_from_afar';
import type { Node } from './node';
import { TaskNode } from './task/task';

export interface CanvasOptions {
  entityManager: UploadStore & StorageOwner;
  model: Project;
}

interface CanvasEvents {
  /** Circles have come, gone or got new places, which they may still be gliding to. */
  arranged: [];
}

/** Something drawn above all circles that keeps to one of them. */
export interface Overlay {
  readonly el: SVGGElement;
  remove(): void;
}

const glideMs = 300;
/** More circles than this would not glide evenly. */
const mostGliding = 1200;

/** The drawing of a task board in its window: layers of categories, tasks and arrows. It shows what it is given. */
export class Canvas extends View<CanvasEvents> {
  readonly entityManager: CanvasOptions['entityManager'];
  readonly model: Project;
  readonly scroller: HalvoranScroller;
  readonly nodes = new Map<string, TaskNode | GroupNode>();
  readonly arrows = new Arrows((style) => TaskStyle.createStyle(style, this.palette).getStrokeColor());
  readonly faces: Faces;
  readonly names: NamesFromAfar;
  palette: ThemePalette;
  /** The circles of the top level. */
  circles: readonly Circle[] = [];
  readonly #groupLayer = makeSvg('g');
  readonly #taskLayer = makeSvg('g');
  /** Tasks take their colours from the layer of their style. */
  readonly #styleLayers = new Map<StyleId, SVGGElement>();
  /** Above the names, which would cover the controls of the category beside them. */
  readonly #overlayLayer = makeSvg('svg', 'canvas-overlays');
  readonly #overlays = new Map<SVGGElement, { draw: () => unknown; style: StyleId }>();
  readonly #glides = new Glides((nodes) => this.follow(nodes));

  constructor({ entityManager, model }: CanvasOptions) {
    super();
    this.entityManager = entityManager;
    this.model = model;
    this.palette = getThemeFromProjectId({ entityManager, projectId: model.id });
    this.el.className = 'board-canvas own-colours';
    this.scroller = this.addView('scroller', new HalvoranScroller({ entityManager }));
    this.el.append(this.scroller.render().el);
    const content = this.scroller.getContentEl().getElement();
    content.ariaHidden = 'true';
    content.append(this.#groupLayer, this.#taskLayer, this.arrows.el);
    this.#taskLayer.toggleAttribute('data-keeps-details', true);
    this.scroller.setupEventHandlers();
    this.faces = new Faces(this);
    this.names = new NamesFromAfar(this);
    this.scroller.el.append(this.names.el, this.#overlayLayer);
    this.#overlayLayer.ariaHidden = 'true';
    this.listenTo(this.scroller, 'event:moved', ({ left, top, zoom }) => {
      this.#overlayLayer.style.transform = `translate(${onPixels(-left)}px, ${onPixels(-top)}px) scale(${zoom})`;
    });
    this.own(() => this.#glides.stop());
    let { zoom } = this;
    this.listenTo(this.scroller, 'event:scroll-changed', (values) => {
      if (zoom !== values.zoom) this.follow([]);
      zoom = values.zoom;
    });
    this.initTooltips();
    this.applyTheme();
  }

  get zoom(): number {
    return this.scroller.getScrollerValues().zoom;
  }

  visibleArea(): Area {
    return this.scroller.getScroller().getVisibleRect();
  }

  /** From the window to the canvas. */
  toCanvas({ x, y }: Point): Point {
    const corner = this.scroller.getPosition();
    return this.scroller.getScroller().toContent({ x: x - corner.x, y: y - corner.y });
  }

  /** The innermost circle under a point of the window. */
  circleAt(point: Point, ignoredId?: string): Circle | undefined {
    if (!this.scroller.isPositionWithinBounds(point.x, point.y)) return undefined;
    return circleAt(this.circles, this.toCanvas(point), ignoredId);
  }

  /** The id of the task, category or dependency that an element, or a control, stands for. */
  idOf(el: EventTarget | null): string | undefined {
    const owner = el instanceof SVGElement ? el.closest<SVGElement>('g[data-id]') : null;
    return owner?.dataset['id'];
  }

  nodeOf(el: EventTarget | null): TaskNode | GroupNode | undefined {
    return this.nodes.get(this.idOf(el) ?? '');
  }

  /** The caller shows the circles again after a change. */
  applyTheme(): void {
    const { entityManager, model } = this;
    this.palette = getThemeFromProjectId({ entityManager, projectId: model.id });
    setLook(this.el, themeClassOf(entityManager, model.id, allThemes));
    for (const [style, layer] of this.#styleLayers) paint(layer, style, this.palette);
    for (const [el, { style }] of this.#overlays) paint(el, style, this.palette);
  }

  show(top: readonly Circle[], links: readonly Dependency[], isAnimated: boolean): void {
    this.circles = top;
    const gone = new Map(this.nodes);
    let lastGroup: Element | null = null;
    for (const circle of flatten(top)) {
      gone.delete(circle.id);
      if (circle.kind === 'task') this.#showTask(circle);
      else lastGroup = this.#showGroup(circle, lastGroup);
    }
    for (const id of gone.keys()) this.nodes.delete(id);
    this.arrows.show(links, this.nodes, isAnimated);
    this.#move([...gone.values()], isAnimated);
    this.faces.collect();
    this.names.collect();
    this.trigger('arranged');
    this.faces.draw();
  }

  #showTask(circle: Circle & { kind: 'task' }): void {
    const known = this.nodes.get(circle.id);
    const node = known instanceof TaskNode ? known : new TaskNode(circle);
    node.circle = circle;
    this.nodes.set(circle.id, node);
    let layer = this.#styleLayers.get(circle.style);
    if (!layer) {
      layer = this.#taskLayer.appendChild(makeSvg('g'));
      paint(layer, circle.style, this.palette);
      this.#styleLayers.set(circle.style, layer);
    }
    if (node.el.parentNode !== layer) layer.append(node.el);
  }

  /** Each stands after the one before, and so above the category that holds it. */
  #showGroup(circle: Circle & { kind: 'group' }, before: Element | null): Element {
    const known = this.nodes.get(circle.id);
    const node = known instanceof GroupNode ? known : new GroupNode(circle);
    node.circle = circle;
    this.nodes.set(circle.id, node);
    paint(node.el, circle.style, this.palette);
    node.place();
    let next = before ? before.nextElementSibling : this.#groupLayer.firstElementChild;
    while (next?.matches('.leaving')) next = next.nextElementSibling;
    if (next !== node.el) this.#groupLayer.insertBefore(node.el, next);
    return node.el;
  }

  /** Only what can be seen glides; all else jumps. */
  #move(gone: readonly Node[], isAnimated: boolean): void {
    const area = this.visibleArea();
    const isSeen = (node: Node): boolean => reaches(node, area) || reaches(node.circle, area);
    const nodes = [...this.nodes.values()];
    const seen = [...gone, ...nodes.filter((node) => !isAt(node, node.circle))].filter(isSeen);
    const gliding = new Set(isAnimated && motionMs(1) && seen.length <= mostGliding ? seen : []);
    for (const node of gone) {
      node.el.classList.add('leaving');
      node.el.removeAttribute('data-id');
      const ms = gliding.has(node) ? conf.canvas.node.animShrinkDuration : 0;
      this.#glides.send(node, { x: node.x, y: node.y, r: 0 }, ms, () => node.el.remove());
    }
    this.follow(nodes.filter((node) => this.#glides.send(node, node.circle, gliding.has(node) ? glideMs : 0)));
  }

  /** Brings along what hangs on circles that have moved. */
  follow(nodes: readonly Node[]): void {
    this.arrows.follow(nodes);
    this.names.follow(nodes);
    for (const [el, { draw }] of this.#overlays) render(draw(), el);
  }

  /** It is drawn again whenever circles move or the zoom changes. */
  addOverlay(draw: () => unknown, style: StyleId): Overlay {
    const el = this.#overlayLayer.appendChild(makeSvg('g'));
    paint(el, style, this.palette);
    this.#overlays.set(el, { draw, style });
    render(draw(), el);
    return {
      el,
      remove: () => {
        this.#overlays.delete(el);
        el.remove();
      },
    };
  }
}
