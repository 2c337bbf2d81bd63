import { expect, test, vi } from 'vitest';
import type { EntityKind } from '../../shared/protocol/kinds';
import { SqliteStorage } from '../storage/sqlite_storage';
import { set, startTestService, type TestClient } from '../test_service';

const count = 50;

test.for(['the branch above them', 'the branch that shows them all', 'the map', 'one task after another'])(
  'of a map with tasks of a public board, the branches are not read for each task that goes: %s',
  async (going) => {
    const service = await startTestService(new SqliteStorage(':memory:'));
    const { storage } = service.core;
    const [ann, bob] = [await service.signUp('ann'), await service.signUp('bob')];
    const [projectId, paperId] = [await ann.createBoard('Plan'), await bob.createMap('Map')];
    await ann.update('PROJECT', projectId, set('visibility', 'PUBLIC'));
    const tasks: string[] = [];
    for (let index = 0; index < count; index++) tasks.push(await ann.createTask({ projectId, name: 'Task' }));
    const links = tasks.map((entityId) => ({ entityId, entityType: 'TASK' }));
    const isOneBranch = going === 'the branch that shows them all' || going === 'the map';
    const top = await bob.createBranch({ paperId, linkedEntities: isOneBranch ? links : [] });
    for (const link of isOneBranch ? [] : links) {
      await bob.createBranch({ paperId, parentId: top, linkedEntities: [link] });
    }

    const lettersOf = (found: readonly { kind: string; text: string }[]): number =>
      found.reduce((sum, { kind, text }) => sum + (kind === 'PAPER_ITEM' ? text.length : 0), 0);
    const letters = lettersOf(storage.findEntities({ name: 'PAPER_ITEM.paperId', value: paperId }));
    const [many, one] = [vi.spyOn(storage, 'findEntities'), vi.spyOn(storage, 'readEntity')];
    const remove = (by: TestClient, type: EntityKind, id: string): Promise<number> =>
      by.sync(by.message('UPDATE_ENTITY', { type, id, patches: [set('deleted', true)] }));
    await bob.news();
    const single = going === 'one task after another' ? tasks.slice(0, count / 2) : [];
    for (const id of single) await remove(ann, 'TASK', id);
    if (!single.length) await (going === 'the map' ? remove(bob, 'PAPER', paperId) : remove(bob, 'PAPER_ITEM', top));
    const read = [...many.mock.results, ...one.mock.results].flatMap(({ value }) => value ?? []);
    expect(lettersOf(read as { kind: string; text: string }[]) / letters).toBeLessThan(5);

    const told = (await bob.news()).flatMap((news) => (news.type === 'DELETE_ENTITY' ? news.data.id : []));
    expect(told).toEqual(single.length ? single : [...tasks, projectId]);
    service.close();
  },
);
