import { htmlOfText } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import type { AlertDialog } from '../../base/alert/alert_dialog';
import { Cache } from '../../base/cache/cache';
import { Events } from '../../base/halvoran/events';
import { currentOrigin } from '../../base/halvoran/settle';
import type { View } from '../../base/halvoran/view';
import { textFields } from '../../base/overlay/focus';
import { showToast } from '../../base/overlay/toast';
import { serverNow } from '../../base/server_time/server_time';
import { writtenText } from '../../base/text/entity_names';
import type { AnyEntity, EntityStore, ModelOf } from '../../collection/entities';
import { dropTypedOn } from '../../kit/typed_on';
import { boardOf } from '../../model/board_of';
import { Discussion } from '../../model/discussion';
import { Task } from '../../model/task';

const mostShown = 8;

export const reasonDeleted = (): string =>
  i18n.getSingular('Changes of yours could not be saved, because what they belong to has been deleted.');

export const reasonForbidden = (): string =>
  i18n.getSingular('Changes of yours could not be saved, because you no longer have the right to make them.');

/** The notice that is open, if it is. */
let open: { dialog: AlertDialog; reasons: readonly string[]; words: readonly string[] } | undefined;

/** Hands words that stand nowhere else back to whoever wrote them. What comes one after the other is one notice. */
export function tellLostWords(newReasons: readonly string[], newWords: readonly string[]): void {
  const before = open?.dialog.modal.isOpen ? open : undefined;
  const reasons = [...new Set([...(before?.reasons ?? []), ...newReasons])];
  const words = [...new Set([...(before?.words ?? []), ...newWords])];
  if (before?.reasons.length === reasons.length && before.words.length === words.length) return;
  before?.dialog.close();
  const more = words.length - mostShown;
  const lines = [
    ...reasons,
    ...(words.length ? ['', i18n.getSingular('You wrote:')] : []),
    ...words.slice(0, mostShown),
    ...(more > 0 ? [i18n.getPlural('and 1 more text', 'and {{count}} more texts', { count: more })] : []),
  ];
  const dialog = Alert.custom({
    type: 'error',
    title: i18n.getSingular('Something went wrong'),
    html: true,
    text: lines.map(htmlOfText).join('<br>'),
    copies: words.join('\n'),
  });
  open = dialog && { dialog, reasons, words };
}

/** For whoever takes the page itself away: what the notice gives back stands nowhere else. */
export async function untilWordsAreRead(): Promise<void> {
  while (open?.dialog.modal.isOpen) await new Promise((resolve) => open?.dialog.on('view:closed', resolve));
}

/** What was given back of the things that went while somebody wrote in them, by their ids. */
const givenBack = new Map<string, { text: string; at: string }>();

/** Whether somebody has heard since then that the thing is lost to them, and has their words. */
export const wasToldSince = (id: string, at: string): boolean => (givenBack.get(id)?.at ?? '') >= at;

/** Whether a stored text was only the beginning of what has been given back since: the editors save at each pause. */
export function wasGivenBack(id: string, stored: string): boolean {
  const { text = '' } = givenBack.get(id) ?? {};
  let same = 0;
  while (same < stored.length && stored[same] === text[same]) same++;
  return stored.length <= text.length && text.endsWith(stored.slice(same));
}

function giveBack(reason: string, typed: string, item: AnyEntity | undefined): void {
  if (item) givenBack.set(item.id, { text: typed.trim(), at: serverNow() });
  tellLostWords([reason], [typed.trim()]);
}

export const tellRemoteDelete = (): void => showToast(i18n.getSingular('Remote delete received'));

/** Somebody else has deleted what was being written in. `typed` is its text, if that was changed here. */
export function tellDeletedWhileWriting(typed: string, item?: AnyEntity): void {
  dropTypedOn();
  if (typed.trim()) giveBack(reasonDeleted(), typed, item);
  else tellRemoteDelete();
}

/** Somebody has taken away the right to write what is being written. */
export function tellForbiddenWhileWriting(typed: string, item: AnyEntity): void {
  dropTypedOn();
  if (typed.trim()) giveBack(reasonForbidden(), typed, item);
}

type Board = ModelOf<'PROJECT' | 'PAPER' | 'PROJECT_BOARD'>;

/** What was being written in has gone from this board, or with it: somebody has deleted it, or has taken the board away from the writer. */
export function tellGoneWhileWriting(
  store: EntityStore,
  board: Board | undefined,
  typed: string,
  item: AnyEntity,
): void {
  const { user } = store;
  const isVisitor =
    board?.isPublic() && user?.hasPublicDocument({ entityType: board.getEntityType(), entityId: board.id });
  // The chat of a group stands on no board.
  const isTaken = board
    ? !board.isUserMember(user?.id) && !isVisitor
    : item instanceof Discussion && !item.isLoggedInUserMember(store);
  if (isTaken) tellForbiddenWhileWriting(typed, item);
  else tellDeletedWhileWriting(typed, item);
}

/** What waits in the fields for comments on it and for answers to those, also where somebody has left them. */
function unsentComments(store: EntityStore, item: AnyEntity): string[] {
  const drafts = new Cache({ entityManager: store });
  const comments = 'comments' in item.attributes ? item.attributes.comments : [];
  return [item.id, ...comments.map(({ _id }) => _id)]
    .map((id) => writtenText(store, drafts.getTaskAddCommentCache(id)))
    .filter(Boolean);
}

/** What is opened has gone, as while all data was loaded anew, or with a team: the comment that waited for it stands nowhere else. */
export function handBackComment(store: EntityStore, id: string, isTaken: boolean): void {
  const drafts = new Cache({ entityManager: store });
  const text = writtenText(store, drafts.getTaskAddCommentCache(id));
  drafts.updateTaskAddCommentCache(id);
  if (text) tellLostWords([isTaken ? reasonForbidden() : reasonDeleted()], [text]);
}

/**
 * For a panel about something that others may delete. The answer is called when it has gone: it hands back what is being written there,
 * such as a comment that was not sent yet, or drawn.
 */
export function followWriting(panel: View, store: EntityStore, item: AnyEntity): () => void {
  const { el } = panel;
  const findBoard = (): Board | undefined =>
    item instanceof Discussion ? item.getParent(store) : boardOf(store, item);
  let written: EventTarget | null = null;
  let board = findBoard();
  panel.listenToDom(el, 'focusin', ({ target }) => {
    // Whoever comes back to the window goes on writing.
    if (target !== written) written = null;
  });
  panel.listenToDom(el, 'input', ({ target }) => {
    // Ticks, sliders and colours hold no text.
    if (!(target instanceof Element) || !target.matches(textFields) || target.matches('[type=color]')) return;
    written = target;
    board = findBoard();
  });
  let isOwnWish = false;
  return () => {
    Events.trigger('sketch:homeless', el);
    // A load of all data leaves out what is archived: whoever opens that again finds their comments.
    const isLeftOut = currentOrigin() === 'load' && item instanceof Task && item.isArchived();
    // Whoever deletes it themselves knows what waits there. With its board it goes once more when the service has answered.
    isOwnWish ||= currentOrigin() === 'own';
    const comments = isOwnWish || isLeftOut ? [] : unsentComments(store, item);
    const field = document.activeElement;
    const isField = field === written || field?.matches(textFields);
    const isHere = field instanceof HTMLElement && isField && el.contains(field);
    const isHeld = (isLeftOut || comments.length > 0) && field?.closest('.composer-zone') !== null;
    const isTyped = isHere && field === written && !isHeld;
    const typed = isTyped ? ('value' in field ? String(field.value) : field.innerText) : '';
    // All is read by now: the notice takes the focus, and some fields close with that.
    for (const text of [...comments, typed]) if (text.trim()) tellGoneWhileWriting(store, board, text, item);
    // Without its board nobody may write there any more, and the field says so.
    if (isHere) dropTypedOn();
  };
}
