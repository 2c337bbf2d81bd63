import type { Element } from './element';

/** Called with a value it sets it and answers the element, so that calls chain; without one it answers what was last set. */
export interface Setting<T> {
  (value?: null): T;
  <E>(this: E, value: T): E;
}

export interface SettingRule<T> {
  /** The attribute of the node; the name of the setting when not given. */
  attribute?: string;
  /** What is answered before anything was set. The node is not given it. */
  initial: T;
  /** Throws for a value that the node can't have. */
  check?(value: T): void;
  /** Draws the value, in place of the one attribute. */
  write?(element: Element, value: T): void;
  /** An empty text asks instead of setting. */
  isAskedByEmpty?: boolean;
}

/** Refuses sizes below 0. */
export const notNegative =
  (kind: string, name: string) =>
  (value: unknown): void => {
    if (Number(value) < 0) {
      throw new TypeError(`${kind}: cannot set ${name} value of ${kind.toLowerCase()} to a negative number`);
    }
  };
