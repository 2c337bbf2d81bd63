/*
 * Checks how collections of boards and papers are filtered and ordered for the signed-in person.
 * Each test fills a MemoryStore with small entities whose ids say what sets them apart, then
 * compares the ids that a query returns, mostly in order. The first group shares one store among
 * its tests, which only read it; the others build their own.
 */
import { describe, expect, test } from 'vitest';
import type { BoardMember } from '../../shared/protocol/fields/entries';
import { MemoryStore } from './memory_store';

/**
 * Takes one digit only: `at(5)` gives 5 March, while 10 would make a malformed date.
 */
const at = (day: number): string => `2026-03-0${day}T00:00:00.000Z`;
const member = (userId: string, day = 1): BoardMember<'ADMIN'> => ({
  _id: userId,
  userId,
  permissionGroup: 'ADMIN',
  addedBy: userId,
  addedAt: at(day),
});
const mine = { ownerUserId: 'me', members: [member('me')] };

/**
 * Throws when the store has no user, which also lets the tests use `user` without a null check.
 */
function signIn(fields: ConstructorParameters<typeof MemoryStore>[0] = {}) {
  const store = new MemoryStore({ _id: 'me', ...fields });
  if (!store.user) throw new Error('nobody is signed in');
  return { store, user: store.user };
}

describe('active task boards', () => {
  // The setting for `gone` has no board behind it, and its position 0.5 lies between the two that
  // have, so it must leave no trace in the order.
  const { store, user } = signIn({
    projectSettings: [
      { projectId: 'second', listPosition: 1 },
      { projectId: 'gone', listPosition: 0.5 },
      { projectId: 'first', listPosition: 0 },
    ],
    publicProjects: [{ projectId: 'public', addedAt: at(1) }],
    projectSettings2: {
      second: { lastOpenedAt: at(1) },
      linked: { lastOpenedAt: at(3) },
      first: { lastOpenedAt: at(2) },
    },
  });
  // The fields come last, so a board belongs to `me` unless they name another owner or other
  // members.
  const put = (_id: string, fields: object): unknown => store.put('PROJECT', { _id, name: _id, ...mine, ...fields });
  put('late', { members: [member('me', 5)] });
  put('public', { ownerUserId: 'ben', members: [member('ben')], visibility: 'PUBLIC' });
  put('second', {});
  put('early', { members: [member('me', 2)] });
  put('inbox', { type: 'INBOX' });
  put('archived', { archived: true });
  put('template', { type: 'TEMPLATE' });
  put('linked', { parentBoardId: 'map' });
  put('foreign', { ownerUserId: 'ben', members: [member('ben')] });
  put('first', { ownerUserId: 'ben', members: [member('ben'), member('me')] });
  const projects = store.getCollection('PROJECT');

  test('stand in the user’s order, then as the user came to them', () => {
    // `first` and `second` follow their `listPosition`, 0 and 1, against the order in which they
    // were put. `early` and `late` have none and follow the day of membership, 2 before 5.
    // `public` stands last, although it was added on day 1.
    expect(projects.getActiveProjects(user).pluck('_id')).toEqual(['first', 'second', 'early', 'late', 'public']);
    expect(projects.getActiveProjects(user, true).length).toBe(6);
  });

  test('can be had by the last opening, and by who shares them', () => {
    // Only boards with a `lastOpenedAt` appear, the latest first: day 2, then day 1. `linked` was
    // opened on day 3 but has a parent board, so it needs the flag in the next call.
    expect(projects.getRecentProjects(user).pluck('_id')).toEqual(['first', 'second']);
    expect(projects.getRecentProjects(user, true).first()?.id).toBe('linked');
    expect(projects.getSharedProjects(store).pluck('_id')).toEqual(['first', 'public']);
    // Both belong to `ben` and have no entry in `projectSettings`, unlike `first`.
    expect(projects.filterByIsNewlyShared(store).pluck('_id')).toEqual(['public', 'foreign']);
  });

  test('keep those never opened behind the others', () => {
    // Here `linked` counts without a flag. `late` was never opened and comes after the three that
    // were; the rest is not compared.
    expect(projects.orderByLastOpened(user).pluck('_id').slice(0, 4)).toEqual(['linked', 'first', 'second', 'late']);
  });
});

test('templates come in the person’s language, without public boards of strangers, and ours last', () => {
  const { store } = signIn();
  const put = (_id: string, fields: object): unknown => store.put('PAPER', { _id, name: _id, ...fields });
  put('ours', { type: 'ZUVO_TEMPLATE', visibility: 'PUBLIC' });
  put('ours in German', { type: 'ZUVO_TEMPLATE', visibility: 'PUBLIC', language: 'de' });
  put('radial in German', { type: 'ZUVO_RADIAL_TEMPLATE', visibility: 'PUBLIC', language: 'de' });
  put('stranger', { type: 'TEMPLATE', visibility: 'PUBLIC', ownerUserId: 'ben' });
  put('own', { type: 'TEMPLATE', ...mine });
  put('archived', { type: 'TEMPLATE', archived: true, ...mine });
  const papers = store.getCollection('PAPER');
  // The user has no language set. The German `ZUVO_TEMPLATE` is left out, yet the radial one in
  // German stays, and `ours` moves to the end although it was put first.
  expect(papers.getTemplatePapers(store).pluck('_id')).toEqual(['own', 'radial in German', 'ours']);
  expect(papers.getArchivedTemplatePapers(store).pluck('_id')).toEqual(['archived']);
});

test('boards are found in the order in which they were filed, or as filed nowhere', () => {
  const { store } = signIn();
  for (const _id of ['a', 'b', 'c']) store.put('PROJECT_BOARD', { _id, name: _id });
  const file = (entityId: string, entityType: 'PAPER' | 'PROJECT_BOARD' = 'PROJECT_BOARD') => ({
    entityType,
    entityId,
  });
  // Four entries give two boards: `x` is not in the store, and `b` is filed as a paper, which does
  // not count for the board with the same id. So `b` is still found as filed nowhere.
  store.put('FOLDER', { _id: 'folder', documents: [file('c'), file('b', 'PAPER'), file('x'), file('a')] });
  const boards = store.getCollection('PROJECT_BOARD');
  expect(boards.filterByFolderId(store, 'folder').pluck('_id')).toEqual(['c', 'a']);
  expect(boards.filterByFolderId(store, 'gone').length).toBe(0);
  expect(boards.filterByNoFolder(store).pluck('_id')).toEqual(['b']);
});
