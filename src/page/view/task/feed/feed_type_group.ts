import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { FeedRow } from './task_history';

/** Stands before a run of minor records and folds or unfolds it. */
export interface FoldLine {
  readonly key: string;
  readonly runKeys: readonly string[];
  readonly isOpen: boolean;
}

/** The lines of a feed. A run stays open as long as one of its rows has been unfolded, whatever joins it. */
export function foldMinorRuns(rows: readonly FeedRow[], unfolded: ReadonlySet<string>): (FeedRow | FoldLine)[] {
  const runs: FeedRow[][] = [];
  for (const row of rows) {
    const run = runs.at(-1);
    if (run?.[0]?.record.isMajor() === row.record.isMajor()) run.push(row);
    else runs.push([row]);
  }
  return runs.flatMap((run) => {
    if (run[0]?.record.isMajor()) return run;
    const runKeys = run.map(({ key }) => key);
    const isOpen = runKeys.some((key) => unfolded.has(key));
    return [{ key: `fold-${runKeys[0]}`, runKeys, isOpen }, ...(isOpen ? run : [])];
  });
}

export function drawFoldLine({ runKeys: { length: count }, isOpen }: FoldLine, toggle: () => void): TemplateResult {
  return html`<button type="button" class="link feed-fold" aria-expanded=${isOpen} @click=${toggle}>
    ${
      isOpen
        ? i18n.getPlural('Hide {{count}} minor update', 'Hide {{count}} minor updates', { count })
        : i18n.getPlural('{{count}} minor update hidden', '{{count}} minor updates hidden', { count })
    }
  </button>`;
}
