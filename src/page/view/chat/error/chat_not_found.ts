import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { View } from '../../../base/halvoran/view';
import { drawCloseSidebar } from '../header_tools';

/** A sheet that says why there is no chat in its place. */
export const drawChatProblem = (content: TemplateResult): TemplateResult =>
  html`<header role="none" class="chat-header">
      <div class="titles"></div>
      ${drawCloseSidebar()}
    </header>
    <div class="people-sheet"><div class="empty">${content}</div></div>`;

export class ChatNotFound extends View {
  constructor() {
    super();
    this.el.className = 'chat-problem chat-not-found';
  }

  protected override template(): TemplateResult {
    return drawChatProblem(
      html`<span class="sign warning"><i class="icon-chat"></i></span>
        <h2>${i18n.getSingular('Chat not found')}</h2>
        <p>${i18n.getSingular('This chat may no longer exist or you may have an incorrect link')}</p>`,
    );
  }
}
