/** A guide as the help names it. */
export interface Guide {
  label: string;
  /** Where it is found. */
  place: string;
  /** Only where that is on screen. */
  start?: () => void;
}
