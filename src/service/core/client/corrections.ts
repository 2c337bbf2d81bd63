import type { EntityKind } from '../../../shared/protocol/kinds';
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
      work.tell(to, isGone ? 'DELETE_ENTITY' : 'RELOAD_ENTITY', { type: kind, id });
    }
  }
}
