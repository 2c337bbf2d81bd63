/*
 * Writes a large made-up account into a data folder through one `DataWriter`, which is closed at
 * the end. The person signs up first, because the id from that owns or receives what follows.
 * Later steps build on ids that `make` has returned: boards come before their groups and tasks,
 * maps before their branches, chats before their messages. The first board and the first map get
 * the sizes in `largest`, the others far smaller ones.
 */
import { randomUUID } from 'node:crypto';
import { documentOf } from '../src/service/templates/making';
import { dayMs, minuteMs, toInstant } from '../src/shared/days';
import { groupDefaults } from '../src/shared/protocol/fields/group';
import { projectDefaults } from '../src/shared/protocol/fields/project';
import { taskDefaults } from '../src/shared/protocol/fields/task';
import { PatchBuilder } from '../src/shared/protocol/patch_builder';
import { DataWriter } from './data_writer';
import type { Person } from './seat';

/**
 * `members` counts the owner, so 29 others are added. `tasks` and `messages` are totals to be
 * shared out, but `branches` is the size of each map after the first.
 */
const counts = { members: 30, boards: 120, tasks: 12_000, maps: 60, branches: 60, chats: 20, messages: 10_000 };
/** One board and one map are as large as they get. */
export const largest = { tasks: 1500, branches: 2000 };
/**
 * Shared out over the boards and rounded up: 2000 / 120 gives 17 for each board, so 2040 in all.
 * They are tasks of their own, on top of `counts.tasks`.
 */
const notifications = 2000;
const categories = 5;
/** Guides that one has seen long ago. */
export const guides = [
  'WELCOME',
  'COMPLETED',
  'FIRST_PROJECT',
  'PROJECT_INVITE',
  'INVITE',
  'WORKFLOW',
  'URGENCY_LISTS',
  'CANVAS',
  'GANTT',
  'AZ',
  'MINDMAP',
  'MINDMAP_CATEGORIES',
  'MINDMAP_COLLAPSE',
  'MINDMAP_AUTO_HIDE',
  'CHAT',
].map((name) => `WEBAPP_ONBOARDING_${name}`);

/** What one person has after a year in a busy team, written into the service's data folder. */
export async function fillYear(folder: string, person: Person): Promise<void> {
  const data = await DataWriter.open(folder);
  const owner = await data.signUp(person);
  const team = Array.from({ length: counts.members - 1 }, (_, index) => {
    const email = `member${index}@example.org`;
    return { email, ...data.addPerson({ fullname: `Member ${index}`, email }) };
  });
  // Takes neighbours from the team and starts again at its front: `some(27, 8)` gives members 27,
  // 28 and 0 to 5.
  const some = (at: number, count: number): typeof team =>
    Array.from({ length: count }, (_, index) => team[(at + index) % team.length]).filter((member) => !!member);
  const invite = (at: number): object => ({
    members: some(at, 8).map(({ email }) => ({ _id: randomUUID(), email, permissionGroup: 'ADMIN' })),
  });
  const listOf = <T>(length: number, item: (at: number) => T): T[] => Array.from({ length }, (_, at) => item(at));

  const seen = new PatchBuilder().update('seenInfoMessages', guides).getPatches();
  data.send(owner, 'UPDATE_ENTITY', [{ type: 'USER', id: owner.userId, patches: seen }]);
  data.send(owner, 'ADD_CONTACTS', [{ emails: team.map(({ email }) => email) }]);
  const boards = data.make(
    owner,
    'PROJECT',
    listOf(counts.boards, (at) => ({ ...projectDefaults(), name: `Plan ${at}`, defaultView: 'WORKFLOW' })),
  );
  for (const [at, projectId] of boards.entries()) {
    data.send(owner, 'ADD_PROJECT_MEMBERS', [{ projectId, ...invite(at) }]);
    const groups = data.make(
      owner,
      'GROUP',
      listOf(categories, (index) => ({ ...groupDefaults(), name: `Category ${index}`, projectId })),
    );
    // What the first board leaves is spread evenly and rounded down: 10,500 tasks over 119 boards
    // make 88 each, so the total is 11,972.
    const others = Math.floor((counts.tasks - largest.tasks) / (counts.boards - 1));
    const aTask = (index: number): object => ({
      ...taskDefaults(),
      name: `Task ${index} of plan ${at}: order paper, pencils and what else has run out`,
      notes: 'Ask twice. '.repeat(10),
      projectId,
      groupId: groups[index % categories],
      projectListPosition: index * 1024,
      urgencyListPosition: index * 1024,
    });
    data.make(owner, 'TASK', listOf(at ? others : largest.tasks, aTask));
    // Whoever gives a task to somebody tells them of it.
    const given = { assigned: [{ userId: owner.userId, byUserId: team[at % team.length]?.userId }] };
    // The same member that `byUserId` names, and the first of the eight that `invite(at)` has just
    // added to this board.
    const giver = team[at % team.length] ?? owner;
    data.make(
      giver,
      'TASK',
      listOf(Math.ceil(notifications / counts.boards), (index) => ({ ...aTask(index), ...given })),
    );
  }
  const maps = data.make(
    owner,
    'PAPER',
    listOf(counts.maps, (at) => ({ name: `Map ${at}` })),
  );
  for (const [at, paperId] of maps.entries()) {
    data.send(owner, 'ADD_PAPER_MEMBERS', [{ paperId, ...invite(at) }]);
    // The ids are made up before the branches, since a branch names its parent by id. Each parent
    // takes six children in turn: branches 1 to 6 hang on the central idea at 0, 7 to 12 on branch
    // 1. A parent thus stands earlier in the list than its children.
    const ids = listOf(at ? counts.branches : largest.branches, () => randomUUID());
    data.make(
      owner,
      'PAPER_ITEM',
      ids.map((_id, index) => ({
        _id,
        paperId,
        type: index ? 'node' : 'mainidea',
        parentId: index ? ids[Math.floor((index - 1) / 6)] : null,
        text: `Branch ${index}`,
        richText: documentOf(`Branch ${index}`),
        // Half of the main branches stand on each side of the central idea.
        relative: { x: index % 2 ? 240 : -240, y: 0 },
        listPosition: index * 1024,
        creationIndex: index,
        importance: 1,
      })),
    );
  }
  const chats = data.make(
    owner,
    'DISCUSSION',
    listOf(counts.chats, (at) => ({
      type: 'MULTI_USER',
      name: `Chat ${at}`,
      members: [owner.userId, ...some(at, 5).map((member) => member.userId)].map((id) => ({
        userId: id,
        addedBy: owner.userId,
      })),
    })),
  );
  for (const [at, discussionId] of chats.entries()) {
    // Ten minutes of talk a week.
    const timeOf = (before: number): string =>
      toInstant(Date.now() - Math.floor(before / 10) * 7 * dayMs - (before % 10) * minuteMs);
    const length = counts.messages / counts.chats;
    // Oldest first: of 500 lines, the first has 499 after it and is dated 49 weeks and 9 minutes
    // back, the last is dated now.
    const lines = listOf(length, (index) => ({
      discussionId,
      text: `Message ${index}: who can bring the chairs on Friday?`,
      createdAt: timeOf(length - 1 - index),
    }));
    // The writer is the first that `some(at, 5)` put into this chat, so the lines come from one of
    // its members.
    data.make(team[at % team.length] ?? owner, 'DISCUSSION_MESSAGE', lines);
  }
  data.close();
}
