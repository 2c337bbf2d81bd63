import type { TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { isRecord, textIn } from '../../../shared/json';
import { isOpenableAddress } from '../../base/text/web_address';
import { ChooserFrame } from '../google/chooser_frame';
import { drawChooser, drawFailure } from '../google/connection';
import { Popup } from '../widgets/popups/popup';

export interface DropboxFile {
  name: string;
  link: string;
  bytes: number;
  thumbnailLink: string | undefined;
}

/** An entry that stands for no file does not cost the others their place. */
export const readDropboxFiles = (files: unknown): DropboxFile[] =>
  (Array.isArray(files) ? files : []).flatMap((file: unknown) => {
    const link = isRecord(file) ? textIn(file, 'link') : undefined;
    if (isRecord(file) && link && isOpenableAddress(link)) {
      return {
        name: textIn(file, 'name') ?? link,
        link,
        bytes: Number(file['bytes']) || 0,
        thumbnailLink: textIn(file, 'thumbnailLink'),
      };
    }
    console.log('Unable to upload file. No file selected');
    return [];
  });

/** Lets files be chosen that stay in the person's Dropbox. */
export class DropboxChooser extends Popup {
  constructor(private readonly success: (files: DropboxFile[]) => void) {
    super();
  }

  protected override onOpen(): void {
    const frame = new ChooserFrame({
      name: 'dropbox',
      title: i18n.getSingular('Dropbox'),
      request: { linkType: 'preview', multiselect: true },
      onFailure: () => {
        this.removeView('frame');
        this.render();
      },
      onAnswer: ({ files }) => {
        if (!this.modal.isOpen) return;
        this.close();
        const chosen = readDropboxFiles(files);
        if (chosen.length) this.success(chosen);
      },
    });
    this.replaceView('frame', frame);
    this.render();
  }

  protected override template(): TemplateResult {
    const failure = i18n.getSingular('There was a problem connecting to Dropbox.');
    const content = this.hasView('frame') ? this.slot('frame') : drawFailure(failure, () => this.onOpen());
    return drawChooser(i18n.getSingular('Dropbox'), content);
  }
}
