/** The looks of a mind map, as its `themeId` holds them. */
export const Styles = {
  speed: 'speed',
  box: 'box',
  line: 'line',
  direction: 'direction',
  descendingColour: 'descendingColour',
  vey: 'vey',
  organic: 'organic',
  radial: 'radial',
  flowchart: 'flowchart',
  capture: 'capture',
  freehand: 'freehand',
  organic_vey: 'organic_vey',
} as const;
export type StyleId = keyof typeof Styles;

const organicStyles: readonly (string | null)[] = [Styles.organic, Styles.freehand, Styles.organic_vey];

/** Whether branches are lines that end where people have put them. */
export const isOrganicStyle = (themeId: string | null): boolean => organicStyles.includes(themeId);
