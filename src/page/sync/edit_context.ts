import { type Origin, withOrigin } from '../base/halvoran/settle';
import { PassedOver } from './passed_over';
import type { FollowUp } from './queued_message';

/** A message of this client, or a stand-in for one, that changes made only here can belong to. */
export interface Owner {
  readonly _id: string;
  followUps?: FollowUp[];
}

/** Which of the changes that rules make here, in answer to a change, are taken over. */
type Taken = 'all' | 'deletions' | 'none';

/**
 * Knows what a local change follows from. Rules run inside the change that they answer; models stamp what belongs to an edit right
 * after it, in the same turn of the page. What follows from an own edit goes with its result.
 */
export class EditContext {
  /** The number of the newest answer that entities were taken from. Until the messages have come that far, these are ahead. */
  aheadUntil = 0;
  readonly passedOver = new PassedOver();
  #inside: { readonly owner: Owner | undefined; readonly taken: Taken } | undefined;
  #latest: Owner | undefined;

  get owner(): Owner | undefined {
    return this.#inside ? this.#inside.owner : this.#latest;
  }

  takes(isDeletion: boolean): boolean {
    const taken = this.#inside?.taken ?? 'all';
    return taken === 'all' || (taken === 'deletions' && isDeletion);
  }

  /** What `run` changes locally follows from this edit. */
  withinEdit<T>(owner: Owner, run: () => T): T {
    try {
      return this.#within('own', { owner, taken: 'all' }, run);
    } finally {
      this.#latest = owner;
      queueMicrotask(() => {
        if (this.#latest === owner) this.#latest = undefined;
      });
    }
  }

  /**
   * What follows from a message of the service holds until the service's own message repeats it. That comes only when both see the
   * same: with own changes on top, rules find what the service does not know yet; an entity taken from a newer answer would not
   * hear the repetition any more. Then the message is taken like a load.
   */
  withinServerMessage<T>(sequenceNumber: number, hasOwnChanges: boolean, run: () => T): T {
    const isInStep = !hasOwnChanges && sequenceNumber > this.aheadUntil;
    return this.#within('live', { owner: undefined, taken: isInStep ? 'all' : 'deletions' }, run);
  }

  /**
   * A state that the service gives whole contains what follows from it; nothing would repeat what a rule makes of it here. Only
   * what must leave this client is left for the rules to say.
   */
  withinLoad<T>(run: () => T): T {
    return this.#within('load', { owner: undefined, taken: 'deletions' }, run);
  }

  /** With a refused edit goes all that followed from it: nothing new follows from its going. */
  withinResult<T>(run: () => T): T {
    return this.#within('live', { owner: undefined, taken: 'none' }, run);
  }

  #within<T>(origin: Origin, inside: { owner: Owner | undefined; taken: Taken }, run: () => T): T {
    const outer = this.#inside;
    this.#inside = inside;
    try {
      return withOrigin(origin, run);
    } finally {
      this.#inside = outer;
    }
  }
}
