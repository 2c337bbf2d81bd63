import { html, nothing, type TemplateResult } from 'lit-html';
import { textWithPictures } from '../../base/emoji/convert';
import { setTooltip } from '../../base/overlay/tooltip';
import { drawHtml } from '../../base/text/draw_html';
import type { UserPresence } from '../../base/user/presence';

export const setUserTooltip = (el: Element, content: () => string | TemplateResult): (() => void) =>
  setTooltip(el, { content, className: 'user-tooltip' });

/** A name and, for people whose presence is known, what they do now. */
export function drawUserTooltip(title: string, presence: UserPresence | undefined): string | TemplateResult {
  if (!presence) return title;
  return html`<div class="user-tooltip-title">${title}</div>
    <div class="user-tooltip-status">
      <i style="background: ${presence.getStatusColor()}"></i>
      <span>${drawHtml(textWithPictures(presence.getStatusText()))}</span>
    </div>`;
}

/** The arrow that leads from a message or list to the avatar beside it. */
export const drawArrow = (isShown: boolean, assetUrl: (path: string) => string): TemplateResult | typeof nothing =>
  isShown
    ? html`<img class="avatar-arrow" src=${assetUrl('/images/icons/bubbles/bubble-left.svg')} alt="" />`
    : nothing;
