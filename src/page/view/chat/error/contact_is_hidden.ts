import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { drawAnimation } from '../../../base/animation_data/animation_data';
import { View } from '../../../base/halvoran/view';
import { singularMarkup } from '../../../base/i18n/markup';
import { clipPlain } from '../../../base/text/clip';
import { track } from '../../../base/tracking/tracking';
import type { EntityStore } from '../../../collection/entities';
import type { User } from '../../../model/user';
import { updateUser } from '../../../model/user_state';
import { drawChatProblem } from './chat_not_found';

export class ContactIsHidden extends View {
  constructor(private readonly options: { entityManager: EntityStore; model: User }) {
    super();
    this.el.className = 'chat-problem contact-is-hidden';
    this.listenTo(options.model, 'change:fullname', () => this.requestRender());
  }

  protected override template(): TemplateResult {
    const { entityManager, model } = this.options;
    const name = model.getDisplayName();
    const unhide = (): void => {
      updateUser(
        entityManager,
        new PatchBuilder().updateByObject('contacts', { userId: model.id }, 'hidden', false).getPatches(),
      );
      track('contact unhidden');
    };
    const userName = html`<b title=${name}><bdi>${clipPlain(name, 30)}</bdi></b>`;
    return drawChatProblem(
      html`${drawAnimation('peopleView')}
        <h2>${i18n.getSingular('Contact is hidden')}</h2>
        <p>${singularMarkup('You currently have {{userName}} set to hidden', { userName })}</p>
        <button type="button" class="btn btn-primary" @click=${unhide}>
          ${i18n.getPlural('Re-add contact', 'Re-add {{count}} contacts', { count: 1 })}
        </button>`,
    );
  }
}
