// In no screen of the program.
import { textWidth } from '../../base/measure/text_width';
import type { Point } from '../math/vector';
import { Element } from './element';
import type { Setting } from './settings';
import { TSpan } from './tspan';
import { wrapText } from './wrap_text';

/** A text in lines. Set its size, font and limits first: they count when the text is set. */
export class Text extends Element {
  declare readonly text: Setting<string>;
  declare readonly fontSize: Setting<number>;
  declare readonly fontWeight: Setting<string | number>;
  declare readonly fontFamily: Setting<string>;
  /** Which end of each line stands at the position: "start", "middle" or "end". */
  declare readonly textAlignment: Setting<string>;
  declare readonly textDecoration: Setting<string>;
  declare readonly textShadow: Setting<string>;
  /** 0: no limit. */
  declare readonly maxLines: Setting<number>;
  declare readonly maxWidth: Setting<number>;
  declare readonly breakOnNewLine: Setting<boolean>;
  /**
   * Filled by `parseText`; the count is that of the lines left after `maxLines` was applied.
   */
  declare readonly metrics: () => { numberLines?: number };
  /**
   * The lines now in the node, kept so that they can be moved, and removed when the text changes.
   */
  #lines: TSpan[] = [];

  static {
    // Settings with this writer leave the node alone. Their values are only read back, most of
    // them when a text is wrapped.
    const keep = (): void => undefined;
    this.define({
      text: {
        initial: '',
        // The whole text is wrapped and drawn anew here. A limit changed later has no writer that
        // does so, and counts from the next text on.
        write(element, text) {
          if (element instanceof Text) element.createTextElements(element.parseText(String(text)));
        },
      },
      fontSize: { attribute: 'font-size', initial: 12 },
      fontWeight: { attribute: 'font-weight', initial: 'normal' },
      fontFamily: { attribute: 'font-family', initial: 'sans-serif' },
      textAlignment: { attribute: 'text-anchor', initial: 'middle' },
      textDecoration: { attribute: 'text-decoration', initial: '' },
      textShadow: {
        initial: '0px 2px 1px #000',
        // The shadow is a CSS property, so it goes into the style and not into an attribute.
        write: (element, shadow) => element.setStyle('text-shadow', String(shadow)),
      },
      maxLines: { initial: 0, write: keep },
      maxWidth: { initial: 0, write: keep },
      breakOnNewLine: { initial: true, write: keep },
      metrics: { initial: {}, write: keep },
    });
  }

  constructor() {
    super();
    // Initial values are not given to the node by themselves. Without this line SVG would use its
    // own default, "start", while `textAlignment()` answers "middle".
    this.setAttribute('text-anchor', this.textAlignment());
  }

  override get elementType(): string {
    return 'text';
  }

  /** The lines of a text within the limits. */
  parseText(text: string): string[] {
    const font = { family: this.fontFamily(), weight: this.fontWeight() };
    const wrapping = { maxWidth: this.maxWidth(), maxLines: this.maxLines(), breakOnNewLine: this.breakOnNewLine() };
    // Width is measured with the family, weight and size set at this moment, so a font changed
    // afterwards can make lines wider than `maxWidth`.
    const lines = wrapText(text, wrapping, (line) => textWidth(line, font, this.fontSize()));
    this.attributes['metrics'] = { numberLines: lines.length };
    return lines;
  }

  /**
   * The old lines go first, or they would stay in the node beside the new ones. `dy` counts from
   * the line before: at size 12 three lines get 0, 12 and 12 and so stand 0, 12 and 24 below the
   * position.
   */
  createTextElements(lines: readonly string[]): void {
    for (const line of this.#lines) line.remove();
    this.#lines = lines.map((line, i) =>
      new TSpan()
        .text(line)
        .dy(i ? this.fontSize() : 0)
        .x(this.drawn.x)
        .appendTo(this),
    );
  }

  protected override canRest(): boolean {
    return true;
  }

  protected override drawCoordinates({ x, y }: Point): void {
    this.setAttribute('x', x).setAttribute('y', y);
    // Each line has an `x` of its own, which wins over that of the text, so it must be moved too.
    // `y` is needed only once, because the lines follow by `dy`.
    for (const line of this.#lines) line.x(x);
  }
}
