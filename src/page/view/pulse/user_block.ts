/*
 * Draws the two ways in which the pulse presents a person: a face as a button to their feed, and a
 * header with name, job, time and chat button. Both leave navigation to openPulse and
 * openDirectChat and keep no state.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { EntityStore } from '../../collection/entities';
import type { User } from '../../model/user';
import { drawFace } from '../avatar/face_template';
import { openDirectChat } from '../discussion/chats';
import { openPulse } from './util';

/** A face that leads to the person's own feed. */
export const drawPulseFace = (user: User, size: number, label = user.getDisplayName()): TemplateResult =>
  html`<button type="button" class="pulse-face" title=${label} @click=${() => openPulse({ userId: user.id })}>
    ${drawFace(user, { size, isDecorative: true })}<span class="screen-reader-only">${label}</span>
  </button>`;

/** Introduces a person: name, job, and the way to a chat with them. */
export function drawUserBlock(store: EntityStore, user: User | undefined, time: unknown = nothing): TemplateResult {
  // The author may not be in the store; the header is still drawn, without job and chat.
  const name = user?.getDisplayName() ?? i18n.getSingular('Unknown');
  const jobTitle = user?.get('jobTitle');
  // Nobody is offered a chat with themselves, nor with a person who could not be found.
  const chat =
    user && user.id !== store.user?.id
      ? html`<button type="button" class="btn btn-quiet small open-chat" @click=${() => openDirectChat(store, user.id)}>
          ${i18n.getSingular('Open Chat')}
        </button>`
      : nothing;
  // The time is put in as given, so a caller may pass a template, or leave it out and get nothing.
  return html`<header class="pulse-user-block">
    <bdi class="name clip" title=${name}>${name}</bdi>
    ${jobTitle ? html`<bdi class="small muted clip" title=${jobTitle}>${jobTitle}</bdi>` : nothing}${time}${chat}
  </header>`;
}
