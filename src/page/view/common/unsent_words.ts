import { i18n } from '../../../shared/i18n/current';
import { listDrafts } from '../../base/cache/drafts';
import { shorten } from '../../base/text/clip';
import { nameOf } from '../../base/text/entity_names';
import type { EntityStore } from '../../collection/entities';
import { boardOf } from '../../model/board_of';
import type { Discussion } from '../../model/discussion';
import { type Holder, type Item, kindOf, labelOf, mayUpdate } from '../entity/item';

const mostNamed = 5;

/** Names the draft of the next pulse, whichever pulse the person has by then. */
export const pulseDraft = 'own-pulse';

/** Where the signed-in person has left words or files that were not sent, as far as they can still get there: a line for each place. */
export function tellUnsentPlaces(store: EntityStore): string[] {
  const drafts = listDrafts(store.user?.id).map((draft) => draft.split(' '));
  const idsOf = (...fields: string[]): Set<string | undefined> =>
    new Set(drafts.flatMap(([field = '', id]) => (fields.includes(field) ? [id] : [])));
  // The field for comments shows them also to whoever may only read by now.
  const [commented, edited] = [idsOf('comment', 'files'), idsOf('note', 'subtask', 'tag')];
  // A comment may have been answered as well as changed.
  const isWritten = (item: Item): boolean =>
    (edited.has(item.id) || item.attributes.comments.some(({ _id }) => edited.has(_id) || commented.has(_id))) &&
    mayUpdate(store, item);
  const items = [
    ...store.getCollection('TASK').models,
    ...store.getCollection('PAPER_ITEM').models,
    ...store.getCollection('PROJECT_BOARD_ITEM').models,
  ].filter((item) => commented.has(item.id) || isWritten(item));

  const messages = store.getCollection('DISCUSSION_MESSAGE');
  for (const id of [...edited, ...commented]) if (id) commented.add(messages.get(id)?.get('discussionId'));
  const isOpen = (chat: Discussion): boolean =>
    chat.isBoardDiscussion() ? chat.getParent(store) !== undefined : chat.isLoggedInUserMember(store);
  const chats = store
    .getCollection('DISCUSSION')
    .models.filter((chat) => (commented.has(chat.id) || (commented.has(pulseDraft) && chat.isPulse())) && isOpen(chat));

  const places = [...items, ...chats];
  const more = places.length - mostNamed;
  const tell = (place: Holder): string => {
    const name = `${labelOf(place)} "${shorten(nameOf(store, kindOf(place), place))}"`;
    const board = boardOf(store, place);
    return board ? `${name} (${shorten(board.getName())})` : name;
  };
  return [
    ...places.slice(0, mostNamed).map(tell),
    ...(more > 0 ? [i18n.getPlural('and 1 more place', 'and {{count}} more places', { count: more })] : []),
  ];
}
