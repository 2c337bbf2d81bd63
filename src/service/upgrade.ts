import { updatePatch } from '../shared/derive/change';
import type { EntityKind } from '../shared/protocol/kinds';
import { legacyFeatures } from './core/account';
import type { Core } from './core/core';
import { hideNames, renewDescription } from './core/feed';
import { noteTrace } from './core/former';
import { renewNames } from './core/people_in_texts';
import { followArchived, followCategory } from './core/rules/contents';
import { tidy } from './core/rules/folder';
import { showLost } from './core/rules/trees';
import { noteOwnPulse } from './core/team';
import type { Work } from './core/work';
import { wordsOfStored } from './core/words';
import type { FileStore } from './files/file_store';
import { storePicturesInNotes } from './files/pictures_in_notes';
import type { Account } from './http/accounts';
import { addProductTemplate } from './templates/product_templates';

/** Does a small part of what is to do, and answers whether more may be left. */
type Step = (work: Work) => boolean;

/**
 * What this version of the service adds to the data of earlier ones. A new step is a line here, mostly `throughAll`
 * with a name of its own: that visits each entity of a kind once, deleted ones too, and remembers how far it has come.
 * Any other step is asked again at each start, and has to find in the data what it has done.
 */
const stepsWith = (files: FileStore | undefined): Step[] => [
  throughAll('words', ['TASK', 'PAPER_ITEM', 'PROJECT_BOARD_ITEM'], noteWords),
  throughAll('words-with-accents', ['TASK', 'PAPER_ITEM', 'PROJECT_BOARD_ITEM'], (work, id) => {
    const text = work.storage.readEntity(id)?.text;
    if (text !== text?.normalize()) noteWords(work, id);
  }),
  (work) => {
    const template = addProductTemplate(work);
    if (!template) return false;
    const accounts = work.storage.findRecords('account', '').map(({ text }) => JSON.parse(text) as Account);
    work.tell(
      accounts.map(({ userId }) => userId),
      'RELOAD_ENTITY',
      template,
    );
    return true;
  },
  throughAll('legacy-features', ['USER'], (work, id) => {
    if (work.find('USER', id)?.status !== 'ACTIVE') return;
    work.apply([{ type: 'USER', id, patches: [updatePatch('legacyFeatures', legacyFeatures)] }], { isWhole: true });
  }),
  throughAll('folders', ['FOLDER'], (work, id) => {
    const folder = work.find('FOLDER', id);
    if (folder) tidy(work, folder);
  }),
  throughAll('lost-branches', ['PAPER_ITEM', 'PROJECT_BOARD_ITEM', 'GROUP'], showLost),
  throughAll('archived-categories', ['GROUP'], (work, id) => {
    const group = work.find('GROUP', id);
    if (group) followArchived(work, group, { isWhole: true });
  }),
  throughAll('tasks-of-archived-categories', ['TASK'], (work, id) => {
    if (work.find('TASK', id)) followCategory(work, id);
  }),
  throughAll('names-in-histories', ['TASK_FEED_ITEM'], (work, id) => {
    const item = work.find('TASK_FEED_ITEM', id);
    if (item) hideNames(work, item);
  }),
  throughAll(
    'former-people',
    ['TASK_FEED_ITEM', 'DISCUSSION_MESSAGE', 'NOTIFICATION', 'USER', 'PAPER_ITEM'],
    noteTrace,
  ),
  throughAll(
    'invited-people-in-texts',
    ['TASK', 'PAPER_ITEM', 'PROJECT_BOARD_ITEM', 'TASK_FEED_ITEM', 'DISCUSSION_MESSAGE', 'NOTIFICATION'],
    renewNames,
  ),
  throughAll('invited-people-in-descriptions', ['PAPER', 'PROJECT', 'PROJECT_BOARD'], renewNames),
  throughAll('invited-people-in-board-histories', ['TASK_FEED_ITEM'], renewDescription),
  throughAll('own-pulses', ['DISCUSSION'], noteOwnPulse),
  ...(files
    ? [
        throughAll('pictures-in-notes', ['TASK', 'PAPER_ITEM', 'PROJECT_BOARD_ITEM'], (work, id) =>
          storePicturesInNotes(work, files, id),
        ),
      ]
    : []),
];

function noteWords({ storage }: Work, id: string): void {
  const stored = storage.readEntity(id);
  const words = stored && wordsOfStored(stored);
  if (words) storage.noteWords(id, words);
}

const partSize = 100;

function throughAll(name: string, kinds: readonly EntityKind[], visit: (work: Work, id: string) => void): Step {
  const placeName = `${name}-place`;
  return (work) => {
    const { storage } = work;
    if (storage.readRecord('setting', name) !== undefined) return false;
    const part = storage.listEntities(Number(storage.readRecord('setting', placeName) ?? 0), partSize);
    for (const { id, kind } of part) if (kinds.includes(kind)) visit(work, id);
    const last = part.at(-1);
    storage.writeRecord('setting', placeName, last && String(last.place));
    if (!last) storage.writeRecord('setting', name, '1');
    return last !== undefined;
  };
}

/**
 * Brings the data up to this version, in portions that stay done: a start that is broken off goes on where it was.
 * Stops after each portion with more to come. Clients that hold everything already learn of it by their messages.
 */
export function* upgradeData(core: Core, portionMs = 1000, files?: FileStore): Generator<void, void> {
  const left = stepsWith(files);
  for (;;) {
    core.change({ userId: '' }, (work) => {
      const end = performance.now() + portionMs;
      for (let isOver = false; left[0] && !isOver;) {
        if (left[0](work)) isOver = performance.now() >= end;
        else left.shift();
      }
    });
    if (left.length === 0) return;
    yield;
  }
}
