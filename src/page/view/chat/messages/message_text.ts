import { escapeHtml } from '../../../../shared/html_text';
import { getText } from '../../../base/i18n/discussion_notice_text';
import { xmlToCleanText } from '../../../base/text/util';
import type { DiscussionMessage } from '../../../model/discussion_message';

/** As entity markup. */
export const markupOfMessage = (message: DiscussionMessage): string =>
  (message.isTypeNotice() && getText({ data: message.get('data') })) || message.get('text');

/** Converts the texts of messages once each. Names that must be fetched first come later: then `onLate` is told. */
export class MessageTexts {
  #held = new WeakMap<DiscussionMessage, { markup: string; shown: string }>();

  constructor(
    private readonly convert: (markup: string, message: DiscussionMessage, done: (shown: string) => void) => void,
    private readonly onLate: (message: DiscussionMessage) => void,
  ) {}

  /** Somebody whom they may mention has another name. */
  forget(): void {
    this.#held = new WeakMap();
  }

  /** HTML that may go into the page. */
  get(message: DiscussionMessage): string {
    const markup = markupOfMessage(message);
    const held = this.#held.get(message);
    if (held?.markup === markup) return held.shown;
    const text = { markup, shown: escapeHtml(xmlToCleanText(markup)) };
    let isLate = false;
    this.#held.set(message, text);
    this.convert(markup, message, (shown) => {
      text.shown = shown;
      if (isLate) this.onLate(message);
    });
    isLate = true;
    return text.shown;
  }
}
