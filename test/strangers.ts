/*
 * Fills a data folder with places shared by one person and a number of strangers, in two passes.
 * The first, letStrangersWrite, signs everybody up, sends their messages through a DataWriter and
 * leaves a numbered mark wherever a stranger's words belong. The second, fillTexts, opens such a
 * folder again and replaces each mark by the text of that number. The stranger's index ties the
 * passes together, so texts must stand in the order in which the strangers were made. The ids that
 * the first pass returns tell its caller where to look.
 */
import { randomUUID } from 'node:crypto';
import type { Session } from '../src/service/core/core';
import { documentOf } from '../src/service/templates/making';
import { dayMs, toInstant } from '../src/shared/days';
import { escapeHtml } from '../src/shared/html_text';
import { wrong } from '../src/shared/protocol/check';
import { groupDefaults } from '../src/shared/protocol/fields/group';
import { projectDefaults } from '../src/shared/protocol/fields/project';
import { taskDefaults } from '../src/shared/protocol/fields/task';
import type { EntityKind } from '../src/shared/protocol/kinds';
import { PatchBuilder } from '../src/shared/protocol/patch_builder';
import { checksOf } from '../src/shared/protocol/shapes';
import { DataWriter } from './data_writer';
import type { Person } from './seat';
import { guides } from './year';

/** What everybody has written on. */
export interface Places {
  plan: string;
  task: string;
  map: string;
  branch: string;
  whiteboard: string;
  chat: string;
}

type Attributes = Record<string, unknown>;

/** Stands in each text for what its writer is going to have written there. */
const blankOf = (writer: number): string => `\u00A4${writer}\u00A4`;
/**
 * The digits between the signs are captured as the index into the texts: the mark of writer 3
 * becomes texts[3]. The g flag has to stay, since replaceAll throws a TypeError for a pattern
 * without it.
 */
const blanks = /\u00A4(\d+)\u00A4/g;

/** Texts that name something, or choose among a few words. */
const noWords =
  /^_id$|^type$|^url$|^data$|^size$|By$|Id$|Url$|userId|Palette$|Family$|^(?:email|language|timezone|rendersFor|teamOwner|boxShape|sticker|richEditorData)$/;

/** Somebody to whom no guide comes in between. */
export async function signUpWithoutGuides(data: DataWriter, person: Person): Promise<Session> {
  const session = await data.signUp(person);
  // The patch goes out after the sign-up because it needs the user id of the new session.
  const patches = new PatchBuilder().update('seenInfoMessages', guides).getPatches();
  data.send(session, 'UPDATE_ENTITY', [{ type: 'USER', id: session.userId, patches }]);
  return session;
}

/** Strangers who know a person's address invite them, give them tasks, and write wherever they can. */
export async function letStrangersWrite(folder: string, person: Person, count: number): Promise<Places> {
  const data = await DataWriter.open(folder);
  const reader = await signUpWithoutGuides(data, person);
  // One index makes the address, the full name and the word, so that whatever a stranger leaves
  // behind can be traced to the same number.
  const strangers = Array.from({ length: count }, (_, index) => {
    const email = `stranger${index}@example.org`;
    return { email, word: blankOf(index), ...data.addPerson({ fullname: blankOf(index), email }) };
  });
  data.send(reader, 'ADD_CONTACTS', [{ emails: strangers.map(({ email }) => email) }]);

  // Makes a single record in the name of the given writer and gives back its id, the first of the
  // list that data.make returns.
  const make = (writer: typeof reader, kind: EntityKind, record: object): string =>
    data.make(writer, kind, [record])[0] ?? '';
  // The member ids are drawn once, and the same list goes to the plan, the map and the whiteboard.
  // The strangers are named here by address, in the chat by user id.
  const members = strangers.map(({ email }) => ({ _id: randomUUID(), email, permissionGroup: 'ADMIN' }));
  const people = [reader, ...strangers].map(({ userId }) => ({ userId, addedBy: reader.userId }));
  const plan = make(reader, 'PROJECT', { ...projectDefaults(), name: 'Plan', defaultView: 'WORKFLOW' });
  const map = make(reader, 'PAPER', { name: 'Map' });
  const whiteboard = make(reader, 'PROJECT_BOARD', { name: 'Whiteboard' });
  const chat = make(reader, 'DISCUSSION', { type: 'MULTI_USER', name: 'Chat', members: people });
  data.send(reader, 'ADD_PROJECT_MEMBERS', [{ projectId: plan, members }]);
  data.send(reader, 'ADD_PAPER_MEMBERS', [{ paperId: map, members }]);
  data.send(reader, 'ADD_PROJECT_BOARD_MEMBERS', [{ projectBoardId: whiteboard, members }]);
  const task = make(reader, 'TASK', { ...taskDefaults(), projectId: plan, name: 'Task' });
  // Side 0 makes the root, which has no parent; another side hangs the branch below idea and
  // shifts it by 240 to the left or right. The first stranger's branch, with side 1 and index 2,
  // gets x 240, y 160 and list position 2048.
  const aBranch = (text: string, side: number, index: number): Attributes => ({
    paperId: map,
    type: side ? 'node' : 'mainidea',
    parentId: side ? idea : null,
    text,
    richText: documentOf(text, 'BOLD'),
    relative: { x: side * 240, y: index * 80 },
    listPosition: index * 1024,
    creationIndex: index,
    importance: 1,
  });
  // Declared apart from its real value because aBranch reads it when called: the root has to be
  // made first, and its id put here, before a branch can name it as parent.
  let idea = '';
  idea = make(reader, 'PAPER_ITEM', aBranch('Map', 0, 0));
  const branch = make(reader, 'PAPER_ITEM', aBranch('Branch', -1, 1));

  // The opposite direction: each stranger invites the reader, by address, into places that the
  // stranger owns.
  const invited = [{ _id: randomUUID(), email: person.email, permissionGroup: 'ADMIN' }];
  const tomorrow = { date: toInstant(Date.now() + dayMs), hasTime: false };
  for (const [index, stranger] of strangers.entries()) {
    const { word: name, userId } = stranger;
    const projectId = make(stranger, 'PROJECT', { ...projectDefaults(), name });
    const paperId = make(stranger, 'PAPER', { name });
    const projectBoardId = make(stranger, 'PROJECT_BOARD', { name });
    data.send(stranger, 'ADD_PROJECT_MEMBERS', [{ projectId, members: invited }]);
    data.send(stranger, 'ADD_PAPER_MEMBERS', [{ paperId, members: invited }]);
    data.send(stranger, 'ADD_PROJECT_BOARD_MEMBERS', [{ projectBoardId, members: invited }]);
    const groupId = make(stranger, 'GROUP', { ...groupDefaults(), name, projectId: plan });
    const assigned = [{ userId: reader.userId, byUserId: userId }];
    // The stranger's task lies in the reader's plan, within the stranger's own group, and is
    // assigned to the reader. It starts and ends tomorrow.
    const place = { projectId: plan, groupId, assigned, startAt: tomorrow, dueAt: tomorrow };
    make(stranger, 'TASK', { ...taskDefaults(), ...place, name, tags: [name] });
    // Indexes 0 and 1 are taken by the root and by the reader's branch, so the strangers' branches
    // begin at 2.
    make(stranger, 'PAPER_ITEM', aBranch(name, 1, index + 2));
    // Six notes to a row, 220 apart, which leaves gaps of 20 between notes 200 wide. Index 7 lands
    // at x 220, y 220.
    const position = { x: (index % 6) * 220, y: Math.floor(index / 6) * 220 };
    const note = { type: 'note', text: documentOf(name), plainText: name, position, width: 200, height: 200 };
    make(stranger, 'PROJECT_BOARD_ITEM', { projectBoardId: whiteboard, ...note });
    make(stranger, 'DISCUSSION_MESSAGE', { discussionId: chat, text: name });
    const both = [reader, stranger].map((member) => ({ userId: member.userId, addedBy: userId }));
    make(stranger, 'USER_GROUP', { name, members: both });
    const comment = { _id: randomUUID(), addedBy: userId, text: name, notifiedUsers: [], attachments: [] };
    // The same patch goes to the task and to the branch, so one comment, with one id, appears in
    // both.
    const patches = [{ op: 'ADD', path: '/comments/_p0', value: comment }];
    data.send(stranger, 'UPDATE_ENTITY', [
      { type: 'TASK', id: task, patches },
      { type: 'PAPER_ITEM', id: branch, patches },
    ]);
  }
  const words = new Map(strangers.map(({ userId, word }) => [userId, word]));
  // After the messages, the stored records are changed directly, to put words where the messages
  // above have put none. The task and the branch are looked at first: the reader created them, so
  // the lookup by creator would pass them by. Their notes receive the marks of all strangers
  // together.
  data.rewrite((kind, record) => {
    const { _id, createdBy } = record;
    // The task's notes are markup, the branch's are plain lines. That decides whether fillTexts
    // later escapes the texts put into them.
    if (_id === task) return { ...record, richNotes: strangers.map(({ word }) => `<p>${word}</p>`).join('') };
    if (_id === branch) return { ...record, richNotes: ['Notes', ...strangers.map(({ word }) => word)].join('\n') };
    // A user's record belongs to the user it describes, any other to its creator. Records that
    // lead to no stranger stay as they are.
    const word = words.get(String(kind === 'USER' ? _id : createdBy));
    return word === undefined ? record : { ...record, ...wordsIn(kind, record, word) };
  });
  data.close();
  return { plan, task, map, branch, whiteboard, chat };
}

/** In each field that takes words and has none, and in an entry of each list of such. */
function wordsIn(kind: EntityKind, record: Attributes, word: string): Attributes {
  const written: Attributes = {};
  const checks = checksOf(kind);
  for (const [name, check] of checks) {
    // A field gets the word if it holds nothing yet, its name is not ruled out, and its check
    // accepts an ordinary phrase. The comma and the space in the sample make checks for a fixed
    // choice of words refuse it.
    if (!record[name] && !noWords.test(name) && check.read('One, two', false) !== wrong) written[name] = word;
  }
  const who = { _id: randomUUID(), addedBy: record['createdBy'], notifiedUsers: [], attachments: [] };
  const what = { name: word, text: word, notes: word, filename: word, emoji: word };
  const when = { startAt: { date: toInstant(Date.now()), hasTime: false } };
  // One entry carries the keys of all five kinds of list, so the same shape serves for comments,
  // subtasks, dates, attachments and reactions.
  const entry = { ...who, ...what, ...when, status: 'NOT_STARTED', url: 'https://example.org', type: 'LINK' };
  // A list of these names is written even if the record has one already, and then takes its place,
  // because the caller spreads the result over the record.
  for (const name of ['comments', 'subtasks', 'importantDates', 'attachments', 'reactions'])
    if (checks.has(name)) written[name] = [{ ...entry, filesize: null }];
  return written;
}

/** Each stranger turns out to have written a text of their own everywhere, before there were limits. */
export async function fillTexts(folder: string, texts: readonly string[]): Promise<void> {
  const data = await DataWriter.open(folder);
  // Walks through lists and objects down to the strings and builds new ones on the way. Keys,
  // numbers, booleans and null come through unchanged.
  const fill = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(fill);
    if (typeof value === 'object' && value !== null)
      return Object.fromEntries(Object.entries(value).map(([name, inner]) => [name, fill(inner)]));
    if (typeof value !== 'string') return value;
    // In markup that the service has made, a name is escaped.
    const isMarkup = value.includes('<');
    // A function as replacement puts the text in literally; given as a string, a text with $& in
    // it would be expanded by replaceAll.
    return value.replaceAll(blanks, (_, writer: string) => {
      const text = texts[Number(writer)] ?? '';
      return isMarkup ? escapeHtml(text) : text;
    });
  };
  // The cast holds because fill turns an object into an object with the same keys.
  data.rewrite((_, record) => fill(record) as Attributes);
  data.close();
}
