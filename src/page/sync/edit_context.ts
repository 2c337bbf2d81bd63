import type { FollowUp } from './queued_message';

/** A message of this client, or a stand-in for one, that changes made only here can belong to. */
export interface Owner {
  readonly _id: string;
  followUps?: FollowUp[];
}

/**
 * Knows which own edit a local change follows from. Rules run inside the change that they answer; models stamp what belongs to an
 * edit right after it, in the same turn of the page. What follows from an edit goes with its result.
 */
export class EditContext {
  #inside: { readonly owner: Owner | undefined } | undefined;
  #latest: Owner | undefined;

  get owner(): Owner | undefined {
    return this.#inside ? this.#inside.owner : this.#latest;
  }

  /** What `run` changes locally follows from this edit. */
  withinEdit<T>(owner: Owner, run: () => T): T {
    try {
      return this.#within(owner, run);
    } finally {
      this.#latest = owner;
      queueMicrotask(() => {
        if (this.#latest === owner) this.#latest = undefined;
      });
    }
  }

  /** What `run` changes locally follows from what the service told. */
  withinServerChange<T>(run: () => T): T {
    return this.#within(undefined, run);
  }

  #within<T>(owner: Owner | undefined, run: () => T): T {
    const outer = this.#inside;
    this.#inside = { owner };
    try {
      return run();
    } finally {
      this.#inside = outer;
    }
  }
}
