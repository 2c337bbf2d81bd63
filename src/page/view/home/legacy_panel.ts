// In no screen of the program.
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';

/** The ways to the urgency lists and the calendar, for the accounts that keep them. */
export class LegacyPanel extends View {
  constructor(private readonly options: { entityManager: EntityStore }) {
    super();
    this.el.className = 'home-panel legacy-panel';
  }

  protected override template(): TemplateResult {
    const { user } = this.options.entityManager;
    return html`${user?.hasLegacyFeature('URGENCY_LISTS') ? drawLink('list', 'urgency', i18n.getSingular('View urgency lists')) : nothing}
    ${user?.hasLegacyFeature('SCHEDULE') ? drawLink('calendar', 'calendar', i18n.getSingular('View my calendar')) : nothing}`;
  }
}

function drawLink(view: 'list' | 'calendar', icon: string, label: string): TemplateResult {
  const open = (event: Event): void => {
    event.preventDefault();
    Events.trigger('controller/load/view', `overview-${view}`);
  };
  return html`<a class="btn" role="link" tabindex="0" @click=${open}><i class="icon-${icon}"></i>${label}</a>`;
}
