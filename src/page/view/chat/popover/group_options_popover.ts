/*
 * Builds the menu entries for a chat: editing for every discussion, and for a group also leaving
 * and, for its creator, deleting. Both of these ask for confirmation, then turn into patches that
 * are handed on with an event that closes the sidebar.
 */
import { updatePatch } from '../../../../shared/derive/change';
import { i18n } from '../../../../shared/i18n/current';
import type { Patch } from '../../../../shared/protocol/patch';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { Alert } from '../../../base/alert/alert';
import { Events } from '../../../base/halvoran/events';
import { sendWebEvent } from '../../../base/tracking/web_analytics';
import type { EntityStore } from '../../../collection/entities';
import type { MenuEntry } from '../../../kit/menu';
import type { Discussion } from '../../../model/discussion';
import { signedInUser } from '../../common/signed_in';

/** What can be done with the chat of a group or a board. That of a board comes and goes with the board. */
export function groupOptions(store: EntityStore, discussion: Discussion, edit: () => void): MenuEntry[] {
  const entries: MenuEntry[] = [{ icon: 'edit', label: i18n.getSingular('Edit chat'), run: edit }];
  if (!discussion.isGroupDiscussion()) return entries;
  const { id: userId } = signedInUser(store);
  // The write travels with the event as a callback and is not run here: it is up to the event's
  // listener to call it. By then the chat may be deleted, so that is checked inside the callback,
  // which then writes nothing.
  const end = (patches: Patch[]): void => {
    const write = (): unknown => discussion.isDeleted() || store.updateEntity({ entity: discussion, patches });
    Events.trigger('people/sidebar/close', write);
  };
  const leave = (): void =>
    Alert.confirm(
      i18n.getSingular('Are you sure you want to leave this chat?'),
      (isConfirmed) => {
        // Takes out only the signed-in user's own entry, found by userId.
        if (isConfirmed) end(new PatchBuilder().removeByObject('members', { userId }).getPatches());
      },
      { isRisky: true },
    );
  const remove = (): void =>
    Alert.deleteConfirm({ entityType: i18n.getSingular('chat') }, (isConfirmed) => {
      // Comes before the tracking, so a cancelled dialog is not counted as a deletion.
      if (!isConfirmed) return;
      sendWebEvent('Discussion', 'Delete');
      end([updatePatch('deleted', true)]);
    });
  entries.push('divider', { icon: 'sign-out', label: i18n.getSingular('Leave chat'), run: leave });
  // Other members can leave but get no entry for deleting.
  if (discussion.get('createdBy') === userId)
    entries.push({ icon: 'delete', label: i18n.getSingular('Delete chat'), isDanger: true, run: remove });
  return entries;
}
