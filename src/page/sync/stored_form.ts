import { isEqual } from '../../shared/json';
import { taskDefaults } from '../../shared/protocol/fields/task';
import type { EntityKind } from '../../shared/protocol/kinds';
import type { Attributes } from '../../shared/protocol/patch';
import { conf } from '../base/conf';

/**
 * Grows when what the disk holds of the service's records may be wrong, but can still be shown until it has come anew. The places of
 * branches were, before 2; before 3 nobody was told of tasks that they only see on maps; before 4 members might end "Brainstorm Solo".
 */
const edition = 4;

/** What was stored under another one is fetched anew, once. */
export const storedVersion = (): string => `${conf.source.version} (${edition})`;
/** The program's part of it, which was stored alone at first. */
export const withoutEdition = (version: string | undefined): string | undefined => version?.split(' (')[0];

const empties = [null, '', 0, false, [], {}];
/** Only what is empty: another default may change with the program, and must not change what was stored. */
const emptyTask: Attributes = Object.fromEntries(
  Object.entries({ ...taskDefaults(), deleted: false, deletedBy: null, deletedAt: null }).filter(([, value]) =>
    empties.some((empty) => isEqual(empty, value)),
  ),
);

/**
 * A record as it goes to disk. Every start reads all tasks, and half of a usual one is empty fields: those are left out, and its
 * model has them from its defaults. So nothing but a model may read what is stored.
 */
export function storedForm(kind: EntityKind, record: Attributes | undefined): Attributes | undefined {
  if (kind !== 'TASK' || !record) return record;
  return Object.fromEntries(Object.entries(record).filter(([name, value]) => !isEqual(emptyTask[name], value)));
}
