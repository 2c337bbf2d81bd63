/*
 * Exercises the rules through a test client with in-memory storage and checks which entities and
 * values the signed-in user is left with. Records are put in place with `hold`, then changed
 * either by `edit`, which queues a message to the service, or by `tell`, which plays a message
 * from it; `finish` answers what is queued. The setup attaches the rules to the client's entity
 * manager, so the tests call no rule directly and read the outcome from the collections, the queue
 * or the storage. Client, storage, counter and run are made anew before each test.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { updatePatch, updatePatches } from '../../../shared/derive/change';
import type { ProjectPermissionGroup } from '../../../shared/protocol/fields/project';
import type { EntityKind } from '../../../shared/protocol/kinds';
import type { Patch } from '../../../shared/protocol/patch';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Events } from '../../base/halvoran/events';
import { settle } from '../../base/halvoran/settle';
import type { AnyEntity, ModelOf } from '../../collection/entities';
import { makeEntity } from '../../collection/entity_classes';
import { MemoryBridge } from '../../sync/storage/memory_bridge';
import { startTestClient, type TestClient } from '../../sync/test_client';
import { Lifetime } from '../lifetime';
import { watchEntities } from './rules';

const me = 'u1';
/**
 * One fixed stamp for members and assignees; its time also serves as the timestamp of the
 * service's messages.
 */
const added = { addedBy: me, addedAt: '2026-01-01T00:00:00.000Z' };
const people = (...userIds: string[]) =>
  userIds.map((userId) => ({ _id: `m-${userId}`, userId, permissionGroup: 'DEFAULT', ...added }));
/**
 * The assignments come from u2, not from the signed-in user. That matters where a task stays
 * visible to whoever gave it away, so that test writes its own entries with `byUserId: me`.
 */
const assigned = (...userIds: string[]) => userIds.map((userId) => ({ userId, byUserId: 'u2', ...added }));
const followers = (...userIds: string[]) => userIds.map((userId) => ({ userId }));
const idsOf = (entries: readonly { userId?: string }[]): (string | undefined)[] => entries.map(({ userId }) => userId);

let client: TestClient;
let bridge: MemoryBridge;
/**
 * Counts the messages made by `tell`, giving each its own id and a rising sequence number: s1 with
 * 1, s2 with 2.
 */
let numbers: number;
let reInit: () => void;
let run: Lifetime;

beforeEach(async () => {
  // The removal rules log each board or chat that goes, which would clutter the test output.
  vi.spyOn(console, 'log').mockReturnValue();
  numbers = 0;
  bridge = new MemoryBridge();
  client = await startTestClient(bridge, me);
  reInit = vi.fn();
  const { entityManager } = client;
  run = new Lifetime();
  // Object.assign adds the fields to the Lifetime itself and returns it, so the rules hold the
  // same object as `run`. That is why `run.end()` in a later test reaches them.
  watchEntities(Object.assign(run, { entityManager, reInit }));
  // The user can only be loaded once `client` is set, since `hold` works through it.
  entityManager.user = hold('USER', { _id: me, fullname: 'Ann' });
});

/** An entity that the service has told before. */
function hold<K extends EntityKind>(kind: K, attributes: Record<string, unknown>): ModelOf<K> {
  // makeEntity completes the record, also with an id where a test gives none. The spread hands
  // over a separate top-level object.
  const record = { ...makeEntity(kind, attributes).attributes };
  // A load lists its records under the plural name of their kind, so the key is looked up in the
  // mappings.
  const { plural } = client.entityManager.getEntityMappings().find(({ entityType }) => entityType === kind) ?? {};
  client.entityManager.loadEntities({ data: { [plural ?? '']: [record] } });
  // The cast hides that `get` may find nothing: a record that did not stay in its collection after
  // loading would come back as undefined.
  return get(kind, record._id) as ModelOf<K>;
}

const get = <K extends EntityKind>(kind: K, id: string): ModelOf<K> | undefined =>
  client.entityManager.getCollection(kind).get(id) as ModelOf<K> | undefined;

/**
 * Without `sendToServer: false` the change is queued for the service, so it stays open until
 * `finish` or finishMessages answers it.
 */
const edit = (entity: AnyEntity, ...patches: Patch[]): void =>
  void client.entityManager.updateEntity({ entity, patches });

/** Somebody else's change, or what the service has made of one. */
function tell(entity: AnyEntity, ...patches: Patch[]): void {
  const type = entity.getEntityType() as EntityKind;
  // The version goes one above the one held now, so each message told in a row continues from the
  // last.
  const version = entity.attributes.version + 1;
  const data = { type, id: entity.id, patches, version };
  const message = { _id: `s${++numbers}`, timestamp: added.addedAt, sequenceNumber: numbers, userId: 'u2' };
  client.entityManager.applyServerMessage({ ...message, type: 'UPDATE_ENTITY', data });
}

/**
 * Gives every queued message the same answer: 200 accepts them, 403 refuses them. A test that must
 * answer only one of several calls finishMessages itself.
 */
const finish = (status: number): void =>
  client.entityManager.finishMessages(client.outbound.messageQueue.map(({ _id }) => ({ messageId: _id, status })));

const sentCount = (): number => client.outbound.messageQueue.length;

/**
 * Ids come in the order of the collection; tests in which entities go and come back sort them
 * before comparing.
 */
const held = (kind: EntityKind): string[] => client.entityManager.getCollection(kind).models.map(({ id }) => id);

describe('one update that changes the board, the assignees and the dates of a task', () => {
  it('is judged by each rule with the values from before it, and nothing is sent', () => {
    hold('PROJECT', { _id: 'p1', members: people(me, 'u2', 'u3') });
    hold('PROJECT', { _id: 'p2', members: people(me, 'u2'), autoUpdateDependantTaskDates: true });
    // The task starts on p1, where u3 is a member, and moves to p2, where u3 is not. The single
    // message below also replaces the assignees, takes the time off the start and clears the due
    // date.
    const task = hold('TASK', {
      _id: 't1',
      projectId: 'p1',
      assigned: assigned(me, 'u3'),
      followers: followers(me, 'u3'),
      startAt: { date: '2026-02-02T09:00:00.000Z', hasTime: true },
      dueAt: { date: '2026-02-03T09:00:00.000Z', hasTime: true },
    });
    const remindBefore = { remindBeforeDuration: 10, remindBeforeType: 'MINUTES', remindBeforeAtTime: null };
    hold('DATE_REMINDER', { _id: 'r1', entityId: 't1', userId: me, type: 'TASK_START', ...remindBefore });
    hold('DATE_REMINDER', { _id: 'r2', entityId: 't1', userId: me, type: 'TASK_DUE', ...remindBefore });
    hold('DATE_REMINDER', { _id: 'r3', entityId: 't1', userId: 'u3', type: 'TASK_DUE', ...remindBefore });

    tell(
      task,
      updatePatch('projectId', 'p2'),
      updatePatch('assigned', assigned(me, 'u2', 'u9')),
      updatePatch('startAt', { date: '2026-02-02T00:00:00.000Z', hasTime: false }),
      updatePatch('dueAt', null),
    );

    // u9 is in the new list of assignees but no member of p2, so only the user and u2 are left of
    // the three.
    expect(idsOf(task.get('assigned'))).toEqual([me, 'u2']);
    // u3 follows the task but has no place on p2, so the move drops u3 here too, though the
    // message says nothing of followers.
    expect(idsOf(task.get('followers'))).toEqual([me]);
    // Ten minutes before makes no sense for a start without a time. The reminder turns into one
    // counted in days, at the 09:00 that the start had before.
    expect(get('DATE_REMINDER', 'r1')?.attributes).toMatchObject({
      remindBeforeType: 'DAYS',
      remindBeforeAtTime: '09:00',
    });
    // r2 hung on the due date that is gone. r3 hangs on it as well but belongs to u3, and it is
    // left alone.
    expect(held('DATE_REMINDER')).toEqual(['r1', 'r3']);
    expect(sentCount()).toBe(0);
  });
});

describe('who is taken off a board', () => {
  const fill = (members: unknown[]): ModelOf<'PROJECT'> => {
    hold('TASK', { _id: 't1', projectId: 'p1', groupId: 'g1' });
    hold('GROUP', { _id: 'g1', projectId: 'p1' });
    return hold('PROJECT', { _id: 'p1', members });
  };
  // Looks at the board, its category and its task together, so that a board that went without its
  // contents would show.
  const contents = (): string[][] => [held('PROJECT'), held('GROUP'), held('TASK')];
  const whole = [['p1'], ['g1'], ['t1']];

  it.each([
    ['by somebody else', (project: AnyEntity) => tell(project, updatePatch('members', people('u2')))],
    [
      'by their own edit, also once it is accepted',
      (project: AnyEntity) => {
        edit(project, ...new PatchBuilder().removeByObject('members', { userId: me }).getPatches());
        // Gone already while the edit is unanswered; the check after `leave` then shows that the
        // acceptance brings nothing back.
        expect(contents()).toEqual([[], [], []]);
        finish(200);
      },
    ],
  ])('loses it with all that stands on it: %s', async (_how, leave) => {
    const project = fill(people(me, 'u2'));
    leave(project);
    expect(contents()).toEqual([[], [], []]);
    // Storage is written asynchronously, so reading the bridge earlier could still find the old
    // documents.
    await client.entityManager.whenWritten();
    expect([...bridge.documents('PROJECT'), ...bridge.documents('TASK')]).toEqual([]);
  });

  it('has it back when leaving is refused', () => {
    const project = fill(people(me, 'u2'));
    edit(project, ...new PatchBuilder().removeByObject('members', { userId: me }).getPatches());
    // A refusal takes back the own edit, and with it everything that followed from it locally: the
    // category and the task return with the board.
    finish(403);
    expect(contents()).toEqual(whole);
  });
});

it.each([
  ['u2', []],
  [me, ['t1']],
])(
  'takes only the own tasks from a board where the signed-in user sees no others by now: one of %s',
  (assignee, taken) => {
    // The spread comes first, so ASSIGNED_TASKS replaces the DEFAULT that `people` gives.
    hold('PROJECT', { _id: 'p1', members: people(me).map((one) => ({ ...one, permissionGroup: 'ASSIGNED_TASKS' })) });
    // Only the attributes are made here. The task must arrive as a CREATE_ENTITY message, since
    // the rule under test concerns a task that is new to the client.
    const { attributes } = makeEntity('TASK', { _id: 't1', projectId: 'p1', assigned: assigned(assignee) });
    const message = { _id: 's1', timestamp: added.addedAt, sequenceNumber: 1, userId: 'u2' };
    const data = { type: 'TASK', attributes: { ...attributes }, version: 1 } as const;
    client.entityManager.applyServerMessage({ ...message, type: 'CREATE_ENTITY', data });
    expect(held('TASK')).toEqual(taken);
  },
);

it('takes a reminder only together with its task: nothing would tell of the going of a board whose tasks are not here', () => {
  hold('TASK', { _id: 't1' });
  // t1 is held and t2 is not, so of two otherwise alike reminders only the first has its task
  // here.
  for (const [index, taskId] of ['t1', 't2'].entries()) {
    const { attributes } = makeEntity('REMINDER', { _id: `of ${taskId}`, taskId, userId: me });
    const message = { _id: taskId, timestamp: added.addedAt, sequenceNumber: index + 1, userId: me };
    const data = { type: 'REMINDER', attributes: { ...attributes }, version: 1 } as const;
    client.entityManager.applyServerMessage({ ...message, type: 'CREATE_ENTITY', data });
  }
  expect(held('REMINDER')).toEqual(['of t1']);
});

it('keeps what stands on a map whose deletion was taken back before the service answered it', () => {
  const paper = hold('PAPER', { _id: 'm1', members: people(me) });
  hold('PAPER_ITEM', { _id: 'b1', paperId: 'm1', type: 'node' });
  edit(paper, updatePatch('deleted', true));
  // The id is read while the deletion is the only message queued; after the next edit there would
  // be two.
  const [messageId = ''] = client.outbound.messageQueue.map(({ _id }) => _id);
  edit(paper, updatePatch('deleted', false));
  // The service reports the deletion while the edit that takes it back is still open. That open
  // edit lies on top, so the map must not count as gone.
  tell(paper, updatePatch('deleted', true));
  // Answers the deletion alone. `finish` would settle the second edit too, and the case would be
  // lost.
  client.entityManager.finishMessages([{ messageId, status: 200 }]);
  expect([held('PAPER'), held('PAPER_ITEM')]).toEqual([['m1'], ['b1']]);
});

it('leaves no reminder of a deleted board, also when a new load has brought it without its task meanwhile', () => {
  const project = hold('PROJECT', { _id: 'p1', members: people(me) });
  hold('TASK', { _id: 't1', projectId: 'p1' });
  // Copied before the deletion, because the reminder goes with the board and is needed again for
  // the load below.
  const reminder = { ...hold('DATE_REMINDER', { _id: 'r1', entityId: 't1', userId: me }).attributes };
  edit(project, updatePatch('deleted', true));
  // The load brings the board undeleted and the reminder, but not t1, so the reminder can no
  // longer be found by way of the task. It must still go once the deletion is accepted.
  client.entityManager.updateEntities({
    data: { projects: [{ ...project.attributes, deleted: false }], dateReminders: [reminder] },
  });
  finish(200);
  expect(held('DATE_REMINDER')).toEqual([]);
});

it('shows all tasks of a board again to whoever saw only their own there, whatever they have given away meanwhile', () => {
  const role = (group: ProjectPermissionGroup): Patch[] =>
    new PatchBuilder().updateByObject('members', { userId: me }, 'permissionGroup', group).getPatches();
  const project = hold('PROJECT', { _id: 'p1', members: people(me, 'u2') });
  tell(project, ...role('ASSIGNED_TASKS'));
  const task = hold('TASK', { _id: 't1', projectId: 'p1', assigned: assigned(me) });
  // While limited to assigned tasks, the user gives up the only assignment that made t1 visible,
  // so it disappears at once.
  edit(task, ...new PatchBuilder().removeByObject('assigned', { userId: me }).getPatches());
  expect(held('TASK')).toEqual([]);
  // The limit ends while that edit is still unanswered. Once it is accepted the task has no
  // assignee, yet it must show, since visibility no longer depends on one.
  tell(project, ...role('DEFAULT'));
  finish(200);
  expect(held('TASK')).toEqual(['t1']);
});

describe('what the signed-in user no longer sees', () => {
  // A public board and a team in which the signed-in user has no part; the rows below override
  // single fields to give them one.
  const board = { visibility: 'PUBLIC', ownerUserId: 'u2', members: people('u2') };
  const team = { createdBy: 'u2', members: people('u2') };

  // The last column tells whether the entity stays. The rows that end in true are the
  // counterparts: owning a board or having made a team is enough to keep it, even without a member
  // entry.
  it.each<[string, EntityKind, object, (entity: AnyEntity) => void, boolean]>([
    ['a public board turned private', 'PAPER', board, (it) => tell(it, updatePatch('visibility', 'PRIVATE')), false],
    [
      'a board of theirs turned private',
      'PAPER',
      { ...board, ownerUserId: me },
      (it) => tell(it, updatePatch('visibility', 'PRIVATE')),
      true,
    ],
    [
      'a board of theirs without a member entry',
      'PROJECT_BOARD',
      { ownerUserId: me, members: people(me) },
      (it) => tell(it, updatePatch('members', [])),
      true,
    ],
    [
      'a chat that they left',
      'DISCUSSION',
      { members: people(me) },
      (it) => tell(it, updatePatch('members', [])),
      false,
    ],
    [
      'a team closed to the plan',
      'USER_GROUP',
      { ...team, visibility: 'PLAN_MEMBERS' },
      (it) => tell(it, updatePatch('visibility', 'MEMBERS')),
      false,
    ],
    [
      'a team that they made and left',
      'USER_GROUP',
      { members: people(me), createdBy: me },
      (it) => tell(it, updatePatch('members', [])),
      true,
    ],
  ])('is gone: %s', (_what, kind, attributes, change, isKept) => {
    change(hold(kind, { _id: 'x', ...attributes }));
    expect(held(kind)).toEqual(isKept ? ['x'] : []);
    expect(sentCount()).toBe(0);
  });

  it("are the public boards taken off their own list, but not those of somebody else's", () => {
    hold('PROJECT', { _id: 'p1', ...board });
    hold('PROJECT', { _id: 'p2', ...board, members: people(me) });
    // p3 is in the list but was not loaded, so the rule also meets an id for which the collection
    // has no board.
    const publicProjects = ['p1', 'p2', 'p3'].map((projectId) => ({ projectId, addedAt: added.addedAt }));
    const other = hold('USER', { _id: 'u2', publicProjects });
    // Emptying the list of u2 must leave the boards here alone, because the rule stops at any user
    // but the signed-in one.
    tell(other, updatePatch('publicProjects', []));
    expect(held('PROJECT')).toEqual(['p1', 'p2']);
    const { user } = client.entityManager;
    if (!user) throw new Error('Nobody is signed in');
    // The rule compares the list with its previous value, so the boards have to be in it before
    // they can be taken off. Then p1 goes, while p2 stays because the user is a member.
    tell(user, updatePatch('publicProjects', publicProjects));
    tell(user, updatePatch('publicProjects', []));
    expect(held('PROJECT')).toEqual(['p2']);
  });

  it('are the teams of a plan that they leave, but neither their own nor those that they belong to', () => {
    hold('USER_GROUP', { _id: 'g1', visibility: 'PLAN_MEMBERS', createdBy: 'u2', members: people('u2') });
    hold('USER_GROUP', { _id: 'g2', visibility: 'MEMBERS', members: people(me) });
    hold('USER_GROUP', { _id: 'g3', visibility: 'PLAN_MEMBERS', createdBy: me });
    hold('USER_GROUP', { _id: 'g4', visibility: 'PLAN_MEMBERS', createdBy: 'u2', members: people(me) });
    const { user } = client.entityManager;
    if (!user) throw new Error('Nobody is signed in');
    tell(user, updatePatch('teamOwner', 'u2'));
    // Going from one plan owner to another is not leaving: as long as teamOwner is not null the
    // rule does nothing, and g1 stays.
    tell(user, updatePatch('teamOwner', 'u3'));
    expect(held('USER_GROUP')).toEqual(['g1', 'g2', 'g3', 'g4']);
    // Now g1 goes. g2 is not open to the plan and so is not looked at, g3 was made by the user,
    // and g4 has the user as a member.
    tell(user, updatePatch('teamOwner', null));
    expect(held('USER_GROUP')).toEqual(['g2', 'g3', 'g4']);
  });

  it('is a task on no board that is no longer theirs', () => {
    const task = hold('TASK', { _id: 't1', createdBy: 'u2', assigned: assigned(me, 'u3') });
    // Like t1, but the user made the assignment. After both tasks pass to u3, having given t2 away
    // keeps it visible, whereas t1 was given by u2 and goes.
    const given = hold('TASK', { _id: 't2', createdBy: 'u2', assigned: [{ userId: me, byUserId: me, ...added }] });
    tell(task, updatePatch('assigned', assigned('u3')));
    tell(given, updatePatch('assigned', [{ userId: 'u3', byUserId: me, ...added }]));
    expect(held('TASK')).toEqual(['t2']);
  });
});

it('leaves whoever is limited to assigned tasks no others, and loads the board when that ends', async () => {
  const limit = (group: ProjectPermissionGroup): Patch[] =>
    new PatchBuilder().updateByObject('members', { userId: me }, 'permissionGroup', group).getPatches();
  hold('TASK', { _id: 'mine', projectId: 'p1', assigned: assigned(me) });
  // Following is not enough: this task has no assignee, so it goes when the limit sets in, from
  // the storage as well.
  hold('TASK', { _id: 'other', projectId: 'p1', followers: followers(me) });
  const project = hold('PROJECT', { _id: 'p1', members: people(me, 'u2') });
  tell(project, ...limit('ASSIGNED_TASKS'));
  expect(held('TASK')).toEqual(['mine']);
  await client.entityManager.whenWritten();
  expect(bridge.documents('TASK').map(({ _id }) => _id)).toEqual(['mine']);

  tell(project, ...limit('DEFAULT'));
  // The tasks dropped earlier are no longer here, so the end of the limit has to ask the service
  // for the board.
  expect(client.api.asked.map(({ path }) => path)).toEqual(['PROJECT/p1']);
  // When that load fails, the rules fall back on loading everything anew. The answer is handled
  // asynchronously, hence the waiting.
  client.api.answer({ status: 500 });
  await vi.waitFor(() => expect(reInit).toHaveBeenCalledOnce());
});

it('takes those who leave a board off its tasks, and the newly limited off those that are not theirs', () => {
  const project = hold('PROJECT', { _id: 'p1', members: people(me, 'u2', 'u3') });
  const task = hold('TASK', { projectId: 'p1', assigned: assigned('u2', me), followers: followers('u2', 'u3', me) });
  // Both changes come in one message. u2 is no longer a member and leaves both lists; u3 stays a
  // member but is limited and not assigned, so u3 stops following.
  tell(
    project,
    ...new PatchBuilder()
      .removeByObject('members', { userId: 'u2' })
      .updateByObject('members', { userId: 'u3' }, 'permissionGroup', 'ASSIGNED_TASKS')
      .getPatches(),
  );
  expect([idsOf(task.get('assigned')), idsOf(task.get('followers'))]).toEqual([[me], [me]]);
  expect(sentCount()).toBe(0);
});

describe('what is handed on', () => {
  it('is the place of a category in the archive, with the same stamps, down to the last one below it', () => {
    hold('PROJECT', { _id: 'p1', members: people(me) });
    const top = hold('GROUP', { _id: 'g1', projectId: 'p1' });
    hold('GROUP', { _id: 'g2', projectId: 'p1', parentId: 'g1', style: 'STYLE_2' });
    hold('GROUP', { _id: 'g3', projectId: 'p1', parentId: 'g2' });
    hold('TASK', { _id: 't2', projectId: 'p1', groupId: 'g2' });
    hold('TASK', { _id: 't3', projectId: 'p1', groupId: 'g3', status: 'ARCHIVED', archivedBy: 'u2' });
    // An own edit on the top category only. It reaches g3 by way of g2, as each changed category
    // triggers the rule for its own children.
    top.updateArchived(client.entityManager, true);
    const below = ['g2', 'g3'].map((id) => get('GROUP', id)?.attributes);
    expect(below).toMatchObject([
      { archived: true, archivedBy: me },
      { archived: true, archivedBy: me },
    ]);
    // One distinct value means that both categories share the stamp. Two nulls would pass as well,
    // which the next check rules out.
    expect(new Set(below.map((group) => group?.archivedAt)).size).toBe(1);
    expect(below[0]?.archivedAt).not.toBeNull();
    // t2 is archived along with its category in the user's name. t3 was in the archive already, so
    // it keeps the stamp of u2.
    expect(['t2', 't3'].map((id) => get('TASK', id)?.attributes)).toMatchObject([
      { status: 'ARCHIVED', archivedBy: me, groupId: 'g2' },
      { status: 'ARCHIVED', archivedBy: 'u2' },
    ]);
    tell(top, updatePatch('style', 'STYLE_5'));
    // Only the edit of the top category is queued; what was handed down to two categories and a
    // task adds no message.
    expect(sentCount()).toBe(1);
    finish(200);
    // Told once more after the own edit is settled. g2 had STYLE_2 of its own, which the style
    // from above replaces.
    tell(top, updatePatch('style', 'STYLE_7'));
    expect(['g2', 'g3'].map((id) => get('GROUP', id)?.get('style'))).toEqual(['STYLE_7', 'STYLE_7']);
  });

  it('is nothing to a task that comes back from the archive without its category', () => {
    hold('PROJECT', { _id: 'p1', members: people(me) });
    hold('GROUP', { _id: 'old', projectId: 'p1', archived: true });
    hold('GROUP', { _id: 'new', projectId: 'p1' });
    const tasks = ['old', 'new'].map((groupId) => hold('TASK', { projectId: 'p1', groupId, status: 'ARCHIVED' }));
    for (const task of tasks) task.updateStatus(client.entityManager, 'IN_PROGRESS');
    // The first task loses its category because that one is still archived; the second keeps
    // `new`, which is not.
    expect(tasks.map((task) => [task.get('status'), task.get('groupId')])).toEqual([
      ['IN_PROGRESS', null],
      ['IN_PROGRESS', 'new'],
    ]);
  });

  it("is the name and the place in the archive of a map to its task board, and its owner's rights change", () => {
    const defaultPermissions = { archivedPaper: { paper: { value: 'NO' } }, normalPaper: { paper: { value: 'YES' } } };
    // The owner of the map is signed in here instead of the usual user, as the rights are drawn
    // from the owner's defaults.
    client.entityManager.user = hold('USER', { _id: 'owner', defaultPermissions });
    const paper = hold('PAPER', { _id: 'm1', ownerUserId: 'owner', visibility: 'PUBLIC' });
    const project = hold('PROJECT', { _id: 'p1', parentBoardId: 'm1' });
    tell(paper, updatePatch('name', 'Ideas'));
    const archived = { archived: true, archivedAt: added.addedAt, archivedBy: 'u2' };
    tell(paper, ...updatePatches(archived));
    expect(project.attributes).toMatchObject({ name: 'Ideas', ...archived });
    // Archiving turns the public map private and swaps in the rights for archived maps.
    expect(paper.attributes).toMatchObject({ visibility: 'PRIVATE', permissions: defaultPermissions.archivedPaper });
    tell(paper, updatePatch('archived', false));
    // Coming back restores the normal rights but not the visibility: the map stays private.
    expect(paper.attributes).toMatchObject({ visibility: 'PRIVATE', permissions: defaultPermissions.normalPaper });
    expect(project.get('archived')).toBe(false);
  });
});

it('updates the rights on a task without a board with its assignees', () => {
  const permissions = { task: { value: 'YES' }, 'task/update/assigned/remove': { value: 'YES' } };
  const task = hold('TASK', { _id: 't1', createdBy: me, assigned: assigned(me, 'u2'), permissions });
  tell(task, updatePatch('assigned', assigned('u2')));
  // Off the task, the user may no longer remove assignees, and a refusal for the zones is added.
  // The general right on the task is untouched.
  expect(task.get('permissions')).toEqual({
    task: { value: 'YES' },
    'task/update/assigned/remove': { value: 'NO', reason: 'NOT_ALLOWED' },
    'task/update/zones': { value: 'NO', reason: 'NOT_ASSIGNED_TASK' },
  });
});

it('follows nothing any more once the run has ended', () => {
  const paper = hold('PAPER', { _id: 'm1', ownerUserId: 'u2', visibility: 'PUBLIC' });
  // The same change removes a public map in the table above. Here it stays, which shows that
  // ending the run detaches the rules.
  run.end();
  tell(paper, updatePatch('visibility', 'PRIVATE'));
  expect(held('PAPER')).toEqual(['m1']);
});

describe('a deletion on a map or a whiteboard', () => {
  const undo = (): Promise<void> =>
    new Promise((resolve) => {
      // Listens before undoing, so the end is not missed even if it is announced during the call.
      Events.once('undo_manager/undo_redo_end', resolve);
      client.entityManager.undoManager.undo();
    });

  it('takes a category along whose members all go in one step, and brings it back with them', async () => {
    const { entityManager } = client;
    hold('PAPER', { _id: 'm' });
    const [a, b] = ['a', 'b'].map((_id) => hold('PAPER_ITEM', { _id, type: 'node', paperId: 'm' })) as AnyEntity[];
    hold('PAPER_ITEM', { _id: 'c', type: 'category', paperId: 'm', categoryMembers: ['a', 'b'] });
    entityManager.undoManager.enable('m');
    // The compound makes one undo step of both deletions. The category goes only because neither
    // member is left, and a single undo has to return all three.
    entityManager.compound(() =>
      settle(() => {
        for (const item of [a, b]) if (item) edit(item, updatePatch('deleted', true));
      }),
    );
    expect(held('PAPER_ITEM')).toEqual([]);
    await undo();
    expect(held('PAPER_ITEM').toSorted()).toEqual(['a', 'b', 'c']);
    // The category must come back with both members in its list, not just with whichever was
    // deleted last.
    expect(get('PAPER_ITEM', 'c')?.get('categoryMembers').toSorted()).toEqual(['a', 'b']);
  });

  it('takes nothing along that has gone to another board meanwhile, for the service leaves it there', () => {
    for (const _id of ['m', 'm2']) hold('PAPER', { _id });
    const branch = hold('PAPER_ITEM', { _id: 'a', type: 'node', paperId: 'm' });
    // Three items on m2 point to `a` on m: as a child, as a category and as a relationship. The
    // rule searches only the board of the deleted item, so none of them is touched.
    hold('PAPER_ITEM', { _id: 'below', type: 'node', paperId: 'm2', parentId: 'a' });
    hold('PAPER_ITEM', { _id: 'c', type: 'category', paperId: 'm2', categoryMembers: ['a'] });
    hold('PAPER_ITEM', { _id: 'r', type: 'relationship', paperId: 'm2', sourceId: 'a', targetId: 'below' });
    edit(branch, updatePatch('deleted', true));
    expect(held('PAPER_ITEM').toSorted()).toEqual(['below', 'c', 'r']);

    for (const _id of ['w', 'w2']) hold('PROJECT_BOARD', { _id });
    const list = hold('PROJECT_BOARD_ITEM', { _id: 'l', type: 'list', projectBoardId: 'w' });
    // The same for a whiteboard: `i` has `l` as its parent but lies on w2, outside the records
    // searched for w.
    hold('PROJECT_BOARD_ITEM', { _id: 'i', type: 'list_item', projectBoardId: 'w2', parentId: 'l' });
    edit(list, updatePatch('deleted', true));
    expect(held('PROJECT_BOARD_ITEM')).toEqual(['i']);
  });

  it('takes along what an element holds, unless somebody else has deleted it', () => {
    hold('PROJECT_BOARD', { _id: 'w' });
    const list = hold('PROJECT_BOARD_ITEM', { _id: 'l', type: 'list', projectBoardId: 'w' });
    hold('PROJECT_BOARD_ITEM', { _id: 'i', type: 'list_item', projectBoardId: 'w', parentId: 'l' });
    edit(list, updatePatch('deleted', true));
    expect(held('PROJECT_BOARD_ITEM')).toEqual([]);
    // The child's deletion was never sent, yet the refusal returns it too, since it stands and
    // falls with the edit of the list.
    finish(403);
    expect(held('PROJECT_BOARD_ITEM').toSorted()).toEqual(['i', 'l']);
    // Now the deletion comes from u2. Outside an own edit the rule does nothing, so `i` stays
    // until the service tells of it.
    tell(list, updatePatch('deleted', true));
    expect(held('PROJECT_BOARD_ITEM')).toEqual(['i']);
  });
});
