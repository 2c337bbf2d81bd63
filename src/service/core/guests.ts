import { getRandomAvatarPaletteId } from '../../shared/avatar_palette';
import { dayMs } from '../../shared/days';
import { updatePatch } from '../../shared/derive/change';
import { isRecord } from '../../shared/json';
import type { UserFields } from '../../shared/protocol/fields/user';
import { type BoardKind, type Entity, type Held, held } from './entity';
import { noteOnBoard } from './former';
import { introduce, newUserFields } from './people';
import { denied, notFound } from './refusal';
import { boardAround, findBoard, isGuest, isMember, publicBoardIds, readersOf, readersOfBoard, sightOf } from './sight';
import type { Work } from './work';

/** After that the link makes a new guest: a board is not followed for ever by everybody who once looked at it. */
export const visitMs = 7 * dayMs;

/** With more, each change of the board would take long to tell. */
const maxGuests = 300;

const publicLists = ['publicPapers', 'publicProjects', 'publicProjectBoards'] as const;

/** The board that a link to the entity opens to the public. What is private and what never was are refused alike. */
export function requirePublicBoard(work: Work, entityId: string): Held<BoardKind> {
  const one = work.get(entityId);
  const board = one && !one.entity.deleted ? findBoard(work, boardAround(work, one)?._id) : undefined;
  if (board?.entity.visibility !== 'PUBLIC' || sightOf(work, board, '') === 'no') throw notFound();
  return board;
}

function openedBy({ actor: { now: addedAt } }: Work, board: Held<BoardKind>): Partial<UserFields> {
  const id = board.entity._id;
  return {
    PAPER: { publicPapers: [{ paperId: id, addedAt }] },
    PROJECT: { publicProjects: [{ projectId: id, addedAt }] },
    PROJECT_BOARD: { publicProjectBoards: [{ projectBoardId: id, addedAt }] },
  }[board.kind];
}

/** Makes the actor, who is nobody yet, a guest of the board. Others are told of them with the first thing that they make. */
export function admitGuest(work: Work, board: Held<BoardKind>): void {
  const [_id, opened] = [work.actor.userId, openedBy(work, board)];
  const person = { fullname: 'Public User', email: '', avatarPalette: getRandomAvatarPaletteId() };
  const fields = newUserFields({ ...person, status: 'ANONYMOUS', ...opened });
  work.create('USER', { ...fields, _id, silent: true });
}

/** Before the first thing that somebody makes reaches the others, they are told who it is. */
export function introduceGuest(work: Work): void {
  const { userId } = work.actor;
  const guest = work.find('USER', userId);
  if (!guest?.silent) return;
  const known = { ...guest, silent: false };
  work.writeSilently(held('USER', guest), { silent: false });
  for (const id of publicBoardIds(guest)) {
    noteOnBoard(work, id, userId);
    const board = findBoard(work, id);
    const others = board ? readersOf(work, board).filter((reader) => reader !== userId) : [];
    work.show(held('USER', known), others);
  }
}

/** The same of somebody with an account who leaves something on a board as a visitor: the others are told whose it is. */
export function introduceVisitor(work: Work, one: Held): void {
  const { userId } = work.actor;
  const [user, board] = [work.find('USER', userId), boardAround(work, one)];
  if (!user || isGuest(user) || !board || isMember(board, userId)) return;
  noteOnBoard(work, board._id, userId);
  introduce(work, user, readersOfBoard(work, board));
}

/** Whose visits end so that one more guest finds room: who is away, and of them who has made nothing, longest ago first. */
export function guestsToForget(work: Work, board: Held<BoardKind>, presenceOf: (userId: string) => number): string[] {
  const value = board.entity._id;
  if (work.storage.countEntities({ name: 'USER.publicBoard', value }) < maxGuests) return [];
  const guests = work.linked('USER.publicBoard', value).filter(({ status }) => status === 'ANONYMOUS');
  const orderOf = ({ _id, silent, lastActiveAt, createdAt }: Entity<'USER'>): string =>
    `${presenceOf(_id)} ${Number(!silent)} ${lastActiveAt ?? createdAt}`;
  const ordered = guests.map((guest) => [orderOf(guest), guest._id] as const).toSorted(([a], [b]) => (a < b ? -1 : 1));
  return ordered.slice(0, Math.max(0, guests.length + 1 - maxGuests)).map(([, id]) => id);
}

/** The guest who takes the picture of a board, also of a private one. It sees the board as the person who asked does. */
export function admitRenderer(work: Work, board: Held<BoardKind>, person: Entity<'USER'>): void {
  const { _id: rendersFor, settings, timezone } = person;
  const fields = newUserFields({ fullname: 'Renderer', email: '', status: 'RENDERER', ...openedBy(work, board) });
  const { defaultFontFamily } = settings;
  const own = { ...fields.settings, ...(defaultFontFamily && { defaultFontFamily }) };
  work.create('USER', {
    ...fields,
    ...(timezone && { timezone }),
    settings: own,
    rendersFor,
    _id: work.actor.userId,
    silent: true,
  });
}

/** The guest's name stays beside what they wrote. */
export function endVisit(work: Work): void {
  const patches = publicLists.map((list) => updatePatch(list, []));
  work.update('USER', work.actor.userId, patches, { isWhole: true });
}

/** Guests make branches, where the map lets them, and nothing else; their changes are judged like everybody's. */
export function requireGuestMessage(type: unknown, { type: kind, patches }: Readonly<Record<string, unknown>>): void {
  const opensBoards = (patch: unknown): boolean =>
    isRecord(patch) && publicLists.some((list) => list === String(patch['path']).split('/')[1]);
  const isAllowed =
    type === 'UPDATE_ENTITY'
      ? !(Array.isArray(patches) && patches.some(opensBoards))
      : type === 'CREATE_ENTITY'
        ? kind === 'PAPER_ITEM'
        : type === 'UPDATE_USER_LANGUAGE' || type === 'DISMISS_ALL_NOTIFICATIONS';
  if (!isAllowed) throw denied();
}
