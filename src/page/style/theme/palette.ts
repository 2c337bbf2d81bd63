/*
 * Turns one hue for each category style into a complete colour theme. A theme supplies only a
 * function from a hue to tones; createPalette runs it for every style, and styleEntry spreads the
 * resulting tones over the fields that the style classes read. One tone feeds many fields, so
 * changing it in a theme recolours canvas, lists, sidebar and Gantt chart together.
 */
import type { GroupStyle } from '../../../shared/protocol/fields/group';
import { mixed } from './shade';
import type { Tones } from './tones';

/** The colours of every kind of element that shows a category's colour, for one category style. */
export type StyleEntry = ReturnType<typeof styleEntry>;

export interface PaletteDefaults {
  innerShadowRadius?: number;
}

/** A colour theme. Style objects read these very records: nobody writes into them. */
export interface ThemePalette {
  groups: Readonly<Record<GroupStyle, StyleEntry>>;
  /** For tasks without a category. */
  workspace: StyleEntry;
  defaults?: PaletteDefaults;
}

/** The one colour that is chosen for each category style; all others follow from it. */
export const hues: Readonly<Record<GroupStyle, string>> = {
  STYLE_1: '#F6A500',
  STYLE_2: '#F78009',
  STYLE_3: '#E63A51',
  STYLE_4: '#F09F1D',
  STYLE_5: '#5AA725',
  STYLE_6: '#1AB2B0',
  STYLE_7: '#895EE1',
  STYLE_8: '#CA5CBE',
  STYLE_9: '#0F98EC',
  STYLE_10: '#3A80FF',
  STYLE_11: '#A4A4A4',
  STYLE_12: '#6F6F6F',
};

/**
 * Calls `make` once for each key of `hues` and collects the results under the same keys. The casts
 * are needed because Object.entries and Object.fromEntries know keys only as strings; they hold
 * because the type of `hues` demands exactly the known styles.
 */
export function forEachStyle<T>(make: (style: GroupStyle, hue: string) => T): Record<GroupStyle, T> {
  return Object.fromEntries(
    Object.entries(hues).map(([style, hue]) => [style, make(style as GroupStyle, hue)]),
  ) as Record<GroupStyle, T>;
}

export function createPalette(tonesOf: (hue: string) => Tones, defaults?: PaletteDefaults): ThemePalette {
  const groups = forEachStyle((_, hue) => styleEntry(tonesOf(hue)));
  // `workspace` is the same object as `groups.STYLE_10`, not a copy, so a write to one would show
  // in the other. Without defaults the key is left out altogether instead of being set to
  // undefined.
  return { groups, workspace: groups.STYLE_10, ...(defaults && { defaults }) };
}

/**
 * An inset shadow draws the line inside the box and, unlike a border, takes no room in the layout.
 */
const outlined = (colour: string): string => `inset 0 0 0 1px ${colour}`;
const underlined = (colour: string): string => `inset 0 -2px 0 ${colour}`;

/**
 * StyleEntry is inferred from what this returns, so adding, renaming or removing a field here
 * changes the type that the themes and style classes must match.
 */
function styleEntry(tones: Tones) {
  const { soft, line, mark, text, full, on, ink, quiet, card, edge, plate, ring, name, disc, label, stroke, ui } =
    tones;
  return {
    group: { innerFill: plate, outerFill: ring, text: name, uiText: name, uiFill: ui, uiStroke: line },
    task: {
      fill: disc,
      text: label,
      small: quiet,
      // A completed task is as pale as its category.
      textCompleted: mixed(name, 0.7, plate),
      stroke,
      strokeActive: mark,
      uiFill: ui,
      section: ring,
      dateTag: ring,
      progress: full,
      tick: full,
      tickShadow: ring,
      innerShadow: stroke,
      dropFill: full,
      dropText: on,
    },
    pillTask: {
      fill: card,
      completeBackground: full,
      completeBackgroundNotCompleted: card,
      completeIcon: on,
      completeIconShadow: 'none',
      completeIconNotCompleted: mark,
      completeShadow: 'none',
      completeShadowNotCompleted: outlined(mark),
      progressBar: full,
      text: ink,
      textCompleted: quiet,
      breadcrumb: quiet,
      tagLabelText: text,
      tagLabelTextStrikethrough: quiet,
      tagLabelIcon: mark,
      usersBadgeText: on,
      usersBadgeBackground: full,
      actionZoneBackground: line,
      actionZoneText: ink,
      footerShadow: underlined(edge),
      footerShadowPercentComplete: underlined(line),
      sortingColumnHeaderFill: soft,
      sidebarCompleteShadow: 'none',
      sidebarIconNotCompleted: mark,
    },
    calendarTask: { footerShadow: outlined(edge), selectedFooterShadow: `inset 0 0 0 2px ${mark}` },
    taskSidebar: {
      taskSidebarHeaderBorderColor: line,
      taskSidebarHeaderBackgroundColor: soft,
      taskSidebarHeaderBoxShadow: 'none',
      taskSidebarHeaderTextColor: ink,
      taskSidebarHeaderTextShadow: 'none',
      taskSidebarHeaderCheckboxBackgroundColor: card,
      taskSidebarHeaderCheckboxBorderColor: mark,
      taskSidebarHeaderCheckboxBoxShadow: 'none',
      taskSidebarHeaderCheckboxCheckmarkColor: mark,
      taskSidebarHeaderCheckboxCheckmarkShadow: 'none',
      taskSidebarHeaderCheckboxCheckmarkCompletedColor: text,
      taskSidebarHeaderCheckboxCheckmarkCompletedShadow: 'none',
    },
    ganttGroup: {
      rowGroupBorderColor: line,
      rowGroupBackgroundColor: plate,
      rowGroupHighlightBackgroundColor: ring,
      barGroupBorderColor: mark,
    },
    ganttTask: {
      rowTaskBackgroundColor: plate,
      barTaskBorderColor: stroke,
      barTaskBackgroundColor: line,
      barTaskBoxShadow: 'none',
      barTaskProgressColor: full,
      barMilestoneBorderColor: stroke,
      barMilestoneBackgroundColor: full,
    },
  };
}
