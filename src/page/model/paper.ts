import { i18n } from '../../shared/i18n/current';
import { boardDefaults } from '../../shared/protocol/fields/entries';
import {
  BoardPermissionGroups,
  DefaultLevelWidth,
  LayoutTypes,
  type LayoutType,
  type LevelWidth,
  LevelWidths,
  type PaperFields,
  type PaperType,
  PaperTypes,
} from '../../shared/protocol/fields/paper';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { isOrganicStyle } from '../../shared/protocol/map_styles';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import type { EntityStore } from '../collection/entities';
import { Board } from './board';
import { type LinkedProjectDone, type LinkedProjectStore, getOrCreateLinkedProject } from './linked_project';
import type { PaperEvents } from './paper_events';
import type { PaperItem } from './paper_item';
import { hasPaperItemPermission } from './permissions/permissions';
import type { User } from './user';

const zuvoTemplates: readonly (PaperType | undefined)[] = [
  'ZUVO_TEMPLATE',
  'ZUVO_ORGANIC_TEMPLATE',
  'ZUVO_RADIAL_TEMPLATE',
];

const defaults = (): PaperFields => ({
  ...boardDefaults(),
  publicPermissions: { addBranch: false, comment: false, vote: false },
  themeId: null,
  levelWidths: {},
  captureMode: false,
  dark: false,
  layoutType: null,
  voting: false,
  backgroundColor: '#ffffff',
  boardFontFamily: null,
  boardFontSize: null,
  branchThickness: null,
  freehand: false,
});

/** One mind map. */
export class Paper extends Board<PaperFields, PaperEvents> {
  static readonly Types = PaperTypes;
  static readonly LayoutTypes = LayoutTypes;
  static readonly PermissionGroups = BoardPermissionGroups;
  static readonly LevelWidths = LevelWidths;
  static readonly DefaultLevelWidth = DefaultLevelWidth;

  protected readonly permissionPrefix = 'paper';

  static GetTypeLabel(type: string | undefined): string | undefined {
    if (type === 'NORMAL') return i18n.getSingular('Mind Map');
    return type && Object.hasOwn(PaperTypes, type) ? i18n.getSingular('Template') : undefined;
  }

  constructor(attributes: Partial<EntityRecord<'PAPER'>> = {}) {
    super('PAPER', defaults(), attributes);
  }

  protected get entity(): Paper {
    return this;
  }

  isZuvoTemplate(): boolean {
    return zuvoTemplates.includes(this.get('type'));
  }

  getThemeId(): string | null {
    return this.get('themeId');
  }

  isRadialTheme(): boolean {
    return this.getThemeId() === 'radial';
  }

  isCaptureTheme(): boolean {
    return this.getThemeId() === 'capture';
  }

  isFlowchartTheme(): boolean {
    return this.getThemeId() === 'flowchart';
  }

  isOrganicVeyTheme(): boolean {
    return this.getThemeId() === 'organic_vey';
  }

  isOrganicTheme(): boolean {
    return isOrganicStyle(this.getThemeId());
  }

  /** Only the lines of organic maps can be bent by hand. */
  areControlPointsEnabled(): boolean {
    return this.isOrganicTheme();
  }

  isVotingEnabled(): boolean {
    return this.get('voting');
  }

  getBoardFont(): string | null {
    return this.get('boardFontFamily');
  }

  getBoardFontSize(): number | null {
    return this.get('boardFontSize');
  }

  getBranchThickness(): number | null {
    return this.get('branchThickness');
  }

  /** The colours of the map's tile in galleries. */
  getPalette(): { background: string } {
    return { background: this.get('backgroundColor') };
  }

  getDarkMode(): boolean {
    return this.get('dark');
  }

  /** Branches show their tasks as a list of their own. */
  supportsTaskBarV2(): boolean {
    return this.get('taskBarV2') === true;
  }

  /** Organic branches stay where somebody has put them, unless the map says otherwise. */
  getLayoutType(): LayoutType {
    return this.get('layoutType') ?? (this.isOrganicTheme() ? 'PARTIAL' : 'FULL');
  }

  isLayoutOn(): boolean {
    return this.getLayoutType() !== 'NONE';
  }

  setLayoutType(entityManager: EntityStore, layoutType: LayoutType): void {
    this.updateProperty(entityManager, 'layoutType', layoutType);
  }

  getLevelWidths(): Readonly<Record<string, LevelWidth>> {
    return this.get('levelWidths');
  }

  /** Depths count from the central idea: positive on its right, negative on its left. */
  setLevelWidth(entityManager: EntityStore, depth: number | string, width: LevelWidth): void {
    if (!Object.hasOwn(LevelWidths, width) || !isDepth(depth)) return;
    this.edit(
      entityManager,
      new PatchBuilder().updateByKey('levelWidths', String(depth), undefined, width).getPatches(),
    );
  }

  /** Replaces the whole table. */
  setLevelWidths(entityManager: EntityStore, widths: Readonly<Record<string, LevelWidth>>): void {
    const builder = new PatchBuilder();
    const isGone = (depth: string): boolean => isDepth(depth) && !Object.hasOwn(widths, depth);
    for (const [depth, width] of Object.entries(widths)) {
      if (isDepth(depth)) builder.updateByKey('levelWidths', depth, undefined, width);
    }
    for (const depth of Object.keys(this.getLevelWidths()).filter(isGone)) builder.removeByKey('levelWidths', depth);
    this.edit(entityManager, builder.getPatches());
  }

  canDeletePaperItems({
    paperItems,
    checkDescendants = true,
    entityManager,
  }: {
    paperItems: Iterable<PaperItem>;
    checkDescendants?: boolean;
    entityManager: EntityStore;
  }): boolean {
    const given = [...paperItems];
    const below = checkDescendants ? given.flatMap((item) => item.getDescendantModels(entityManager)) : [];
    const userId = entityManager.user?.id;
    return [...given, ...below].every((item) => hasPaperItemPermission('paperItem/update/deleted', item, this, userId));
  }

  /** Gives the task board that holds the tasks of this map's branches; the service makes it when there is none. */
  getOrCreateLinkedProject(
    options: { entityManager: LinkedProjectStore; ensureLoaded?: boolean },
    done: LinkedProjectDone,
  ): void {
    getOrCreateLinkedProject({ paperId: this.id, ...options }, done);
  }

  protected lastOpenedAt(user: User): string | null | undefined {
    return user.getPaperSettings2(this.id)?.lastOpenedAt;
  }
}

/** A whole number other than zero, which is the central idea's. */
const isDepth = (depth: number | string): boolean => /^[+-]?\d+$/.test(String(depth)) && Number(depth) !== 0;
