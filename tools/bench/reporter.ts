import type { UserConsoleLog } from 'vitest';
import { DefaultReporter } from 'vitest/node';
import { isFigure } from './figure';

/** Prints the figures and what has failed. What the program logs meanwhile would bury them. */
export default class FigureReporter extends DefaultReporter {
  override onUserConsoleLog({ content }: UserConsoleLog): void {
    for (const line of content.split('\n')) if (isFigure(line)) this.log(line);
  }

  protected override printTestModule(): void {}
}
