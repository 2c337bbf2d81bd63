/**
 * A date that a person chose, as it is stored: with a time the instant, without one midnight UTC of the chosen day. An end at 23:59 stands
 * for its whole day: whoever moves, copies or compares ends asks `endsWithDay`.
 */
export interface UserDate {
  date: string;
  hasTime: boolean;
  /** The time is held but left out of shown texts. */
  hideTime?: boolean;
}
