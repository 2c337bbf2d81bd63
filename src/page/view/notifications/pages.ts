import type { Notification } from '../../model/notification';
import type { RequestHandle } from '../../sync/service_types';
import type { ShellEntityManager } from '../app/contracts';

/** Fetches the older notifications of one list, page after page. */
export class NotificationPages {
  state: 'idle' | 'loading' | 'failed' | 'done' = 'idle';
  #request: RequestHandle | undefined;

  constructor(
    private readonly entityManager: ShellEntityManager,
    private readonly dismissed: boolean,
    /** All from this time on are held here. It doesn't move when they leave the list. */
    private heldFrom: string | null,
    /** Told of a page before it is loaded, and with none of any other change of the state. */
    private readonly onChange: (ids: string[]) => void,
  ) {}

  /** Whether nothing that is newer can be missing here. */
  reaches(notification: Notification | undefined): boolean {
    return notification !== undefined && this.heldFrom !== null && notification.get('timestamp') >= this.heldFrom;
  }

  load(): void {
    if (this.state === 'loading' || this.state === 'done') return;
    const { entityManager, dismissed, heldFrom: lt } = this;
    this.state = 'loading';
    this.onChange([]);
    this.#request = entityManager.getAPI().getNotifications({ dismissed, lt }, ({ status, body }) => {
      if (this.state !== 'loading') return;
      if (status !== 200 || !body) {
        this.state = 'failed';
        return this.onChange([]);
      }
      const records = body.notifications ?? [];
      const [oldest = lt] = records.flatMap(({ timestamp }) => timestamp ?? []).toSorted();
      // A page without anything older would be asked for again and again.
      this.state = body.more && oldest !== null && (lt === null || oldest < lt) ? 'idle' : 'done';
      this.heldFrom = oldest;
      this.onChange(records.map(({ _id }) => _id));
      entityManager.loadEntities({ data: body });
    });
  }

  /** No more pages are wanted. */
  end(): void {
    this.state = 'done';
    this.#request?.abort();
  }
}
