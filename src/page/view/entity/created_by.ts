import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { getFormattedDateShort } from '../../base/date/util';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { singularMarkup } from '../../base/i18n/markup';
import { shorten } from '../../base/text/clip';
import type { EntityStore } from '../../collection/entities';
import type { User } from '../../model/user';
import { drawFace, followPeople } from '../avatar/face_template';
import { attachEventHandlers } from '../common/entity_links';

export interface CreatedByOptions {
  entityManager: EntityStore;
  createdBy: string | undefined;
  createdAt: string | null | undefined;
}

const longestName = 28;

/** Says who made something and when; the name leads to the chat with that person. */
export class CreatedBy extends View {
  constructor(private readonly options: CreatedByOptions) {
    super();
    this.el.className = 'created-by-wrapper';
    attachEventHandlers(this.el);
    const { entityManager, createdBy } = options;
    followPeople(
      this,
      entityManager,
      () => this.render(),
      (id) => id === createdBy,
    );
    this.listenTo(Events, 'day:changed', () => this.render());
  }

  protected override template(): TemplateResult {
    const { createdAt } = this.options;
    const createdBy = this.#creator;
    const name = html`<bdi class="created-by" title=${createdBy?.getDisplayName() ?? nothing}
      >${this.#drawName(createdBy)}</bdi
    >`;
    return html`${createdBy ? drawFace(createdBy, { size: 24, isDecorative: true }) : nothing}
      <p>
        ${singularMarkup('Created by {{name}}', { name })}${
          createdAt
            ? html`, <time class="created-at" datetime=${createdAt}>${getFormattedDateShort(createdAt)}</time>`
            : nothing
        }
      </p>`;
  }

  get #creator(): User | undefined {
    const { entityManager, createdBy } = this.options;
    return entityManager.getCollection('USER').get(createdBy);
  }

  #drawName(createdBy: User | undefined): unknown {
    const { entityManager } = this.options;
    if (!createdBy) return i18n.getSingular('an unknown user');
    const isOwn = createdBy.id === entityManager.user?.id;
    const name = isOwn ? i18n.getSingular('You') : shorten(createdBy.getDisplayName(), longestName);
    const chatId = isOwn
      ? createdBy.getPersonalDiscussionId()
      : entityManager.getCollection('DISCUSSION').getOneToOneByUserId(entityManager, createdBy.id)?.id;
    return chatId ? html`<button type="button" class="link user-link" data-id=${chatId}>${name}</button>` : name;
  }
}
