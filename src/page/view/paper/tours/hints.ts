/*
 * Puts two hints on a mind map, apart from its guided tours. One is a line of shortcut advice that
 * is checked after each layout and stays while the central idea has no branches. The other is a
 * card beside the handles of a freehand branch, and closing it marks it as seen for the user. Both
 * are kept in the map as named views, so that they can be found, replaced and removed by name.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { conf } from '../../../base/conf';
import { View } from '../../../base/halvoran/view';
import type { PaperItem } from '../../../model/paper_item';
import { markAsSeen } from '../../common/seen';
import { InfoCard } from '../../component_kit/info_card';
import type { MindMap } from '../mindmap';

class MapHint extends View {
  protected override template(): TemplateResult {
    return html`<strong>${i18n.getSingular('Use the Tab and Enter shortcut keys to quickly add branches.')}</strong>
      ${i18n.getSingular('Tab will add a new level branch, Enter to add a same level branch.')}`;
  }
}

/** Says how to begin, whenever a tree map holds nothing but its central idea. */
export function showMapHint(map: MindMap): void {
  const { layout, model } = map;
  const hide = (): void => map.removeView('hint-view');
  map.on('hideMapHint', hide);
  map.listenTo(layout, 'layoutComplete', () => {
    // A layout without a root gives undefined here, which is not 0 either, so the hint goes away
    // in that case too.
    if (model.isOrganicTheme() || layout.node?.allChildren.length !== 0 || !map.may('paperItem/create')) return hide();
    if (map.hasView('hint-view')) return;
    const { el } = map.addView('hint-view', new MapHint()).render();
    el.className = 'map-hint';
    map.el.append(el);
  });
}

const controlPointsKey = 'WEBAPP_MINDMAP_FREEHAND_CONTROL_POINTS';

const drawBentLine = (): TemplateResult =>
  html`<svg viewBox="0 0 260 84" aria-hidden="true">
    <path d="M24 62C60 62 62 22 98 22S140 60 172 58 212 30 236 28" />
    <circle cx="98" cy="22" r="6" />
    <circle cx="172" cy="58" r="6" />
  </svg>`;

/** Explains the handles of a branch that has just been drawn by hand. */
export function offerControlPointHint(map: MindMap, branch: PaperItem): void {
  const { entityManager, model } = map;
  const { user } = entityManager;
  if (!model.get('freehand') || !user || user.isAnonUser() || user.hasSeenInfoMessage(controlPointsKey)) return;
  // The id is escaped because it goes into a selector, where a quote or a backslash would break
  // the query.
  const findHandles = (): Element[] => [
    ...map.el.querySelectorAll(`[data-item-id="${CSS.escape(branch.id)}"] .control-point`),
  ];
  if (findHandles().length < 2) return;
  const remove = (): void => map.removeView('freehand-hint');
  const card = new InfoCard({
    // Handles are drawn anew with their line.
    reference: { getBoundingClientRect: () => findHandles().at(-1)?.getBoundingClientRect() ?? new DOMRect() },
    placement: branch.getX() > 0 ? 'bottom-end' : 'bottom-start',
    distance: 50,
    title: i18n.getSingular('Control Points'),
    image: drawBentLine(),
    description: i18n.getSingular(
      '1. <strong>Drag</strong> control points to change the branch shape.<br><br>2. Hold <strong>Shift</strong> and click on a branch to add or remove control points.',
    ),
    link: conf.supportUrl,
    linkText: i18n.getSingular('Learn more'),
    onClose: () => {
      markAsSeen(entityManager, controlPointsKey);
      remove();
    },
  });
  map.replaceView('freehand-hint', card).open();
  // Several selected ids join to something like "a,b", which differs from the one id, so a wider
  // selection removes the card just as an empty or a different one does.
  card.listenTo(map, 'selectionChanged', () => map.getSelectionIds().join() !== branch.id && remove());
  const bounds = map.getBoundsForModel(branch);
  // Turns screen pixels into map units: a card 200 high at zoom 0.5 needs (50 + 200) / 0.5 = 500
  // units under the branch. The card has to be open before this, because its height is measured
  // here.
  const below = (50 + card.el.offsetHeight) / map.scroller.zoom;
  if (bounds)
    map.scroller.bringIntoView({ x: bounds.x, y: bounds.y, width: bounds.width, height: bounds.height + below }, true);
}
