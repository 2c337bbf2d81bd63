/*
 * Fills the empty service with the people and boards that a run starts from, and returns the user
 * ids by name. Sign-ups come first, since everything after them refers to those ids. All the rest
 * is made in a single change by Ann, in which parents come before children because each child
 * carries the id of its parent.
 */
import type { SimulatedService } from './service';
import { acquaint } from '../../src/service/core/people';
import { projectDefaults } from '../../src/shared/protocol/fields/project';
import { groupDefaults } from '../../src/shared/protocol/fields/group';
import { taskDefaults } from '../../src/shared/protocol/fields/task';

/**
 * Two people who know each other, with a board of each kind that both work on, and one where Bob sees only his tasks. Cleo knows only
 * Bob, from a board of theirs.
 */
export function fillWorld(service: SimulatedService): Record<'ann' | 'bob' | 'cleo', string> {
  const [ann, bob, cleo] = [service.signUp('ann'), service.signUp('bob'), service.signUp('cleo')];
  service.core.change({ userId: ann }, (work) => {
    acquaint(work, ann, [bob]);
    const { now } = work.actor;
    const member = (userId: string, permissionGroup: 'ADMIN' | 'DEFAULT' | 'ASSIGNED_TASKS') => ({
      _id: work.environment.newId(),
      userId,
      permissionGroup,
      addedBy: ann,
      addedAt: now,
    });
    const common = { createdBy: ann, ownerUserId: ann };
    const members = [member(ann, 'ADMIN'), member(bob, 'DEFAULT')];
    const limited = [member(ann, 'ADMIN'), member(bob, 'ASSIGNED_TASKS')];
    const others = [member(bob, 'ADMIN'), member(cleo, 'DEFAULT')];
    // The first member in each list is the admin and becomes maker and owner, so the third board
    // belongs to Bob although Ann's change creates it.
    const projects = [members, limited, others].map((people) => {
      const maker = people[0]?.userId ?? ann;
      const made = { createdBy: maker, ownerUserId: maker };
      return work.create('PROJECT', { ...projectDefaults(), name: 'Board', members: people, ...made });
    });
    // Every task is assigned to Bob, so on the board where he has `ASSIGNED_TASKS` there is
    // something for him to see.
    const assigned = [{ userId: bob, byUserId: ann, addedAt: now }];
    for (const { _id: projectId } of projects) {
      const group = work.create('GROUP', { ...groupDefaults(), name: 'Category', projectId, createdBy: ann });
      for (const name of ['First', 'Second']) {
        work.create('TASK', { ...taskDefaults(), name, projectId, groupId: group._id, createdBy: ann, assigned });
      }
    }
    const board = { members, ...common, archived: false, archivedAt: null, archivedBy: null, visibility: 'PRIVATE' };
    const paper = work.createWhole('PAPER', record({ ...board, name: 'Map', type: 'NORMAL', publicPermissions: {} }));
    const items: string[] = [];
    // Each entry is the place of the parent in `items`: Idea 0 is the root, Ideas 1 and 2 hang
    // below it, and Idea 3 hangs below Idea 1. A parent must therefore come earlier in the list.
    for (const parent of [undefined, 0, 0, 1]) {
      const parentId = parent === undefined ? null : (items[parent] ?? null);
      const type = parentId ? 'node' : 'mainidea';
      const item = { paperId: paper._id, parentId, type, text: `Idea ${items.length}`, importance: 1, createdBy: ann };
      items.push(work.createWhole('PAPER_ITEM', record(item))._id);
    }
    const whiteboard = work.createWhole('PROJECT_BOARD', record({ ...board, name: 'Whiteboard', type: 'NORMAL' }));
    const note = {
      projectBoardId: whiteboard._id,
      type: 'section',
      parentId: null,
      position: { x: 0, y: 0 },
      createdBy: ann,
    };
    work.createWhole('PROJECT_BOARD_ITEM', record(note));

    // Adds the fields common to whole records, which `createWhole` is given complete. What is
    // passed in comes last and wins over them.
    function record(given: Record<string, unknown>): Record<string, unknown> {
      const _id = work.environment.newId();
      return { _id, version: 1, createdAt: now, deleted: false, deletedBy: null, deletedAt: null, ...given };
    }
  });
  return { ann, bob, cleo };
}
