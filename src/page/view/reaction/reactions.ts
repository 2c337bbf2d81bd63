import type { CommentEntry, ReactionEntry } from '../../../shared/protocol/fields/entries';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { serverNow } from '../../base/server_time/server_time';
import type { EntityStore, ModelOf } from '../../collection/entities';

export type Reacted = ModelOf<'TASK' | 'PAPER_ITEM' | 'PROJECT_BOARD_ITEM' | 'DISCUSSION_MESSAGE' | 'TASK_FEED_ITEM'>;

/** Where a list of reactions stands: on the entity itself, or on one of its comments. */
export interface ReactionPlace {
  entityManager: EntityStore;
  model: Reacted;
  updateSubEntity?: { attribute: 'comments'; entityId: string } | undefined;
}

interface Lists {
  readonly _id: string;
  readonly reactions?: readonly ReactionEntry[] | null;
  readonly comments?: readonly CommentEntry[];
}

const none: readonly ReactionEntry[] = [];

export function readReactions({ model, updateSubEntity }: ReactionPlace): readonly ReactionEntry[] {
  const lists: Lists = model.attributes;
  const holder = updateSubEntity ? lists.comments?.find(({ _id }) => _id === updateSubEntity.entityId) : lists;
  return holder?.reactions ?? none;
}

const isSame = (entry: ReactionEntry, addedBy: string, emoji: string): boolean =>
  entry.addedBy === addedBy && entry.emoji === emoji;

/** One person reacts with one emoji once at most. */
export function addReaction(place: ReactionPlace, emoji: string): void {
  const addedBy = place.entityManager.user?.id;
  if (!addedBy) return;
  const entry = { addedBy, emoji, addedAt: serverNow() };
  const list = readReactions(place);
  if (!place.updateSubEntity) write(place, new PatchBuilder().add('reactions', entry, { addedBy, emoji }));
  else if (!list.some((held) => isSame(held, addedBy, emoji))) rewrite(place, [...list, entry]);
}

export function toggleReaction(place: ReactionPlace, emoji: string): void {
  const addedBy = place.entityManager.user?.id ?? '';
  const list = readReactions(place);
  const others = list.filter((held) => !isSame(held, addedBy, emoji));
  if (others.length === list.length) addReaction(place, emoji);
  else if (place.updateSubEntity) rewrite(place, others);
  else write(place, new PatchBuilder().removeByObject('reactions', { addedBy, emoji }));
}

/** No patch reaches into a list inside a comment: it is written as a whole. */
function rewrite(place: ReactionPlace, list: ReactionEntry[]): void {
  const _id = place.updateSubEntity?.entityId;
  if (!_id) return;
  write(place, new PatchBuilder().rewriteByObject('comments', { _id }, 'reactions', list, [...readReactions(place)]));
}

const write = ({ entityManager, model }: ReactionPlace, builder: PatchBuilder): void =>
  entityManager.updateEntity({ entity: model, patches: builder.getPatches() });
