/*
 * Draws the button for public sharing and opens its settings on a press. The settings are imported
 * as a type here and their code is loaded on first use, so drawing the button does not need it.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { lazy } from '../../base/lazy';
import { openDialog } from '../../base/overlay/dialog';
import type { SharingOptions } from './settings';

const code = lazy(() => import('./settings'));

export async function openPublicSharing(options: SharingOptions): Promise<void> {
  await openDialog(new (await code.load()).Settings(options));
}

/** Says whether the board is public, and opens the dialog. Its host draws it anew when the visibility changes. */
export function drawPublicSharingButton(options: SharingOptions): TemplateResult {
  const { model, entityManager } = options;
  const isPublic = model.isPublic();
  const state = isPublic ? i18n.getSingular('Public On') : i18n.getSingular('Public Off');
  // Only an admin of the board reads whether it is on or off; others get the plain word, though
  // the `on` class is set for them too.
  const label = model.isUserAdmin(entityManager.user?.id) ? state : i18n.getSingular('Public');
  return html`<button
    type="button"
    class="btn btn-icon public-sharing-button ${isPublic ? 'on' : ''}"
    title=${label}
    aria-label=${label}
    aria-haspopup="dialog"
    @click=${() => void openPublicSharing(options)}
  >
    <i class="icon-public"></i>
  </button>`;
}
