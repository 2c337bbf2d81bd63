import type { EntityKind } from '../../../shared/protocol/kinds';
import { readersOf } from '../sight';
import type { Work } from '../work';

/**
 * What has to be put right at the sender, who already shows a change that was refused or came out differently.
 * It goes out after the results of the messages.
 */
export class Corrections {
  readonly #entities = new Map<string, { kind: EntityKind; isGone: boolean }>();

  reload(kind: EntityKind, id: string): void {
    this.#entities.set(id, { kind, isGone: false });
  }

  remove(kind: EntityKind, id: string): void {
    this.#entities.set(id, { kind, isGone: true });
  }

  tell(work: Work): void {
    const to = [work.actor.userId];
    for (const [id, { kind, isGone }] of this.#entities) {
      const isReload = !isGone && this.#isTold(work, id);
      work.tell(to, isReload ? 'RELOAD_ENTITY' : 'DELETE_ENTITY', { type: kind, id });
    }
  }

  /** Who may read a public board but is told nothing of it, as after leaving it, would be left with what it is now. */
  #isTold(work: Work, id: string): boolean {
    const one = work.get(id);
    return !one || one.kind === 'USER' || readersOf(work, one).includes(work.actor.userId);
  }
}
