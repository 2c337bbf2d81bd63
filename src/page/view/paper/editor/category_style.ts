import { html } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { Paper } from '../../../model/paper';
import type { PaperItem } from '../../../model/paper_item';
import { CATEGORY_COLOURS } from '../../../tvl/styles/category_colours';
import { colourLabel, drawLine, drawSamples, drawSection, lineNames } from '../../paper_item/sidebar/style/choices';
import { StyleControls } from '../../paper_item/sidebar/style/controls';

const CATEGORY_STYLES = ['dotted', 'dashed', 'solid'] as const;

/** The colour and the line of a category's outline. */
export class CategoryStyle extends StyleControls {
  protected drawSections(_paper: Paper, category: PaperItem): unknown {
    const colours = CATEGORY_COLOURS.map(({ fill, stroke }, index) => ({
      label: colourLabel(index),
      style: { background: fill, '--edge': stroke },
      choose: () => this.apply(() => ({ strokeColour: stroke, fillStartColour: fill, fillEndColour: fill })),
    }));
    const colour = CATEGORY_COLOURS.findIndex(
      ({ fill, stroke }) => stroke === category.getStrokeColour() && fill === category.getFillStartColour(),
    );
    const lines = CATEGORY_STYLES.map((edgeStyle) => ({
      label: lineNames()[edgeStyle],
      content: drawLine({ middle: edgeStyle }),
      choose: () => this.apply(() => ({ edgeStyle })),
    }));
    const line = CATEGORY_STYLES.indexOf(category.getEdgeStyle() ?? 'dashed');
    const [colourName, lineName] = [i18n.getSingular('Color'), i18n.getSingular('Line')];
    return html`${drawSection(colourName, drawSamples('swatches twelve', colourName, colours, colour))}
    ${drawSection(lineName, drawSamples('looks three', lineName, lines, line))}`;
  }
}
