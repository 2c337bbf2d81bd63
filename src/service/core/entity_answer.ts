import { addBoard, addGroups, addMeetings, addNewestMessage, addTasks, addTasksAnywhere } from './contents';
import { type Held, isBoard } from './entity';
import { addNotificationFeed } from './initial';
import { addUsers } from './named';
import { type LongText, Payload } from './payload';
import { notFound } from './refusal';
import { isContent, requireSight } from './rights';
import { findBoard, isGuest, knowsAll, readersByMap, readersOf } from './sight';
import type { Work } from './work';

/** One entity with what a screen needs around it: a board's contents, a task's companions, an element's board. */
export function entityAnswer(work: Work, one: Held, sequenceNumber: number): LongText {
  const { userId } = work.actor;
  if (one.entity.deleted) throw notFound();
  if (one.kind === 'USER') {
    // A guest's record is a name, for whoever reads what they wrote.
    if (!isGuest(one.entity) && !knowsAll(work, userId, [one.entity._id])) throw notFound();
  } else requireSight(work, one, userId);

  const payload = new Payload(work);
  const addEachOther = (people: readonly string[]): void => addUsers(work, payload, people, people);
  if (isBoard(one)) addBoard(work, payload, one);
  else if (isContent(one)) addSurroundings(work, payload, one);
  else if (one.kind === 'DISCUSSION') {
    addEachOther(readersOf(work, one));
    addNewestMessage(work, payload, one.entity._id);
    addMeetings(work, payload, one.entity._id);
  } else if (one.kind === 'USER_GROUP') addEachOther(readersOf(work, one));
  else if (one.kind === 'NOTIFICATION') {
    payload.addHeld(one);
    addNotificationFeed(work, payload);
  }
  return payload.toText({ sequenceNumber }, one);
}

function addSurroundings(work: Work, payload: Payload, one: Held): void {
  const { kind, entity } = one;
  if (kind === 'TASK') {
    const isByMap = readersByMap(work, one).includes(work.actor.userId);
    const add = isByMap ? addTasksAnywhere : addTasks;
    add(work, payload, [{ kind, id: entity._id, text: JSON.stringify(entity) }]);
  }
  if (kind === 'GROUP' && entity.parentId) addGroups(work, payload, [entity.parentId]);
  // A board's record beside one of its tasks would pass for the whole board at a client that had lost it.
  const boardId = kind === 'PAPER_ITEM' ? entity.paperId : kind === 'PROJECT_BOARD_ITEM' ? entity.projectBoardId : null;
  const board = findBoard(work, boardId);
  // Nobody is told of a public board by one of its elements: they would not hear of its changes.
  if (board && readersOf(work, board).includes(work.actor.userId)) payload.addHeld(board);
}
