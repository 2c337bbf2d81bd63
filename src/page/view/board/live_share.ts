/*
 * Keeps the live share of a board in its one presentation field: who presents, who follows, and
 * what the presenter's screen shows. Roles, messages and rights are worked out from that field at
 * each call, with no copy held here. Starting a share replaces the whole field and stopping sets
 * it to null, while later updates and followers change single parts of it. Every change is built
 * as patches and goes out through write.
 */
import { i18n } from '../../../shared/i18n/current';
import { namesIn } from '../../../shared/json';
import type { Presentation } from '../../../shared/protocol/fields/entries';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Events } from '../../base/halvoran/events';
import type { EntityStore } from '../../collection/entities';
import { getPermissionValue } from '../../model/permissions/permissions';
import { signedInUser } from '../common/signed_in';
import { type AnyBoard, kindOf, mayOnBoard, pathOn } from './kinds';

declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    'presentation:showControls': [];
  }
}

/** What a person has to do with the live share of a board. */
export type LiveShareRole = 'none' | 'presenter' | 'follower' | 'bystander';

/**
 * The presenter is tested before the followers, so a presenter who is also listed as a follower
 * stays 'presenter'. Without a userId the answer during a share is 'bystander'.
 */
export function liveShareRole(board: AnyBoard, userId: string | undefined): LiveShareRole {
  const presentation = board.getPresentation();
  if (!presentation?.presenter) return 'none';
  if (presentation.presenter === userId) return 'presenter';
  return userId && presentation.followers.includes(userId) ? 'follower' : 'bystander';
}

/** None while no share runs. */
export function getPresenterMessage(board: AnyBoard, store: EntityStore): string | undefined {
  const presenter = board.getPresentation()?.presenter;
  if (!presenter) return undefined;
  if (presenter === store.user?.id) return i18n.getSingular('You are live sharing');
  const userName = store.getCollection('USER').get(presenter)?.getDisplayName();
  return userName
    ? i18n.getSingular('{{userName}} is live sharing', { userName })
    : i18n.getSingular('Someone is live sharing');
}

/** Whether the person may start a live share, or end it: their own, or one whose presenter has left the board. */
export function maySwitchLiveShare(board: AnyBoard, userId: string | undefined): boolean {
  const presenter = board.getPresentation()?.presenter;
  return mayOnBoard(board, 'update/presentation') && (presenter === userId || !board.isUserMember(presenter));
}

/**
 * Reads the permission's value instead of a yes or no, because 'LOGGED_IN_USER' is accepted here
 * as well as 'YES'. Any other value means no.
 */
export const mayFollow = (board: AnyBoard): boolean =>
  ['YES', 'LOGGED_IN_USER'].includes(
    getPermissionValue(pathOn(board, 'update/presentation/followers/add'), board.attributes.permissions),
  );

const zooming = { fullscreen: false, autozoom: false };

export function startLiveShare(store: EntityStore, board: AnyBoard, { hasZooming = true } = {}): void {
  // Only a PAPER heeds hasZooming: when it is false, the spread adds neither zoom field. A
  // PROJECT_BOARD gets both in any case, and a PROJECT has just its view.
  const ofKind = {
    PAPER: { focused: null, depth: null, autohide: false, ...(hasZooming && zooming) },
    PROJECT: { view: null },
    PROJECT_BOARD: zooming,
  }[kindOf(board)];
  const presentation: Presentation = { presenter: signedInUser(store).id, selected: [], followers: [], ...ofKind };
  write(store, board, new PatchBuilder().update('presentation', presentation));
}

export function stopLiveShare(store: EntityStore, board: AnyBoard): void {
  write(store, board, new PatchBuilder().update('presentation', null));
}

/** What the presenter's screen tells the followers. */
export type SharedState = Partial<Omit<Presentation, 'presenter' | 'followers'>>;

/** Writes the fields that differ, and nothing unless the person presents. The order of a selection is no difference. */
export function updateLiveShare(store: EntityStore, board: AnyBoard, state: SharedState): void {
  const stored: SharedState = { ...board.getPresentation() };
  if (liveShareRole(board, store.user?.id) !== 'presenter') return;
  // Makes values comparable with !==. ['b', 'a'] and ['a', 'b'] both become 'a,b', and a missing
  // field equals null. An empty array becomes an empty string, so it still differs from null and
  // is written.
  const plain = (value: unknown): unknown => (Array.isArray(value) ? value.map(String).sort().join() : (value ?? null));
  const builder = new PatchBuilder();
  for (const name of namesIn(state)) {
    if (plain(state[name]) !== plain(stored[name])) builder.updateObject('presentation', name, state[name]);
  }
  if (builder.getPatches().length) write(store, board, builder);
}

/** Each member writes only their own id, for many do it at once. */
export function setFollowing(store: EntityStore, board: AnyBoard, isFollowing: boolean): void {
  const { id } = signedInUser(store);
  const list = 'presentation/followers';
  write(store, board, isFollowing ? new PatchBuilder().add(list, id) : new PatchBuilder().removeByValue(list, id));
  Events.trigger('presentation:showControls');
}

function write(store: EntityStore, entity: AnyBoard, builder: PatchBuilder): void {
  // Share updates are marked as not undoable, so a person's undo is not spent on them.
  store.updateEntity({ entity, patches: builder.getPatches(), undoable: false });
}
