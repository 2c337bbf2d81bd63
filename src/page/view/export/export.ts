/*
 * Gives the export dialogs their common frame and the controls they are drawn with. A subclass
 * describes its present state in step(), which is read anew at each render, and calls turn() after
 * changing that state. An export that needs a page goes through whileLoading(), which has the page
 * made and uploaded before send() asks for the job; a request without a page can use send()
 * directly. The outcome of the job isn't awaited here.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { i18n } from '../../../shared/i18n/current';
import type { ExportFile, ExportPdfRequest, RequestOf } from '../../../shared/protocol/routes';
import { Alert } from '../../base/alert/alert';
import { drawAnimation } from '../../base/animation_data/animation_data';
import { reportFailure } from '../../base/error_reporting/error_reporting';
import { Dialog } from '../../base/overlay/dialog';
import type { ShellEntityManager } from '../app/contracts';
import { drawCancelButton, drawCloseButton, isChecked, onSubmit } from '../common/dialog_parts';
import { type ExportCall, requestExport, uploadPage } from './requests';

/** What one step of an export dialog shows. */
export interface Step {
  title: string;
  body: unknown;
  /** With it the step has the button "Export". */
  submit?: () => unknown;
  back?: (() => void) | undefined;
}

export interface Format {
  id: string;
  icon: string;
  label: string;
  note: string;
  run: () => unknown;
}

/**
 * An entry may be false and then draws nothing, so a caller can write a condition before a format
 * instead of filtering the list.
 */
export const drawFormats = (formats: readonly (Format | false)[]): TemplateResult =>
  html`<div class="export-formats">
    ${formats.map((format) =>
      format
        ? html`<button type="button" class="export-format" data-type=${format.id} @click=${() => format.run()}>
            <i class="icon-${format.icon}"></i><strong>${format.label}</strong><small>${format.note}</small>
          </button>`
        : nothing,
    )}
  </div>`;

/**
 * A click changes the box without lit knowing. With live the value is compared with the box
 * itself, so a render also sets it back when set() didn't take the change over.
 */
export const drawCheck = (name: string, label: string, isOn: boolean, set: (isOn: boolean) => void): TemplateResult =>
  html`<label class="choice">
    <input
      type="checkbox"
      class="check"
      name=${name}
      .checked=${live(isOn)}
      @change=${(event: Event) => set(isChecked(event))}
    />
    ${label}
  </label>`;

/**
 * The shared name makes the browser treat the choices as one group, so it has to differ between
 * groups of the same form.
 */
export const drawRadios = <V extends string>(
  name: string,
  title: string,
  choices: readonly (readonly [value: V, label: string])[],
  chosen: V,
  set: (value: V) => void,
): TemplateResult =>
  html`<div class="lines" role="radiogroup" aria-label=${title}>
    <span class="label">${title}</span>
    ${choices.map(
      ([value, label]) =>
        html`<label class="choice">
          <input
            type="radio"
            class="radio"
            name=${name}
            value=${value}
            .checked=${live(value === chosen)}
            @change=${() => set(value)}
          />
          ${label}
        </label>`,
    )}
  </div>`;

/** The base of the export dialogs: one step at a time, and a loader while an export is prepared. */
export abstract class ExportBase extends Dialog {
  #isBusy = false;

  constructor(protected readonly entityManager: ShellEntityManager) {
    super({ focus: '.body :is(button, input)' });
  }

  protected abstract step(): Step;

  /** After a change of the step. */
  protected turn(): void {
    const { el } = this.render();
    // The button that had the focus may be gone after the render. While the loader is shown the
    // body offers no control, and the first button of the dialog takes the focus instead.
    (el.querySelector<HTMLElement>('.body :is(button, input)') ?? el.querySelector('button'))?.focus();
  }

  /** One export at a time. The dialog closes when the work answers true, and shows its step again otherwise. */
  protected async whileLoading(work: () => Promise<boolean>): Promise<void> {
    if (this.#isBusy || !this.modal.isOpen) return;
    // Set before turn(), since the template picks the loader by it. It also turns away a second
    // click during the work.
    this.#isBusy = true;
    this.turn();
    // Work that throws counts as not done: the failure is reported, the person is told, and the
    // step comes back for another try.
    const isDone = await work().catch((error: unknown) => {
      reportFailure('An export could not be prepared', error);
      Alert.error(i18n.getSingular('The export could not be started. Please try again.'));
      return false;
    });
    // The dialog may have been closed during the work, also by send() itself, and then there is
    // nothing left to draw.
    if (this.isRemoved) return;
    if (isDone) return void this.close();
    this.#isBusy = false;
    // An alert has the focus by now.
    this.render();
  }

  /** Closes without waiting for the answer. */
  protected send<N extends ExportCall>(name: N, request: RequestOf<N>): void {
    // A dialog closed during the upload ends here, so the uploaded page never becomes a job.
    if (!this.modal.isOpen) return;
    void requestExport(this.entityManager, name, request);
    this.close();
  }

  /**
   * The name of the page serves the upload alone and is kept out of the request, while the other
   * options wait for the file and go with it.
   */
  protected exportPdf(
    make: () => Promise<Blob>,
    { htmlFileName, ...options }: Omit<ExportPdfRequest, 'file'> & { htmlFileName: string },
  ): Promise<void> {
    return this.#upload(make, { htmlFileName }, (file) => this.send('exportPDF', { ...options, file }));
  }

  /**
   * Unlike with a PDF, the name and the type go to the upload and into the request as well.
   */
  protected exportImage(make: () => Promise<Blob>, options: { htmlFileName: string; type: string }): Promise<void> {
    return this.#upload(make, options, (file) => this.send('exportImage', { ...options, file }));
  }

  /** Whoever closes the dialog meanwhile has called the export off. */
  #upload(
    make: () => Promise<Blob>,
    { htmlFileName, type }: { htmlFileName: string; type?: string },
    send: (file: ExportFile) => void,
  ): Promise<void> {
    return this.whileLoading(async () => {
      const file = await uploadPage(this.entityManager, await make(), htmlFileName, type);
      if (file) send(file);
      // Without a file the answer is false, which keeps the dialog open at its step.
      return file !== undefined;
    });
  }

  protected override template(): TemplateResult {
    const { title, body, submit, back } = this.step();
    const loader = html`<div class="export-loader" role="status">
      ${drawAnimation('exporter')}
      <p>${i18n.getSingular('Preparing your export...')}</p>
    </div>`;
    const backButton = html`<button type="button" class="btn btn-quiet start back" @click=${() => back?.()}>
      <i class="icon-arrow-left"></i>${i18n.getSingular('Back')}
    </button>`;
    const exportButton = html`<button type="submit" class="btn btn-primary do-export">
      ${i18n.getSingular('Export')}
    </button>`;
    const footer = html`<footer>
      ${back ? backButton : nothing}${drawCancelButton()}${submit ? exportButton : nothing}
    </footer>`;
    // While busy the footer goes and the header stays, so the dialog can still be closed, which
    // calls the export off.
    return html`<form class="modal export-dialog" @submit=${onSubmit(() => submit?.())}>
      <header>
        <h2>${title}</h2>
        ${drawCloseButton()}
      </header>
      <div class="body">${this.#isBusy ? loader : body}</div>
      ${!this.#isBusy && (back || submit) ? footer : nothing}
    </form>`;
  }
}
