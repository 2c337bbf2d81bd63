/*
 * Turns what was composed in the chat input into changes of the entity store, and does the same
 * for editing and deleting a message. Sending collects the file entries first, then writes the
 * files, the message and the user's own member data inside one settle call, in that order. Editing
 * and deleting both end in one shared step that checks the right, reports to tracking and stores
 * the patches. Nothing is returned to the caller, who sees the outcome through the store.
 */
import { updatePatch } from '../../../shared/derive/change';
import { memberPatchesAfterMessage } from '../../../shared/derive/discussion';
import { i18n } from '../../../shared/i18n/current';
import { randomId } from '../../../shared/ids';
import type { Patch } from '../../../shared/protocol/patch';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Alert } from '../../base/alert/alert';
import { settle } from '../../base/halvoran/settle';
import { serverNow } from '../../base/server_time/server_time';
import { xmlToCleanText } from '../../base/text/util';
import { increment, track } from '../../base/tracking/tracking';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import type { EntityStore } from '../../collection/entities';
import type { Discussion } from '../../model/discussion';
import type { DiscussionMessage } from '../../model/discussion_message';
import { updateUser } from '../../model/user_state';
import { signedInUser } from '../common/signed_in';
import { canEditMessage } from '../discussion/rights';
import type { Composed } from '../input/composer';

/** Files alone make no message: the service tells of them by a notice. */
export function sendMessage(
  store: EntityStore,
  discussion: Discussion,
  { text, notifiedUsers, attachments, addedBy }: Composed,
  replyDiscussionMessageId: string | null = null,
): void {
  // Made here and not left to the store, as the files have to carry it before the message exists.
  const _id = randomId();
  // The pulse has no notices: its files would be seen nowhere.
  const isMessage = text !== '' || discussion.isPulse();
  const files = new PatchBuilder();
  // With the text "Hi" and two files, both entries get this id and the message lists both in
  // attachmentIds. Without text, outside the pulse, they are added as they came.
  for (const entry of attachments) files.add('attachments', isMessage ? { ...entry, discussionMessageId: _id } : entry);
  settle(() => {
    // First, so that the message never names a file that the chat does not hold.
    if (attachments.length) store.updateEntity({ entity: discussion, patches: files.getPatches(), undoable: false });
    // The files are already in the chat by now; neither a message nor an update of the user
    // follows them.
    if (!isMessage) return;
    store.addEntity({
      entityType: 'DISCUSSION_MESSAGE',
      attributes: {
        _id,
        createdBy: addedBy,
        type: 'USER',
        discussionId: discussion.id,
        text,
        cleanText: xmlToCleanText(text),
        notifiedUsers,
        replyDiscussionMessageId,
        data: attachments.length ? { attachmentIds: attachments.map((entry) => entry._id) } : {},
      },
    });
    // The service does the same; the chat rises in the list at once, also offline.
    updateUser(
      store,
      memberPatchesAfterMessage(signedInUser(store).attributes, discussion.attributes, serverNow()),
      false,
    );
  });
}

export function editMessage(store: EntityStore, message: DiscussionMessage, text: string): void {
  // An unchanged text would otherwise be tracked as an edit.
  if (!text || text === message.get('text')) return;
  change(store, message, [updatePatch('text', text), updatePatch('cleanText', xmlToCleanText(text))], 'Edit', 'edited');
}

export function askToDeleteMessage(store: EntityStore, message: DiscussionMessage): void {
  Alert.deleteConfirm({ entityType: i18n.getSingular('message') }, (isConfirmed) => {
    // The record stays in the store and is merely marked.
    if (isConfirmed) change(store, message, [updatePatch('deleted', true)], 'Delete', 'deleted');
  });
}

function change(store: EntityStore, message: DiscussionMessage, patches: Patch[], action: string, done: string): void {
  // Comes before tracking, so that a refused change is neither counted nor written. The caller is
  // not told.
  if (!canEditMessage(store, message)) return;
  sendWebEvent('DiscussionMessage', action);
  track(`discussionMessage ${done}`);
  increment(`#discussionMessages ${done}`);
  store.updateEntity({ entity: message, patches });
}
