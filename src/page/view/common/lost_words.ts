import { htmlOfText } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import type { View } from '../../base/halvoran/view';
import { textFields } from '../../base/overlay/focus';
import { showToast } from '../../base/overlay/toast';
import type { AnyEntity, EntityStore, ModelOf } from '../../collection/entities';
import { dropTypedOn } from '../../kit/typed_on';
import { boardOf } from '../../model/board_of';

const mostShown = 8;

export const reasonDeleted = (): string =>
  i18n.getSingular('Changes of yours could not be saved, because what they belong to has been deleted.');

export const reasonForbidden = (): string =>
  i18n.getSingular('Changes of yours could not be saved, because you no longer have the right to make them.');

/** Hands words that stand nowhere else back to whoever wrote them. */
export function tellLostWords(reasons: readonly string[], words: readonly string[]): void {
  const more = words.length - mostShown;
  const lines = [
    ...reasons,
    ...(words.length ? ['', i18n.getSingular('You wrote:')] : []),
    ...words.slice(0, mostShown),
    ...(more > 0 ? [i18n.getPlural('and 1 more text', 'and {{count}} more texts', { count: more })] : []),
  ];
  Alert.custom({
    type: 'error',
    title: i18n.getSingular('Something went wrong'),
    html: true,
    text: lines.map(htmlOfText).join('<br>'),
    copies: words.join('\n'),
  });
}

export const tellRemoteDelete = (): void => showToast(i18n.getSingular('Remote delete received'));

/** Somebody else has deleted what was being written in. `typed` is its text, if that was changed here. */
export function tellDeletedWhileWriting(typed: string): void {
  dropTypedOn();
  if (typed.trim()) tellLostWords([reasonDeleted()], [typed.trim()]);
  else tellRemoteDelete();
}

/** Somebody has taken away the right to write what is being written. */
export function tellForbiddenWhileWriting(typed: string): void {
  dropTypedOn();
  if (typed.trim()) tellLostWords([reasonForbidden()], [typed.trim()]);
}

type Board = ModelOf<'PROJECT' | 'PAPER' | 'PROJECT_BOARD'>;

/** What was being written in has gone from this board, or with it: somebody has deleted it, or has taken the board away from the writer. */
export function tellGoneWhileWriting({ user }: EntityStore, board: Board | undefined, typed: string): void {
  const isVisitor =
    board?.isPublic() && user?.hasPublicDocument({ entityType: board.getEntityType(), entityId: board.id });
  if (!board || board.isUserMember(user?.id) || isVisitor) tellDeletedWhileWriting(typed);
  else tellForbiddenWhileWriting(typed);
}

/**
 * For a panel about something that others may delete. The answer is called when it has gone: it hands back what is being written there,
 * such as a comment that was not sent yet, or drawn.
 */
export function followWriting(panel: View, store: EntityStore, item: AnyEntity): () => void {
  const { el } = panel;
  let written: EventTarget | null = null;
  let board: Board | undefined;
  panel.listenToDom(el, 'focusin', () => (written = null));
  panel.listenToDom(el, 'input', ({ target }) => {
    written = target;
    board = boardOf(store, item);
  });
  return () => {
    Events.trigger('sketch:homeless', el);
    const field = document.activeElement;
    // Without its board nobody may write there any more, and the field says so.
    const isField = field === written || field?.matches(textFields);
    if (!(field instanceof HTMLElement) || !isField || !el.contains(field)) return;
    dropTypedOn();
    const text = 'value' in field ? String(field.value) : field.innerText;
    if (field === written && text.trim()) tellGoneWhileWriting(store, board, text);
  };
}
