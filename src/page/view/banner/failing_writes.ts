import { html, nothing, type TemplateResult } from 'lit-html';
import type { DataFaultKind } from '../../../shared/data_faults';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';

/** Stands over the sheet as long as changes can't be written to this machine's disk. */
export class FailingWritesBanner extends View {
  #reason: DataFaultKind | undefined;

  constructor() {
    super();
    this.listenTo(Events, 'stores:failing', (reason) => {
      this.#reason = reason;
      this.requestRender();
    });
  }

  protected override template(): TemplateResult | typeof nothing {
    if (!this.#reason) return nothing;
    // A full disk often shows as a mere failure to write.
    const text =
      this.#reason === 'readOnly'
        ? i18n.getSingular(
            'Your latest changes can’t be saved on this computer: your data folder is write-protected. Leave this window open until this notice goes.',
          )
        : i18n.getSingular(
            'Your latest changes can’t be saved on this computer. Its disk may be full: make room on it, and leave this window open until this notice goes.',
          );
    return html`<div class="banner danger" role="alert"><i class="icon-error"></i><span>${text}</span></div>`;
  }
}
