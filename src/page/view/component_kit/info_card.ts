/*
 * Builds a small note with a title, picture, text and optional link, and keeps it placed beside a
 * reference. The caller constructs it and calls open, which puts it in the body and starts the
 * following. The close button only calls onClose, so taking the card away is up to the caller.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { type Anchor, keepBeside, type Placement } from '../../base/overlay/float';
import { drawTool } from '../common/tool_button';
import { drawText } from '../onboarding/tour_text';

export interface InfoCardOptions {
  reference: Anchor;
  placement: Placement;
  /** In pixels, from the reference. */
  distance: number;
  title: string;
  image: TemplateResult;
  /** HTML. */
  description: string;
  /** Without an address there is no link. */
  link: string;
  linkText: string;
  onClose: () => void;
}

/** A hint beside what it explains. It follows that, and takes neither the focus nor clicks elsewhere. */
export class InfoCard extends View {
  constructor(private readonly options: InfoCardOptions) {
    super();
    this.el.className = 'popover info-card';
    this.el.role = 'note';
    this.el.ariaLabel = options.title;
  }

  open(): this {
    const { reference, placement, distance } = this.options;
    // Rendered and in the document before keepBeside gets it, since an element has a size to place
    // by only then.
    document.body.append(this.render().el);
    this.own(keepBeside(reference, this.el, { placement, gap: distance, isFollowing: true }));
    return this;
  }

  protected override template(): TemplateResult {
    // The description goes through drawText instead of being bound as a plain string, because it
    // holds HTML.
    const { title, image, description, link, linkText, onClose } = this.options;
    return html`<header>
        <h3>${title}</h3>
        ${drawTool('close', i18n.getSingular('Close'), onClose)}
      </header>
      ${image}
      <p>${drawText(description)}</p>
      ${link ? html`<a href=${link} target="_blank" rel="noopener">${linkText}</a>` : nothing}`;
  }
}
