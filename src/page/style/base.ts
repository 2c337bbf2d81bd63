import type { GroupStyle } from '../../shared/protocol/fields/group';
import type { PaletteDefaults, StyleEntry, ThemePalette } from './theme/palette';

/** The style of a category; nothing for what stands in none. */
export type StyleId = GroupStyle | null | undefined;

/** The colours, sizes and opacities of one kind of element in one category colour. Cheap: made anew wherever it is needed. */
export abstract class Base<C extends object> {
  constructor(
    /** The palette's own record. */
    readonly colors: Readonly<C>,
    readonly defaults: PaletteDefaults = {},
  ) {}

  /** A style that the palette lacks, and none at all, give the colours of `STYLE_10`. */
  static lookupStyleRef(styleId: StyleId, { groups }: ThemePalette): StyleEntry {
    return styleId && Object.hasOwn(groups, styleId) ? groups[styleId] : groups.STYLE_10;
  }

  getTextColor(): string {
    return '#fff';
  }

  getTextFontSize(): number {
    return 16;
  }

  getOpacity(): number {
    return 1;
  }

  getDragOpacity(): number {
    return 0.75;
  }
}

/** What stands in no category has the colours of the workspace. */
export const entryFor = (styleId: StyleId, palette: ThemePalette): StyleEntry =>
  styleId ? Base.lookupStyleRef(styleId, palette) : palette.workspace;
