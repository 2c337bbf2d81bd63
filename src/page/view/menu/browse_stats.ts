import type { ProjectStats } from '../../../shared/protocol/routes';
import type { View } from '../../base/halvoran/view';
import type { RequestHandle } from '../../sync/service_types';
import type { ShellEntityManager } from '../app/contracts';

export interface RowStats {
  /** Of the last answer; they stay when a later request fails. */
  counts: Partial<ProjectStats>;
  hasFailed: boolean;
}

const quietMs = 300;

/** Asks the service to count the tasks of the boards whose rows are in sight, one board at a time. */
export class BrowseStats {
  readonly #known = new Map<string, RowStats>();
  /** Asked for, and unchanged since. */
  readonly #fresh = new Set<string>();
  readonly #inSight = new Set<string>();
  readonly #timers = new Map<string, () => void>();
  readonly #observer = new IntersectionObserver((entries) => this.#onSight(entries));
  #request: RequestHandle | undefined;

  constructor(
    private readonly view: Pick<View, 'own' | 'listenTo' | 'after' | 'isRemoved'>,
    private readonly entityManager: ShellEntityManager,
    private readonly onAnswer: (projectId: string) => void,
  ) {
    view.own(() => {
      this.#observer.disconnect();
      this.#request?.abort();
    });
    view.listenTo(entityManager.getCollection('TASK'), 'settled', ({ added, changed, removed }) => {
      for (const id of new Set([...added, ...changed, ...removed].map((task) => task.get('projectId'))))
        if (id) this.#refresh(id);
    });
  }

  of(projectId: string): RowStats | undefined {
    return this.#known.get(projectId);
  }

  /** The rows that there are now. */
  watch(rows: Iterable<Element>): void {
    this.#observer.disconnect();
    this.#inSight.clear();
    for (const row of rows) this.#observer.observe(row);
  }

  #onSight(entries: readonly IntersectionObserverEntry[]): void {
    for (const { target, isIntersecting } of entries) {
      const id = target.getAttribute('data-id') ?? '';
      if (isIntersecting) this.#inSight.add(id);
      else this.#inSight.delete(id);
    }
    this.#askNext();
  }

  #refresh(projectId: string): void {
    this.#timers.get(projectId)?.();
    const drop = this.view.after(quietMs, () => {
      this.#fresh.delete(projectId);
      this.#askNext();
    });
    this.#timers.set(projectId, drop);
  }

  #askNext(): void {
    const id = [...this.#inSight].find((each) => !this.#fresh.has(each));
    if (this.#request || id === undefined) return;
    this.#fresh.add(id);
    // A board that the service doesn't know yet is no reason for an alert.
    this.#request = this.entityManager.getAPI().call('getProjectStats', {
      params: { id },
      skipDefaultErrorHandling: true,
      done: ({ status, body }) => {
        if (this.view.isRemoved) return;
        const counts = status === 200 ? body?.stats : undefined;
        this.#known.set(id, { counts: counts ?? this.of(id)?.counts ?? {}, hasFailed: !counts });
        this.#request = undefined;
        this.onAnswer(id);
        this.#askNext();
      },
    });
  }
}
