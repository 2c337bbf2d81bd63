import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Cache } from '../../base/cache/cache';
import { View } from '../../base/halvoran/view';
import { DiscussionInput } from '../chat/chat_input';
import { signedInUser } from '../common/signed_in';
import { pulseDraft } from '../common/unsent_words';
import { drawPulseFace } from './user_block';
import type { PulseOptions } from './util';

export interface PulseFormOptions extends PulseOptions {
  /** The pulse that it comments on; without one it writes a new pulse. */
  replyDiscussionMessageId?: string | undefined;
  onSent: () => void;
  onEditPreviousMessage: () => void;
}

/** What somebody has half written stays with them when they get another pulse, as after leaving a team. */
function draftOfPulse({ entityManager, discussion }: PulseOptions): string {
  const drafts = new Cache({ entityManager });
  // Earlier versions kept it by the pulse.
  const former = drafts.getTaskAddCommentCache(discussion.id);
  if (former) drafts.updateTaskAddCommentCache(pulseDraft, former);
  drafts.updateTaskAddCommentCache(discussion.id);
  return pulseDraft;
}

/** The signed-in person's face beside the box in which they write a pulse or a comment. */
export class PulseForm extends View {
  constructor(private readonly options: PulseFormOptions) {
    super();
    const { entityManager, discussion: model, replyDiscussionMessageId, onSent, onEditPreviousMessage } = options;
    this.el.className = 'pulse-form';
    const kind = replyDiscussionMessageId
      ? { replyDiscussionMessageId, draftId: replyDiscussionMessageId, placeholder: i18n.getSingular('Add comment') }
      : { draftId: draftOfPulse(options), autoFocus: false };
    this.addView(
      'input',
      new DiscussionInput({ entityManager, model, onSent, onEditPreviousMessage, ...kind }),
    ).render();
  }

  protected override template(): TemplateResult {
    return html`${drawPulseFace(signedInUser(this.options.entityManager), 44)}${this.slot('input')}`;
  }
}
