/*
 * Checks how folders file documents, keep a cover and come in order. The MemoryStore notes each
 * update, so the tests can also tell that a call wrote nothing.
 */
import { expect, test } from 'vitest';
import { MemoryStore } from './memory_store';

function aFolder() {
  const store = new MemoryStore({ _id: 'me' });
  // The map and the project share an id on purpose: only the kind tells them apart.
  const map = store.put('PAPER', { _id: 'board', name: 'Map' });
  const project = store.put('PROJECT', { _id: 'board', name: 'Tasks' });
  const folder = store.put('FOLDER', { name: 'Work', documents: [{ entityType: 'FOLDER', entityId: 'inner' }] });
  return { store, folder, map, project };
}

test('a board is found in the folder that holds it, and not by the id of another kind', () => {
  const { store, folder, map, project } = aFolder();
  expect(folder.addDocument(store, 'PAPER', 'board')).toBe(true);
  expect(folder.addDocument(store, 'PAPER', 'unknown')).toBe(false);
  const folders = store.getCollection('FOLDER');
  expect(folders.findByDocument(map)).toBe(folder);
  expect(folders.findByDocument(project)).toBeUndefined();
  // The folder also holds "inner", which is a folder and so isn't among the models.
  expect(folder.getDocumentModels(store)).toEqual([map]);
  expect(() => folder.getDocumentModels(store, 'FOLDER')).toThrow("Unsupported entity type 'FOLDER'");
});

test('taking out what isn’t there changes nothing; what is there goes, on this client only when asked', () => {
  const { store, folder } = aFolder();
  // "inner" is filed as a FOLDER, so no PAPER of that id can be taken out.
  expect(folder.removeDocument(store, 'PAPER', 'inner')).toBe(false);
  expect(store.updates).toEqual([]);
  expect(folder.removeDocument(store, 'FOLDER', 'inner', false)).toBe(true);
  expect(folder.getDocuments()).toEqual([]);
  expect(store.updates.map(({ sendToServer }) => sendToServer)).toEqual([false]);
});

test('a cover that differs only in what folders don’t keep is no change', () => {
  const { store, folder } = aFolder();
  const cover = { largeUrl: 'large', smallUrl: 'small' };
  folder.setCoverImage(store, cover);
  // Counted after the first cover is written, so only a second write would change it.
  const count = store.updates.length;
  folder.setCoverImage(store, Object.assign({ attachmentId: 'a' }, cover));
  expect(store.updates).toHaveLength(count);
  expect(folder.getCoverImage()).toEqual(cover);
});

test('a favourite folder is the user’s mark and comes first', () => {
  const { store, folder } = aFolder();
  const other = store.put('FOLDER', { name: 'Home' });
  folder.setFavorite(store, true);
  folder.setFavorite(store, true);
  // Two calls make one update, and it is the user that changes, not the folder.
  expect(store.updates.map(({ entity }) => entity)).toEqual([store.user]);
  const folders = store.getCollection('FOLDER').orderByName();
  // By name, Home comes before Work; the mark then turns the two around.
  expect(folders.models).toEqual([other, folder]);
  expect(folders.orderByFavorite(store).models).toEqual([folder, other]);
});
