/*
 * Asks the user to connect a Zoom account and closes with tryApiOnClose once it makes sense to ask
 * the service again. In a browser the page opens in a popup, whose closing continues by itself. On
 * the desktop it opens outside the app, so the dialog changes its text and waits for a press on
 * Continue.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { Popup } from '../../../base/browser/popup';
import { conf } from '../../../base/conf';
import { Dialog } from '../../../base/overlay/dialog';
import { drawCancelButton, drawCloseButton } from '../../common/dialog_parts';

/** Leads to where a Zoom account is connected, and says whether it is worth asking the service again. */
export class ZoomAuthorize extends Dialog<{ tryApiOnClose: boolean }> {
  /**
   * True once the desktop app has opened the page; it switches both the wording and what the main
   * button does.
   */
  #hasLeft = false;

  constructor(private readonly options: { authorizeUrl: string }) {
    super();
  }

  protected override template(): TemplateResult {
    return html`<div class="modal" id="modal-zoom-authorize">
      <header>
        <h2>${i18n.getSingular('Connect to Zoom')}</h2>
        ${drawCloseButton()}
      </header>
      <div class="body">
        <p role="status">
          ${
            this.#hasLeft
              ? i18n.getSingular('Sign in to Zoom in your browser, then continue here.')
              : i18n.getSingular('Zuvo needs your permission to start Zoom meetings for you.')
          }
        </p>
      </div>
      <footer>
        ${drawCancelButton()}
        <button
          type="button"
          class="btn btn-primary connect-to-zoom"
          @click=${() => (this.#hasLeft ? this.#goOn() : this.#connect())}
        >
          ${this.#hasLeft ? i18n.getSingular('Continue') : i18n.getSingular('Connect to Zoom')}
        </button>
      </footer>
    </div>`;
  }

  #connect(): void {
    const { authorizeUrl: url } = this.options;
    if (conf.runEnv !== 'desktop') {
      const windowOpts = { width: 600, height: 470 };
      // createOpenerOnClick gives back a function, which is called at once so that the popup opens
      // within the user's click.
      return new Popup({
        url,
        windowOpts,
        onOpen: () => undefined,
        onClose: () => this.#goOn(),
      }).createOpenerOnClick()();
    }
    // It opens in the system's browser, which can't be watched from here.
    window.open(url, '_blank', 'noopener');
    this.#hasLeft = true;
    this.render();
  }

  #goOn(): void {
    // The popup can outlive the dialog: if the user has cancelled meanwhile, its closing must not
    // close the dialog a second time. Closing says nothing about whether access was granted; the
    // next request finds that out.
    if (!this.isRemoved) this.close({ tryApiOnClose: true });
  }
}
