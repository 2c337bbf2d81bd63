import { setImmediate as nextTurn } from 'node:timers/promises';
import { htmlOfText, textOfHtml } from '../../shared/html_text';
import { elementsInOrder, filesOfContent, ownFileOf } from '../../shared/derive/project_board_item';
import { boardDefaults } from '../../shared/protocol/fields/entries';
import { groupDefaults, GroupStyles } from '../../shared/protocol/fields/group';
import { taskDefaults } from '../../shared/protocol/fields/task';
import type { EntityKind } from '../../shared/protocol/kinds';
import type { Core, Session } from '../core/core';
import { type Entity, type Held, held } from '../core/entity';
import { complete } from '../core/shape';
import { findBoard, sightOf } from '../core/sight';
import type { Delivery, Work } from '../core/work';
import { type Idea, type Maker, mapFields, place, put, putIdeas } from '../templates/making';
import { shortened } from './shortened';

// Elements of a whiteboard as a new task board or mind map. The whiteboard stays as it is.

type Element = Entity<'PROJECT_BOARD_ITEM'>;

/** An element with what it holds. */
export interface Piece {
  name: string;
  /** HTML. */
  notes: string | null;
  attachments: Element['attachments'];
  /** A section, list or group, even an empty one. */
  isHolder: boolean;
  pieces: Piece[];
}

const longestName = 255;
/** Elements whose tops lie this close stand in one row. */
const rowTolerance = 60;

const isHolder = ({ type, group }: Element): boolean => group || ['section', 'list', 'group'].includes(type);

/** Row by row from left to right. */
function inReadingOrder(elements: readonly Element[]): Element[] {
  let top = -Infinity;
  return elements
    .toSorted((a, b) => a.position.y - b.position.y)
    .map((element) => {
      if (element.position.y > top + rowTolerance) top = element.position.y;
      return { element, top };
    })
    .toSorted((a, b) => a.top - b.top || a.element.position.x - b.element.position.x)
    .map(({ element }) => element);
}

function wordsOf(work: Work, { text, plainText, referencedEntityId }: Element): string {
  const written =
    typeof text === 'string' || !text
      ? (plainText ?? textOfHtml(text ?? ''))
      : text.blocks.map((block) => block.text).join('\n');
  return written.trim() || (linkedName(work, referencedEntityId) ?? '');
}

/** What the board is called that an element leads to; nothing for whoever may not see it. */
function linkedName(work: Work, id: string | null): string | undefined {
  const board = findBoard(work, id);
  return board && sightOf(work, board, work.actor.userId) === 'yes' ? board.entity.name : undefined;
}

/** By their ids, for the one who asks for a picture of the whiteboard: who draws it sees no other board. */
export function linkedNames(work: Work, projectBoardId: string): Record<string, string> {
  const elements = work.linked('PROJECT_BOARD_ITEM.projectBoardId', projectBoardId, {
    holding: '"referencedEntityId":"',
  });
  const ids = new Set(elements.flatMap(({ referencedEntityId: id }) => id ?? []));
  const named = Array.from(ids, (id) => [id, linkedName(work, id) ?? ''] as const);
  return Object.fromEntries(named.filter(([, name]) => name));
}

/** The chosen elements with all that they hold. Drawings and empty notes say nothing, and are left out. */
export function piecesOf(work: Work, projectBoardId: string, ids: readonly string[]): Piece[] {
  const all = work.linked('PROJECT_BOARD_ITEM.projectBoardId', projectBoardId);
  const contents = new Map<string | null, Element[]>();
  for (const element of all) {
    const siblings = contents.get(element.parentId);
    if (siblings) siblings.push(element);
    else contents.set(element.parentId, [element]);
  }
  const inner = new Set<string>();
  const open = [...ids];
  for (const id of open) {
    for (const { _id } of contents.get(id) ?? []) if (!inner.has(_id) && inner.add(_id)) open.push(_id);
  }

  const pieceOf = (element: Element): Piece[] => {
    const { _id, type, richNotes } = element;
    const held = contents.get(_id) ?? [];
    const ordered = type === 'section' ? inReadingOrder(held) : elementsInOrder(held, (record) => record);
    const pieces = ordered.flatMap(pieceOf);
    const own = ownFileOf(element);
    const file = own?.type === 'EMOJI' ? undefined : own;
    const attachments = filesOfContent(element).filter(({ type: kind }) => kind !== 'EMOJI');
    const words = wordsOf(work, element) || file?.filename || '';
    if (!words && !pieces.length && !richNotes) return [];
    const whole = words.replaceAll(/\s+/g, ' ');
    const name = shortened(whole, longestName);
    const notes = (name === whole ? '' : `<p>${htmlOfText(words)}</p>`) + (richNotes ?? '');
    return [{ name: name || 'Untitled', notes: notes || null, attachments, isHolder: isHolder(element), pieces }];
  };
  const chosen = new Set(ids);
  return inReadingOrder(all.filter(({ _id }) => chosen.has(_id) && !inner.has(_id))).flatMap(pieceOf);
}

/** It belongs to the one who asked for it, and to nobody else. */
function boardFields(work: Maker, name: string): Record<string, unknown> {
  const { userId, now } = work.actor;
  const member = { _id: work.environment.newId(), userId, addedBy: userId, addedAt: now, permissionGroup: 'ADMIN' };
  return { ...boardDefaults(), type: 'NORMAL', name, createdBy: userId, ownerUserId: userId, members: [member] };
}

/** What holds others becomes a category, all else a task. */
function makeTaskBoard(work: Maker, name: string, pieces: readonly Piece[]): string {
  const projectId = put(work, 'PROJECT', { ...boardFields(work, name), defaultView: 'WORKFLOW' });
  const common = { projectId, createdBy: work.actor.userId };
  const styles = Object.keys(GroupStyles);
  let [groups, tasks] = [0, 0];
  const add = (piece: Piece, parentId: string | null, inherited?: string): void => {
    if (piece.isHolder) {
      const style = inherited ?? styles[groups % styles.length];
      const category = { name: piece.name, parentId, style, listPosition: place(groups++) };
      const id = put(work, 'GROUP', { ...groupDefaults(), ...common, ...category });
      for (const each of piece.pieces) add(each, id, style);
      return;
    }
    const at = place(tasks++);
    const { name: title, notes, attachments } = piece;
    const written = { name: title, richNotes: notes, notes: textOfHtml(notes ?? ''), attachments };
    put(work, 'TASK', {
      ...taskDefaults(),
      ...common,
      ...written,
      groupId: parentId,
      projectListPosition: at,
      urgencyListPosition: at,
    });
    for (const each of piece.pieces) add(each, parentId, inherited);
  };
  for (const piece of pieces) add(piece, null);
  return projectId;
}

/** Each element becomes a branch, with what it holds as its children. */
function makeMap(work: Maker, name: string, pieces: readonly Piece[]): string {
  const paperId = put(work, 'PAPER', { ...boardFields(work, name), ...mapFields('speed') });
  const createdBy = work.actor.userId;
  const ideaOf = ({ name: text, notes, attachments, pieces: below }: Piece): Idea => ({
    text,
    fields: { createdBy, attachments, richNotes: notes },
    below: below.map(ideaOf),
  });
  putIdeas(work, paperId, { text: name, fields: { createdBy }, below: pieces.map(ideaOf) });
  return paperId;
}

/** So many entities are written in a few milliseconds. */
const portion = 200;

/**
 * Makes the new board portion by portion, with others answered in between, and then shows it to its owner as a whole. Of one that is
 * broken off nothing is seen: its contents stand on no board.
 */
export async function makeBoard(
  core: Core,
  session: Session,
  kind: 'PROJECT' | 'PAPER',
  name: string,
  pieces: readonly Piece[],
): Promise<{ id: string; deliveries: Delivery[] }> {
  const made: Held[] = [];
  const { actor, environment } = core.work(session);
  const createWhole = (itsKind: EntityKind, record: Record<string, unknown>): Entity => {
    complete(itsKind, record);
    const entity = record as unknown as Entity;
    made.push(held<EntityKind>(itsKind, entity));
    return entity;
  };
  const make = kind === 'PAPER' ? makeMap : makeTaskBoard;
  const id = make({ actor, environment, createWhole }, name, pieces);
  const contents = made.filter(({ entity }) => entity._id !== id);
  for (let start = 0; start < contents.length; start += portion) {
    core.change(session, (work) => {
      for (const one of contents.slice(start, start + portion)) work.createSilently(one);
    });
    await nextTurn();
  }
  const deliveries = core.change(session, (work) => {
    for (const { entity } of made) if (entity._id === id) work.createWhole(kind, { ...entity }, { isWhole: true });
    work.tell([session.userId], 'RELOAD_ENTITY', { type: kind, id });
  });
  return { id, deliveries };
}
