const fillsByStroke = {
  '#169AFF': '#a1d6ff',
  '#4DC9FF': '#b7e9ff',
  '#00D0C5': '#99ece8',
  '#7BDA42': '#caf0b3',
  '#F5B500': '#fbe199',
  '#FB8E00': '#fdd299',
  '#F24E54': '#fab8ba',
  '#D26AC4': '#edc3e7',
  '#B088F6': '#dfcffb',
  '#BABABA': '#e3e3e3',
  '#767676': '#c8c8c8',
  '#383838': '#afafaf',
};

/** Twelve outlines, and the same twelve with a pale fill. They are stored as they are written here. */
export const CATEGORY_COLOURS: readonly { stroke: string; fill: string }[] = [
  ...Object.keys(fillsByStroke).map((stroke) => ({ stroke, fill: 'transparent' })),
  ...Object.entries(fillsByStroke).map(([stroke, fill]) => ({ stroke, fill })),
];
