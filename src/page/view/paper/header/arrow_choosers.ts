/*
 * Draws three buttons for a selected relationship, for its start, its line and its end, each
 * opening a popover with samples to pick from. Button and popover take their choices from the same
 * function and the current value from the line as drawn, so the face of a button agrees with the
 * sample marked in its popover. A pick is applied to the item as a whole line, not as a single
 * field.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { ArrowStyle, EdgeStyle } from '../../../../shared/protocol/fields/paper_item';
import type { Paper } from '../../../model/paper';
import type { PaperItem } from '../../../model/paper_item';
import { drawLine, drawSamples, headNames, lineNames } from '../../paper_item/sidebar/style/choices';
import { StyleControls, type StyleOptions } from '../../paper_item/sidebar/style/controls';
import { mayEdit } from '../menus/item_entries';
import type { PaperView } from '../paper';
import { showPopover } from './popover';

type Property = 'arrowStartStyle' | 'edgeStyle' | 'arrowEndStyle';

/**
 * The samples appear in the order given here.
 */
const heads: readonly ArrowStyle[] = ['dot', 'straight', 'arrow', 'none'];
const lines: readonly EdgeStyle[] = ['solid', 'dashed', 'dotted'];

/**
 * A function and not a constant, so that the texts are looked up at each draw instead of once when
 * the module loads.
 */
const names = (): Record<Property, string> => ({
  arrowStartStyle: i18n.getSingular('Start of the line'),
  edgeStyle: i18n.getSingular('Line style'),
  arrowEndStyle: i18n.getSingular('End of the line'),
});

/**
 * A head is drawn only at the end it would change, so the same style gives a different picture for
 * the start and for the end.
 */
const choicesOf = (property: Property): { value: string; label: string; content: TemplateResult }[] =>
  property === 'edgeStyle'
    ? lines.map((value) => ({ value, label: lineNames()[value], content: drawLine({ middle: value }) }))
    : heads.map((value) => ({
        value,
        label: headNames()[value],
        content: drawLine(property === 'arrowStartStyle' ? { start: value } : { end: value }),
      }));

/** As it is drawn, which may be more than what the item holds. */
const lineOf = (item: PaperItem) => ({
  arrowStartStyle: item.getArrowStartStyle() ?? null,
  edgeStyle: item.getEdgeStyle() ?? null,
  arrowEndStyle: item.getArrowEndStyle() ?? null,
});

/** It stays open, so that one choice after the other can be tried. */
class ArrowChooser extends StyleControls {
  constructor(
    options: StyleOptions,
    private readonly property: Property,
  ) {
    super(options);
  }

  protected drawSections(_paper: Paper, item: PaperItem): unknown {
    const { property } = this;
    const choices = choicesOf(property);
    const samples = choices.map((choice) => ({
      ...choice,
      // Each item's drawn line is the base and the picked property overrides it, so the spread has
      // to come first. A line drawn as dot, solid, arrow becomes dot, dashed, arrow when 'dashed'
      // is picked. Ends that came from a default are thereby written to the item as well.
      choose: () => this.apply((each) => ({ ...lineOf(each), [property]: choice.value })),
    }));
    // This is -1 when the drawn style is null or not among the choices.
    const chosen = choices.findIndex(({ value }) => value === lineOf(item)[property]);
    return drawSamples('looks in-a-row', names()[property], samples, chosen);
  }
}

/** The buttons for the two heads and the line of a selected relationship; each shows what is chosen. */
export function drawArrowChoosers(map: PaperView, item: PaperItem): unknown {
  if (item.getType() !== 'relationship' || !mayEdit(map, [item])) return nothing;
  return (['arrowStartStyle', 'edgeStyle', 'arrowEndStyle'] as const).map((property) => {
    const label = names()[property];
    const open = ({ currentTarget: anchor }: Event): void => {
      if (!(anchor instanceof Element)) return;
      const make = (): ArrowChooser => new ArrowChooser({ entityManager: map.entityManager, models: [item] }, property);
      // The property is part of the name, which keeps the three popovers apart.
      showPopover(map, `${property}-chooser`, { anchor, label, placement: 'bottom', className: 'map-popover' }, make);
    };
    // A style that isn't among the choices gets a plain line as its face, so the button is never
    // empty.
    const face = choicesOf(property).find(({ value }) => value === lineOf(item)[property])?.content ?? drawLine({});
    return html`<button
      type="button"
      class="btn btn-quiet arrow-chooser arrow-chooser-${property}"
      title=${label}
      aria-label=${label}
      @click=${open}
    >
      ${face}
    </button>`;
  });
}
