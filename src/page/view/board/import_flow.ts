/*
 * Offers the import of mind maps and runs it as a loop between two dialogs, one for files and one
 * for the cloud. What each dialog returns decides whether the other opens next or the loop ends
 * with an answer. The button is drawn only if one of two abilities is present.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { hasAbility } from '../../base/abilities';
import { lazy } from '../../base/lazy';
import { openDialog } from '../../base/overlay/dialog';
import { dialogs } from '../../base/overlay/modal';
import type { ShellEntityManager } from '../app/contracts';
import type { FadeOption } from './board_dialog';

export const importDialogs = lazy(() => import('../import/dialogs'));

export const canImportMaps = (): boolean => hasAbility('TVX_IMPORT') || hasAbility('TAVORELL_IMPORT');

/** Only where the service can import. */
export const drawImportButton = (run: () => unknown, classes = ''): TemplateResult | typeof nothing =>
  canImportMaps()
    ? html`<button type="button" class="btn btn-quiet import-papers ${classes}" @click=${() => run()}>
        <i class="icon-upload"></i>${i18n.getSingular('Import')}
      </button>`
    : nothing;

/** From the files to the cloud and back, until an import is started or the person leaves. Answers whether one was. */
export async function importMaps(entityManager: ShellEntityManager, { showFade }: FadeOption = {}): Promise<boolean> {
  const { ImportMindmaps, ImportTavorellCloud } = await importDialogs.load();
  let hasEnded = false;
  const owner = {};
  dialogs.on('ending', () => (hasEnded = true), owner);
  try {
    // The caller's showFade reaches only the first dialog; coming back from the cloud dialog opens
    // the files dialog with false.
    for (let fade = showFade; ; fade = false) {
      const files = await openDialog(new ImportMindmaps({ entityManager, showFade: fade }));
      // hasEnded is read after each dialog, so once 'ending' has fired no further dialog opens.
      if (!files?.showImportTavorellCloud || hasEnded) return files?.filesToImport === true;
      const cloud = await openDialog(new ImportTavorellCloud({ entityManager, showFade: false }));
      if (!cloud?.showImportMindmaps || hasEnded) return !hasEnded;
    }
  } finally {
    // The owner object limits this to the listener added above, and finally removes it even when a
    // dialog throws.
    dialogs.off(undefined, undefined, owner);
  }
}
