/*
 * Draws a category's colour swatches as one radio group, each filled from the palette through the
 * `--fill` custom property. It keeps no state: the checked swatch follows `style` and a click only
 * calls `onChoose`, so the caller has to draw again with the new style.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../../shared/i18n/current';
import { type GroupStyle, GroupStyles } from '../../../../shared/protocol/fields/group';
import { entryFor } from '../../../style/base';
import type { ThemePalette } from '../../../style/theme/palette';
import { hueOfStyle } from '../task/common/group_tree';

export interface StyleChoice {
  style: GroupStyle;
  palette: ThemePalette;
  /** A sub-category has no choice. */
  hasParent: boolean;
  isDisabled?: boolean;
  onChoose: (style: GroupStyle) => void;
}

const styles = Object.values(GroupStyles);

/** The colours that a category can have. */
export function drawStyles({ style, palette, hasParent, isDisabled = false, onChoose }: StyleChoice): TemplateResult {
  // `live` compares with the input's real checked state, so a swatch that the user clicked is set
  // back if the caller draws again with the old style. The spoken number is the place in the full
  // list plus one, also when a sub-category shows a single swatch.
  const drawStyle = (each: GroupStyle): TemplateResult =>
    html`<input
      type="radio"
      name="style"
      class="style-block ${hueOfStyle(each)}"
      style=${styleMap({ '--fill': entryFor(each, palette).group.uiFill })}
      aria-label=${i18n.getSingular('Color {{number}}', { number: styles.indexOf(each) + 1 })}
      .checked=${live(each === style)}
      ?disabled=${isDisabled}
      @click=${() => onChoose(each)}
    />`;
  return html`<div class="group-edit-style" role="radiogroup" aria-label=${i18n.getSingular('Color')}>
    ${(hasParent ? [style] : styles).map(drawStyle)}
    ${hasParent ? html`<span class="small muted">${i18n.getSingular('It takes the color of its parent')}</span>` : nothing}
  </div>`;
}
