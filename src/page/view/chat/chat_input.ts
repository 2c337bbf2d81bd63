import { i18n } from '../../../shared/i18n/current';
import type { Discussion } from '../../model/discussion';
import { mayChangeFiles } from '../attachment/rights';
import { followWriting } from '../common/lost_words';
import { canWrite, followChat } from '../discussion/rights';
import { chatPictureSizes } from '../entity/attachments/files';
import { Composer, type ComposerOptions } from '../input/composer';
import { sendMessage } from './send';

export interface DiscussionInputOptions extends Pick<
  ComposerOptions,
  'entityManager' | 'draftId' | 'onEditPreviousMessage' | 'onAddTask'
> {
  model: Discussion;
  /** In place of the chat's own. */
  placeholder?: string;
  autoFocus?: boolean;
  /** The post that it answers. */
  replyDiscussionMessageId?: string;
  onSent?: () => void;
}

/** A key that bounces sends once; what was typed meanwhile stays. */
const sendPauseMs = 300;

/** Writes messages with their files into a chat or the pulse. */
export class DiscussionInput extends Composer {
  constructor(options: DiscussionInputOptions) {
    const { entityManager, model, replyDiscussionMessageId, onSent } = options;
    const isPulse = model.isPulse();
    const placeholder = (): string =>
      canWrite(entityManager, model)
        ? (options.placeholder ?? model.getPlaceholderText(entityManager))
        : i18n.getSingular('You can read this chat, but not write in it');
    let sentAt = -Infinity;
    super({
      autoFocus: true,
      ...options,
      placeholder: placeholder(),
      keepsPlaceholder: isPulse,
      submitOnEnterKey: !isPulse,
      allowAttachments: true,
      mayAttach: (tellsWhy) => mayChangeFiles(entityManager, model, 'attachments/add', tellsWhy),
      pictureSizes: { generateThumbnail: true, extraImageFileSizes: chatPictureSizes },
      dropText: isPulse
        ? i18n.getSingular('Drop files here to attach them to your answer')
        : i18n.getSingular('Drop files here to send them with your message'),
      onSend: (composed) => {
        const isEmpty = !composed.text && !composed.attachments.length;
        if (isEmpty || performance.now() - sentAt < sendPauseMs || !canWrite(entityManager, model)) return false;
        sentAt = performance.now();
        sendMessage(entityManager, model, composed, replyDiscussionMessageId);
        onSent?.();
        return true;
      },
    });
    let shown: string | undefined;
    const follow = (): void => {
      if (shown === placeholder()) return;
      this.updatePlaceholder((shown = placeholder()));
      this.input.setReadOnly(!canWrite(entityManager, model));
    };
    followChat(this, entityManager, model, follow);
    follow();
    // A half-written pulse goes on in the next one; only a comment goes with its own.
    if (isPulse && !replyDiscussionMessageId) return;
    const handBackWords = followWriting(this, entityManager, model);
    this.listenTo(entityManager.getCollection('DISCUSSION'), 'remove', (gone) => gone === model && handBackWords());
  }
}
