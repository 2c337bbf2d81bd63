import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import type { EntityStore } from '../../collection/entities';
import { boardOf } from '../../model/board_of';
import { ProjectBoardItem } from '../../model/project_board_item';
import { Task } from '../../model/task';
import { showPermissionAlert } from '../common/permission_alerts';
import { canWrite } from '../discussion/rights';
import { findRefusal, type Holder, isItem, isOnTemplate, mayUpdate } from '../entity/item';

/** The service keeps no files of guests. Links and emoji they may add to what is theirs. */
export const mayUpload = ({ user }: EntityStore): boolean => !user?.isAnonUser();

/** On boards of their own, people keep the offers that tell them what they may not do. Who only looks at a board has none of these. */
export function hearsWhyNot(store: EntityStore, holder: unknown): boolean {
  const board = isItem(holder) ? boardOf(store, holder) : undefined;
  return board ? board.isUserMember(store.user?.id) : mayUpload(store);
}

type Change = 'attachments/add' | 'attachments/remove' | 'coverImage';

/** Who may write in a chat may change its files. With `tellsWhy` a refusal is said. */
export function mayChangeFiles(store: EntityStore, holder: Holder, change: Change, tellsWhy = false): boolean {
  if (isItem(holder) ? mayUpdate(store, holder, change) : canWrite(store, holder)) return true;
  if (!tellsWhy) return false;
  if (!isItem(holder)) {
    Alert.warn(i18n.getSingular('You can read this chat, but not write in it'));
    return false;
  }
  const reason = findRefusal(store, holder, change);
  if (!isOnTemplate(reason)) showPermissionAlert(reason);
  else if (holder instanceof Task) Alert.warn(i18n.getSingular('Template tasks cannot have attachments'));
  else if (holder instanceof ProjectBoardItem)
    Alert.warn(i18n.getSingular('Template whiteboard elements cannot have attachments'));
  else Alert.warn(i18n.getSingular('Attachments cannot be added on templates'));
  return false;
}
