import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { createMomentFast } from '../../base/date/util';
import type { MessageScroller } from '../../kit/message_scroller';
import type { DiscussionMessage } from '../../model/discussion_message';
import { drawTool } from '../common/tool_button';
import type { ReadState, UnreadMark } from './read_state';

interface UnreadMarksOptions {
  scroller: MessageScroller;
  readState: ReadState;
  findLine: () => HTMLElement | undefined;
  /** The same for a line that stands further up than what is drawn; of a long way to it the first part. */
  reachLine: () => HTMLElement | undefined;
  redraw: () => void;
}

/** The line at which the new messages begin, and the sign over the chat that leads there until the person has reached it. */
export class UnreadMarks {
  #unread: UnreadMark | undefined;
  #isFloating = false;

  constructor(private readonly options: UnreadMarksOptions) {}

  get firstId(): string | undefined {
    return this.#unread?.firstId;
  }

  get since(): string | undefined {
    return this.#unread?.since;
  }

  set(unread: UnreadMark | undefined): void {
    this.#unread = unread;
    this.#isFloating = unread !== undefined;
    this.options.redraw();
  }

  /** In place of one whose first message is gone. A sign that somebody has closed or followed stays away. */
  replace(unread: UnreadMark | undefined): void {
    const isAmongOthers = this.#unread?.isAmongOthers === true && unread?.isAmongOthers === true;
    this.#unread = unread && { ...unread, isAmongOthers };
    this.options.redraw();
  }

  /** Those that have been loaded above the line may be new as well. */
  takeOlder(userId: string | undefined, messages: readonly DiscussionMessage[]): void {
    const unread = this.#unread;
    if (!unread) return;
    const at = messages.findIndex(({ id }) => id === unread.firstId);
    const older = messages
      .slice(0, Math.max(0, at))
      .filter((message) => message.isTypeUser() && message.isNewTo(userId, unread.since));
    if (!older[0]) return;
    this.#unread = { ...unread, firstId: older[0].id, count: unread.count + older.length };
    // Whoever was led to its former place can go on from there.
    this.#isFloating ||= unread.isAmongOthers;
  }

  /** To be called when the list has been drawn or has moved, and when the focus has come back. */
  check(): void {
    const { scroller, readState, findLine } = this.options;
    const line = this.#isFloating && readState.inFocus && findLine();
    const place = line && scroller.placeOf(line);
    if (place === 'within' || (place === 'above' && !this.#unread?.isAmongOthers)) this.#endFloating();
  }

  drawLine(): TemplateResult {
    const count = this.#unread?.count ?? 0;
    return html`<span>${i18n.getPlural('{{count}} new message', '{{count}} new messages', { count })}</span>
      ${drawTool('close', i18n.getSingular('Close'), () => this.set(undefined))}`;
  }

  drawFloating(): unknown {
    if (!this.#unread || !this.#isFloating) return nothing;
    const { count, since } = this.#unread;
    const date = i18n.formatDate(createMomentFast(since), 'Do MMM HH:mm');
    return html`<div class="unread-marker floating">
      <button type="button" class="marker-message" @click=${() => this.#goToLine()}>
        ${i18n.getPlural('{{count}} message since {{date}}', '{{count}} messages since {{date}}', { count, date })}
      </button>
      ${drawTool('close', i18n.getSingular('Close'), () => this.#dismiss())}
    </div>`;
  }

  #goToLine(): void {
    const { scroller, findLine, reachLine } = this.options;
    const drawn = findLine();
    const line = drawn ?? reachLine();
    // On the way up, older messages would come in between.
    if (line) scroller.show(line, { animate: drawn !== undefined && !this.#unread?.isAmongOthers });
    else scroller.scrollToEnd({ animate: true });
    if (!line || findLine()) this.#endFloating();
  }

  /** It does not come back with older messages. */
  #dismiss(): void {
    if (this.#unread) this.#unread = { ...this.#unread, isAmongOthers: false };
    this.#endFloating();
  }

  #endFloating(): void {
    this.#isFloating = false;
    this.options.redraw();
  }
}
