const isSame = (a: string, b: string): boolean => a.toLowerCase() === b.toLowerCase();

/** Hands out the items of a list in their order, those in use left out; when all are taken the list starts over. */
export class ColorManager {
  readonly colors: readonly string[];
  availableColors: string[] = [];

  constructor(options: { colors: readonly string[]; used?: readonly string[] }) {
    if (!options?.colors) throw new TypeError('options.colors is missing');
    this.colors = options.colors;
    this.resetColors();
    for (const color of options.used ?? []) {
      this.setColorUsed(color);
      if (!this.availableColors.length) this.resetColors();
    }
  }

  /** The same one until it is taken; never the ignored one while there is another. */
  getNextColor(ignored = '', isTaken = false): string | undefined {
    const isOther = (color: string): boolean => !isSame(color, ignored);
    if (!this.availableColors.some(isOther)) this.resetColors();
    const next = this.availableColors.find(isOther) ?? this.availableColors[0];
    if (isTaken && next !== undefined) this.setColorUsed(next);
    return next;
  }

  setColorUsed(used: string): this {
    const place = this.availableColors.findIndex((color) => isSame(color, used));
    if (place >= 0) this.availableColors.splice(place, 1);
    return this;
  }

  resetColors(): this {
    this.availableColors = [...this.colors];
    return this;
  }
}
