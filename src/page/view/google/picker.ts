/*
 * Shows a popup in which one document of Google Drive can be picked. Opening it asks for a token.
 * The answer leads either to a waiting state, such as the request for consent, or to a frame that
 * holds the chooser. A pick closes the popup, is reduced to a plain document and goes to the
 * owner's callback.
 */
import type { TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { isRecord, textIn } from '../../../shared/json';
import { isOpenableAddress } from '../../base/text/web_address';
import type { Auth } from '../../sync/api/auth';
import { Popup } from '../widgets/popups/popup';
import { ChooserFrame } from './chooser_frame';
import { drawChooser, drawWaiting, type Waiting, waitingAfter } from './connection';

export interface DriveDocument {
  name: string;
  url: string;
  sizeBytes: number;
  iconUrl: string | undefined;
}

export interface GooglePickerOptions {
  entityManager: { getAuth(): Pick<Auth, 'getGooglePickerToken'> };
  onGooglePickerSelect: (document: DriveDocument) => void;
}

/** The own files with their folders, then those of shared drives. */
const views = [{ includeFolders: true }, { includeFolders: true, enableTeamDrives: true }];

/** The first one that was picked, with the large form of its icon. */
export function readDocument(docs: unknown): DriveDocument | undefined {
  const first: unknown = Array.isArray(docs) ? docs[0] : undefined;
  if (!isRecord(first)) return undefined;
  const url = textIn(first, 'url');
  // The address comes from the frame, so a document whose address can't be opened is dropped as a
  // whole.
  if (!url || !isOpenableAddress(url)) return undefined;
  const iconUrl = textIn(first, 'iconUrl')
    ?.replace(/_list\.png$/, '_xl128.png')
    .replace('/16/', '/128/');
  // Without a name the address serves as one. A missing or unreadable size becomes 0 instead of
  // NaN.
  return { name: textIn(first, 'name') ?? url, url, sizeBytes: Number(first['sizeBytes']) || 0, iconUrl };
}

/** Lets one document of Google Drive be chosen. */
export class GooglePicker extends Popup {
  /**
   * Undefined means that the frame is shown instead of a waiting state.
   */
  #waiting: Waiting | undefined = { kind: 'loading' };
  #abort: (() => void) | undefined;

  constructor(private readonly options: GooglePickerOptions) {
    super();
  }

  protected override onOpen(): void {
    this.#ask();
  }

  protected override template(): TemplateResult {
    const content = this.#waiting ? drawWaiting(this, this.#waiting, () => this.#ask()) : this.slot('frame');
    return drawChooser(i18n.getSingular('Google Drive'), content);
  }

  #show(waiting: Waiting | undefined): void {
    this.#waiting = waiting;
    // A waiting state takes the frame away, so a retry starts with a new one.
    if (waiting) this.removeView('frame');
    this.requestRender();
  }

  #ask(): void {
    this.#abort?.();
    this.#show({ kind: 'loading' });
    const request = this.options.entityManager.getAuth().getGooglePickerToken(({ body }) => {
      // The answer can arrive after the popup was closed, and then no frame may be built.
      if (!this.modal.isOpen) return;
      const { authorizeUrl, accessToken, appId = '' } = body ?? {};
      if (accessToken && !authorizeUrl) this.#pick({ accessToken, appId });
      else this.#show(waitingAfter(authorizeUrl));
    });
    this.#abort = this.own(() => request.abort());
  }

  #pick({ accessToken, appId }: { accessToken: string; appId: string }): void {
    const frame = new ChooserFrame({
      name: 'google-drive',
      title: i18n.getSingular('Google Drive'),
      request: { accessToken, appId, views },
      onFailure: () => this.#show({ kind: 'failed' }),
      onAnswer: ({ action, docs }) => {
        // 'loaded' is no choice, so the popup stays open.
        if (action === 'loaded' || !this.modal.isOpen) return;
        // Whatever else the chooser answers closes the popup, but only 'picked' hands over a
        // document.
        this.close();
        if (action !== 'picked') return;
        const picked = readDocument(docs);
        if (picked) this.options.onGooglePickerSelect(picked);
        else console.log('Unable to upload file. No file selected');
      },
    });
    // The frame takes its slot before the waiting state is cleared, so the next drawing finds it
    // there.
    this.replaceView('frame', frame);
    this.#show(undefined);
  }
}
