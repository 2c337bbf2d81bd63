/*
 * Draws a link attachment as a card, either as a bare template or through a component that takes
 * the entry as a prop. Both go through `drawAttachmentLink` without a model, so the card is a real
 * anchor only if the entry is a link with an openable address; otherwise the same content sits in
 * a plain span.
 */
import { html, type TemplateResult } from 'lit-html';
import type { AttachmentEntry } from '../../../../shared/protocol/fields/entries';
import { ViewComponent } from '../../../base/halvoran/component';
import { drawAttachmentLink } from './list_item';

/** A card with the name and the address of a link, which opens it outside. Nothing is fetched from there. */
export const drawLinkAttachment = (attachment: AttachmentEntry): TemplateResult =>
  html`<div class="attachments-list-item link-attachment has-link">
    ${drawAttachmentLink(
      undefined,
      attachment,
      html`<span class="file-badge"><i class="icon-link"></i></span
        ><span class="attachment-details"
          ><bdi class="attachment-name clip" title=${attachment.filename}>${attachment.filename}</bdi
          ><span class="attachment-byline clip" title=${attachment.url}>${attachment.url}</span></span
        ><i class="icon-external"></i>`,
    )}
  </div>`;

export class LinkAttachment extends ViewComponent<{ attachment: AttachmentEntry }> {
  protected override template(): TemplateResult {
    return drawLinkAttachment(this.props.attachment);
  }
}
