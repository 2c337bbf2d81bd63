/*
 * Checks the elements of a whiteboard one behaviour at a time: required attributes, overlap with a
 * rectangle, opening in the sidebar, list entries and references. Elements are put into a fresh
 * in-memory store, which also supplies the relatives and boards that they look up.
 */
import { expect, test } from 'vitest';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { MemoryStore } from './memory_store';
import { ProjectBoardItem } from '../model/project_board_item';

/**
 * Makes a note on the board named board unless the record overrides either.
 */
const anElement = (store: MemoryStore, record: Partial<EntityRecord<'PROJECT_BOARD_ITEM'>> = {}): ProjectBoardItem =>
  store.put('PROJECT_BOARD_ITEM', { type: 'note', projectBoardId: 'board', ...record });

test('an element needs its kind and its board', () => {
  expect(() => new ProjectBoardItem()).toThrow('No properties defined for model');
  expect(() => new ProjectBoardItem({ projectBoardId: 'board' })).toThrow('No type defined for model=');
  expect(() => new ProjectBoardItem({ type: 'note' })).toThrow('No projectBoardId defined for model=');
});

// The element covers 10 to 30 across, and touching counts: a rectangle that begins at 30 meets it,
// one at 31 does not. An offset of 1 moves the element to 11 to 31, so it reaches 31 after all.
test.each([
  [{ x: 10, y: 10, width: 5, height: 5 }, undefined, true],
  [{ x: 30, y: 0, width: 5, height: 5 }, undefined, true],
  [{ x: 31, y: 0, width: 5, height: 5 }, undefined, false],
  [{ x: 31, y: 0, width: 5, height: 5 }, { x: 1, y: 0 }, true],
  [undefined, undefined, false],
])('an element of 20 by 20 at 10, 0 meets %o moved by %o: %s', (rectangle, offset, isMet) => {
  const item = anElement(new MemoryStore(), { position: { x: 10, y: 0 }, width: 20, height: 20 });
  expect(item.intersectsRect(rectangle, offset)).toBe(isMet);
});

test('lists open in the sidebar with what they hold, other elements only without', () => {
  const store = new MemoryStore();
  const opens = (type: 'list' | 'note' | 'section', hasChild: boolean): boolean => {
    const item = anElement(store, { type });
    // The child is tied to the element by parentId alone and needs no change to the element
    // itself.
    if (hasChild) anElement(store, { parentId: item.id });
    return item.isTypeAllowedInEntitySidebar(store);
  };
  expect([opens('list', true), opens('note', true), opens('note', false), opens('section', false)]).toEqual([
    true,
    false,
    true,
    false,
  ]);
});

test('entries of a list are told apart by their id', () => {
  const store = new MemoryStore();
  const item = anElement(store);
  const comment = { _id: 'c', addedBy: 'me', addedAt: '', notifiedUsers: [], attachments: [], text: 'Hello' };
  item.addArrayItem(store, 'comments', comment);
  // The id is already in the list, so this entry is ignored and the first text stays.
  item.addArrayItem(store, 'comments', { ...comment, text: 'Hello again' });
  expect(item.get('comments')).toEqual([comment]);
  // The text differs from the stored one, but the id matches, and that is enough to remove the
  // entry.
  item.removeArrayItem(store, 'comments', { ...comment, text: 'Edited elsewhere' });
  expect(item.get('comments')).toEqual([]);
});

test('a reference finds a mind map before a task board', () => {
  const store = new MemoryStore();
  // The task board is put first, so the order of arrival cannot be what makes the mind map win.
  store.put('PROJECT', { _id: 'same' });
  const paper = store.put('PAPER', { _id: 'same' });
  expect(anElement(store, { type: 'paper', referencedEntityId: 'same' }).getReferencedEntity(store)).toBe(paper);
});
