import { randomUUID } from 'node:crypto';
import { createPerson } from '../src/service/core/account';
import { Core, type Session } from '../src/service/core/core';
import { Accounts } from '../src/service/http/accounts';
import { openDataFolder } from '../src/service/storage/data_folder';
import { documentOf } from '../src/service/templates/making';
import { groupDefaults } from '../src/shared/protocol/fields/group';
import { projectDefaults } from '../src/shared/protocol/fields/project';
import { taskDefaults } from '../src/shared/protocol/fields/task';
import type { EntityKind } from '../src/shared/protocol/kinds';
import { PatchBuilder } from '../src/shared/protocol/patch_builder';
import type { Person } from './seat';

const counts = { members: 30, boards: 120, tasks: 12_000, maps: 60, branches: 60, chats: 20, messages: 10_000 };
/** One board and one map are as large as they get. */
export const largest = { tasks: 1500, branches: 2000 };
const notifications = 2000;
const messagesInOneRequest = 100;
const categories = 5;
/** Guides that one has seen long ago. */
const guides = [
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
  'CHAT',
].map((name) => `WEBAPP_ONBOARDING_${name}`);

/** What one person has after a year in a busy team, written into the service's data folder. */
export async function fillYear(folder: string, person: Person): Promise<void> {
  const data = await openDataFolder(folder);
  const environment = { now: () => new Date().toISOString(), newId: () => randomUUID(), report: () => undefined };
  const core = new Core(data.storage, environment);
  const { userId } = await new Accounts(core).signUp(person, null, new AbortController().signal);
  const team = Array.from({ length: counts.members - 1 }, (_, index) => {
    const email = `member${index}@example.org`;
    return { email, userId: createPerson(core, { fullname: `Member ${index}`, email, signupStep: null }).userId };
  });
  const join = (id: string): Session => {
    const session = { userId: id, clientId: randomUUID() };
    core.register(session);
    return session;
  };
  const owner = join(userId);
  const colleagues = team.map((member) => join(member.userId));
  const send = (session: Session, type: string, bodies: readonly object[]): void => {
    for (let at = 0; at < bodies.length; at += messagesInOneRequest) {
      const messages = bodies
        .slice(at, at + messagesInOneRequest)
        .map((body) => ({ _id: randomUUID(), type, timestamp: environment.now(), data: body }));
      core.sync(session, { messages });
    }
  };
  const make = (session: Session, type: EntityKind, records: readonly object[]): string[] => {
    const all = records.map((record) => ({ _id: randomUUID(), createdAt: environment.now(), ...record }));
    send(
      session,
      'CREATE_ENTITY',
      all.map((attributes) => ({ type, attributes, version: 1 })),
    );
    return all.map(({ _id }) => _id);
  };
  const some = (at: number, count: number): typeof team =>
    Array.from({ length: count }, (_, index) => team[(at + index) % team.length]).filter((member) => !!member);
  const invite = (at: number): object => ({
    members: some(at, 8).map(({ email }) => ({ _id: randomUUID(), email, permissionGroup: 'ADMIN' })),
  });
  const listOf = <T>(length: number, item: (at: number) => T): T[] => Array.from({ length }, (_, at) => item(at));

  const seen = new PatchBuilder().update('seenInfoMessages', guides).getPatches();
  send(owner, 'UPDATE_ENTITY', [{ type: 'USER', id: userId, patches: seen }]);
  send(owner, 'ADD_CONTACTS', [{ emails: team.map(({ email }) => email) }]);
  const boards = make(
    owner,
    'PROJECT',
    listOf(counts.boards, (at) => ({ ...projectDefaults(), name: `Plan ${at}`, defaultView: 'WORKFLOW' })),
  );
  for (const [at, projectId] of boards.entries()) {
    send(owner, 'ADD_PROJECT_MEMBERS', [{ projectId, ...invite(at) }]);
    const groups = make(
      owner,
      'GROUP',
      listOf(categories, (index) => ({ ...groupDefaults(), name: `Category ${index}`, projectId })),
    );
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
    make(owner, 'TASK', listOf(at ? others : largest.tasks, aTask));
    // Whoever gives a task to somebody tells them of it.
    const given = { assigned: [{ userId, byUserId: team[at % team.length]?.userId }] };
    const giver = colleagues[at % team.length] ?? owner;
    make(
      giver,
      'TASK',
      listOf(Math.ceil(notifications / counts.boards), (index) => ({ ...aTask(index), ...given })),
    );
  }
  const maps = make(
    owner,
    'PAPER',
    listOf(counts.maps, (at) => ({ name: `Map ${at}` })),
  );
  for (const [at, paperId] of maps.entries()) {
    send(owner, 'ADD_PAPER_MEMBERS', [{ paperId, ...invite(at) }]);
    const ids = listOf(at ? counts.branches : largest.branches, () => randomUUID());
    make(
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
  const chats = make(
    owner,
    'DISCUSSION',
    listOf(counts.chats, (at) => ({
      type: 'MULTI_USER',
      name: `Chat ${at}`,
      members: [userId, ...some(at, 5).map((member) => member.userId)].map((id) => ({ userId: id, addedBy: userId })),
    })),
  );
  for (const [at, discussionId] of chats.entries()) {
    const lines = listOf(counts.messages / counts.chats, (index) => ({
      discussionId,
      text: `Message ${index}: who can bring the chairs on Friday?`,
    }));
    make(colleagues[at % team.length] ?? owner, 'DISCUSSION_MESSAGE', lines);
  }
  data.close();
}
