import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { View } from '../../../base/halvoran/view';
import { drawTool } from '../../common/tool_button';
import { followItem, followRights } from '../../entity/item';
import { changeItem, findOpenMap, type ItemContext, mayChange } from '../../paper_item/context';
import { drawProperty } from '../../paper_item/sidebar/style/choices';
import type { StyleRule } from '../paper_styles';

/** Bends are stored from the start: seen from the other end they stay where they are. */
const reversed: StyleRule = ({ attributes: { sourceId, targetId, controlPoints } }) => ({
  sourceId: targetId,
  targetId: sourceId,
  controlPoints: controlPoints?.toReversed().map(({ x, y }) => ({ x: 1 - x, y: 0 - y })) ?? null,
});

/** The two ends of a relationship. */
export class ConnectionsTab extends View {
  readonly #context: ItemContext;

  constructor({ entityManager, model }: ItemContext) {
    super();
    this.#context = { entityManager, model };
    this.el.className = 'style-section item-connections';
    followItem(this, model, ['sourceId', 'targetId'], () => this.requestRender());
    followRights(this, entityManager, model, () => this.requestRender());
  }

  protected override template(): TemplateResult {
    const context = this.#context;
    return html`${this.#drawEnd(i18n.getSingular('From'), context.model.get('sourceId'))}
      ${this.#drawEnd(i18n.getSingular('To'), context.model.get('targetId'))}
      <button type="button" class="btn" ?disabled=${!mayChange(context)} @click=${() => changeItem(context, reversed)}>
        <i class="icon-repeat"></i>${i18n.getSingular('Reverse direction')}
      </button>`;
  }

  #drawEnd(name: string, id: string | null): unknown {
    const { entityManager } = this.#context;
    const end = entityManager.getCollection('PAPER_ITEM').get(id);
    if (!end) return nothing;
    const goTo = (): void => findOpenMap(end.getPaperId())?.centreBeside(this.el, end);
    return drawProperty(
      name,
      html`<bdi class="clip">${end.getWords(entityManager)}</bdi
        >${drawTool('focus-in', i18n.getSingular('Go to branch'), goTo)}`,
    );
  }
}
