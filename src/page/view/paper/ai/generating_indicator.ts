/*
 * Shows on a map that generation is under way, and serves as the flag for it. No separate state is
 * kept: the map is generating as long as it has a view under this name, so the function that
 * showGenerating returns must be called on every outcome.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { View } from '../../../base/halvoran/view';
import type { PaperView } from '../paper';

const name = 'ai-generating-indicator';

class GeneratingAiIndicator extends View {
  protected override template(): TemplateResult {
    return html`<span class="spinner"></span>${i18n.getSingular('Generating…')}`;
  }
}

export const isGenerating = (map: PaperView): boolean => map.hasView(name);

/** Says that the service is at work for this map. Answers how to end that. */
export function showGenerating(map: PaperView): () => void {
  const { el } = map.replaceView(name, new GeneratingAiIndicator()).render();
  el.className = `tray ink ${name}`;
  el.role = 'status';
  map.el.append(el);
  return () => map.removeView(name);
}
