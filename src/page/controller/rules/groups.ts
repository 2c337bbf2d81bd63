import { handedDownArchive, handedDownStyle } from '../../../shared/derive/group';
import type { Patch } from '../../../shared/protocol/patch';
import type { Group } from '../../model/group';
import type { RuledRun } from './ruled_run';
import { archivePatches } from './archive_stamps';
import { changeLocally } from './local_change';

/** Each category that changes by it hands it on to those below it. */
function handDown(group: Group, patches: readonly Patch[], { entityManager }: RuledRun): void {
  for (const child of entityManager.getCollection('GROUP').filterByParentId(group.id)) {
    changeLocally(entityManager, child, patches);
  }
}

export const onChangeGroupStyle = (group: Group, run: RuledRun): void =>
  handDown(group, handedDownStyle(group.attributes), run);

export const onChangeGroupArchived = (group: Group, run: RuledRun): void =>
  handDown(group, archivePatches(group.attributes, group.previous('archivedAt'), run, handedDownArchive), run);
