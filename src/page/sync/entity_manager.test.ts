/*
 * Tests the entity manager through a test client whose stores live in memory and whose service is
 * played by the tests themselves. Data comes in as loads, as messages made by the helpers at the
 * top, or as answers to requests that the test client has collected. Own edits wait in the
 * outbound queue until a test answers them with a status, which either confirms them or takes them
 * back. Much of what is checked is the order in which these meet: an edit before a message, a
 * message before an older answer, a deletion before its refusal. Checks of the stores first wait
 * until the pending writes are done.
 */
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import type { EntityKind } from '../../shared/protocol/kinds';
import { deletion } from '../../shared/derive/deletion';
import { limits } from '../../shared/protocol/limits';
import type { MessageResult, ServerMessageRecord } from '../../shared/protocol/message';
import type { Patch } from '../../shared/protocol/patch';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { Group } from '../model/group';
import { Project } from '../model/project';
import type { Reminder } from '../model/reminder';
import { Task } from '../model/task';
import { MemoryBridge } from './storage/memory_bridge';
import { startTestClient, type TestClient } from './test_client';

const rename = (name: string): Patch[] => new PatchBuilder().update('name', name).getPatches();
/**
 * Shared by the tests as a plain deletion of an entity, sent like any other change of a field.
 */
const remove = new PatchBuilder().update('deleted', true).getPatches();

/**
 * Runs on through all tests of the file and is not set back, so ids do not repeat and a later
 * message has a higher sequence number. Tests that need an answer newer than any message give it
 * the number 1e6, which this count does not come near.
 */
let numbers = 0;
/**
 * The type decides which data the compiler accepts. The object is put together from loose parts,
 * which the compiler can not match to one member of the union, hence the cast.
 */
const fromService = <T extends ServerMessageRecord['type']>(
  type: T,
  data: Extract<ServerMessageRecord, { type: T }>['data'],
): Exclude<ServerMessageRecord, { type: 'SYNC_RESULTS' }> => {
  const message = { _id: `s${++numbers}`, timestamp: '2026-01-01T00:00:00.000Z', sequenceNumber: numbers, type, data };
  return message as Exclude<ServerMessageRecord, { type: 'SYNC_RESULTS' }>;
};

/**
 * Without a version the key is left out altogether, so the message looks like one that tells none,
 * and not like one with an undefined version.
 */
const update = (type: EntityKind, id: string, patches: Patch[], version?: number) =>
  fromService('UPDATE_ENTITY', { type, id, patches, ...(version !== undefined && { version }) });

describe('the entity manager', () => {
  let bridge: MemoryBridge;
  let client: TestClient;

  beforeEach(async () => {
    vi.spyOn(console, 'log').mockReturnValue();
    vi.spyOn(console, 'error').mockReturnValue();
    bridge = new MemoryBridge();
    client = await startTestClient(bridge);
  });

  // Brings a task in as if the service had sent it, so nothing is queued and nothing waits for an
  // answer. The constructor only fills in the defaults: what is returned is the entity in the
  // collection, not the one made here. A test that needs several tasks has to pass different ids.
  const aTask = (attributes: object = {}): Task => {
    const record = new Task({ _id: 't1', name: 'Old', ...attributes }).attributes;
    client.entityManager.loadEntities({ data: { tasks: [{ ...record }] } });
    return client.entityManager.getCollection('TASK').get(record._id) as Task;
  };
  const messageIds = (): string[] => client.outbound.messageQueue.map(({ _id }) => _id);
  // Answers all messages that wait at this moment with the same status. 200 confirms them, 403 and
  // 422 refuse them. Tests that need different answers call finishMessages themselves.
  const finish = (status = 200): void => {
    client.entityManager.finishMessages(messageIds().map((messageId): MessageResult => ({ messageId, status })));
  };
  const stored = (kind: string): Record<string, unknown>[] => bridge.documents(kind);

  it('shows an edit at once, but writes it to the local store only when the service has confirmed it', async () => {
    const task = aTask();
    const processed = vi.fn();
    client.entityManager.updateEntity({ entity: task, patches: rename('Mine'), processedCallback: processed });
    await client.entityManager.whenWritten();

    expect(task.get('name')).toBe('Mine');
    // The store holds what the service is known to have, so the own name is not in it yet. The
    // edit itself is kept in the store of outbound messages and would survive a restart there.
    expect(stored('TASK')).toMatchObject([{ name: 'Old' }]);
    expect(stored('OUTBOUND_MESSAGES')).toMatchObject([{ type: 'UPDATE_ENTITY', sent: false, userId: 'u1' }]);

    // Listens only from here on, after the own edit has been shown. What it could count is a
    // second change by the message that brings the same name back.
    const names = vi.fn();
    task.on('change:name', names);
    // The message with the new version comes before the answer to the edit. Taking it in must
    // change the version and the stored record, but not the name on the screen, which is right
    // already.
    client.entityManager.applyServerMessage(update('TASK', 't1', rename('Mine'), 2));
    finish();
    await client.entityManager.whenWritten();

    expect(names).not.toHaveBeenCalled();
    expect(task.get('version')).toBe(2);
    expect(stored('TASK')).toMatchObject([{ name: 'Mine', version: 2 }]);
    expect(stored('OUTBOUND_MESSAGES')).toEqual([]);
    expect(processed).toHaveBeenCalledExactlyOnceWith({ messageId: expect.any(String) as string, status: 200 });
  });

  it('divides what is too much for one message', () => {
    const { entityManager, outbound } = client;
    // One more than two messages can hold, so that three are needed: a full one, another full one,
    // and one with a single member.
    const members = Array.from({ length: 2 * limits.change + 1 }, (_, index) => `b${index}`);
    const attributes = { _id: 'c', type: 'category', paperId: 'p', categoryMembers: members } as const;
    const category = entityManager.addEntity({ entityType: 'PAPER_ITEM', attributes });
    // Counts what each message carries: members in a creation, patches in an update. The creation
    // takes as many members as fit, and updates add the rest.
    const sent = (): number[] =>
      outbound.messageQueue.map(({ type, data }) =>
        type === 'CREATE_ENTITY'
          ? (data.attributes['categoryMembers'] as string[]).length
          : type === 'UPDATE_ENTITY'
            ? data.patches.length
            : 0,
      );
    expect(sent()).toEqual([limits.change, limits.change, 1]);
    finish();
    expect(category.get('categoryMembers')).toEqual(members);

    const builder = new PatchBuilder();
    // Removes all members but b0, which makes exactly twice the limit in patches and so two
    // messages, without an empty third.
    for (const member of members.slice(1)) builder.removeByValue('categoryMembers', member);
    entityManager.updateEntity({ entity: category, patches: builder.getPatches() });
    expect(sent()).toEqual([limits.change, limits.change]);
    expect(category.get('categoryMembers')).toEqual(['b0']);

    // The two updates above are still unanswered. With 1,001 places the positions take two more
    // messages, which makes the four expected below.
    const places = Array.from({ length: 1001 }, () => ({ paperItemId: 'c', relative: { x: 0, y: 0 } }));
    entityManager.queueCustomMessage({ messageType: 'SYNC_POSITIONS', data: { paperId: 'p', paperItems: places } });
    expect(outbound.messageQueue).toHaveLength(4);
  });

  it('takes a refused edit back together with what followed from it, and keeps what others changed meanwhile', () => {
    const task = aTask();
    const group = client.entityManager.addEntity({
      entityType: 'GROUP',
      attributes: { _id: 'g1', name: 'Group' },
      sendToServer: false,
    });
    // Plays a rule of the page: the change of the task's name leads to a change of another entity
    // that is not sent. It has no message of its own that could be refused, so it must be taken
    // back with the edit that caused it.
    task.on('change:name', () => {
      client.entityManager.updateEntity({ entity: group, patches: rename('By rule'), sendToServer: false });
    });
    client.entityManager.updateEntity({ entity: task, patches: rename('Mine') });
    // Made after the edit and not in an event, but also without being sent. It too hangs on the
    // message before it and goes when that is refused.
    client.entityManager.updateEntity({
      entity: task,
      patches: new PatchBuilder().update('completedAt', '2026-01-01T00:00:00.000Z').getPatches(),
      sendToServer: false,
    });
    client.entityManager.applyServerMessage(
      update('TASK', 't1', new PatchBuilder().rewrite('notes', 'Hi', '').getPatches(), 2),
    );
    expect(group.get('name')).toBe('By rule');

    // Without this, going back to the old name would raise the event again, and the rule would
    // rename the group once more.
    task.off();
    finish(403);

    // The name and the completion are undone, while the notes and version 2, which came from
    // others in between, stay. Setting back a copy of the whole task from before the edit would
    // lose them.
    expect(task.attributes).toMatchObject({ name: 'Old', notes: 'Hi', completedAt: null, version: 2 });
    expect(group.get('name')).toBe('Group');
  });

  // Two situations in which a message is not simply the latest thing known: an own edit is
  // unanswered, or a load with a much higher sequence number has come first. The message itself
  // must still be shown, but what a rule derives from it must not stay.
  it.each([
    [
      'an own edit on its way',
      (task: Task) => client.entityManager.updateEntity({ entity: task, patches: rename('Mine') }),
    ],
    ['an entity from a newer answer', () => client.entityManager.loadEntities({ data: { sequenceNumber: 1e6 } })],
  ])('keeps nothing of what a rule makes of a message beside %s', (_what, comeFirst) => {
    const { entityManager } = client;
    const task = aTask();
    const group = entityManager.addEntity({ entityType: 'GROUP', attributes: { name: 'Group' }, sendToServer: false });
    // Has to run before the listener is set and before the message is applied, since the test is
    // about a message that meets something already there.
    comeFirst(task);
    task.on('change:notes', () => {
      entityManager.updateEntity({ entity: group, patches: rename('By rule'), sendToServer: false });
    });
    entityManager.applyServerMessage(
      update('TASK', 't1', new PatchBuilder().rewrite('notes', 'Hi', '').getPatches(), 2),
    );

    expect([task.get('notes'), group.get('name')]).toEqual(['Hi', 'Group']);
  });

  it('lets go of a task that others took off its board while its person gave it away', () => {
    const { entityManager } = client;
    const me = { userId: 'u1', byUserId: 'u2', addedAt: '' };
    // Three things tie the task to people here: its creator, who is somebody else, its board, and
    // the assignment of the signed-in person. The person gives up the last one while others take
    // away the board.
    const entity = aTask({ createdBy: 'u2', projectId: 'p1', assigned: [me] });
    entityManager.loadEntities({ data: { user: { _id: 'u1' } } });
    entityManager.user = entityManager.getCollection('USER').get('u1');
    const patches = new PatchBuilder().removeByObject('assigned', { userId: 'u1' }).getPatches();
    entityManager.updateEntity({ entity, patches });
    const offBoard = new PatchBuilder().update('projectId', null).getPatches();
    // With version 2 the board is gone, and with version 3 the service confirms that the
    // assignment is. Once the own edit is answered too, nothing is left that would let this person
    // see the task.
    entityManager.applyServerMessage(update('TASK', 't1', offBoard, 2));
    entityManager.applyServerMessage(update('TASK', 't1', patches, 3));
    finish();
    expect(entityManager.getCollection('TASK')).toHaveLength(0);

    // Their own tasks, and those of a board, stay with every edit.
    const others = [aTask({ _id: 't2', createdBy: 'u1' }), aTask({ _id: 't3', createdBy: 'u2', projectId: 'p1' })];
    for (const other of others) entityManager.updateEntity({ entity: other, patches: rename('New') });
    // Being its creator is enough for t2, and standing on a board is enough for t3, although
    // neither task is assigned to anybody. An answered edit must not make them vanish.
    finish();
    expect(entityManager.getCollection('TASK').models).toEqual(others);
  });

  it('shows again what was out of sight only on the board to which it could not go', () => {
    const { entityManager } = client;
    const entity = aTask({ projectId: 'p1' });
    entityManager.updateEntity({ entity, patches: new PatchBuilder().update('projectId', 'p2').getPatches() });
    entityManager.updateEntity({ entity, patches: new PatchBuilder().update('assigned', []).getPatches() });
    // Hides the task without a message, as something that follows from the edits before it. The
    // queue therefore holds two messages and not three.
    entityManager.updateEntity({ entity, patches: deletion, sendToServer: false });
    expect(entityManager.getCollection('TASK')).toHaveLength(0);
    const [move, removal] = messageIds();
    // The move is refused and the removal of the assignments is accepted. The task is then back on
    // p1, where it may be seen, so the hiding that made sense only on p2 must not outlast the
    // answer.
    entityManager.finishMessages([
      { messageId: String(move), status: 403 },
      { messageId: String(removal), status: 200 },
    ]);
    expect(entityManager.getCollection('TASK').get('t1')?.get('projectId')).toBe('p1');
  });

  // The new board of the task can become known in two ways, by a message or by the answer to a
  // reload, and both have to end the hiding in the same way.
  it.each(['told', 'loaded anew'])(
    'shows what was out of sight on its former board once its move is %s',
    async (way) => {
      const { entityManager, api } = client;
      const entity = aTask({ projectId: 'p1' });
      // Copied before the own edits below, so it is the task as the service would have it: on the
      // other board, one version on, and not deleted.
      const record = { ...entity.attributes, projectId: 'p2', version: 2 };
      entityManager.loadEntities({ data: { projects: [{ ...new Project({ _id: 'p2' }).attributes }] } });
      entityManager.updateEntity({ entity, patches: new PatchBuilder().update('assigned', []).getPatches() });
      entityManager.updateEntity({ entity, patches: deletion, sendToServer: false });
      if (way === 'told') {
        const move = new PatchBuilder().update('projectId', 'p2').getPatches();
        entityManager.applyServerMessage(update('TASK', 't1', move, 2));
      } else {
        // The reload has to be under way before it can be answered, so its promise is awaited only
        // after the answer has been given.
        const reloaded = entityManager.reloadEntity('TASK', 't1');
        api.answer({ status: 200, body: { task: record } });
        await reloaded;
      }
      finish();
      expect(entityManager.getCollection('TASK').get('t1')?.get('projectId')).toBe('p2');
    },
  );

  it('asks again about what went out of sight before a newer answer brought it', () => {
    const { entityManager } = client;
    const record = { ...new Task({ _id: 't1', name: 'Old' }).attributes, version: 4 };
    // The number 1e6 says that this load is newer than the messages which follow, although they
    // arrive later.
    entityManager.loadEntities({ data: { sequenceNumber: 1e6, tasks: [record] } });
    const gone = (version?: number) =>
      entityManager.applyServerMessage(fromService('DELETE_ENTITY', { type: 'TASK', id: 't1', version }));
    // The load brought version 4. A deletion with version 4, or with none, may be older than that
    // load, so it can not be told whether the task is still in sight, and the service has to be
    // asked. A deletion with version 5 is certainly newer and is applied at once.
    for (const version of [4, undefined]) expect(gone(version)).toEqual({ kind: 'reload', type: 'TASK', id: 't1' });
    expect([gone(5), entityManager.getCollection('TASK').length]).toEqual([{ kind: 'applied' }, 0]);
  });

  it('has a refused change told of, also when somebody waits for its answer', () => {
    const { entityManager } = client;
    const told = vi.fn();
    entityManager.onRefused = told;
    // The callback does nothing on purpose: that somebody gets the answer does not replace telling
    // of the refusal.
    entityManager.updateEntity({ entity: aTask(), patches: rename('Mine'), processedCallback: () => {} });
    finish(403);
    expect(told).toHaveBeenCalledExactlyOnceWith([expect.objectContaining({ result: expect.anything() as object })]);
  });

  it('drops an entity whose creation was refused', () => {
    const task = client.entityManager.addEntity({ entityType: 'TASK', attributes: { name: 'New' } });
    client.entityManager.updateEntity({ entity: task, patches: rename('Newer') });
    // Refuses both the creation and the rename that builds on it. With the creation gone there is
    // no former state to return to, so the task leaves the collection.
    finish(422);

    expect(client.entityManager.getCollection('TASK').length).toBe(0);
  });

  it('shows after a restart what has no answer yet, in the order of the edits and with all that followed', async () => {
    const task = aTask();
    const { entityManager } = client;
    entityManager.updateEntity({ entity: task, patches: rename('First') });
    // Not sent, but made while the first rename is waiting. It has to be kept with the queue, or
    // the restart below would show the names without it.
    entityManager.updateEntity({
      entity: task,
      patches: new PatchBuilder().update('completedBy', 'u1').getPatches(),
      sendToServer: false,
    });
    const created = entityManager.addEntity({ entityType: 'GROUP', attributes: { name: 'New' } });
    const board = entityManager.addEntity({ entityType: 'PROJECT', attributes: { name: 'Made offline' } });
    entityManager.updateEntity({ entity: created, patches: rename('Newer') });
    entityManager.updateEntity({ entity: task, patches: rename('Second') });
    // The second client reads from the same bridge, so the queue must have reached it first.
    await entityManager.whenWritten();

    const { entityManager: restarted } = await startTestClient(bridge);
    await restarted.loadEntitiesFromDatabase();
    // Loading alone gives what the service has confirmed. The waiting edits come on top in a
    // second step, which must follow the load because the edits need their entities.
    expect(restarted.getCollection('TASK').get('t1')?.attributes).toMatchObject({ name: 'Old', completedBy: null });
    restarted.showQueuedMessages();

    // The later of the two renames wins, so the edits are repeated in their order, and the
    // completion that was never sent is there again.
    expect(restarted.getCollection('TASK').get('t1')?.attributes).toMatchObject({ name: 'Second', completedBy: 'u1' });
    expect(restarted.getCollection('GROUP').get(created.id)?.get('name')).toBe('Newer');
    // This client made the board itself, so it counts as held in full although no answer has ever
    // brought its contents.
    expect(restarted.getCollection('PROJECT').get(board.id)?.loaded).toBe(true);
  });

  it('tells what must be done when a version is missing, and ignores what it holds already', () => {
    aTask({ version: 3 });
    const apply = (version: number | undefined, id = 't1') =>
      client.entityManager.applyServerMessage(update('TASK', id, rename(`v${version}`), version));

    // Version 3 is held. Another 3 brings nothing new, 5 shows that 4 was missed, and an update of
    // a task that is not here can not be applied at all. The result tells the caller which of
    // these it is.
    expect(apply(3)).toEqual({ kind: 'ignored' });
    expect(apply(5)).toEqual({ kind: 'gap', type: 'TASK', id: 't1' });
    expect(apply(2, 't2')).toEqual({ kind: 'missing', type: 'TASK', id: 't2' });
    // The archive's lists ask for what they lack: a deleted category may take thousands there.
    const archiving = update('TASK', 't2', [{ op: 'UPDATE', path: '/status', value: 'ARCHIVED' }], 2);
    const archived = client.entityManager.applyServerMessage(archiving);
    expect(archived).toEqual({ kind: 'ignored' });
    // A message without a version can not be compared, so it is applied and the held version stays
    // at 3.
    expect(apply(undefined)).toEqual({ kind: 'applied' });
    expect(client.entityManager.getCollection('TASK').get('t1')?.attributes).toMatchObject({
      version: 3,
      name: 'vundefined',
    });
  });

  it('does so for each branch when somebody lays out a map', () => {
    const { entityManager } = client;
    const item = { _id: 'i1', type: 'node', paperId: 'm1', version: 3, relative: { x: 3, y: 0 } };
    entityManager.loadEntities({ data: { paperItems: [item] } });
    // Positions carry a version for each branch in a map of their own, and these are compared one
    // by one like the version of an ordinary update.
    const move = (version: number) => {
      const paperItems = [{ paperItemId: 'i1', relative: { x: version, y: 0 } }];
      return entityManager.applyServerMessage(
        fromService('SYNC_POSITIONS', { paperId: 'm1', paperItems, versions: { i1: version } }),
      );
    };
    // The branch has version 3. A move with 2 is old and leaves it in place, though the message as
    // a whole counts as applied. A move with 5 lacks version 4 and is reported as a gap. Each move
    // would set x to its version, so x being still 3 proves that neither was carried out.
    expect([move(2).kind, move(5).kind]).toEqual(['applied', 'gap']);
    expect(entityManager.getCollection('PAPER_ITEM').get('i1')?.get('relative')?.x).toBe(3);
  });

  it('knows what a look that somebody hands down means for each branch, as the service does', () => {
    const { entityManager } = client;
    const paperItems = [{ _id: 'i1', type: 'node', paperId: 'm1', version: 1 }];
    entityManager.loadEntities({ data: { paperItems } });
    // The item that hands its look down is not held here. What matters is the branch named under
    // versions, which goes from 1 to 2.
    const data = { paperItemId: 'i0', style: { boxShape: 'rounded' }, versions: { i1: 2 } } as const;
    entityManager.applyServerMessage(fromService('CASCADE_STYLES', data));
    const branch = entityManager.getCollection('PAPER_ITEM').get('i1');
    // The message names only the shape of the box. The second field is worked out here from the
    // first and has to come out as it does at the service, or the two would differ without any
    // message to correct it.
    expect(branch?.attributes).toMatchObject({ boxShape: 'rounded', clearOfLines: true });
  });

  it('owes a full load after a write that failed, and makes up for it with the next one', async () => {
    let isFull = false;
    // While the flag is set, operations on all stores but STORE fail. That one is spared so that
    // the debt itself can still be noted.
    const failureOf = (_: string, name: string): Error | undefined =>
      isFull && name !== 'STORE' ? new Error('The disk is full') : undefined;
    bridge = new MemoryBridge({ failureOf });
    client = await startTestClient(bridge);
    // Stored while there is still room, so that there is an old record to compare with after the
    // failure.
    const entity = aTask();
    await client.entityManager.whenWritten();

    isFull = true;
    client.entityManager.applyServerMessage(update('TASK', 't1', rename('Theirs'), 2));
    client.entityManager.updateEntity({ entity, patches: rename('Mine') });
    await client.entityManager.whenWritten();
    expect(bridge.valueOf('fullLoadNeeded')).toBe(true);
    // Neither the change by others nor the own edit has reached its store. Both live only in
    // memory now, which is why a full load is owed.
    expect([stored('TASK')[0]?.['name'], stored('OUTBOUND_MESSAGES').length]).toEqual(['Old', 0]);

    isFull = false;
    // A write of something else is enough to catch up: the store then has the name given by
    // others, and the queue has both edits. The task is stored as Theirs, not as Mine again, since
    // the own edits are still unanswered.
    aTask({ _id: 't2' });
    client.entityManager.updateEntity({ entity, patches: rename('Mine again') });
    await client.entityManager.whenWritten();
    expect(stored('TASK')).toMatchObject([{ name: 'Theirs' }, { _id: 't2' }]);
    expect(stored('OUTBOUND_MESSAGES')).toHaveLength(2);
  });

  it('sends the edits of a batch together, or takes them all back', () => {
    const task = aTask();
    const { entityManager, outbound } = client;
    const written = vi.fn();
    // Makes three members of a batch: a new group and two renames. They are handed over as
    // functions, so that an error thrown while one of them is made can be caught there and undo
    // the whole batch.
    const edit = (batchId: string): void => {
      entityManager.addBatchItemOrRollback({
        batchId,
        addItem: () => entityManager.addEntity({ entityType: 'GROUP', attributes: { _id: 'g1' }, batchId }),
      });
      for (const name of ['One', 'Two']) {
        const options = { entity: task, patches: rename(name), batchId, persistToDbCallback: written };
        entityManager.addBatchItemOrRollback({ batchId, addItem: () => entityManager.updateEntity(options) });
      }
    };
    const failing = entityManager.beginBatch();
    edit(failing);
    // Tries to add something inside the name, which is a string and not a list, so applying the
    // patch fails.
    const malformed: Patch[] = [{ op: 'ADD', path: '/name/_p0', value: 1 }];
    const hasJoined = entityManager.addBatchItemOrRollback({
      batchId: failing,
      addItem: () => entityManager.updateEntity({ entity: task, patches: malformed, batchId: failing }),
    });
    // The batch is gone by now. Committing it all the same must send nothing, so a caller does not
    // have to ask first whether a member has failed.
    entityManager.commitBatch({ batchId: failing });

    expect(hasJoined).toBe(false);
    expect(task.get('name')).toBe('Old');
    expect(entityManager.getCollection('GROUP').length).toBe(0);
    expect(outbound.messageQueue).toEqual([]);
    // Both renames have had their callback although they were taken back. Whoever waits for the
    // write would otherwise wait forever.
    expect(written).toHaveBeenCalledTimes(2);

    const batchId = entityManager.beginBatch();
    edit(batchId);
    // Nothing is in the queue before the commit, and then all three messages are there in the
    // order in which they were made, the creation first.
    expect(outbound.messageQueue).toEqual([]);
    entityManager.commitBatch({ batchId });
    expect(outbound.messageQueue.map(({ type }) => type)).toEqual(['CREATE_ENTITY', 'UPDATE_ENTITY', 'UPDATE_ENTITY']);
  });

  it('names what its person saw go along with a deletion: the service deletes nothing else', () => {
    const { entityManager, api, outbound } = client;
    const add = (_id: string) =>
      entityManager.addEntity({ entityType: 'GROUP', attributes: { _id }, sendToServer: false });
    // Four groups, added without messages. Two are deleted by messages, one is deleted only here
    // in the wake of the first, and one is merely renamed here.
    const [outer, inner, other, alone] = [add('outer'), add('inner'), add('other'), add('alone')];
    entityManager.updateEntity({ entity: outer, patches: remove });
    entityManager.updateEntity({ entity: inner, patches: remove, sendToServer: false });
    entityManager.updateEntity({ entity: other, patches: rename('Other'), sendToServer: false });
    entityManager.updateEntity({ entity: alone, patches: remove });
    // Only now are the waiting messages posted. The deletion of outer names inner, which vanished
    // after it without a message. The rename is not a deletion and is not named, and the deletion
    // of alone took nothing with it.
    outbound.start();
    expect(api.posted[0]?.body.messages.map(({ data }) => data)).toMatchObject([{ along: ['inner'] }, { along: [] }]);
  });

  it('sends an edit before those that are made in answer to it', () => {
    const task = aTask();
    const { entityManager, outbound } = client;
    // This edit is made while the rename is still being shown, inside its event. It must
    // nevertheless stand behind the rename in the queue, because the service gets the edits in
    // that order. It changes other notes, not the name, so the event does not call itself again.
    task.on('change:name', () => {
      entityManager.updateEntity({ entity: task, patches: new PatchBuilder().rewrite('notes', 'Hi', '').getPatches() });
    });
    entityManager.updateEntity({ entity: task, patches: rename('Mine') });
    const paths = outbound.messageQueue.map((sent) => sent.type === 'UPDATE_ENTITY' && sent.data.patches[0]?.path);
    expect(paths).toEqual(['/name', '/notes']);
  });

  it('brings the contents of a board back when its deletion is refused', () => {
    const { entityManager } = client;
    entityManager.loadEntities({
      data: {
        projects: [{ _id: 'p1', name: 'Board' }],
        groups: [{ ...new Group({ _id: 'g1', projectId: 'p1' }).attributes }],
        tasks: [{ ...new Task({ _id: 't1', projectId: 'p1' }).attributes }],
        reminders: [{ _id: 'r1', taskId: 't1' }],
      },
    });
    // Clears away the contents as soon as a board leaves its collection, whether by an own
    // deletion or by a message. The reminder is not removed here directly but goes along with its
    // task.
    entityManager.getCollection('PROJECT').on('remove', (project) => {
      entityManager.removeProjectRelatedEntities(project);
      entityManager.updateLinkedEntityTasks(project);
    });
    const project = entityManager.getCollection('PROJECT').get('p1');
    const count = (): number[] =>
      (['PROJECT', 'GROUP', 'TASK', 'REMINDER'] as const).map((kind) => entityManager.getCollection(kind).length);

    if (project) entityManager.updateEntity({ entity: project, patches: remove });
    expect(count()).toEqual([0, 0, 0, 0]);
    // The refusal has to undo not just the deletion of the board but all that its removal set off:
    // the group, the task and the reminder too.
    finish(403);
    expect(count()).toEqual([1, 1, 1, 1]);
    // It is the same object as before and not a new one with the same contents, so what the page
    // holds or listens to is still valid.
    expect(entityManager.getCollection('PROJECT').get('p1')).toBe(project);

    // The same path once more for a deletion by others, which is final: here there is no own edit
    // that could be refused.
    entityManager.applyServerMessage(update('PROJECT', 'p1', remove, 2));
    expect(count()).toEqual([0, 0, 0, 0]);
  });

  // A task of a deleted board may stay if a branch shows it. The rows vary the two conditions:
  // whether the signed-in person, u1, was a member of the board, and whether the link on the
  // branch is known from the service.
  it.each([
    ['leaves its members the task of a deleted board that a branch shows', 'u1', true, ['t1']],
    ['leaves them none that only an edit on its way brings there', 'u1', false, []],
    ['leaves nothing of a board to whoever was taken off it', 'u2', true, []],
  ])('%s', (_, userId, isTold, left) => {
    const { entityManager } = client;
    const link = { entityId: 't1', entityType: 'TASK' };
    entityManager.loadEntities({
      data: {
        user: { _id: 'u1' },
        projects: [{ _id: 'p1', name: 'Board', members: [{ _id: 'm1', userId, permissionGroup: 'DEFAULT' }] }],
        tasks: [{ ...new Task({ _id: 't1', projectId: 'p1' }).attributes }],
        paperItems: [{ _id: 'b1', paperId: 'm1', type: 'node', linkedEntities: isTold ? [link] : [] }],
      },
    });
    entityManager.user = entityManager.getCollection('USER').get('u1');
    const branch = entityManager.getCollection('PAPER_ITEM').get('b1');
    const patches = new PatchBuilder().add('linkedEntities', link).getPatches();
    // In the second row the link exists only as an unanswered edit. It may yet be refused, so it
    // does not save the task.
    if (branch && !isTold) entityManager.updateEntity({ entity: branch, patches });
    entityManager.applyServerMessage(update('PROJECT', 'p1', remove, 2));
    expect(entityManager.getCollection('TASK').models.map(({ id }) => id)).toEqual(left);
  });

  it('learns the rest of somebody who was a stranger so far, and what has changed while they were', () => {
    const { entityManager } = client;
    // Both records have version 1, yet the second one has the address that the first lacked. Equal
    // versions must not lead to the fuller record being thrown away.
    for (const email of ['', 'bob@example.org']) {
      entityManager.loadEntities({ data: { users: [{ _id: 'u2', version: 1, fullname: 'Bob', email }] } });
    }
    const bob = entityManager.getCollection('USER').get('u2');
    expect(bob?.get('email')).toBe('bob@example.org');
    // They part, and nobody tells of him until they meet again.
    const attributes = { _id: 'u2', version: 1, fullname: 'Robert', email: 'bob@example.org' };
    // Again version 1, and as a creation of somebody who is held already. It has to be taken as
    // news and change the person in place, not be ignored as a repetition.
    entityManager.applyServerMessage(fromService('CREATE_ENTITY', { type: 'USER', attributes, version: 1 }));
    expect(bob?.get('fullname')).toBe('Robert');
  });

  it('keeps no dependency without its board, unless one of its tasks is here', () => {
    const { entityManager } = client;
    const dependencies = [
      { _id: 'd1', projectId: 'p1', predecessorTaskId: 't1', successorTaskId: 't2' },
      // Of a board that was never opened.
      { _id: 'd2', projectId: 'p9', predecessorTaskId: 't2', successorTaskId: 't9' },
    ];
    // One task on each of the two boards, so that d1 joins tasks of different boards, while d2 has
    // one task that is here and one that is not.
    const tasks = Object.entries({ t1: 'p1', t2: 'p2' }).map(([_id, projectId]) => ({
      ...new Task({ _id, projectId }).attributes,
    }));
    const projects = ['p1', 'p2'].map((_id) => ({ _id, name: 'Board' }));
    entityManager.loadEntities({ data: { projects, tasks, dependencies } });
    const left = (): string[] => entityManager.getCollection('DEPENDENCY').models.map(({ id }) => id);
    entityManager.applyServerMessage(update('PROJECT', 'p1', remove, 2));
    // The first dependency goes with its board although t2 is still here. The second belongs to a
    // board that was not here to begin with, and t2 keeps it.
    expect(left()).toEqual(['d2']);
    entityManager.applyServerMessage(fromService('DELETE_ENTITY', { type: 'TASK', id: 't2' }));
    // With t2 gone, neither the board nor a task of d2 is here, so there is nothing left to keep
    // it for.
    expect(left()).toEqual([]);
  });

  it('keeps nothing of a board that turns out to be gone', async () => {
    const { entityManager, api } = client;
    // The board itself is not among the data. Its contents are here all the same, so clearing up
    // must go by their references and not depend on a board being removed from its collection.
    const data = {
      tasks: [{ ...new Task({ _id: 't1', projectId: 'p1' }).attributes }],
      videoMeetings: ['p1', 'p2'].map((entityId) => ({ _id: `of ${entityId}`, entityType: 'PROJECT', entityId })),
      dependencies: [{ _id: 'd1', projectId: 'p1', predecessorTaskId: 't1', successorTaskId: 't2' }],
    };
    entityManager.loadEntities({ data });
    const reloaded = entityManager.reloadEntity('PROJECT', 'p1');
    api.answer({ status: 404 });
    await reloaded;

    const left = (['TASK', 'DEPENDENCY', 'VIDEO_MEETING'] as const).flatMap((kind) =>
      entityManager.getCollection(kind).models.map(({ id }) => id),
    );
    // The task, the dependency and one meeting pointed to p1. The meeting of p2 must stay: its
    // board was not loaded either, but nobody has said that it is gone.
    expect(left).toEqual(['of p2']);
  });

  it.each(['when it asks for it', 'as the service tells'])(
    'keeps no reminder of a task that is out of sight, not even one that an own edit had hidden: %s',
    async (how) => {
      const { entityManager, api } = client;
      aTask();
      const reminders = ['r1', 'r2'].map((_id) => ({ _id, taskId: 't1', userId: 'u1' }));
      entityManager.loadEntities({ data: { reminders } });
      const entity = entityManager.getCollection('REMINDER').get('r2') as Reminder;
      // Hides one reminder by an own deletion that is unanswered, so it is not in the collection
      // when the task goes and could be overlooked.
      entityManager.updateEntity({ entity, patches: remove });
      if (how === 'when it asks for it') {
        const reloaded = entityManager.reloadEntity('TASK', 't1');
        api.answer({ status: 403 });
        await reloaded;
      } else entityManager.applyServerMessage(fromService('DELETE_ENTITY', { type: 'TASK', id: 't1' }));
      // Refusing the deletion would normally bring the reminder back. By now its task is out of
      // sight, so it must stay away like the other one.
      finish(403);
      expect(entityManager.getCollection('REMINDER').models).toEqual([]);
    },
  );

  it('keeps what only this client has made, what is archived and what is newer than the answer when it reloads', async () => {
    const { entityManager, api } = client;
    const board = { ...new Project({ _id: 'p1', name: 'Old' }).attributes };
    entityManager.loadEntities({ data: { projects: [board] } });
    aTask({ projectId: 'p1' });
    aTask({ _id: 't2', projectId: 'p1', status: 'ARCHIVED' });
    const { id } = entityManager.addEntity({ entityType: 'TASK', attributes: { name: 'Mine', projectId: 'p1' } });
    // Starts the reload, answers it at once and returns the promise, which tells whether the
    // reload succeeded.
    const reloadWith = (status: number, body = {}): Promise<boolean> => {
      const reloaded = entityManager.reloadEntity('PROJECT', 'p1');
      api.answer({ status, body });
      return reloaded;
    };
    const left = (): string[] => entityManager.getCollection('TASK').models.map((task) => task.id);
    // Neither 0 nor 500 says anything about the board, so the reload reports failure and removes
    // nothing. The entries are evaluated from left to right, so the list of tasks is read after
    // both answers.
    expect([await reloadWith(0), await reloadWith(500), left()]).toEqual([false, false, ['t1', 't2', id]]);
    // Takes the board to version 2 before the next answer, which still carries the board as it was
    // first loaded.
    entityManager.applyServerMessage(update('PROJECT', 'p1', rename('Theirs'), 2));
    // The answer lists no tasks, so t1 is gone at the service. The archived task and the one whose
    // creation is unanswered are missing there for other reasons and must not be taken for
    // deleted.
    expect([await reloadWith(200, { project: board, tasks: [] }), left()]).toEqual([true, ['t2', id]]);
    expect(entityManager.getCollection('PROJECT').get('p1')?.get('name')).toBe('Theirs');
  });

  it('takes what it has missed with a reload, and nothing older with a load', async () => {
    const { entityManager, api } = client;
    const task = aTask({ projectId: 'p1' });
    const former = { ...task.attributes };
    entityManager.loadEntities({ data: { projects: [{ ...new Project({ _id: 'p1' }).attributes }] } });
    const reloaded = entityManager.reloadEntity('PROJECT', 'p1');
    // One version further than the held task, as if an update in between had never arrived.
    const newer = { ...former, name: 'Newer', version: 2 };
    api.answer({ status: 200, body: { project: new Project({ _id: 'p1' }).attributes, tasks: [newer] } });
    await reloaded;
    expect(task.get('name')).toBe('Newer');
    // The record from before the reload has a lower version. A load that brings it late must not
    // turn the name back.
    entityManager.loadEntities({ data: { tasks: [former] } });
    expect(task.get('name')).toBe('Newer');
  });

  it('makes an ordinary entity of a draft, or lets it vanish', async () => {
    const { entityManager, outbound } = client;
    const dropped = entityManager.addDraft({ entityType: 'TASK', attributes: { name: '' } });
    const kept = entityManager.addDraft({ entityType: 'TASK', attributes: { name: '' } });
    // A draft can be edited like any other entity, but these edits are not sent one by one.
    entityManager.updateEntity({ entity: kept, patches: rename('Text') });
    expect(outbound.messageQueue).toEqual([]);

    entityManager.dropDraft(dropped);
    // Sends a single creation with the task as it is now, which is why the message has the text
    // and not the empty name it began with. From here on its edits are queued like others.
    entityManager.keepDraft(kept);

    expect(entityManager.getCollection('TASK').models).toEqual([kept]);
    expect(outbound.messageQueue).toMatchObject([{ type: 'CREATE_ENTITY', data: { attributes: { name: 'Text' } } }]);
    entityManager.updateEntity({ entity: kept, patches: rename('More') });
    expect(outbound.messageQueue).toHaveLength(2);
    await entityManager.whenWritten();
    // The creation is unanswered, and a draft leaves no trace either, so the store of tasks is
    // still empty.
    expect(stored('TASK')).toEqual([]);
  });

  it('notes on a board who last changed what stands there, once a minute, and takes it back when that is refused', () => {
    // Only the date stands still. Timers and promises go on as usual, so the code under test can
    // still wait.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-05-01T10:00:00.000Z') });
    onTestFinished(() => void vi.useRealTimers());
    const { entityManager } = client;
    entityManager.user = entityManager.addEntity({
      entityType: 'USER',
      attributes: { _id: 'u1' },
      sendToServer: false,
    });
    // The board was last changed one second before the frozen time, but by somebody else. That
    // stamp must not hold back the first one of the signed-in person.
    const attributes = { _id: 'p1', name: 'Board', lastUpdatedBy: 'u2', lastUpdatedAt: '2026-05-01T09:59:59.000Z' };
    const board = entityManager.addEntity({ entityType: 'PROJECT', attributes, sendToServer: false });
    const entity = aTask({ projectId: 'p1' });
    const stamps = vi.fn(() => board.get('lastUpdatedBy'));
    board.on('change:lastUpdatedAt', stamps);
    entityManager.updateEntity({ entity, patches: rename('Only here'), sendToServer: false });
    entityManager.addDraft({ entityType: 'TASK', attributes: { _id: 't2', projectId: 'p1' } });
    // The mark of who is editing is sent to the service, yet it is no change to what stands on the
    // board. Nor are an edit that stays here and a draft, so none of the three leaves a stamp.
    const mark = new PatchBuilder().update('userIdEditingRichNotes', 'u1').getPatches();
    entityManager.updateEntity({ entity, patches: mark });
    expect(stamps).not.toHaveBeenCalled();

    for (const name of ['D', 'Di', 'Dig']) entityManager.updateEntity({ entity, patches: rename(name) });
    // Three edits at the same moment make one stamp. The first replaces that of u2, and the next
    // two find a stamp by the same person that is less than a minute old.
    expect(stamps).toHaveBeenCalledOnce();
    expect(board.get('lastUpdatedBy')).toBe('u1');
    // The mark and the three names. The stamp is not a message of its own, so it depends on the
    // edits and goes back to u2 when they are refused.
    expect(messageIds()).toHaveLength(4);
    finish(403);
    expect(board.get('lastUpdatedBy')).toBe('u2');
  });

  it('asks once for an entity that several want, and counts an answer without it as a failure', async () => {
    const { entityManager, api } = client;
    const success = vi.fn();
    const error = vi.fn();
    // The second wish for t1 joins the request that is already under way, and only t2 needs
    // another one. The one answer for t1 then calls both.
    entityManager.retrieveEntity({ type: 'TASK', id: 't1', success });
    entityManager.retrieveEntity({ type: 'TASK', id: 't1', success });
    entityManager.retrieveEntity({ type: 'TASK', id: 't2', success, error });
    expect(api.asked.map(({ path }) => path)).toEqual(['TASK/t1', 'TASK/t2']);

    api.answer({ status: 200, body: { task: { _id: 't1', name: 'Here' } } });
    // The status says success, but the task is not in the body. Whoever waits for t2 gets the
    // error, so the two calls of success are those for t1.
    api.answer({ status: 200, body: {} });
    await vi.waitFor(() => expect(error).toHaveBeenCalledOnce());
    expect(success).toHaveBeenCalledTimes(2);
  });

  it('tells all who wait for an entity, also when one of them fails', async () => {
    const success = vi.fn();
    // Stands first among those who wait, so that its error would keep the second from hearing the
    // answer if the errors were not caught one by one.
    const failing = (): never => {
      throw new Error('A screen is broken');
    };
    client.entityManager.retrieveEntity({ type: 'TASK', id: 't1', success: failing });
    client.entityManager.retrieveEntity({ type: 'TASK', id: 't1', success });
    client.api.answer({ status: 200, body: { task: { _id: 't1', name: 'Here' } } });
    await vi.waitFor(() => expect(success).toHaveBeenCalledOnce());
  });

  it('answers also when the entity can not be taken in, and asks again for the next who wants it', async () => {
    const { entityManager, api } = client;
    aTask({ _id: 't2' });
    // A filter by assigned people is in place before the malformed task comes, and that task has
    // null where a list of people belongs.
    entityManager.getCollection('TASK').filterByAssignedUserId('u1');
    const answered = vi.fn<() => void>();
    // The same function takes both outcomes, so exactly one call proves that there is an answer
    // and that success and failure are not both told.
    entityManager.retrieveEntity({ type: 'TASK', id: 't1', success: answered, error: answered });
    api.answer({ status: 200, body: { task: { _id: 't1', assigned: null } } });
    await vi.waitFor(() => expect(answered).toHaveBeenCalledOnce());
    // Answered requests leave the list, so one entry means a new request. If the failed one still
    // counted as under way, this wish would join it and never be answered.
    entityManager.retrieveEntity({ type: 'TASK', id: 't1', force: true, success: answered });
    expect(api.asked).toHaveLength(1);
  });

  it('answers once, also when the answer makes a screen end its request', async () => {
    const error = vi.fn<() => void>();
    // The function runs only when the answer comes, and the request is assigned by then. Ending a
    // request normally tells an error, which must not follow a success that has already been told.
    const success = vi.fn(() => request?.abort());
    const request = client.entityManager.retrieveEntity({ type: 'TASK', id: 't1', success, error });
    client.api.answer({ status: 200, body: { task: { _id: 't1', name: 'Here' } } });
    await vi.waitFor(() => expect(success).toHaveBeenCalledOnce());
    expect(error).not.toHaveBeenCalled();
  });

  it('empties the stores although a screen failed that waited for the mark of a loaded board', async () => {
    const { entityManager } = client;
    entityManager.loadEntities({ data: { projects: [{ _id: 'p1', name: 'Board' }] } });
    // The mark is written together with others that wait for the stores. An error in a callback
    // must not break that chain, or the emptying below would never come to its turn.
    entityManager.setProjectLoaded(entityManager.getCollection('PROJECT').get('p1') as Project, true, () => {
      throw new Error('A screen is broken');
    });
    await entityManager.emptyEntityDatabases();
    expect([stored('PROJECT'), bridge.valueOf('loadedProjectIds')]).toEqual([[], null]);
  });

  it('has the stored tasks soon for whoever waits for them, while the browser never counts the page as idle', async () => {
    const tasks = Array.from({ length: 30 }, (_, n) => ({ ...new Task({ _id: `t${n}` }).attributes }));
    client.entityManager.loadEntities({ data: { tasks } });
    await client.entityManager.whenWritten();
    // A visible page with an idle callback that is accepted but never called. Work that relied on
    // idle time alone would not end, and the test would run out of time.
    vi.stubGlobal('document', { hidden: false });
    vi.stubGlobal('requestIdleCallback', () => 0);
    onTestFinished(() => void vi.unstubAllGlobals());
    // Started after the globals are replaced, on the same bridge, so that this client loads its
    // tasks under these conditions.
    const { entityManager } = await startTestClient(bridge);
    await entityManager.loadEntitiesFromDatabase();
    // Somebody is waiting, so the rest has to be loaded without the browser reporting idle time.
    await entityManager.whenWhole({ isUrgent: true });
    expect(entityManager.getCollection('TASK')).toHaveLength(30);
  });

  it('knows after a restart which boards are held in full', async () => {
    const { entityManager } = client;
    const records = ['p1', 'p2'].map((_id) => ({ ...new Project({ _id }).attributes }));
    entityManager.loadEntities({ data: { projects: records } });
    // Marks just one of the two boards, to tell a stored mark from a default that would hold for
    // both.
    entityManager.setProjectLoaded(entityManager.getCollection('PROJECT').get('p1') as Project, true);
    await entityManager.whenWritten();
    client = await startTestClient(bridge);
    await client.entityManager.loadEntitiesFromDatabase();
    const boards = client.entityManager.getCollection('PROJECT').models;
    expect(boards.map(({ id, loaded }) => [id, loaded])).toEqual([
      ['p1', true],
      ['p2', false],
    ]);
  });

  it('has after a restart what others have made, changed, moved and deleted', async () => {
    const { entityManager } = client;
    for (const _id of ['changed', 'deleted']) aTask({ _id });
    const item = { _id: 'moved', type: 'node', paperId: 'm1', version: 1, relative: { x: 1, y: 1 } };
    entityManager.loadEntities({ data: { paperItems: [item] } });
    await entityManager.whenWritten();
    const paperItems = [{ paperItemId: 'moved', relative: { x: 5, y: 5 } }];
    // One message of each kind that changes stored records. All must be applied directly, without
    // asking for a reload, so that the check after the restart is about the messages alone.
    for (const message of [
      fromService('CREATE_ENTITY', {
        type: 'TASK',
        attributes: new Task({ _id: 'made', name: 'New' }).attributes,
        version: 1,
      }),
      update('TASK', 'changed', rename('Theirs'), 2),
      fromService('DELETE_ENTITY', { type: 'TASK', id: 'deleted', version: 2 }),
      fromService('SYNC_POSITIONS', { paperId: 'm1', paperItems, versions: { moved: 2 } }),
    ])
      expect(entityManager.applyServerMessage(message)).toEqual({ kind: 'applied' });
    await entityManager.whenWritten();

    const { entityManager: restarted } = await startTestClient(bridge);
    await restarted.loadEntitiesFromDatabase();
    // The changed task keeps its place, the new one follows, and the deleted one is gone. The
    // second client has had no messages, so all of this comes from the stores.
    expect(restarted.getCollection('TASK').models.map((task) => task.get('name'))).toEqual(['Theirs', 'New']);
    expect(restarted.getCollection('PAPER_ITEM').get('moved')?.get('relative')).toEqual({ x: 5, y: 5 });
  });

  it('stores nothing that arrives after the end of the signed-in run', async () => {
    client.entityManager.retrieveEntity({ type: 'TASK', id: 't9', success: () => undefined });
    // Ends the request while it is under way. Its answer still arrives afterwards, as it can from
    // a real connection, and must have no effect.
    client.entityManager.endRetrievals();
    client.api.answer({ status: 200, body: { task: { ...new Task({ _id: 't9' }).attributes } } });
    await client.entityManager.whenWritten();
    // One more turn for whatever the answer may have set off, so that the check does not merely
    // come too early.
    await Promise.resolve();
    expect([client.entityManager.getCollection('TASK').length, stored('TASK')]).toEqual([0, []]);

    aTask();
    const [success, error] = [vi.fn<() => void>(), vi.fn<(result: { aborted?: boolean }) => void>()];
    // Wishes that come after the end are refused with an error and not with silence, even for a
    // task that is held. Forced, because a held entity might otherwise be given without a request.
    client.entityManager.retrieveEntity({ type: 'TASK', id: 't1', force: true, success, error });
    client.api.answer({ status: 200, body: { task: { ...new Task({ _id: 't1' }).attributes } } });
    await vi.waitFor(() => expect(error).toHaveBeenCalled());
    expect(success).not.toHaveBeenCalled();

    const paper = { _id: 'm1', version: 1 };
    client.entityManager.loadEntities({ data: { paper } });
    // Without the end of the run, this answer with the contents of the map would mark it as held
    // in full.
    const reloaded = client.entityManager.reloadEntity('PAPER', 'm1');
    client.api.answer({ status: 200, body: { paper, paperItems: [{ _id: 'i1', type: 'node', paperId: 'm1' }] } });
    await reloaded;
    expect(client.entityManager.idsHeldInFull('PAPER')).toEqual([]);
  });

  it('takes nothing of a board from an answer that was given before the board went', async () => {
    const { entityManager, api } = client;
    const projects = [{ _id: 'p1', name: 'Board', version: 2 }];
    entityManager.loadEntities({ data: { projects } });
    const error = vi.fn<() => void>();
    entityManager.retrieveEntity({ type: 'PROJECT', id: 'p1', force: true, success: () => undefined, error });
    // The board goes with version 3 while an answer with version 2 is on its way. That answer is
    // out of date as a whole, so its task must not come in either, which would then stand there
    // without a board.
    entityManager.applyServerMessage(update('PROJECT', 'p1', remove, 3));
    const body = { project: projects[0], tasks: [{ ...new Task({ _id: 't1', projectId: 'p1' }).attributes }] };
    api.answer({ status: 200, body });
    await vi.waitFor(() => expect(error).toHaveBeenCalled());
    expect(entityManager.getCollection('TASK')).toHaveLength(0);
  });

  it('asks again when others have moved items of a map while its answer is on the way', async () => {
    const { entityManager, api } = client;
    entityManager.retrieveEntity({ type: 'PAPER', id: 'm1', success: () => undefined });
    const paperItems = [{ paperItemId: 'i1', relative: { x: 5, y: 5 } }];
    // The branch is not here yet, so the move can not be carried out. It must still be remembered
    // that it came, because the answer under way may not contain it.
    const moved = fromService('SYNC_POSITIONS', { paperId: 'm1', paperItems, versions: { i1: 2 } });
    entityManager.applyServerMessage(moved);
    const answer = (sequenceNumber: number, version: number, x: number): void => {
      const item = { _id: 'i1', type: 'node', paperId: 'm1', version, relative: { x, y: x } };
      api.answer({ status: 200, body: { paper: { _id: 'm1', version: 1 }, paperItems: [item], sequenceNumber } });
    };
    // The answer was given one sequence number before the move and has the old place. It is
    // dropped and the map is asked for again, which is the one new entry in the list.
    answer(moved.sequenceNumber - 1, 1, 1);
    await vi.waitFor(() => expect(api.asked).toHaveLength(1));
    // This answer has the sequence number of the move itself, so it includes the move and is
    // taken.
    answer(moved.sequenceNumber, 2, 5);
    await vi.waitFor(() => expect(entityManager.getCollection('PAPER_ITEM').get('i1')?.get('relative')?.x).toBe(5));
  });

  it.each([true, false])(
    'asks again when a category goes out of sight while an answer with it is on the way (held: %s)',
    async (isHeld) => {
      const { entityManager, api } = client;
      // The version is the same as in the message below: going out of sight does not change the
      // group itself. Only the sequence numbers tell that the answer is the older of the two.
      const groups = [{ _id: 'g1', projectId: 'p1', version: 4 }];
      if (isHeld) entityManager.loadEntities({ data: { groups } });
      entityManager.retrieveEntity({ type: 'PROJECT', id: 'p1', success: () => undefined });
      const hidden = fromService('DELETE_ENTITY', { type: 'GROUP', id: 'g1', version: 4 });
      entityManager.applyServerMessage(hidden);
      const project = { _id: 'p1', name: 'Board', version: 1 };
      // The answer still has the group and lies just before the message that hid it. Taking it
      // would bring the group back, so the board is asked for once more, whether or not the group
      // was held before.
      api.answer({ status: 200, body: { project, groups, sequenceNumber: hidden.sequenceNumber - 1 } });
      await vi.waitFor(() => expect(api.asked).toHaveLength(1));
      api.answer({ status: 200, body: { project, groups: [], sequenceNumber: hidden.sequenceNumber } });
      await vi.waitFor(() => expect(entityManager.getCollection('PROJECT')).toHaveLength(1));
      expect(entityManager.getCollection('GROUP')).toHaveLength(0);
    },
  );

  // Has the same version as the task in the answers, while the archiving below is one version
  // further. The first can be recognised as newer by its sequence number, the second by either.
  const hide = () => fromService('DELETE_ENTITY', { type: 'TASK', id: 't1', version: 4 });
  const archive = () => update('TASK', 't1', new PatchBuilder().update('status', 'ARCHIVED').getPatches(), 5);
  // The messages are passed as functions, so that each gets its sequence number when its test runs
  // and not when the table is made.
  it.each([
    ['went out of sight', hide, false],
    ['went out of sight after a newer answer had brought it', hide, true],
    ['went to the archive', archive, false],
  ])('opens a board without the task that %s while the answer was on the way', async (_what, makeMessage, isHeld) => {
    const { entityManager, api } = client;
    const makeTask = (_id: string) => ({ ...new Task({ _id, projectId: 'p1' }).attributes, version: 4 });
    entityManager.retrieveEntity({ type: 'PROJECT', id: 'p1', success: () => undefined });
    const message = makeMessage();
    const { sequenceNumber: told } = message;
    // In this case a newer load has brought the task with the sequence number of the message. The
    // version does not help, so the message leads to a reload instead of being applied.
    if (isHeld) entityManager.loadEntities({ data: { tasks: [makeTask('t1')], sequenceNumber: told } });
    const outcome = entityManager.applyServerMessage(message);
    if (outcome.kind === 'reload') {
      const reloaded = entityManager.reloadEntity(outcome.type, outcome.id);
      // Takes the last request, which is the reload of the task. The request for the board was
      // made first and has to stay in the list, as it is answered further down.
      api.asked.pop()?.done({ status: 404 });
      await reloaded;
    }
    const answer = (sequenceNumber: number): void => {
      const tasks = ['t1', 't2'].map(makeTask);
      const reminders = ['t1', 't2'].map((taskId) => ({ _id: `of ${taskId}`, taskId, userId: 'u1' }));
      api.answer({ status: 200, body: { project: { _id: 'p1', version: 1 }, tasks, reminders, sequenceNumber } });
    };
    const idsOf = (kind: 'TASK' | 'REMINDER'): string[] => entityManager.getCollection(kind).models.map(({ id }) => id);
    // Older than the message, so the task it contains is out of date. The board opens with the
    // other task, and the reminder of the left-out task is not taken without it.
    answer(told - 1);
    await vi.waitFor(() => expect(idsOf('TASK')).toEqual(['t2']));
    expect(idsOf('REMINDER')).toEqual(['of t2']);

    // By then it is back.
    entityManager.retrieveEntity({ type: 'PROJECT', id: 'p1', force: true, success: () => undefined });
    // One number past the message, so this answer knows of the hiding and has the task all the
    // same. What was remembered about it must not keep it out any longer.
    answer(told + 1);
    await vi.waitFor(() => expect(idsOf('TASK')).toEqual(['t2', 't1']));
    expect(idsOf('REMINDER')).toEqual(['of t2', 'of t1']);
  });

  it('asks again when a board turns out to be gone while its answer is on the way', async () => {
    const { entityManager, api } = client;
    const error = vi.fn<() => void>();
    entityManager.retrieveEntity({ type: 'PROJECT', id: 'p1', success: () => undefined, error });
    // Takes the first request out of the list, so that the next answer goes to the reload and this
    // one can be answered afterwards.
    const [fetched] = api.asked.splice(0);
    const reloaded = entityManager.reloadEntity('PROJECT', 'p1');
    api.answer({ status: 404 });
    await reloaded;
    // An answer with the board arrives after the reload has found it gone. Which of the two is
    // right can not be told, so the service is asked again, and its 404 then settles it.
    fetched?.done({ status: 200, body: { project: { _id: 'p1', name: 'Board', version: 2 } } } as never);
    await vi.waitFor(() => expect(api.asked).toHaveLength(1));
    api.answer({ status: 404 });
    await vi.waitFor(() => expect(error).toHaveBeenCalled());
    expect(entityManager.getCollection('PROJECT')).toHaveLength(0);
  });

  it('replaces everything by a new load, and keeps on top what is not answered yet', async () => {
    const task = aTask();
    const { entityManager } = client;
    aTask({ _id: 't2' });
    const created = entityManager.addEntity({ entityType: 'TASK', attributes: { name: 'New' } });
    entityManager.updateEntity({ entity: task, patches: rename('Mine') });

    await entityManager.emptyEntityDatabases();
    // Replaces what is held instead of adding to it, so t2, which is missing here, goes. The
    // created task is missing too, but its creation is unanswered, so it stays.
    entityManager.updateEntities({ data: { tasks: [{ _id: 't1', name: 'Theirs', notes: 'Hi', version: 7 }] } });
    await entityManager.whenWritten();

    const names = entityManager.getCollection('TASK').models.map(({ id, attributes }) => [id, attributes.name]);
    expect(names).toEqual([
      ['t1', 'Mine'],
      [created.id, 'New'],
    ]);
    // The object from before the load is still the one in use. It has the notes and the version of
    // the load, with the own name on top.
    expect(task.attributes).toMatchObject({ notes: 'Hi', version: 7 });
    // The store gets the record as the service gave it. The own name and the created task are not
    // confirmed and therefore not among the stored tasks.
    expect(stored('TASK')).toMatchObject([{ _id: 't1', name: 'Theirs' }]);
  });

  it('brings an entity that a new load lacks back without the changes that were refused', () => {
    const task = aTask();
    const { entityManager } = client;
    entityManager.updateEntity({ entity: task, patches: rename('Mine') });
    // The load lacks the task while an edit of it is unanswered. The task leaves the collection,
    // but the object that the test holds must still be cleaned of the edit once that is refused.
    entityManager.updateEntities({ data: { tasks: [] } });
    finish(403);
    // Bringing the task back shows it with its former name. Had the refusal passed over the absent
    // task, the refused name would come back with it.
    const restoration = new PatchBuilder().update('deleted', false).getPatches();
    entityManager.updateEntity({ entity: task, patches: restoration });
    expect(task.attributes).toMatchObject({ name: 'Old', deleted: false });
  });

  it('shows a branch that a new load lacks where it stands by the time it comes back', () => {
    const { entityManager } = client;
    const branch = { _id: 'i1', type: 'node', paperId: 'm1' };
    entityManager.loadEntities({ data: { paperItems: [{ ...branch, version: 1, relative: { x: 1, y: 1 } }] } });
    const paperItems = [{ paperItemId: 'i1', relative: { x: 5, y: 5 } }];
    // The move is queued and shown before the load that lacks the branch. When the branch comes
    // back with version 2, it already stands at the new place, and the unanswered move must not
    // shift it elsewhere.
    entityManager.queueCustomMessage({ messageType: 'SYNC_POSITIONS', data: { paperId: 'm1', paperItems } });
    entityManager.updateEntities({ data: { paperItems: [] } });
    entityManager.loadEntities({ data: { paperItems: [{ ...branch, version: 2, relative: { x: 5, y: 5 } }] } });
    expect(entityManager.getCollection('PAPER_ITEM').get('i1')?.get('relative')).toEqual({ x: 5, y: 5 });
  });

  it('takes categories that two people have put into each other', () => {
    // Each group names the other as its parent. Code that follows the parents to the top would
    // never arrive there, so the load must not depend on finding one.
    const groups = [new Group({ _id: 'g1', parentId: 'g2' }), new Group({ _id: 'g2', parentId: 'g1' })];
    client.entityManager.loadEntities({ data: { groups: groups.map(({ attributes }) => ({ ...attributes })) } });
    expect(client.entityManager.getCollection('GROUP')).toHaveLength(2);
  });

  it('takes a new load without the records that are malformed', () => {
    const { entityManager } = client;
    // The first record has neither a type nor a board. It is left out, and the valid one beside it
    // is taken, so a single bad record does not spoil a whole load.
    const projectBoardItems = [{ _id: 'i1' }, { _id: 'i2', type: 'note', projectBoardId: 'b1' }];
    entityManager.updateEntities({ data: { projectBoardItems } });
    expect(entityManager.getCollection('PROJECT_BOARD_ITEM').models.map(({ id }) => id)).toEqual(['i2']);
  });

  it('changes nothing while nobody is signed in whose queue could send it', () => {
    const task = aTask();
    client.outbound.setUser(undefined);

    // The error has to come before the name is changed. Otherwise the screen would show an edit
    // that no queue holds and that nothing could ever confirm or take back.
    expect(() => client.entityManager.updateEntity({ entity: task, patches: rename('Mine') })).toThrow('user not set');
    expect(task.get('name')).toBe('Old');
  });
});
