// In no screen of the program.
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';

/** Stands where a person could be: nobody is assigned, or the person isn't known here. */
export class AvatarUnassigned extends View {
  readonly name: string;

  constructor({ name }: { name?: string } = {}) {
    super();
    this.name = name ?? i18n.getSingular('Unassigned');
    this.el.className = 'avatar-view unassigned';
  }

  override render(): this {
    super.render().initTooltips();
    return this;
  }

  protected override template(): TemplateResult {
    return html`<span class="avatar" role="img" aria-label=${this.name} title=${this.name}
      ><i class="icon-user"></i
    ></span>`;
  }
}
