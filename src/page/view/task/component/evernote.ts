import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { isRecord } from '../../../../shared/json';
import { hasAbility } from '../../../base/abilities';
import { conf } from '../../../base/conf';
import { Events } from '../../../base/halvoran/events';
import { singularMarkup } from '../../../base/i18n/markup';
import { isOpenableAddress } from '../../../base/text/web_address';
import { openMenu } from '../../../kit/menu';
import type { ApiResult } from '../../../sync/service_types';
import type { TaskContext } from '../context';
import { drawProperty, drawValueButton, TaskField } from './field';

interface Notebook {
  guid: string;
  name: string;
  isDefault?: unknown;
}

const isNotebook = (value: unknown): value is Notebook =>
  isRecord(value) && typeof value['guid'] === 'string' && typeof value['name'] === 'string';

const freshMs = 30_000;
/** Of each signed-in session, shared by all views. */
const fetched = new WeakMap<object, { notebooks: readonly Notebook[]; at: number }>();

const failureTexts = (): Record<string, string> => ({
  REAUTH_REQUIRED: i18n.getSingular("Zuvo's authentication with Evernote has expired."),
  AUTH_REQUIRED: i18n.getSingular('You need to allow Zuvo to sync with Evernote to enable this feature.'),
  QUOTA_REACHED: i18n.getSingular('You have reached your monthly Evernote upload quota.'),
  SYSTEM_ERROR: i18n.getSingular('Evernote may be experiencing technical issues. Please try again later.'),
  PERMISSION_DENIED: i18n.getSingular('You do not have permission to send this task to Evernote.'),
  USER_ERROR: i18n.getSingular('An unexpected error occurred. Please contact Zuvo support if the problem persists.'),
});

/** Sends the task to a notebook, and leads to its note afterwards. Empty for those who have connected no account. */
export class TaskEvernote extends TaskField {
  /** While "sending" the note's record is waited for too. */
  #step: 'offered' | 'choosing' | 'sending' = 'offered';
  #hasAsked = false;
  #chosenGuid: string | undefined;
  #warning: string | undefined;
  #isNoteGone = false;

  constructor(context: TaskContext) {
    super(context, 'task-evernote');
    this.listenTo(context.entityManager.getCollection('USER_TASK_DATA'), 'settled', () => this.requestRender());
    this.listenTo(Events, 'abilities:changed', () => this.requestRender());
  }

  protected override template(): TemplateResult | typeof nothing {
    const { entityManager, task } = this.context;
    const status = entityManager.user?.get('evernoteStatus');
    const [record] = entityManager
      .getCollection('USER_TASK_DATA')
      .filterByTaskId(task.id)
      .filterByService('EVERNOTE').models;
    const note = record?.get('data');
    const isOffered = note?.noteLink !== undefined || this.context.can('task/send-to-evernote');
    if (!hasAbility('EVERNOTE') || status === 'NOT_AUTHORIZED' || !isOffered) return nothing;
    if (note) this.#step = 'offered';
    const content = note
      ? this.#drawNoteLink(note)
      : status === 'AUTHORIZED'
        ? this.#drawSending()
        : drawReauthenticate();
    const warning = this.#warning && html`<p class="evernote-alert" role="alert">${this.#warning}</p>`;
    return drawProperty('note', 'Evernote', html`${content}${warning}`);
  }

  #drawNoteLink({ noteLink, noteGuid }: { noteLink?: string; noteGuid?: string }): unknown {
    if (!noteLink || !isOpenableAddress(noteLink) || this.#isNoteGone) return nothing;
    const check = (): unknown =>
      noteGuid &&
      this.context.entityManager.getEvernote().checkMapping(noteGuid, (result) => {
        this.#isNoteGone = this.#tell(result) && result.status !== 0;
      });
    return html`<a
      href=${noteLink}
      target="_blank"
      rel="noopener noreferrer"
      title=${i18n.getSingular('View this task in Evernote')}
      @click=${check}
      >${i18n.getSingular('View in Evernote')}</a
    >`;
  }

  #drawSending(): unknown {
    if (!this.#hasAsked) this.#fetchNotebooks();
    if (this.#step === 'sending')
      return html`<span class="spinner small" role="status" aria-label=${i18n.getSingular('Sending')}></span>`;
    if (this.#step === 'offered') {
      const choose = (): void => {
        this.#step = 'choosing';
        if (this.#warning) this.#fetchNotebooks();
        this.render();
      };
      return html`<button
        type="button"
        class="link"
        title=${i18n.getSingular('Send this task to Evernote as a new note')}
        @click=${choose}
      >
        ${i18n.getSingular('Send Task To Evernote')}
      </button>`;
    }
    const notebooks = fetched.get(this.context.entityManager)?.notebooks;
    const chosen =
      notebooks?.find(({ guid }) => guid === this.#chosenGuid) ?? notebooks?.findLast(({ isDefault }) => isDefault);
    const entries = (notebooks ?? []).map((notebook) => ({
      label: notebook.name,
      isActive: notebook === chosen,
      run: () => {
        this.#chosenGuid = notebook.guid;
        this.render();
      },
    }));
    const name =
      chosen?.name ?? (notebooks ? i18n.getSingular('Choose a notebook') : i18n.getSingular('Loading notebooks'));
    return html`<div class="value-line">
      ${drawValueButton(html`<span class="clip">${name}</span>`, (button) => entries.length && openMenu(button, entries), { isEnabled: entries.length > 0, isEmpty: !chosen })}
      <button type="button" class="btn small" ?disabled=${!chosen} @click=${() => chosen && this.#send(chosen)}>
        ${i18n.getSingular('Send')}
      </button>
    </div>`;
  }

  #fetchNotebooks(): void {
    const { entityManager } = this.context;
    this.#hasAsked = true;
    this.#warning = undefined;
    if (Date.now() - (fetched.get(entityManager)?.at ?? -Infinity) < freshMs) return;
    entityManager.getEvernote().getNotebooks(({ status, body }) => {
      if (status === 200 && body?.notebooks)
        fetched.set(entityManager, { notebooks: body.notebooks.filter(isNotebook), at: Date.now() });
      else {
        console.warn('getNotebooks error');
        this.#step = 'offered';
        this.#warning = i18n.getSingular('Could not get your notebooks from Evernote.');
      }
      this.requestRender();
    });
  }

  #send({ guid }: Notebook): void {
    const { entityManager, task } = this.context;
    this.#step = 'sending';
    this.#warning = undefined;
    this.render();
    entityManager.getEvernote().sendToEvernote(task.id, guid, (result) => {
      if (this.#tell(result)) this.#step = 'choosing';
    });
  }

  /** Answers whether the call has failed. */
  #tell({ status, body }: ApiResult): boolean {
    const text =
      failureTexts()[body?.error?.code ?? ''] ??
      i18n.getSingular('An unexpected error occurred. Try refreshing the page and try again.');
    this.#warning = status === 204 ? undefined : text;
    this.requestRender();
    return status !== 204;
  }
}

function drawReauthenticate(): TemplateResult {
  const address = `${conf.services.account.url}/integrations#evernote`;
  const reauthenticateLink = html`<a href=${address} target="_blank" rel="noopener"
    >${i18n.getSingular('Re-authenticate')}</a
  >`;
  return html`<p>${singularMarkup('{{reauthenticateLink}} to send this task', { reauthenticateLink })}</p>`;
}
