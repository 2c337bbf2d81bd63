import { html, nothing, type TemplateResult } from 'lit-html';
import type { User } from '../../../model/user';
import { drawFace } from '../../avatar/face_template';
import { isAddress } from '../../members/invites';

/** One person as a row, with whatever control the list gives them. */
export function drawChatMember(user: User, control: unknown = nothing): TemplateResult {
  const name = user.getName();
  return html`<li class="member" data-id=${user.id}>
    ${drawFace(user, { isDecorative: true, showPresence: !isAddress(user) })}<bdi class="clip" title=${name}
      >${name}</bdi
    >${control}
  </li>`;
}
