import { containsSubString } from '../base/text/util';
import { type AvatarPalette, getPalette } from '../../shared/avatar_palette';
import { i18n } from '../../shared/i18n/current';
import { discussionIdOfUsers } from '../../shared/ids';
import type { DependencyFilterType } from '../../shared/protocol/fields/task';
import {
  type EarlyAdopterType,
  EarlyAdopterTypes,
  EvernoteStatuses,
  type Feature,
  type LegacyFeature,
  type Theme,
  Themes,
  userDefaults,
  type UserSettings,
} from '../../shared/protocol/fields/user';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import type { EntityStore } from '../collection/entities';
import { UserState, updateUser } from './user_state';

/** What screens note on a person while they put a list together. Never stored. */
export interface UserMarks {
  isContact?: boolean;
  isEmailInvite?: boolean;
  permissionGroup?: string;
}

/** The page's own small texts, which outlive a reload. */
export interface StorageOwner {
  getStorage(): { get(key: string): string | null; remove(key: string): void };
}

const navigationModeKey = 'navigation-mode';

/** A person: the signed-in user, a contact, somebody on the same board, or only a name to draw an avatar for. */
export class User extends UserState {
  static readonly Themes = Themes;
  static readonly EvernoteStatuses = EvernoteStatuses;
  static readonly EarlyAdopterTypes = EarlyAdopterTypes;
  static readonly DefaultThemeLabels: Readonly<Record<Theme, string>> = {
    DEFAULT: 'Default',
    CLASSIC: 'Classic',
    OUTLINE: 'Outline',
    NEON: 'Neon',
    VEY: 'Vey',
  };
  /** There is a picture for each of these numbers, and for no other. */
  static readonly CompletedTasksAchievementCounts: readonly number[] = [
    5, 15, 25, 50, 100, 200, 250, 350, 500, 1000, 2500, 3000, 3500,
  ];

  /** The first letters of the first and of the last word. */
  static GetInitials(this: void, displayName: unknown): string {
    if (typeof displayName !== 'string') return '?';
    const words = displayName.split(' ');
    const used = words.length > 1 ? [words[0], words.at(-1)] : words;
    return (used.map((word) => firstCharacter(word ?? '')).join('') || '?').toUpperCase();
  }

  static GetThemeLabel(this: void, theme: string, suffix = ''): string {
    const labels: Readonly<Record<string, string>> = User.DefaultThemeLabels;
    const label = Object.hasOwn(labels, theme) ? labels[theme] : undefined;
    if (label === undefined) throw new Error(`No theme label defined for theme=${theme}`);
    return suffix ? `${i18n.getSingular(label)} ${suffix}` : i18n.getSingular(label);
  }

  readonly marks: UserMarks = {};

  constructor(attributes: Partial<EntityRecord<'USER'>> = {}) {
    super('USER', userDefaults(), attributes);
  }

  /** Somebody who was invited by address has no name yet. */
  getDisplayName(): string {
    return this.get('fullname').trim() || this.get('email');
  }

  getName(): string {
    return this.getDisplayName();
  }

  getFirstName(): string {
    return this.getDisplayName().split(/\s/, 1)[0] ?? '';
  }

  getInitials(): string {
    return User.GetInitials(this.getDisplayName());
  }

  getAvatarPalette(): AvatarPalette {
    return getPalette(this.get('avatarPalette'));
  }

  hasAvatarImage(): boolean {
    return Boolean(this.get('avatarUrl'));
  }

  nameOrEmailContains(text: string): boolean {
    return [this.get('fullname'), this.get('email')].some((value) => containsSubString(value, text));
  }

  isPendingUser(): boolean {
    return this.get('status') === 'PENDING';
  }

  isAnonUser(): boolean {
    return this.get('status') === 'ANONYMOUS';
  }

  isRenderer(): boolean {
    return this.get('status') === 'RENDERER';
  }

  isEnglishUser(): boolean {
    return (this.get('language') ?? 'en').toLowerCase().startsWith('en');
  }

  wasUserCreatedBeforeDate(date: string): boolean {
    return Date.parse(this.get('createdAt')) < Date.parse(date);
  }

  /** The chat in which a person leaves notes to themselves. */
  getPersonalDiscussionId(): string {
    return discussionIdOfUsers([this.id, this.id]);
  }

  getSetting<K extends keyof UserSettings>(key: K): UserSettings[K] {
    return this.get('settings')[key];
  }

  hasFeature(name: Feature): boolean {
    return this.get('features')?.includes(name) ?? false;
  }

  /** Whether the account keeps an element that newer accounts don't have. */
  hasLegacyFeature(name: LegacyFeature): boolean {
    return this.get('legacyFeatures')?.includes(name) ?? false;
  }

  isEarlyAdopter(): boolean {
    return Boolean(this.get('earlyAdopterType'));
  }

  isEarlyAdopterType(type: EarlyAdopterType): boolean {
    return this.get('earlyAdopterType') === type;
  }

  hasTeam(): boolean {
    return Boolean(this.get('teamOwner') ?? this.get('team'));
  }

  getTeamMembersCount(): number {
    return this.get('team')?.members?.length ?? 0;
  }

  getTeamSize(): number {
    return this.get('team')?.size ?? this.getTeamMembersCount();
  }

  getTaskDependencyFilter(): DependencyFilterType {
    return this.get('task-dependency-filter') ?? 'SHOW_ALL';
  }

  /** The highest number of completed tasks to congratulate for that hasn't been yet. */
  getCompletedTaskAchievementCount(): number | undefined {
    const dismissed = this.get('completedTasksAchievementDismissedCount');
    const latest = this.getCompletedTaskAchievementLatest();
    return latest !== undefined && latest > dismissed ? latest : undefined;
  }

  getCompletedTaskAchievementLatest(): number | undefined {
    const current = this.get('completedTasksAchievementCurrentCount');
    return User.CompletedTasksAchievementCounts.findLast((count) => count <= current);
  }

  /** 0: the wheel zooms a canvas; 1: it scrolls. */
  getNavigationMode(entityManager: StorageOwner): number {
    const mode = this.getSetting('navigationMode') ?? entityManager.getStorage().get(navigationModeKey);
    return Number.parseInt(String(mode), 10) || 0;
  }

  setNavigationMode(value: number, entityManager: EntityStore & StorageOwner): void {
    updateUser(entityManager, new PatchBuilder().updateObject('settings', 'navigationMode', value).getPatches());
    entityManager.getStorage().remove(navigationModeKey);
  }
}

/** A whole character, such as an emoji; a line break only where there is nothing else. */
const firstCharacter = (word: string): string => /./u.exec(word)?.[0] ?? word.charAt(0);
