import { html, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { isEmojiAddress } from '../../base/emoji/catalogue';
import type { UserGroup } from '../../model/user_group';

/** A team as plain markup, for rows in which its name stands beside it. */
export function drawTeamFace(team: UserGroup): TemplateResult {
  const { background, foreground: color } = team.getPalette();
  const url = team.get('avatarUrl');
  return html`<span class="avatar face" aria-hidden="true"
    >${
      url
        ? html`<img class=${isEmojiAddress(url) ? 'whole' : ''} src=${url} alt="" />`
        : html`<span class="initials" style=${styleMap({ color, background })}><i class="icon-teams"></i></span>`
    }</span
  >`;
}
