import { beforeEach, describe, expect, it, vi } from 'vitest';
import { updatePatch } from '../../../shared/derive/change';
import type { EntityKind } from '../../../shared/protocol/kinds';
import type { Patch } from '../../../shared/protocol/patch';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { AnyEntity, ModelOf } from '../../collection/entities';
import { makeEntity } from '../../collection/entity_classes';
import { MemoryBridge } from '../../sync/storage/memory_bridge';
import { startTestClient, type TestClient } from '../../sync/test_client';
import { Lifetime } from '../lifetime';
import { watchEntities } from './rules';

const me = 'u1';
const added = { addedBy: me, addedAt: '2026-01-01T00:00:00.000Z' };
const people = (...userIds: string[]) =>
  userIds.map((userId) => ({ _id: `m-${userId}`, userId, permissionGroup: 'DEFAULT', ...added }));
const assigned = (...userIds: string[]) => userIds.map((userId) => ({ userId, byUserId: 'u2', ...added }));
const followers = (...userIds: string[]) => userIds.map((userId) => ({ userId }));
const idsOf = (entries: readonly { userId?: string }[]): (string | undefined)[] => entries.map(({ userId }) => userId);

let client: TestClient;
let bridge: MemoryBridge;
let numbers: number;
let reInit: () => void;

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  numbers = 0;
  bridge = new MemoryBridge();
  client = await startTestClient(bridge, me);
  reInit = vi.fn();
  const { entityManager } = client;
  watchEntities(Object.assign(new Lifetime(), { entityManager, reInit }));
  entityManager.user = hold('USER', { _id: me, fullname: 'Ann' });
});

/** An entity that the service has told before. */
function hold<K extends EntityKind>(kind: K, attributes: Record<string, unknown>): ModelOf<K> {
  const record = { ...makeEntity(kind, attributes).attributes };
  const { plural } = client.entityManager.getEntityMappings().find(({ entityType }) => entityType === kind) ?? {};
  client.entityManager.loadEntities({ data: { [plural ?? '']: [record] } });
  return get(kind, record._id) as ModelOf<K>;
}

const get = <K extends EntityKind>(kind: K, id: string): ModelOf<K> | undefined =>
  client.entityManager.getCollection(kind).get(id) as ModelOf<K> | undefined;

const edit = (entity: AnyEntity, ...patches: Patch[]): void =>
  void client.entityManager.updateEntity({ entity, patches });

/** Somebody else's change, or what the service has made of one. */
function tell(entity: AnyEntity, ...patches: Patch[]): void {
  const type = entity.getEntityType() as EntityKind;
  const version = entity.attributes.version + 1;
  const data = { type, id: entity.id, patches, version };
  const message = { _id: `s${++numbers}`, timestamp: added.addedAt, sequenceNumber: numbers, userId: 'u2' };
  client.entityManager.applyServerMessage({ ...message, type: 'UPDATE_ENTITY', data });
}

const finish = (status: number): void =>
  client.entityManager.finishMessages(client.outbound.messageQueue.map(({ _id }) => ({ messageId: _id, status })));

const sentCount = (): number => client.outbound.messageQueue.length;

const held = (kind: EntityKind): string[] => client.entityManager.getCollection(kind).models.map(({ id }) => id);

describe('one update that changes the board, the assignees and the dates of a task', () => {
  it('is judged by each rule with the values from before it, and nothing is sent', () => {
    hold('PROJECT', { _id: 'p1', members: people(me, 'u2', 'u3') });
    hold('PROJECT', { _id: 'p2', members: people(me, 'u2'), autoUpdateDependantTaskDates: true });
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

    expect(idsOf(task.get('assigned'))).toEqual([me, 'u2']);
    expect(idsOf(task.get('followers'))).toEqual([me]);
    expect(get('DATE_REMINDER', 'r1')?.attributes).toMatchObject({
      remindBeforeType: 'DAYS',
      remindBeforeAtTime: '09:00',
    });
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
  const contents = (): string[][] => [held('PROJECT'), held('GROUP'), held('TASK')];
  const whole = [['p1'], ['g1'], ['t1']];

  it.each([
    ['by somebody else', (project: AnyEntity) => tell(project, updatePatch('members', people('u2')))],
    [
      'by their own edit, also once it is accepted',
      (project: AnyEntity) => {
        edit(project, ...new PatchBuilder().removeByObject('members', { userId: me }).patches);
        expect(contents()).toEqual([[], [], []]);
        finish(200);
      },
    ],
  ])('loses it with all that stands on it: %s', async (_how, leave) => {
    const project = fill(people(me, 'u2'));
    leave(project);
    expect(contents()).toEqual([[], [], []]);
    await client.entityManager.whenWritten();
    expect([...bridge.documents('PROJECT'), ...bridge.documents('TASK')]).toEqual([]);
  });

  it('has it back when leaving is refused', () => {
    const project = fill(people(me, 'u2'));
    edit(project, ...new PatchBuilder().removeByObject('members', { userId: me }).patches);
    finish(403);
    expect(contents()).toEqual(whole);
  });
});
