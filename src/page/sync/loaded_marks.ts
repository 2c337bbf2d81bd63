import type { Discussion } from '../model/discussion';
import { runSafely } from './run_safely';
import type { DocStore, StoredValues } from './storage/doc_store';

type Store = Pick<typeof DocStore, 'get' | 'set'>;
type ListKey = 'loadedProjectIds' | 'loadedPaperIds' | 'loadedProjectBoardIds' | 'discussionIdsWithLoadedTasks';
type Key = ListKey | 'loadedDiscussionDates';

/** Which boards and chats are held in full, remembered across restarts. */
export class LoadedMarks {
  /** Marks share a stored value with others of their kind: each change starts from the result of the one before. */
  #last: Promise<void> = Promise.resolve();
  /** What was marked in this turn shares one write: a load of everything marks hundreds. */
  readonly #marked = new Map<ListKey, Set<string>>();

  constructor(
    private readonly store: Store,
    /** Once what is held now is on disk: a mark never stands there before it. */
    private readonly contentsWritten: () => Promise<void> = () => Promise.resolve(),
  ) {}

  set(key: ListKey, id: string, done?: () => void): void {
    const marked = this.#marked.get(key);
    if (marked) {
      marked.add(id);
      if (done) this.#change(key, () => undefined, done);
      return;
    }
    const added = new Set([id]);
    this.#marked.set(key, added);
    this.#follow(
      Promise.resolve().then(() => {
        this.#marked.delete(key);
        return this.contentsWritten();
      }),
    );
    const withAdded = (ids: readonly string[]): string[] | undefined => {
      const all = [...new Set([...ids, ...added])];
      return all.length > ids.length ? all : undefined;
    };
    this.#change(key, (ids) => withAdded(ids ?? []), done);
  }

  clear(key: ListKey, id: string): void {
    this.#marked.delete(key);
    this.#change(key, (ids) => (ids?.includes(id) ? ids.filter((other) => other !== id) : undefined));
  }

  /** The first date of a chat stays: it tells how far its messages reach back without a gap. */
  setDate(discussion: Discussion, date: string, done?: () => void): void {
    const { id } = discussion;
    this.#follow(this.contentsWritten());
    this.#change('loadedDiscussionDates', (dates) => (dates?.[id] ? undefined : { ...dates, [id]: date }), done);
  }

  clearDate(id: string): void {
    this.#change('loadedDiscussionDates', (dates) => {
      if (!dates?.[id]) return undefined;
      const { [id]: _gone, ...others } = dates;
      return others;
    });
  }

  async clearAll(): Promise<void> {
    const keys: readonly Key[] = [
      'loadedProjectIds',
      'loadedPaperIds',
      'loadedProjectBoardIds',
      'loadedDiscussionDates',
      'discussionIdsWithLoadedTasks',
    ];
    this.#marked.clear();
    for (const key of keys) this.#change(key, () => null);
    await this.#last;
  }

  /** Once what was marked until now is on disk. */
  written(): Promise<void> {
    return this.#last;
  }

  async idsOf(key: ListKey): Promise<string[]> {
    await this.#last;
    return (await this.store.get(key)) ?? [];
  }

  async chatIds(): Promise<string[]> {
    await this.#last;
    return Object.keys((await this.store.get('loadedDiscussionDates')) ?? {});
  }

  #follow(contents: Promise<void>): void {
    const before = this.#last;
    this.#last = (async (): Promise<void> => {
      await before;
      await contents;
    })();
  }

  #change<K extends Key>(
    key: K,
    changed: (held: StoredValues[K] | undefined) => StoredValues[K] | undefined,
    done?: () => void,
  ): void {
    const before = this.#last;
    this.#last = (async (): Promise<void> => {
      await before;
      try {
        const value = changed(await this.store.get(key));
        if (value !== undefined) await this.store.set(key, value);
      } catch (error) {
        // Without its mark a board is fetched once more.
        console.error('EM: unable to keep a loaded mark', key, error);
      }
      if (done) runSafely(done);
    })();
  }
}
