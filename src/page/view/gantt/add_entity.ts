import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { type MenuItem, openMenu } from '../../kit/menu';

/** The "New" button of a chart, which stands in the sub-header. */
export class CreateEntityOptions extends View {
  constructor(private readonly getOptions: () => readonly MenuItem[]) {
    super();
  }

  protected override template(): TemplateResult {
    const label = i18n.getSingular('New');
    const open = ({ currentTarget }: Event): unknown =>
      currentTarget instanceof Element && openMenu(currentTarget, this.getOptions(), { label });
    return html`<button
      type="button"
      id="create-entity-dropdown"
      class="btn btn-primary"
      aria-haspopup="menu"
      ?disabled=${this.getOptions().every(({ isDisabled }) => isDisabled)}
      @click=${open}
    >
      <i class="icon-plus"></i>${label}
    </button>`;
  }
}
