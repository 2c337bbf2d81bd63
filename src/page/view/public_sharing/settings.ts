import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { i18n } from '../../../shared/i18n/current';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { create } from '../../base/clipboard/clipboard';
import { textOption } from '../../base/router/content_options';
import { leadsHereOnly, linkTo } from '../../base/router/links';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import type { EntityStore } from '../../collection/entities';
import { whileBusy } from '../../kit/busy';
import { Paper } from '../../model/paper';
import type { API } from '../../sync/api/api';
import { type AnyBoard, boardNames, followBoard, kindOf, mayOnBoard } from '../board/kinds';
import { drawCloseButton, isChecked } from '../common/dialog_parts';
import { Popup } from '../widgets/popups/popup';

export interface SharingOptions {
  model: AnyBoard;
  entityManager: EntityStore & { getAPI(): Pick<API, 'updatePublicBoardPassword'> };
}

type PublicRight = 'vote' | 'comment' | 'addBranch';

export function shareUrlOf(board: AnyBoard, partnerId: string | null | undefined): string {
  const { contentType, idKey } = boardNames[kindOf(board)];
  const link = linkTo(contentType, textOption(idKey, board.id));
  if (!partnerId) return link;
  return `${link}?${String(new URLSearchParams({ apid: partnerId, utm_medium: 'affiliate', utm_source: partnerId }))}`;
}

/** Makes a board readable for everybody who has its link, or private again. */
export class Settings extends Popup {
  #passwordFailure = '';

  constructor(private readonly options: SharingOptions) {
    super({ focus: '.segmented > [aria-pressed="true"]:enabled' });
    followBoard(this, options.entityManager, options.model, {
      changed: () => this.requestRender(),
      gone: () => this.close(),
    });
  }

  get #url(): string {
    return shareUrlOf(this.options.model, this.options.entityManager.user?.get('zuvoPartnerId'));
  }

  protected override onOpen(): void {
    const button = this.el.querySelector('.copy-link');
    const copying = button && create(button, { text: () => this.#url, container: this.el });
    this.own(() => copying?.destroy());
  }

  #setPublic(isPublic: boolean): void {
    const { model, entityManager } = this.options;
    if (isPublic === model.isPublic() || !mayOnBoard(model, 'update/visibility')) return;
    sendWebEvent(boardNames[kindOf(model)].category, isPublic ? 'Visibility - Public' : 'Visibility - Private');
    model.updateVisibility(entityManager, isPublic ? 'PUBLIC' : 'PRIVATE');
  }

  /** The empty text takes it away. */
  async #setPassword(password: string, button: HTMLElement): Promise<void> {
    const { model, entityManager } = this.options;
    const request = { entityType: kindOf(model), entityId: model.id, password };
    const answer = new Promise<{ status: number }>((resolve) => {
      entityManager.getAPI().updatePublicBoardPassword(request, resolve);
    });
    const { status } = await whileBusy(button, answer);
    const isSaved = status === 204;
    const field = this.el.querySelector<HTMLInputElement>('.visitor-password input');
    if (isSaved && field) field.value = '';
    const failure =
      status === 0
        ? i18n.getSingular('Internet connection is required')
        : i18n.getSingular('An unknown error has occurred');
    this.#passwordFailure = isSaved ? '' : failure;
    this.requestRender();
  }

  #allow(map: Paper, right: PublicRight, isAllowed: boolean): void {
    const { entityManager } = this.options;
    const builder = new PatchBuilder();
    if (isAllowed !== map.get('publicPermissions')[right]) builder.update(`publicPermissions/${right}`, isAllowed);
    if (right === 'vote' && isAllowed && !map.get('voting')) builder.update('voting', true);
    const patches = builder.getPatches();
    if (!patches.length) return;
    entityManager.updateEntity({ entity: map, patches });
  }

  protected override template(): TemplateResult {
    const { model } = this.options;
    const isPublic = model.isPublic();
    const choice = (label: string, icon: string, makesPublic: boolean): TemplateResult =>
      html`<button
        type="button"
        class=${makesPublic === isPublic ? 'active' : ''}
        aria-pressed=${makesPublic === isPublic}
        ?disabled=${!mayOnBoard(model, 'update/visibility')}
        @click=${() => this.#setPublic(makesPublic)}
      >
        <i class="icon-${icon}"></i>${label}
      </button>`;
    return html`<div class="modal public-sharing">
      <header>
        <h2>${i18n.getSingular('Public link')}</h2>
        ${drawCloseButton()}
      </header>
      <div class="body">
        <div class="visibility">
          <div>
            <strong class="clip" dir="auto">${model.getName()}</strong>
            <p class="muted" role="status">
              ${
                isPublic
                  ? i18n.getSingular('Anyone with the link can see it.')
                  : i18n.getSingular('Only its members can see it.')
              }
            </p>
          </div>
          <div class="segmented" role="group" aria-label=${i18n.getSingular('Visibility')}>
            ${choice(i18n.getSingular('Private'), 'lock', false)}${choice(i18n.getSingular('Public'), 'public', true)}
          </div>
        </div>
        <div class="public-details" ?inert=${!isPublic}>
          <div class="share-link">
            <input
              class="input"
              readonly
              autocomplete="off"
              aria-label=${i18n.getSingular('Public link')}
              .value=${live(this.#url)}
              @focus=${({ target }: Event) => target instanceof HTMLInputElement && target.select()}
            />
            <button type="button" class="btn btn-primary copy-link">${i18n.getSingular('Copy link')}</button>
          </div>
          ${
            leadsHereOnly(this.#url)
              ? html`<p class="link-reach muted">
                  ${i18n.getSingular(
                    'The link opens on this computer only, unless you share a service with others: “A service for a team” in the README tells how.',
                  )}
                </p>`
              : nothing
          }
          ${this.#drawPassword()}
          ${model instanceof Paper && !model.isTypeTemplate() ? this.#drawRights(model) : nothing}
        </div>
      </div>
    </div>`;
  }

  #drawPassword(): TemplateResult {
    const { model } = this.options;
    const isSet = model.attributes.publicPasswordSet;
    const mayChange = mayOnBoard(model, 'update/visibility');
    const submit = (event: SubmitEvent): void => {
      event.preventDefault();
      const { currentTarget: form, submitter } = event;
      const field = form instanceof HTMLFormElement && form.querySelector('input');
      if (!field || !(submitter instanceof HTMLElement)) return;
      const password = field.value.trim();
      field.ariaInvalid = password ? null : 'true';
      if (password) void this.#setPassword(password, submitter);
      else field.focus();
    };
    const remove = ({ currentTarget }: Event): void => {
      if (currentTarget instanceof HTMLElement) void this.#setPassword('', currentTarget);
    };
    const state = isSet
      ? i18n.getSingular('Visitors are asked for the password.')
      : i18n.getSingular('Without a password, the link is enough.');
    return html`<form class="visitor-password" novalidate @submit=${submit}>
      <label for="visitor-password">${i18n.getSingular('Password for visitors')}</label>
      <div>
        <input
          id="visitor-password"
          class="input"
          autocomplete="off"
          spellcheck="false"
          maxlength="255"
          aria-describedby="visitor-password-state"
          placeholder=${isSet ? i18n.getSingular('New password') : i18n.getSingular('None')}
          ?disabled=${!mayChange}
        />
        <button class="btn" ?disabled=${!mayChange}>
          ${isSet ? i18n.getSingular('Change password') : i18n.getSingular('Set password')}
        </button>
        ${
          isSet
            ? html`<button type="button" class="btn btn-quiet" ?disabled=${!mayChange} @click=${remove}>
                ${i18n.getSingular('Remove')}
              </button>`
            : nothing
        }
      </div>
      <p id="visitor-password-state" class=${this.#passwordFailure ? 'error' : 'muted'} role="status">
        ${this.#passwordFailure || state}
      </p>
    </form>`;
  }

  #drawRights(map: Paper): TemplateResult {
    const row = (right: PublicRight, label: string): TemplateResult =>
      html`<label>
        <input
          type="checkbox"
          class="check"
          name=${right}
          .checked=${live(map.get('publicPermissions')[right])}
          ?disabled=${!mayOnBoard(map, `update/publicPermissions/${right}`)}
          @change=${(event: Event) => this.#allow(map, right, isChecked(event))}
        />${label}
      </label>`;
    return html`<fieldset>
      <legend>${i18n.getSingular('Visitors may also')}</legend>
      ${row('vote', i18n.getSingular('Vote on branches'))} ${row('comment', i18n.getSingular('Write comments'))}
      ${row('addBranch', i18n.getSingular('Add branches'))}
    </fieldset>`;
  }
}
