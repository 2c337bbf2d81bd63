/*
 * Derives a theme from the finished default palette instead of from tones of its own. Each style's
 * default entry is copied and a few fields are replaced, so a change to the default theme shows
 * here wherever nothing is replaced.
 */
import type { GroupStyle } from '../../../shared/protocol/fields/group';
import { defaultTheme } from './default';
import { forEachStyle, type ThemePalette } from './palette';

/** Two light tints for each style; everything else is that of the default theme. */
const tints: Readonly<Record<GroupStyle, readonly [plate: string, paper: string]>> = {
  STYLE_1: ['#feefc5', '#fef8e8'],
  STYLE_2: ['#ffe6c6', '#fff5e8'],
  STYLE_3: ['#ffdbdd', '#fff0f1'],
  STYLE_4: ['#feeac8', '#fef6e9'],
  STYLE_5: ['#e9f8e0', '#f6fcf2'],
  STYLE_6: ['#b6fffb', '#e2fffd'],
  STYLE_7: ['#ede5fb', '#f8f4fd'],
  STYLE_8: ['#f6dff2', '#fbf2fa'],
  STYLE_9: ['#d9f3ff', '#f0faff'],
  STYLE_10: ['#ddecff', '#f1f7ff'],
  STYLE_11: ['#f0f0f0', '#f9f9f9'],
  STYLE_12: ['#e1e1e1', '#f3f3f3'],
};

const groups = forEachStyle((style) => {
  const entry = defaultTheme.groups[style];
  const [plate, paper] = tints[style];
  // Each changed record is spread into a new one because the default theme still uses its own.
  // Records not named here, such as `calendarTask`, are shared by both themes.
  return {
    ...entry,
    group: { ...entry.group, innerFill: plate },
    task: { ...entry.task, fill: paper, text: '#8C8C8C' },
    pillTask: { ...entry.pillTask, fill: paper, footerShadow: 'none' },
    ganttTask: { ...entry.ganttTask, rowTaskBackgroundColor: plate },
  };
});

export const veyTheme: ThemePalette = { groups, workspace: groups.STYLE_10 };
