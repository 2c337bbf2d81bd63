import { projectDefaults, type ProjectFields } from '../../shared/protocol/fields/project';
import type { Entity } from './entity';
import { ownerOf } from './sight';

/** What the task board of a map begins with, whoever makes it: the map's people, and closed to the public. */
export function linkedProjectFields(paper: Entity<'PAPER'>): Readonly<Record<string, unknown>> & ProjectFields {
  const { _id, name, members, archived } = paper;
  const ownerUserId = ownerOf(paper);
  return {
    ...projectDefaults(),
    parentBoardId: _id,
    name,
    members: [...members],
    archived,
    ...(ownerUserId && { ownerUserId }),
  };
}
