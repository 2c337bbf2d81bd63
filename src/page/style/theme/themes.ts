import type { Theme } from '../../../shared/protocol/fields/user';
import type { EntityStore } from '../../collection/entities';
import { classicTheme } from './classic';
import { defaultTheme } from './default';
import { neonTheme } from './neon';
import { outlineTheme } from './outline';
import type { ThemePalette } from './palette';
import { veyTheme } from './vey';

export interface BoardOfTheme {
  entityManager: EntityStore;
  projectId?: string | null | undefined;
}

export const palettes: Readonly<Record<Theme, ThemePalette>> = {
  DEFAULT: defaultTheme,
  CLASSIC: classicTheme,
  OUTLINE: outlineTheme,
  NEON: neonTheme,
  VEY: veyTheme,
};

/** The signed-in user's theme for a task board: their choice for it, else that of their account. */
export function getThemeConstantFromProjectId({ entityManager, projectId }: BoardOfTheme): Theme {
  if (!entityManager) throw new Error('Must specify opts.entityManager');
  const { user } = entityManager;
  if (!projectId || !user) return 'DEFAULT';
  return user.getProjectSettings2(projectId)?.theme || user.get('theme') || 'DEFAULT';
}

/** Tells when the board gets another theme: users' settings change far more often. Answers how to stop. */
export function onThemeChange(board: BoardOfTheme, run: (theme: Theme) => void): () => void {
  const { user } = board.entityManager;
  let theme = getThemeConstantFromProjectId(board);
  const check = (): void => {
    const former = theme;
    theme = getThemeConstantFromProjectId(board);
    if (theme !== former) run(theme);
  };
  user?.on('change:theme', check).on('change:projectSettings2', check);
  return () => void user?.off('change:theme', check).off('change:projectSettings2', check);
}

/** A stored name that is no theme counts as the default one. */
export function getThemeFromProjectId(board: BoardOfTheme): ThemePalette {
  const theme = getThemeConstantFromProjectId(board);
  return Object.hasOwn(palettes, theme) ? palettes[theme] : palettes.DEFAULT;
}
