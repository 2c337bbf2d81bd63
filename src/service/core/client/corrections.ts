import type { EntityKind } from '../../../shared/protocol/kinds';
import { hasAddress } from '../../../shared/protocol/routes';
import type { Held } from '../entity';
import { forgoHolder } from '../rules/trees';
import { readersByMap, readersOf } from '../sight';
import type { Work } from '../work';

/**
 * What has to be put right at the sender, who already shows a change that was refused or came out differently.
 * It goes out after the results of the messages.
 */
export class Corrections {
  readonly #entities = new Map<string, { kind: EntityKind; isGone: boolean }>();
  readonly #refused = new Map<string, { kind: EntityKind; parentId: unknown }>();

  reload(kind: EntityKind, id: string): void {
    this.#entities.set(id, { kind, isGone: false });
  }

  /** It was not made. Others may hang on it already, or will. */
  remove(kind: EntityKind, id: string, parentId: unknown): void {
    this.#entities.set(id, { kind, isGone: true });
    this.#refused.set(id, { kind, parentId });
  }

  tell(work: Work): void {
    const to = [work.actor.userId];
    for (const [id, { kind, parentId }] of this.#refused) forgoHolder(work, kind, id, parentId);
    for (const [id, { kind, isGone }] of this.#entities) {
      const one = work.get(id);
      // Under another kind than its own nothing is there: the sender may know the id of anything.
      const isThere = one?.kind === kind && !one.entity.deleted;
      const isByMap = isThere && readersByMap(work, one).includes(work.actor.userId);
      if (isByMap && !isGone) work.reloadByMap(one, to);
      else if (isGone || (isThere && !isToldOf(work, one))) work.tell(to, 'DELETE_ENTITY', { type: kind, id });
      else if (hasAddress(kind)) work.tell(to, 'RELOAD_ENTITY', { type: kind, id });
      // What clients have no address for goes to them whole.
      else if (isThere) work.show(one, to);
      else work.tell(to, 'DELETE_ENTITY', { type: kind, id });
    }
  }
}

/** Who may read a public board but is told nothing of it, as after leaving it, would be left with what it is now. */
const isToldOf = (work: Work, one: Held): boolean =>
  one.kind === 'USER' || readersOf(work, one).includes(work.actor.userId);
