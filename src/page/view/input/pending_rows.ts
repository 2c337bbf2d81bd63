import { html, nothing, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { extensionOf } from '../../../shared/file_names';
import { i18n } from '../../../shared/i18n/current';
import { drawTool } from '../common/tool_button';

/** An attachment that waits to go with the next text. */
export interface PendingRow {
  _id: string;
  filename: string;
  type?: string | undefined;
  /** From 0 to 100, while it is being uploaded. */
  progress?: number | undefined;
}

/** What stands for a file that has no picture: ".pdf", "LINK". */
export function badgeOf({ type, filename }: Pick<PendingRow, 'type' | 'filename'>): string | TemplateResult {
  if (type === 'LINK') return i18n.getSingular('LINK');
  const extension = extensionOf(filename);
  return extension ? `.${extension}` : html`<i class="icon-file"></i>`;
}

export const drawProgress = (percent: number, label = i18n.getSingular('Uploading')): TemplateResult =>
  html`<span
    class="progress"
    role="progressbar"
    aria-label=${label}
    aria-valuenow=${Math.round(percent)}
    style=${styleMap({ '--value': `${percent}%` })}
    ><i></i
  ></span>`;

export function drawPendingRows(rows: readonly PendingRow[], remove: ((id: string) => void) | undefined): unknown {
  if (!rows.length) return nothing;
  return html`<ul class="pending-attachments" aria-label=${i18n.getSingular('Attachments')}>
    ${rows.map((row) => {
      const { _id, filename, progress } = row;
      const label = i18n.getSingular('Remove {{name}}', { name: filename });
      return html`<li data-id=${_id}>
        <span class="file-badge">${badgeOf(row)}</span>
        <bdi class="clip" title=${filename}>${filename}</bdi>
        ${progress === undefined ? nothing : drawProgress(progress)}
        ${remove ? drawTool('close', label, () => remove(_id), { removes: 'file' }) : nothing}
      </li>`;
    })}
  </ul>`;
}
