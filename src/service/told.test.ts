/*
 * Looks for words that reach people who have no right to them. In the first test a group works on
 * boards, maps, chats and whiteboards, and after each action `step` records what was written and
 * who was on which board. Then each reader takes in, with `look`, the words of what they may see,
 * and `overhear` searches what the service tells them for others. The order is essential: records
 * first, then `look`, then `overhear`, which also marks what it found as known. The second test
 * checks that somebody who has left a board gets no news of it.
 */
import { expect, onTestFinished, test } from 'vitest';
import { dayMs, toInstant } from '../shared/days';
import { textOfHtml } from '../shared/html_text';
import { discussionIdOfBoard } from '../shared/ids';
import { isRecord } from '../shared/json';
import { groupDefaults } from '../shared/protocol/fields/group';
import { projectDefaults } from '../shared/protocol/fields/project';
import type { Patch } from '../shared/protocol/patch';
import { PatchBuilder } from '../shared/protocol/patch_builder';
import type { InitRequest } from '../shared/protocol/routes';
import type { Core } from './core/core';
import { type Held, held, isBoard } from './core/entity';
import { seenBy } from './core/presented';
import { boardAround, knowsAll, memberIds, readersOf, sightOf } from './core/sight';
import type { Work } from './core/work';
import { boardSource, taskRows } from './exports/task_csv';
import { tasksByIds } from './reads/tasks';
import { add, type Json, set, startTestService, TestClient } from './test_service';

/**
 * A small world in which each text holds a word of its own. After each step of its people, everybody reads all that the service has
 * told them, and all that it would answer: no word in it may be one that they have not met where it was written.
 */
const words = /word\d+(?:@example\.org)?/g;
let count = 0;
/**
 * Never gives the same word twice, so a word found in some text leads back to the step that wrote
 * it.
 */
const word = (): string => `word${++count}`;
const wordsIn = (value: unknown): string[] => JSON.stringify(value ?? '').match(words) ?? [];

/** By id, all that was ever written in a thing: its history tells it, too. */
const written = new Map<string, ReadonlySet<string>>();

/** What others call people who were invited, with their addresses: wherever it is written, it is no more known for that. */
const ofInvited = new Set<string>();

/** By board: everybody who was on it so far. */
const onBoard = new Map<string, Set<string>>();

/** What tells of other things, and so may hold words from elsewhere. */
const isTold = ({ kind, entity }: Held): boolean =>
  kind === 'NOTIFICATION' || kind === 'TASK_FEED_ITEM' || (kind === 'DISCUSSION_MESSAGE' && entity.type === 'NOTICE');

/**
 * Asks for a full export, with subtasks and archived tasks, so that words in those are searched as
 * well.
 */
const wholeBoard = { includeSubtasks: true, includeArchivedTasks: true, removeNotesNewlines: false };

/** Somebody who reads along, and the words that are theirs to know. */
class Reader {
  /**
   * Only grows: whoever has once seen a word may meet it again later.
   */
  readonly known = new Set<string>();
  /** What they see just now. */
  seen: ReadonlySet<string> = new Set();
  /** Of the next message that they haven't read. */
  #number = 2;

  constructor(
    readonly name: string,
    readonly client: TestClient,
  ) {}

  /** A step that gives something may bring it into sight; after any other, only what is new or was in sight can be. */
  look(work: Work, all: readonly Held[], old: ReadonlySet<string>, gives: boolean): void {
    const { userId } = this.client;
    // `sightOf` is the service's own judgement, so it can't vouch for everything. An old thing
    // that was out of sight before a step that gives nothing is left out here, and if its words
    // turn up all the same, they are reported.
    const mayBeSeen = ({ entity: { _id } }: Held): boolean => gives || !old.has(_id) || this.seen.has(_id);
    // What is open to everybody is no secret for the guest of another board.
    const isSeen = (one: Held): boolean => [userId, ''].some((reader) => sightOf(work, one, reader) === 'yes');
    const seen = all.filter((one) => mayBeSeen(one) && !isTold(one) && isSeen(one));
    // The whole history of a thing counts, not just its present text: who comes to a task today
    // may read yesterday's name in its feed.
    for (const own of seen.flatMap(({ entity }) => [...(written.get(entity._id) ?? [])])) {
      if (!ofInvited.has(own)) this.known.add(own);
    }
    // `mayBeSeen` reads this after the next step.
    this.seen = new Set(seen.map(({ entity }) => entity._id));
    // Of people who are on a board, or were and have left something there, and of those in histories everybody there learns the names;
    // all else is told among those who know each other.
    const boards = seen.filter(isBoard).map((board) => new Set(readersOf(work, board)));
    for (const one of seen) {
      // Boards are covered above through `readersOf`. For anything else, people who were ever on
      // its board count if their id occurs in it, as with a comment by a member who has since been
      // taken off.
      const former = isBoard(one) ? undefined : onBoard.get(boardAround(work, one)?._id ?? '');
      const text = former && JSON.stringify(one.entity);
      if (former) boards.push(new Set([...former].filter((id) => text?.includes(id))));
    }
    // People are looked for by id in these items, so an id in a visible one is enough for the name
    // to be known.
    const histories = JSON.stringify(
      all.filter((one) => one.kind === 'TASK_FEED_ITEM' && sightOf(work, one, userId) === 'yes'),
    );
    for (const { kind, entity } of all) {
      if (kind !== 'USER') continue;
      const isNamed = boards.some((readers) => readers.has(entity._id)) || histories.includes(entity._id);
      const isWaiting = entity.status === 'PENDING';
      if (isNamed && !isWaiting) this.known.add(entity.fullname);
      // What others have called somebody who waits is for those who are somewhere together with them.
      const places = all.filter((one) => isBoard(one) || one.kind === 'DISCUSSION').map((one) => memberIds(one.entity));
      // Being named on a board isn't enough here: both have to stand among the members of the same
      // board or chat.
      if (isWaiting && places.some((ids) => ids.includes(userId) && ids.includes(entity._id))) {
        this.known.add(entity.fullname);
      }
      // Takes the words from what `seenBy` presents of the person, not from the stored record.
      if (knowsAll(work, userId, [entity._id]))
        for (const own of wordsIn(seenBy(work, held('USER', entity), ''))) this.known.add(own);
    }
  }

  /** Each word that is not theirs, in what they were told and in what they would find, is named once. */
  overhear(core: Core, all: readonly Held[], boards: InitRequest): string[] {
    // Has to follow `look` for the same step, or words that have just come into sight would be
    // reported.
    const { client, known } = this;
    const work = core.work(client);
    const news = core.getMessages(client, this.#number);
    // The next call starts after the last message there is now, so old news aren't searched again.
    this.#number = core.lastNumber(client.userId) + 1;
    // `look` leaves these out because their words may come from elsewhere; here they are searched
    // like any other text.
    const found = all.filter((one) => isTold(one) && sightOf(work, one, client.userId) === 'yes');
    const taskIds = all.flatMap(({ kind, entity }) => (kind === 'TASK' ? entity._id : []));
    // Asks for the tasks whether or not the reader can see them, since a client can put any id
    // into such a request.
    const onMaps = tasksByIds(work, taskIds).toText({}).join('');
    // A board may be in sight while some of its tasks aren't, so its export is searched as well.
    const exported = all.flatMap((one) =>
      one.kind === 'PROJECT' && sightOf(work, one, client.userId) === 'yes'
        ? taskRows(boardSource(work, { ...wholeBoard, projectId: one.entity._id }))
        : [],
    );
    const told = [
      JSON.stringify(exported),
      news,
      core.init(client, boards).join(''),
      onMaps,
      ...found.map(({ entity }) => JSON.stringify(entity)),
    ];
    return told.flatMap((text) =>
      [...text.matchAll(words)].flatMap(({ 0: one, index }) => {
        if (known.has(one)) return [];
        // Counts as known from now on, or the same leak would be named again after later steps.
        known.add(one);
        return `${this.name} is told …${text.slice(Math.max(0, index - 160), index + 20)}…`;
      }),
    );
  }
}

/**
 * Takes things from the storage without asking who may see them; an id for which `get` finds
 * nothing falls out.
 */
const everything = ({ storage }: Core, work: Work): Held[] =>
  storage.listEntities(0, 10_000).flatMap(({ id }) => work.get(id) ?? []);

/** Everybody reads everything after each of its many steps. */
test('nobody is told a word that is not theirs while others work', { timeout: 300_000 }, async () => {
  const service = await startTestService();
  onTestFinished(() => service.close());
  const person = async (): Promise<TestClient> => {
    const client = await service.signUp(word());
    await client.update('USER', client.userId, set('jobTitle', word()), set('presenceStatusText', word()));
    return client;
  };
  // Ann makes the boards and isn't among the readers, so nothing is asked about what she learns.
  const [ann, member, limited] = [await person(), await person(), await person()];
  const [former, neighbour, stranger] = [await person(), await person(), await person()];
  const [newcomer, visitor, mapMate] = [await person(), await person(), await person()];
  // Has no user id until the public visit further down, and `step` leaves out readers without one.
  const guest = new TestClient(service.url);
  const readers = [
    new Reader('a member', member),
    new Reader('who sees assigned tasks only', limited),
    new Reader('a former member', former),
    new Reader('a member of another board', neighbour),
    new Reader('a stranger', stranger),
    new Reader('who has come after somebody had left', newcomer),
    new Reader('a visitor with an account', visitor),
    new Reader('a guest', guest),
    new Reader('who shares only the map', mapMate),
  ];
  // Each reader asks for these by id, even those who may not see them: the answer has to hold back
  // what isn't theirs.
  const boards = { projectIds: ['private', 'shared', 'other', 'open'], paperIds: ['map', 'open-map'] };
  const leaks: string[] = [];
  // Ids of what was there after the step before, by which `look` tells new things from old ones.
  let old: ReadonlySet<string> = new Set();
  /** Everybody reads after each step, which has to succeed. */
  const step = async (name: string, doing: Promise<unknown>, shows = false): Promise<void> => {
    const result = await doing;
    // A refused step would prove nothing, so it counts as a failure as well. `create` answers with
    // an id instead of a result, and throws by itself when it is refused.
    if (isRecord(result) && result['status'] !== 200) leaks.push(`${name}: refused`);
    const work = service.core.work(ann);
    const all = everything(service.core, work);
    for (const one of all.filter(isBoard)) {
      const { _id } = one.entity;
      // People are added and never taken away, so that those who have left can still be recognised
      // in what they left behind.
      onBoard.set(_id, new Set([...(onBoard.get(_id) ?? []), ...memberIds(one.entity)]));
    }
    for (const { entity } of all) {
      // Has to be up to date before a reader looks, since `look` takes its words from here.
      written.set(entity._id, new Set([...(written.get(entity._id) ?? []), ...wordsIn(entity)]));
    }
    for (const reader of readers.filter(({ client }) => client.userId)) {
      reader.look(work, all, old, shows);
      leaks.push(...reader.overhear(service.core, all, boards).map((text) => `${name}: ${text}`));
    }
    // Set once the readers are done, as each of them has to be measured against the same earlier
    // state.
    old = new Set(all.map(({ entity }) => entity._id));
  };
  // For steps that may bring older things into somebody's sight, such as an invitation or a move.
  // A plain `step` claims that nothing of the kind happens, which makes the check stricter.
  const give = (name: string, doing: Promise<unknown>): Promise<void> => step(name, doing, true);
  // Comments and chat messages name these four as notified, even where some of them have no place,
  // so that a notification which goes too far is noticed.
  const everybody = [member, limited, former, stranger].map(({ userId }) => ({ userId }));
  const eve = {
    _id: 'eve',
    userId: null,
    email: `${word()}@example.org`,
    fullname: word(),
    permissionGroup: 'DEFAULT',
  };
  // Three words: her full address, her name, and the address without its domain, since the search
  // takes that part for a word of its own.
  for (const own of [...wordsIn(eve), eve.email.replace(/@.*/, '')]) ofInvited.add(own);
  /** Each text mentions her, by the name that its writer reads. */
  const text = (): string => {
    // Stays empty as long as no user is found under her address.
    const [id = ''] = service.core.work(ann).linkedIds('USER.email', eve.email);
    return `${word()} <entity type="USER" id="${id}" mention="true">@${eve.fullname}</entity>`;
  };
  // Even the id is a word, so a comment of which nothing but the id is told would be noticed.
  const comment = (by: TestClient): Patch =>
    add('comments', { _id: word(), addedBy: by.userId, text: text(), attachments: [], notifiedUsers: everybody });
  const assign = (by: TestClient, { userId }: Pick<TestClient, 'userId'>): Patch =>
    add('assigned', { userId, byUserId: by.userId });
  const congratulate = ({ userId }: TestClient): Patch =>
    add('congrats', { userId, addedAt: '2026-01-01T00:00:00.000Z' });
  const own = { visibility: 'PRIVATE' };
  const open = { visibility: 'PUBLIC' };
  // The name given at signup is itself a word, and `invite` turns it back into the address that
  // was made from it.
  const nameOf = ({ userId }: TestClient): string => service.core.work(ann).require('USER', userId).fullname;

  // The keys serve as ids, so later steps can name the boards directly. The texts in them are new
  // words each time, while the ids are not and so count as no secret.
  for (const [_id, given] of Object.entries({ private: own, shared: own, other: own, open })) {
    await give('a board', ann.create('PROJECT', { ...projectDefaults(), _id, name: word(), ...given }));
    // `move` relies on this pattern for the id of the category.
    await give(
      'a category',
      ann.create('GROUP', { ...groupDefaults(), _id: `${_id}-group`, name: word(), projectId: _id }),
    );
    const discussionId = discussionIdOfBoard('PROJECT', _id);
    await give('a chat', ann.create('DISCUSSION', { _id: discussionId, type: 'PROJECT', parentId: _id }));
  }
  for (const [_id, given] of Object.entries({ map: own, 'open-map': open })) {
    await give('a map', ann.create('PAPER', { _id, name: word(), ...given }));
  }
  for (const one of [member, limited, former]) {
    // The role decides what `limited` should see: of the tasks made below, just `given` is
    // assigned to them.
    const role = one === limited ? 'ASSIGNED_TASKS' : 'DEFAULT';
    await give('a member', ann.invite('PROJECT', 'shared', nameOf(one), role));
  }
  await give('a member', ann.invite('PROJECT', 'other', nameOf(neighbour)));
  for (const projectId of ['shared', 'open']) {
    await give('somebody who waits', ann.send('ADD_PROJECT_MEMBERS', { projectId, members: [eve] }));
  }
  // These two have her address from their own contacts and are not members of the boards where she
  // waits, so by the rule in `look` the name that Ann gave her isn't theirs.
  for (const one of [neighbour, stranger]) {
    await give('adds an address', one.send('ADD_CONTACTS', { emails: [eve.email] }));
  }
  await give('gives her a task', ann.createTask({ _id: 'hers', name: word(), projectId: 'open' }));
  const [invited = ''] = service.core.work(ann).linkedIds('USER.email', eve.email);
  await give('gives her a task', ann.update('TASK', 'hers', assign(ann, { userId: invited })));
  await give('opens the board', visitor.update('USER', visitor.userId, set('publicProjects', [{ projectId: 'open' }])));
  // Signs the guest in by the same order as `signUp`: token, then `register`, then the user id
  // from `init`. From the next step on, the guest reads along.
  const visit = await guest.post('/auth/public-visit', { entityId: 'open-map' });
  guest.token = String(visit.body['authToken']);
  await guest.register();
  guest.userId = String(((await guest.init())['user'] as Json)['_id']);

  await give('a member', ann.invite('PAPER', 'map', nameOf(mapMate)));

  const tasks = ['plain', 'given', 'made', 'hidden'];
  const place = { projectId: 'shared', groupId: 'shared-group' };
  const task = (by: TestClient, _id: string, given: Json): Promise<void> =>
    give('a task', by.createTask({ _id, name: word(), ...given }));
  // Four ways to stand to a task: `plain` is assigned to nobody at first, `given` belongs to
  // `limited`, `made` comes from somebody who will leave, and `hidden` lies on Ann's private
  // board.
  await task(ann, 'plain', place);
  await task(ann, 'given', { ...place, assigned: [{ userId: limited.userId, byUserId: ann.userId }] });
  await task(former, 'made', place);
  await task(ann, 'hidden', { projectId: 'private' });
  await task(ann, 'seen', { projectId: 'open' });
  // The map links tasks from boards that its members need not be on, even the private one.
  // `mapMate` is invited to no board and so meets these tasks through the map.
  const linkedEntities = tasks.map((entityId) => ({ entityId, entityType: 'TASK' }));
  await give('a branch', ann.createBranch({ _id: 'branch', paperId: 'map', text: word(), linkedEntities }));
  const allLinked = [...linkedEntities, { entityId: 'seen', entityType: 'TASK' }];
  const openBranch = { _id: 'open-branch', paperId: 'open-map', text: word(), linkedEntities: allLinked };
  await give('a branch', ann.createBranch(openBranch));
  // A plain step, though a task changes hands: `member` is on the board already and gains no sight
  // of older things.
  await step('gives it to a member', former.update('TASK', 'plain', assign(former, member)));
  await step('and to who waits', ann.update('TASK', 'plain', assign(ann, { userId: invited })));
  for (const id of ['plain', 'made']) {
    await step('completes', former.update('TASK', id, set('status', 'COMPLETED')));
    await step('congratulates', member.update('TASK', id, congratulate(member)));
  }
  // One day ahead, so the jump of two days further down goes past it, at a time when `former` is
  // no longer on the board.
  const remindAt = { date: toInstant(Date.now() + dayMs), hasTime: true };
  await step('wants to be reminded', former.create('REMINDER', { taskId: 'plain', notes: word(), remindAt }));
  const members = [ann, member, former].map(({ userId }) => ({ userId }));
  const team = { _id: 'team', name: word(), visibility: 'MEMBERS', members };
  await give('a team', ann.create('USER_GROUP', team));
  await give('a group chat', ann.create('DISCUSSION', { _id: 'talk', type: 'MULTI_USER', name: word(), members }));
  await give('a whiteboard', ann.create('PROJECT_BOARD', { _id: 'wall', name: word(), ...own }));
  for (const one of [member, former]) await give('a member', ann.invite('PROJECT_BOARD', 'wall', nameOf(one)));
  const note = { _id: 'note', projectBoardId: 'wall', type: 'note', plainText: word() };
  await give('a note', ann.create('PROJECT_BOARD_ITEM', note));
  await step('comments there', former.update('PROJECT_BOARD_ITEM', 'note', comment(former)));
  // One set of patches serves the four kinds, as each lists its people under `members`.
  const leaving = new PatchBuilder().removeByObject('members', { userId: former.userId }).getPatches();
  const places = { PROJECT: 'shared', USER_GROUP: 'team', DISCUSSION: 'talk', PROJECT_BOARD: 'wall' } as const;
  for (const kind of ['PROJECT', 'USER_GROUP', 'DISCUSSION', 'PROJECT_BOARD'] as const) {
    await step(`takes somebody off a ${kind}`, ann.update(kind, places[kind], ...leaving));
    // The new name is a word written right after somebody was taken off, so they must not hear it.
    await step(`renames the ${kind}`, ann.update(kind, places[kind], set('name', word())));
  }
  await step('comments there', ann.update('PROJECT_BOARD_ITEM', 'note', comment(ann)));
  const told = (reader: TestClient): string => service.core.init(reader, { projectBoardIds: ['wall'] }).join('');
  // `former` has left the whiteboard but wrote a comment on its note. Before joining, `newcomer`
  // must not find that name; afterwards they must, as the comment is still there.
  expect(told(newcomer)).not.toContain(nameOf(former));
  for (const [kind, id] of [
    ['PROJECT_BOARD', 'wall'],
    ['PROJECT', 'shared'],
  ] as const) {
    await give('a member', ann.invite(kind, id, nameOf(newcomer)));
  }
  expect(told(newcomer)).toContain(nameOf(former));
  await step('tells how they are', ann.update('USER', ann.userId, set('presenceStatusText', word())));

  // Writes name and notes, comments, congratulates and changes the status. It is run once after
  // `former` has left and once more while the board is deleted. NOT_STARTED comes first, so that a
  // completed task is completed anew.
  const usual = async (id: string): Promise<void> => {
    for (const name of ['name', 'notes'] as const)
      await step(`writes ${name}`, ann.update('TASK', id, set(name, word())));
    await step('comments', ann.update('TASK', id, comment(ann)));
    await step('congratulates', ann.update('TASK', id, congratulate(ann)));
    for (const status of ['NOT_STARTED', 'COMPLETED'])
      await step(status, ann.update('TASK', id, set('status', status)));
  };
  for (const id of tasks) await usual(id);
  const tie = (_id: string, predecessorTaskId: string, successorTaskId: string): Promise<string> =>
    ann.create('DEPENDENCY', { _id, projectId: 'shared', predecessorTaskId, successorTaskId });
  // Of these tasks `limited` is assigned `given`, but neither `plain` nor `made`, so each tie has
  // one end that isn't theirs.
  await step('lets a task wait for one that is out of sight', tie('first', 'plain', 'given'));
  await step('and the other way round', tie('second', 'given', 'made'));
  // Board and category change in one update, so the task doesn't stand in a category of another
  // board in between.
  const move = (id: string, projectId: string): Promise<Json> =>
    ann.update('TASK', id, set('projectId', projectId), set('groupId', `${projectId}-group`));
  // Each task visits the four boards and ends on `shared`, where the later steps expect it.
  for (const id of tasks) {
    for (const projectId of ['private', 'other', 'open', 'shared']) {
      await give(`moves ${id} to ${projectId}`, move(id, projectId));
      await step('out of the category', ann.update('TASK', id, set('groupId', null)));
    }
    // A new name after the journey tests whether those who met the task on its way still hear of
    // it.
    await step(`renames ${id}`, ann.update('TASK', id, set('name', word())));
  }
  for (const id of ['private', 'shared', 'other', 'open']) {
    await step('renames a category', ann.update('GROUP', `${id}-group`, set('name', word())));
    await step('renames a board', ann.update('PROJECT', id, set('name', word())));
    const discussionId = discussionIdOfBoard('PROJECT', id);
    for (const chat of [discussionId, 'talk']) {
      // Made once and used for both fields, because each call of `text` brings a new word.
      const written = text();
      const message = {
        discussionId: chat,
        type: 'USER',
        text: written,
        cleanText: textOfHtml(written),
        notifiedUsers: everybody,
      };
      await step('writes into a chat', ann.create('DISCUSSION_MESSAGE', message));
    }
    const meeting = { entityType: 'PROJECT', entityId: id, status: 'IN_PROGRESS', name: word() };
    await step('calls into a meeting', ann.create('VIDEO_MEETING', meeting));
    for (const isArchived of [true, false]) {
      // Taking a board out of the archive may bring things into sight again; putting it in may
      // not.
      await step('puts it into the archive', ann.update('PROJECT', id, set('archived', isArchived)), !isArchived);
    }
  }
  for (const taskId of tasks) await step('copies a task', ann.send('DUPLICATE_TASK', { taskId }));
  service.clock.aheadMs += 2 * dayMs;
  await step('lets time pass', service.service.tick());
  for (const id of ['branch', 'open-branch'])
    await step('comments on a branch', ann.update('PAPER_ITEM', id, comment(ann)));
  for (const id of ['map', 'open-map']) await step('renames a map', ann.update('PAPER', id, set('name', word())));
  // The work goes on while the board is deleted, and bringing it back counts as giving, since its
  // things may come into sight again.
  await step('deletes the board', ann.update('PROJECT', 'shared', set('deleted', true)));
  for (const id of tasks) await usual(id);
  await give('brings it back', ann.update('PROJECT', 'shared', set('deleted', false)));
  await step('takes a task off its board', ann.update('TASK', 'made', set('projectId', null)));
  // One list for the whole run, so a failure shows the leaks together, each with the name of its
  // step.
  expect(leaks).toEqual([]);
});

test('whoever has left a board hears nothing of the work there, whatever of theirs still hangs on it', async () => {
  const service = await startTestService();
  onTestFinished(() => service.close());
  const [ann, member, former] = [
    await service.signUp('ann'),
    await service.signUp('member'),
    await service.signUp('former'),
  ];
  const projectId = await ann.createBoard('Board');
  for (const name of ['member', 'former']) await ann.invite('PROJECT', projectId, name);
  const after = (days: number): Json => ({ date: toInstant(Date.now() + days * dayMs), hasTime: true });
  const assigned = [{ userId: member.userId, byUserId: former.userId }];
  const taskId = await former.createTask({ projectId, assigned, dueAt: after(3) });
  const reminder = { entityId: taskId, type: 'TASK_DUE', remindBeforeDuration: 1, remindBeforeType: 'DAYS' };
  // Leaves several things of `former` tied to the task: a reminder one day before it is due,
  // another at a time of its own, and a FROG. None of them may bring news once `former` has left.
  await former.create('DATE_REMINDER', reminder);
  await former.create('REMINDER', { taskId, notes: 'Mine', remindAt: after(1) });
  await former.create('FROG', { taskId });
  await ann.update(
    'PROJECT',
    projectId,
    ...new PatchBuilder().removeByObject('members', { userId: former.userId }).getPatches(),
  );
  // Uses up what has come until now, the leaving included, so that the last line sees just what
  // follows it.
  await former.news();

  await member.update('TASK', taskId, set('dueAt', after(5)));
  await member.update('TASK', taskId, set('status', 'COMPLETED'));
  await member.update('TASK', taskId, set('dueAt', null));
  // Seven days go past each date set above, which lie 1, 3 and 5 days ahead, before `tick` runs.
  service.clock.aheadMs += 7 * dayMs;
  await service.service.tick();
  // These changes touch the board and the task from further sides: deleted, restored, taken off
  // the board and renamed.
  for (const isDeleted of [true, false]) await ann.update('PROJECT', projectId, set('deleted', isDeleted));
  await ann.update('TASK', taskId, set('projectId', null));
  await ann.update('TASK', taskId, set('name', 'Another'));
  expect(await former.news()).toEqual([]);
});
