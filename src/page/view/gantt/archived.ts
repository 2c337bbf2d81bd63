import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import type { View } from '../../base/halvoran/view';
import { serverNow } from '../../base/server_time/server_time';
import type { RequestHandle } from '../../sync/service_types';
import type { ShellEntityManager } from '../app/contracts';

const pageSize = 100;

/** Fetches all archived tasks of a board, page by page. They show once all are there. */
export class ArchivedTasks {
  state: 'unasked' | 'loading' | 'loaded' = 'unasked';
  #request: RequestHandle | undefined;
  /** The board that they were asked for. */
  #projectId: string | undefined;

  constructor(
    host: Pick<View, 'own' | 'listenTo'>,
    private readonly entityManager: ShellEntityManager,
    private readonly onChange: () => void,
  ) {
    host.own(() => this.#request?.abort());
    host.listenTo(Events, 'app:reloaded', () => this.#projectId && this.#loadAnew(this.#projectId));
  }

  load(projectId: string): void {
    if (this.state === 'unasked') this.#loadAnew(projectId);
  }

  #loadAnew(projectId: string): void {
    this.#projectId = projectId;
    this.#request?.abort();
    this.#enter('loading');
    this.#loadPage(projectId, serverNow());
  }

  #loadPage(projectId: string, lt: string): void {
    const { entityManager } = this;
    this.#request = entityManager
      .getAPI()
      .getArchivedTasks({ projectId, lt, limit: pageSize }, ({ status, body, aborted }) => {
        if (aborted) return;
        if (status !== 200 || !body) {
          this.#enter('unasked');
          if (!status) return Alert.warn(i18n.getSingular('Unable to load tasks while offline.'));
          console.error('API Error: unable to load tasks', status);
          return Alert.warn(i18n.getSingular('There was a problem loading tasks.'));
        }
        entityManager.loadEntities({ data: body });
        const oldest = body.tasks?.at(-1)?.archivedAt;
        if (body.more && oldest) return this.#loadPage(projectId, oldest);
        this.#enter('loaded');
        Events.trigger('gantt:loadedAllArchivedTasks');
      });
  }

  #enter(state: ArchivedTasks['state']): void {
    this.state = state;
    this.onChange();
  }
}
