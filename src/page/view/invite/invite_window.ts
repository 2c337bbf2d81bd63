/*
 * Puts a title and a close button around a content that sends 'event:addContacts' and
 * 'view:closed'. The first goes on to the caller's add, the second closes the popup, so the
 * content needn't know the window.
 */
import { html, type TemplateResult } from 'lit-html';
import type { User } from '../../model/user';
import { drawCloseButton } from '../common/dialog_parts';
import { Popup } from '../widgets/popups/popup';
import type { InviteContent } from '../app/dialogs';

interface InviteWindowOptions {
  title: string;
  content: InviteContent;
  add: (contacts: readonly User[]) => void;
}

/** The frame around the ways to choose many people at once. */
export class InviteWindow extends Popup {
  readonly #title: string;

  constructor({ title, content, add }: InviteWindowOptions) {
    super();
    this.#title = title;
    this.addView('content', content);
    content.on('event:addContacts', add);
    content.on('view:closed', () => this.close());
  }

  /**
   * The content is drawn before the frame that takes it in by its name.
   */
  override render(): this {
    this.renderView('content');
    return super.render();
  }

  protected override template(): TemplateResult {
    return html`<div class="modal" id="invite-modal">
      <header>
        <h2>${this.#title}</h2>
        ${drawCloseButton()}
      </header>
      <div class="body">${this.slot('content')}</div>
    </div>`;
  }
}
