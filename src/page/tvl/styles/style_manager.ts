import { updatePatch } from '../../../shared/derive/change';
import { i18n } from '../../../shared/i18n/current';
import { isEqual } from '../../../shared/json';
import type { Point } from '../../../shared/protocol/fields/entries';
import type { LayoutType, LevelWidth } from '../../../shared/protocol/fields/paper';
import type { PaperItemFields } from '../../../shared/protocol/fields/paper_item';
import type { Replaceable } from '../../../shared/protocol/kinds';
import { type StyleId, Styles } from '../../../shared/protocol/map_styles';
import type { BranchLayout } from '../../../shared/protocol/message';
import type { Patch } from '../../../shared/protocol/patch';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { settle } from '../../base/halvoran/settle';
import type { EntityStore } from '../../collection/entities';
import { Paper } from '../../model/paper';
import type { PaperItem } from '../../model/paper_item';
import type { StyleProps } from '../../model/paper_item/marks';
import { Node } from '../../model/paper_item/node';
import { hasPermission } from '../../model/permissions/permissions';
import { DARK_BACKGROUND_COLOUR, LIGHT_BACKGROUND_COLOUR } from '../../style/map_background';
import type { UndoManager } from '../../sync/undo_manager';
import { Box } from './box';
import { Capture } from './capture';
import { DescendingColour } from './descending_colour';
import { Direction } from './direction';
import { Freehand } from './freehand';
import { Line } from './line';
import { Organic } from './organic';
import { OrganicVey } from './organic_vey';
import { Speed } from './speed';
import type { Style } from './style';
import { Vey } from './vey';

/** The entity manager; its undo manager takes the places of branches, which no patch holds, into the open step. */
export interface StyleStore extends EntityStore {
  readonly undoManager?: Pick<UndoManager, 'addPlaces'>;
}

interface StyleRules {
  preset: typeof Style;
  layout: LayoutType;
}

const rules: Readonly<Record<StyleId, StyleRules>> = {
  speed: { preset: Speed, layout: 'FULL' },
  box: { preset: Box, layout: 'FULL' },
  line: { preset: Line, layout: 'FULL' },
  direction: { preset: Direction, layout: 'FULL' },
  descendingColour: { preset: DescendingColour, layout: 'FULL' },
  vey: { preset: Vey, layout: 'FULL' },
  organic: { preset: Organic, layout: 'PARTIAL' },
  radial: { preset: Box, layout: 'FULL' },
  flowchart: { preset: Box, layout: 'FULL' },
  capture: { preset: Capture, layout: 'FULL' },
  freehand: { preset: Freehand, layout: 'NONE' },
  organic_vey: { preset: OrganicVey, layout: 'PARTIAL' },
};

/** An id that this program does not know counts as "box". */
const rulesOf = (styleId: string | null | undefined): StyleRules => rules[isStyleId(styleId) ? styleId : Styles.box];

const isStyleId = (id: string | null | undefined): id is StyleId => typeof id === 'string' && Object.hasOwn(rules, id);

const organicFamily: readonly string[] = [Styles.organic, Styles.freehand, Styles.organic_vey];
const boxFamily: readonly string[] = [Styles.speed, Styles.box, Styles.line, Styles.direction, Styles.descendingColour];
/** These draw the items in a way of their own. */
const withoutLines: readonly string[] = [Styles.radial, Styles.capture];
/** Ideas can't be collected in maps that look like these. */
const withoutCaptureMode: readonly string[] = [...organicFamily, ...withoutLines];

const lineStyles = ['arrowStartStyle', 'arrowEndStyle', 'edgeShape', 'edgeStyle'] as const;
const colours = ['strokeColour', 'edgeStartColour', 'edgeEndColour', 'fillStartColour', 'fillEndColour'] as const;

/** A longer text does not fit on the line of an organic branch. */
const longestLineText = 75;

/** Texts are looked up when they are read: the person's language is known only after this file has been loaded. */
const labels = {
  get default() {
    return i18n.getSingular('Mind Map');
  },
  get organic() {
    return i18n.getSingular('Mind Map');
  },
  get radial() {
    return i18n.getSingular('Radial Map');
  },
  get flowchart() {
    return i18n.getSingular('Flowchart');
  },
  get capture() {
    return i18n.getSingular('Capture Map');
  },
};

/** Straight lines, with the pictures on them where the map puts them. */
export const unbent = { controlPoints: null, coverImage: { position: null, rotation: null } } as const;

/** Gives the items of one open map the look of its style, and switches the map to another one. */
export class StyleManager {
  static readonly LIGHT_BACKGROUND_COLOUR = LIGHT_BACKGROUND_COLOUR;
  static readonly DARK_BACKGROUND_COLOUR = DARK_BACKGROUND_COLOUR;
  static readonly Styles = Styles;
  static readonly StylesLabels = labels;

  currentStyleId: string = Styles.box;
  currentStyle: typeof Style = Box;
  readonly #entityManager: StyleStore;

  /** Some owners name their map, too; every operation is told its map anyway. */
  constructor(entityManager: StyleStore, _paperId?: string) {
    this.#entityManager = entityManager;
  }

  /** Switches the map, and takes its items' own looks away once for everybody. Views follow when they see the new `themeId`. */
  setStyle(paperId: string, styleId: string, placeOf?: (item: PaperItem) => Point): void {
    const entityManager = this.#entityManager;
    const paper = entityManager.getCollection('PAPER').get(paperId);
    if (!paper) throw new Error(`There is no map ${paperId}`);
    const { preset, layout } = rulesOf(styleId);
    const patches = this.#mapPatches(paper, styleId);
    this.currentStyle = preset;
    entityManager.beginCompoundUpdate();
    try {
      settle(() => {
        if (paper.getLayoutType() !== layout) this.#changeLayout(paper, styleId, placeOf);
        this.#writeStyle(paper, styleId, patches);
      });
    } finally {
      entityManager.endCompoundUpdate();
    }
  }

  /** Styles all items anew, unless the map looks like this already. */
  styleChanged(paperId: string, styleId: string, force = false): true | undefined {
    if (this.currentStyleId === styleId && !force) return undefined;
    this.currentStyleId = styleId;
    this.currentStyle = this.getViewForStyle(styleId);
    settle(() => {
      for (const item of this.#styledItems(paperId)) this.applyStyleToElement(item);
    });
    return true;
  }

  applyStyleToElement(item: PaperItem, silent = false): void {
    item.setStyleProps(this.#recordFor(item), silent);
  }

  #styledItems(paperId: string): readonly PaperItem[] {
    const items = this.#entityManager.getCollection('PAPER_ITEM');
    return items.filterByPaperIdAndTypes(paperId, ['mainidea', 'node', 'relationship']).models;
  }

  /**
   * What ideas and branches lose of their own; a relationship would no longer say which way it goes. Boxes would keep the colours of
   * another kind of boxes; anywhere else they are somebody's choice.
   */
  #replacedBy(styleId: string, before: string): readonly (keyof Replaceable<PaperItemFields>)[] {
    if (styleId === before || withoutLines.includes(styleId) || withoutLines.includes(before)) return [];
    return boxFamily.includes(styleId) && boxFamily.includes(before) ? [...lineStyles, ...colours] : lineStyles;
  }

  /** The whole change is one message: it is refused or taken as a whole. */
  #writeStyle(paper: Paper, styleId: string, patches: readonly Patch[]): void {
    const entityManager = this.#entityManager;
    const replaced = this.#replacedBy(styleId, paper.getThemeId() ?? Styles.box);
    settle(() => {
      const batchId = entityManager.beginBatch();
      for (const item of replaced.length ? this.#styledItems(paper.id) : []) {
        if (item.getType() === 'relationship') continue;
        const own = replaced.filter((key) => item.hasModelStyle(key)).map((key) => updatePatch(key, null));
        if (own.length) entityManager.updateEntity({ entity: item, patches: own, batchId });
      }
      entityManager.updateEntity({ entity: paper, patches, batchId });
      entityManager.commitBatch({ batchId });
    });
  }

  shouldConvertToBox(item: PaperItem): boolean {
    return item.isNode() && !item.hasModelStyle('boxShape') && item.getLabel().length > longestLineText;
  }

  getLayoutForStyle(styleId: string | null | undefined): LayoutType {
    return rulesOf(styleId).layout;
  }

  getViewForStyle(styleId: string | null | undefined): typeof Style {
    return rulesOf(styleId).preset;
  }

  getBackgroundColourForStyle(styleId: string | null | undefined): string {
    return rulesOf(styleId).preset.Background ?? LIGHT_BACKGROUND_COLOUR;
  }

  /** Depths count from the central idea, negative on its left. */
  getLevelWidthForStyle(depth: number): LevelWidth {
    return this.currentStyle.LevelWidths[depth] ?? Paper.DefaultLevelWidth;
  }

  #recordFor(item: PaperItem): StyleProps {
    const preset = this.currentStyle;
    if (item.getType() === 'relationship') {
      const place = [2, 0, null, false, false] as const;
      return { textProperties: preset.getStyleProperty(this.#entityManager, item, 'textProperties', ...place) };
    }
    const record = preset.getStyleProperties(this.#entityManager, item);
    const isTooLong = this.currentStyleId === Styles.organic && this.shouldConvertToBox(item);
    return isTooLong ? { ...record, boxShape: 'rounded' } : record;
  }

  #mapPatches(paper: Paper, styleId: string) {
    const builder = new PatchBuilder().update('themeId', styleId);
    const { preset, layout } = rulesOf(styleId);
    if (styleId !== Styles.radial) {
      builder
        .update('layoutType', layout)
        .update('backgroundColor', this.getBackgroundColourForStyle(styleId))
        .update('freehand', styleId === Styles.freehand);
    }
    const mayEndCapture = hasPermission('paper/update/captureMode', paper.get('permissions'));
    if (paper.get('captureMode') && withoutCaptureMode.includes(styleId) && mayEndCapture) {
      builder.update('captureMode', false);
    }
    if (organicFamily.includes(styleId) && preset.BranchThickness !== undefined) {
      builder.update('branchThickness', preset.BranchThickness);
    }
    return builder.getPatches();
  }

  /** An organic map begins as the tree was seen, and only there may lines be bent. */
  #changeLayout(paper: Paper, styleId: string, placeOf: ((item: PaperItem) => Point) | undefined): void {
    const [isOrganic, willBeOrganic] = [paper.isOrganicTheme(), organicFamily.includes(styleId)];
    if (isOrganic && !willBeOrganic) this.storeLayout(paper, () => unbent);
    if (!isOrganic && willBeOrganic && placeOf) this.storeLayout(paper, (item) => ({ relative: placeOf(item) }));
  }

  /** Stores other places of branches, bends and pictures, in the step that is open. Relationships lose their bends with the branches. */
  storeLayout(paper: Paper, changeOf: (item: PaperItem) => Partial<BranchLayout>): void {
    const entityManager = this.#entityManager;
    const items = entityManager.getCollection('PAPER_ITEM').filterByPaperIdAndTypes(paper.id, ['node', 'relationship']);
    const changes = items.models.flatMap((item) => {
      const change = changeOf(item);
      if (!(item instanceof Node)) {
        if (change.controlPoints === null && item.has('controlPoints')) {
          item.updateProperty(entityManager, 'controlPoints', null);
        }
        return [];
      }
      const before = item.createSyncPatch();
      const { coverImage, ...after } = { ...before, ...change };
      const layout = { ...after, ...(coverImage && before.coverImage && { coverImage }) };
      return isEqual(before, layout) ? [] : { before, layout };
    });
    if (!changes.length) return;
    const after = { paperId: paper.id, paperItems: changes.map(({ layout }) => layout) };
    const before = { paperId: paper.id, paperItems: changes.map((change) => change.before) };
    entityManager.undoManager?.addPlaces('UPDATE_LAYOUT', before, after);
    entityManager.queueCustomMessage({ messageType: 'UPDATE_LAYOUT', data: after });
  }
}
