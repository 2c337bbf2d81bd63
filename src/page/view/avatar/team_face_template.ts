import { html, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import type { UserGroup } from '../../model/user_group';
import { drawFacePicture } from './face_template';

/** A team as plain markup, for rows in which its name stands beside it. */
export function drawTeamFace(team: UserGroup): TemplateResult {
  const { background, foreground: color } = team.getPalette();
  return html`<span class="avatar face" aria-hidden="true"
    ><span class="initials" style=${styleMap({ color, background })}><i class="icon-teams"></i></span
    >${drawFacePicture(team.get('avatarUrl'))}</span
  >`;
}
