// In no screen of the program.
import type { Setting } from './settings';
import { Text } from './text';
import { TextPath } from './text_path';
import { TSpan } from './tspan';

/** A text along a path, which stands in the same group. */
export class TextOnPath extends Text {
  /** The id of the path after a number sign. */
  declare readonly href: Setting<string>;
  declare readonly startOffset: Setting<string | number | undefined>;
  #run: { path: TextPath; span: TSpan } | undefined;

  static {
    const keep = (): void => undefined;
    this.define({ href: { initial: '', write: keep }, startOffset: { initial: undefined, write: keep } });
  }

  /** The length of the drawn text; 0 as long as it stands in no page. */
  getTextLength(): number {
    const node = this.#run?.path.el;
    return node instanceof SVGTextContentElement && node.isConnected ? node.getComputedTextLength() : 0;
  }

  override createTextElements(lines: readonly string[]): void {
    this.#run ??= this.#makeRun();
    const { path, span } = this.#run;
    path.href(this.href());
    const offset = this.startOffset();
    if (offset !== undefined) path.setAttribute('startOffset', offset);
    span.text(lines.join(' '));
  }

  #makeRun(): { path: TextPath; span: TSpan } {
    const path = new TextPath().appendTo(this);
    return { path, span: new TSpan().appendTo(path) };
  }

  /** The path has the place; a coordinate of its own would shift the text along it. */
  protected override isBound(): boolean {
    return true;
  }

  protected override drawCoordinates(): void {
    // Nothing to write.
  }
}
