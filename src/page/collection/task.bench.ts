/*
 * Measures how long a typical chain of task filters and orders takes, next to the same chain built
 * on Backbone. Both sides get the same generated records, build their collections once and return
 * a chain function that the timer runs repeatedly. The results must agree before anything is
 * timed. A second test times only the making and adding of tasks.
 */
import Backbone from 'backbone';
import { expect, test } from 'vitest';
import { medianMs, report } from '../../../tools/bench/figure';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { Group } from '../model/group';
import { Project } from '../model/project';
import { Task } from '../model/task';
import type { EntityStore } from './entities';
import { CollectionGroup } from './group';
import { CollectionProject } from './project';
import { CollectionTask } from './task';

const boardCount = 40;
/**
 * The generator assigns this user the tasks whose index does not divide by three, such as 1, 2 and
 * 4.
 */
const user = 'user-3';

/** Tasks as people have them: on some boards, in nested categories, a third of them for the asked user. */
const records = (count: number): Partial<EntityRecord<'TASK'>>[] =>
  Array.from({ length: count }, (_, index) => ({
    _id: crypto.randomUUID(),
    version: 4,
    createdAt: '2026-01-05T08:00:00.000Z',
    name: `Task ${index}`,
    status: index % 5 === 0 ? 'ARCHIVED' : index % 4 === 0 ? 'IN_PROGRESS' : 'NOT_STARTED',
    tags: index % 3 ? ['home'] : [],
    assigned: [{ userId: `user-${index % 3 ? 3 : 4}`, byUserId: 'user-1', addedAt: '2026-01-05T08:00:00.000Z' }],
    projectId: index % 10 ? `board-${index % boardCount}` : null,
    groupId: index % 10 ? `group-${index % (boardCount * 5)}` : null,
    projectListPosition: (index * 7919) % 1_000_003,
    dueAt: index % 2 ? { date: '2026-02-05T00:00:00.000Z', hasTime: false } : null,
  }));

/**
 * Every eighth board is archived, starting with the first.
 */
const boards = Array.from({ length: boardCount }, (_, index) => ({ _id: `board-${index}`, archived: index % 8 === 0 }));
/**
 * Categories form chains of five: group-4 lies in group-3, and so on up to group-0. As group-0 is
 * archived, 1 to 4 are closed through it, while group-9 ends its chain and closes only itself.
 */
const groups = Array.from({ length: boardCount * 5 }, (_, index) => ({
  _id: `group-${index}`,
  archived: index % 9 === 0,
  parentId: index % 5 ? `group-${index - 1}` : null,
}));

/**
 * Builds the collections outside the chain, so that their cost does not enter the time of
 * filtering.
 */
function ours(given: readonly Partial<EntityRecord<'TASK'>>[]) {
  const collections = {
    PROJECT: new CollectionProject(boards.map((board) => new Project(board))),
    GROUP: new CollectionGroup(groups.map((group) => new Group(group))),
  };
  // The chain asks for these two collections only.
  const store = {
    // The cast hides that everything else of an EntityStore is absent; a new step in the chain
    // that needs more of the store fails until it is added here.
    getCollection: (kind: keyof typeof collections) => collections[kind],
  } as unknown as EntityStore;
  const tasks = new CollectionTask();
  tasks.add(
    given.map((record) => new Task(record)),
    'load',
  );
  // A function, so that each timed run filters and orders anew. Ordering by id first gives tasks
  // with equal positions a fixed order, as the later order keeps equals in place.
  const chain = () =>
    tasks
      .filterByAssignedUserId(user)
      .filterByShowInListViewOrNotArchived(store)
      .filterByNotInArchivedGroup(store)
      .filterByNotInArchivedProject(store)
      .filterByProjectTypesOrNoProject(store, ['NORMAL', 'INBOX'])
      .filterByHasProjectListPositionOrNoProject('groupId')
      .orderById()
      .orderByProjectListPosition('groupId').models;
  return { chain };
}

/** The same chain as a general model library has it: each step is a new collection that hears its models until told not to. */
class YardstickModel extends Backbone.Model {}
// Backbone looks for id by default. Without this the models would have no id, and the lookups of
// boards and categories would find nothing.
YardstickModel.prototype.idAttribute = '_id';

class Yardstick extends Backbone.Collection<YardstickModel> {
  /**
   * A class field is set only after Backbone's constructor has run, so models passed to that
   * constructor must already be YardstickModel instances, as they are here.
   */
  override model = YardstickModel;

  private detached(models: YardstickModel[]): Yardstick {
    const result = new Yardstick(models);
    // A Backbone collection listens to each model it takes in. Unless that is undone, every step
    // of every run would leave another listener on the same models, and later runs would carry the
    // weight of earlier ones.
    for (const model of result.models) model.off('all', undefined, result);
    return result;
  }

  keep(test: (model: YardstickModel) => boolean): Yardstick {
    return this.detached(this.filter(test));
  }

  order(key: (model: YardstickModel) => unknown): Yardstick {
    return this.detached(this.sortBy(key));
  }
}

function theirs(given: readonly Partial<EntityRecord<'TASK'>>[]) {
  const allBoards = new Yardstick(boards.map((board) => new YardstickModel(board)));
  const allGroups = new Yardstick(groups.map((group) => new YardstickModel(group)));
  const tasks = new Yardstick(given.map((record) => new YardstickModel(record)));
  // Climbs the chain of parents until one is archived or there is none left. A parent that cannot
  // be found counts as not archived.
  const isArchived = (group: YardstickModel): boolean => {
    const parent = group.get('parentId') ? allGroups.get(group.get('parentId')) : undefined;
    return group.get('archived') || (parent !== undefined && isArchived(parent));
  };
  // An unknown category is not open, so its tasks drop out.
  const isOpenGroup = (id: string): boolean => {
    const group = allGroups.get(id);
    return group !== undefined && !isArchived(group);
  };
  const board = (task: YardstickModel) => allBoards.get(task.get('projectId'));
  // The steps stand in the same order as in ours and must be changed together with them. An
  // unknown board fails the comparison with false, so its tasks go, and boards without a type pass
  // as NORMAL.
  const chain = () =>
    tasks
      .keep((task) => task.get('assigned').some((entry: { userId: string }) => entry.userId === user))
      .keep((task) => task.get('status') !== 'ARCHIVED')
      .keep((task) => !task.get('groupId') || isOpenGroup(task.get('groupId')))
      .keep((task) => !task.get('projectId') || board(task)?.get('archived') === false)
      .keep((task) => !task.get('projectId') || ['NORMAL', 'INBOX'].includes(board(task)?.get('type') ?? 'NORMAL'))
      .keep((task) => !task.get('projectId') || typeof task.get('projectListPosition') === 'number')
      .order((task) => task.id)
      .order((task) => task.get('projectListPosition')).models;
  return { chain };
}

test.each([
  { count: 50_000, limit: 100, runs: 15 },
  { count: 5000, limit: 5, runs: 40 },
])('six filters and two orders over $count tasks', async ({ count, limit, runs }) => {
  const given = records(count);
  const mine = ours(given);
  const yardstick = theirs(given);
  const idsOf = (models: readonly { id: unknown }[]) => models.map(({ id }) => id);
  // Compares ids and their order; times are worth comparing only if both chains do the same work.
  expect(idsOf(mine.chain())).toEqual(idsOf(yardstick.chain()));
  // The slower side runs a third as often, rounded up: 5 times beside 15, and 14 beside 40.
  report({
    name: `six filters and two orders over ${count} tasks`,
    value: await medianMs(runs, mine.chain),
    unit: 'ms',
    limit,
    yardstick: { name: 'backbone', value: await medianMs(Math.ceil(runs / 3), yardstick.chain) },
    minRatio: 8,
  });
});

test('building and adding 50,000 tasks', async () => {
  const given = records(50_000);
  // The records are made beforehand, so the time covers making the models and adding them, but not
  // generating the data.
  const build = () => {
    const tasks = new CollectionTask();
    tasks.add(
      given.map((record) => new Task(record)),
      'load',
    );
    return tasks;
  };
  // One run ahead of the timing confirms that no task is lost on adding.
  expect(build()).toHaveLength(given.length);
  report({
    name: 'building and adding 50000 tasks',
    value: await medianMs(9, build),
    unit: 'ms',
    limit: 300,
  });
});
