import { i18n } from '../../shared/i18n/current';
import { AttachmentTypes, type ReactionEntry } from '../../shared/protocol/fields/entries';
import { BoxShapes, LinkedEntityTypes, PaperItemTypes } from '../../shared/protocol/fields/paper_item';
import { isRichText } from '../../shared/rich_text';
import { isLight } from '../base/luminance/util';
import type { EntityStore } from '../collection/entities';
import { DARK_BACKGROUND_COLOUR, LIGHT_BACKGROUND_COLOUR } from '../style/map_background';
import { fileNameStem } from './export_name';
import type { Paper } from './paper';
import { LinkedPaperItem } from './paper_item/linked';
import { friendlyNames } from './paper_item/record';
import { isVote, visibleReactions } from './reactions';

/** The marks beside an item; only the votes when there is nothing else to show. */
export interface StateOptions {
  votes: ('self' | 'other')[];
  hasDescription?: boolean;
  showCollapse?: boolean;
  showExpand?: boolean;
  attachmentsCount?: number;
  linksCount?: number;
  commentsCount?: number;
  allTasksCount?: number;
  completedTasksCount?: number;
  /** How many items the fold hides. */
  collapsedCount?: number;
  reactions?: string[];
}

export interface FillColours {
  start: string | undefined;
  end: string | undefined;
}

/** One element of a mind map. Its kinds are `Idea`, `Node`, `FloatingIdea`, `Relationship` and `Category`. */
export class PaperItem extends LinkedPaperItem {
  static readonly Types = PaperItemTypes;
  static readonly FriendlyNames = friendlyNames;
  static readonly AttachmentTypes = { ...AttachmentTypes, CITATION: 'CITATION' } as const;
  static readonly LinkedEntityTypes = LinkedEntityTypes;
  static readonly BoxShapes = BoxShapes;

  protected get entity(): PaperItem {
    return this;
  }

  getTextForExport(): string {
    return fileNameStem(this.getTextFromXML());
  }

  /** What the map shows as its label, on one line. The plain `text` of older records may lag behind it. */
  getLabel(): string {
    const rich = this.getRichText();
    const label = isRichText(rich) ? rich.blocks.map(({ text }) => text).join(' ') : this.getTextFromXML();
    return label.trim();
  }

  /** What the person is told of its label, wherever it is named: while ideas are collected, those of others stay unread. */
  getWords(entityManager: EntityStore, ifNone = i18n.getSingular('Unnamed branch')): string {
    if (!this.canViewInCaptureMode(entityManager)) return i18n.getSingular('Text Hidden');
    return this.getLabel() || ifNone;
  }

  /** Where the item stands: its map, the items above it and its own text. */
  getBreadcrumbText(entityManager: EntityStore): string {
    const items = entityManager.getCollection('PAPER_ITEM');
    const paperName = this.getPaper(entityManager)?.getName() ?? '';
    const way = [...items.filterByIds(items.getParentIds(this)), this]
      .map((item) => item.getWords(entityManager, ''))
      // The central idea usually has the name of the map.
      .filter((text, index) => index > 0 || text !== paperName);
    return [paperName, ...way].filter(Boolean).join(' / ');
  }

  /** While a map collects ideas, members see only their own and those of its admins. */
  canViewInCaptureMode(entityManager: EntityStore): boolean {
    const paper = this.getPaper(entityManager);
    return this.canEditInCaptureMode(entityManager) || paper?.isUserAdmin(this.get('createdBy')) === true;
  }

  canEditInCaptureMode(entityManager: EntityStore): boolean {
    const paper = this.getPaper(entityManager);
    if (!paper?.get('captureMode')) return true;
    const { user } = entityManager;
    const userId = user?.isRenderer() ? user.get('rendersFor') : user?.id;
    return userId !== undefined && (paper.isUserAdmin(userId) || this.get('createdBy') === userId);
  }

  getReactions(_entityManager: EntityStore, hideThumbsUp = false): ReactionEntry[] {
    return visibleReactions(this.get('reactions'), hideThumbsUp);
  }

  getVotes(entityManager: EntityStore): ('self' | 'other')[] {
    return this.getReactions(entityManager)
      .filter(isVote)
      .map(({ addedBy }) => (addedBy === entityManager.user?.id ? 'self' : 'other'));
  }

  /** How many children have their own children hidden, or shown. */
  getCollapsedChildren(entityManager: EntityStore, isCollapsed: boolean): number {
    return this.getChildModels(entityManager).models.filter(
      (child) => child.getChildModels(entityManager).first()?.marks.collapsed === isCollapsed,
    ).length;
  }

  hasCollapsedChildren(entityManager: EntityStore, isCollapsed: boolean): boolean {
    return this.getCollapsedChildren(entityManager, isCollapsed) > 0;
  }

  getStateOptions(entityManager: EntityStore, autoCollapse = false, autoCollapsed = false): StateOptions {
    const tasks = entityManager.getCollection('TASK').filterByIds(this.getTaskIds());
    const votes = this.getVotes(entityManager);
    const state = {
      hasDescription: this.hasRichNotes(),
      ...this.#foldState(entityManager, autoCollapse ? autoCollapsed : this.isCollapsed()),
      attachmentsCount: this.getAttachmentsCount(),
      linksCount: this.getLinksCount(),
      commentsCount: this.getCommentsCount(),
      allTasksCount: tasks.length,
      completedTasksCount: tasks.filterByCompleted().length,
      votes,
      reactions: this.getReactions(entityManager, true).map(({ emoji }) => emoji),
    };
    const { attachmentsCount, linksCount, commentsCount, allTasksCount, collapsedCount, reactions } = state;
    const counts = [attachmentsCount, linksCount, commentsCount, allTasksCount, collapsedCount];
    const isAnyShown =
      state.hasDescription ||
      state.showCollapse ||
      votes.length > 0 ||
      reactions.length > 0 ||
      counts.some((count) => count > 0);
    return isAnyShown ? state : { votes };
  }

  /** The fill as this map shows it; the given colours count in place of the item's. */
  getFillColours({
    fillStart,
    fillEnd,
    paper,
    entityManager,
  }: {
    fillStart?: string | undefined;
    fillEnd?: string | undefined;
    paper: Paper | undefined;
    entityManager: EntityStore;
  }): FillColours {
    const start = fillStart ?? this.getFillStartColour();
    const end = fillEnd ?? this.getFillEndColour();
    if (this.getType() !== 'mainidea' && this.getType() !== 'floatingidea') return { start, end };
    const isPictureTheBox =
      this.getBoxShape(entityManager) === 'none' && this.hasCoverImage() && !this.isCoverImageAligned();
    if (isPictureTheBox) return { start: 'transparent', end: 'transparent' };
    if (!paper?.isOrganicVeyTheme() || !areBoth({ start, end }, 'transparent')) return { start, end };
    const background = paper.get('backgroundColor');
    return { start: background, end: background };
  }

  /** Whether a white label would vanish. */
  isLightFillOnLightBackground(entityManager: EntityStore): boolean {
    const paper = this.getPaper(entityManager);
    const fill = this.getFillColours({ paper, entityManager });
    if (areBoth(fill, LIGHT_BACKGROUND_COLOUR)) return true;
    const isShownOnLight = !paper?.getDarkMode() || paper.isRadialTheme();
    const background = paper?.get('backgroundColor') || LIGHT_BACKGROUND_COLOUR;
    return isShownOnLight && areBoth(fill, 'transparent') && isLight(background);
  }

  /** Whether a dark label would vanish. */
  isDarkFillOnDarkBackground(entityManager: EntityStore): boolean {
    const paper = this.getPaper(entityManager);
    const fill = this.getFillColours({ paper, entityManager });
    if (areBoth(fill, DARK_BACKGROUND_COLOUR)) return true;
    return paper !== undefined && paper.getDarkMode() && !paper.isRadialTheme() && areBoth(fill, 'transparent');
  }

  #foldState(
    entityManager: EntityStore,
    isFolded: boolean,
  ): { showCollapse: boolean; showExpand: boolean; collapsedCount: number } {
    const open = { showCollapse: true, showExpand: true, collapsedCount: 0 };
    const none = { showCollapse: false, showExpand: false, collapsedCount: 0 };
    if (this.isLeaf(entityManager)) return none;
    const countHidden = (): number => this.getDescendantModels(entityManager).length;
    if (this.getType() !== 'mainidea') return isFolded ? { ...none, collapsedCount: countHidden() } : open;
    return {
      ...(this.hasCollapsedChildren(entityManager, false) ? open : none),
      collapsedCount: this.hasCollapsedChildren(entityManager, true) ? countHidden() : 0,
    };
  }
}

const areBoth = ({ start, end }: FillColours, colour: string): boolean => start === colour && end === colour;
