import { escapeHtml, type Markup } from '../../../../shared/html_text';
import { getText } from '../../../base/i18n/discussion_notice_text';
import type { View } from '../../../base/halvoran/view';
import { xmlToCleanText } from '../../../base/text/util';
import type { EntityStore } from '../../../collection/entities';
import type { DiscussionMessage } from '../../../model/discussion_message';
import { followPeople } from '../../avatar/face_template';

export function markupOfMessage(store: EntityStore, message: DiscussionMessage): Markup {
  const nameOf = (userId: string): string | undefined => store.getCollection('USER').get(userId)?.getDisplayName();
  return (message.isTypeNotice() && getText({ data: message.get('data') }, nameOf)) || message.get('text');
}

/** Converts the texts of messages once each, and again when somebody whom they may name is called differently. */
export class MessageTexts {
  #held = new WeakMap<DiscussionMessage, { markup: string; shown: string }>();

  constructor(
    host: Pick<View, 'listenTo'>,
    private readonly store: EntityStore,
    private readonly convert: (markup: string, message: DiscussionMessage, done: (shown: string) => void) => void,
    /** Without a message all of them may read differently; one alone has names that had to be fetched first. */
    private readonly redraw: (message?: DiscussionMessage) => void,
  ) {
    followPeople(host, store, () => {
      this.#held = new WeakMap();
      redraw();
    });
  }

  /** HTML that may go into the page. */
  get(message: DiscussionMessage): string {
    const markup = markupOfMessage(this.store, message);
    const held = this.#held.get(message);
    if (held?.markup === markup) return held.shown;
    const text = { markup, shown: escapeHtml(xmlToCleanText(markup)) };
    let isLate = false;
    this.#held.set(message, text);
    this.convert(markup, message, (shown) => {
      text.shown = shown;
      if (isLate) this.redraw(message);
    });
    isLate = true;
    return text.shown;
  }
}
