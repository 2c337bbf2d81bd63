import type { AnyEntity, EntityStore } from '../../collection/entities';
import { boardOf } from '../../model/board_of';
import { Discussion } from '../../model/discussion';
import { Task } from '../../model/task';
import type { User } from '../../model/user';
import { isItem } from '../entity/item';

/** The others who can read a text that belongs to this entity, in the order of its board. */
export function findMentionable(store: EntityStore, model: AnyEntity | undefined): User[] {
  const users = store.getCollection('USER');
  const ids = new Set(model ? readerIds(store, model) : []);
  return [...ids].flatMap((id) => (id === store.user?.id ? [] : (users.get(id) ?? [])));
}

function readerIds(store: EntityStore, model: AnyEntity): readonly string[] {
  if (model instanceof Discussion) return model.getMemberUserIds(store);
  if (!isItem(model)) return 'getSortedMemberUserIds' in model ? model.getSortedMemberUserIds() : [];
  const board = boardOf(store, model);
  if (!(model instanceof Task)) return board?.getSortedMemberUserIds() ?? [];
  const assigned = model.getAssignedUserIds();
  if (!board) return [...assigned, model.get('createdBy') ?? ''];
  return board
    .getSortedMemberUserIds()
    .filter((id) => board.getUserPermission(id) !== 'ASSIGNED_TASKS' || assigned.includes(id));
}
