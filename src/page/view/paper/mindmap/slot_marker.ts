/*
 * Places one reusable line in the map's overlay for a proposed slot: show works out its position
 * from the siblings around the index, or from the parent when it can use none, and a call without
 * a slot takes it away.
 */
import { i18n } from '../../../../shared/i18n/current';
import type { MindMap } from '../mindmap';
import type { Slot } from './placement';

const [width, gap, levelSpacing] = [130, 8, 120];

/** In the tree styles: a line at the place that a branch would take among its siblings. */
export class SlotMarker {
  readonly #el = Object.assign(document.createElement('div'), { className: 'slot-marker' });

  constructor(private readonly map: MindMap) {
    this.#el.dataset['label'] = i18n.getSingular('Add here');
    this.#el.style.width = `${width}px`;
  }

  show(slot: Slot | undefined, hasLabel = false): void {
    const el = this.#el;
    if (!slot || this.map.model.isOrganicTheme()) return el.remove();
    const { parent, isRight, siblings, index } = slot;
    const [above, below] = parent.isFolded ? [] : [siblings[index - 1], siblings[index]];
    // With both neighbours the line lies midway: a bottom edge at 140 and a top edge at 180 give
    // 148 and 172, so 160. At either end of the row only one edge counts.
    const edges = [above && above.top + above.height + gap, below && below.top - gap].filter((y) => y !== undefined);
    const beside = above ?? below;
    const outwards = isRight ? parent.left + parent.width + levelSpacing : parent.left - levelSpacing - width;
    // On the left side the right edges line up: a sibling at 300 that is 200 wide puts the line at
    // 370.
    el.style.left = `${beside ? beside.left + (isRight ? 0 : beside.width - width) : outwards}px`;
    el.style.top = `${edges.length ? edges.reduce((sum, y) => sum + y) / edges.length : parent.y}px`;
    el.classList.toggle('has-label', hasLabel);
    el.classList.toggle('is-left', !isRight);
    if (!el.isConnected) this.map.layers.overlay.append(el);
  }
}
