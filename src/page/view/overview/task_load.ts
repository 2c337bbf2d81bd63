import { html, nothing } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { EntityAnswer } from '../../../shared/protocol/routes';
import { Events } from '../../base/halvoran/events';
import type { View } from '../../base/halvoran/view';
import { anybody, nobody } from '../../model/task_reader';
import type { Done, RequestHandle } from '../../sync/service_types';
import type { ShellEntityManager } from '../app/contracts';
import { drawLoadFailure, drawRetry, drawSpinner } from '../common/states';

/** How a request names whose tasks it wants: the two words are no user ids. */
export function askingFor<K extends 'userId' | 'assignedUserId'>(person: string, key: K) {
  if (person === anybody) return { assignedAnybody: true };
  return person === nobody ? { assignedNobody: true } : { [key]: person };
}

export interface TaskLoadOptions {
  entityManager: ShellEntityManager;
  /** For the log: "assigned", "someday". */
  what: string;
  /** One's own tasks are on this computer: they show without waiting, also offline. */
  isOwn: boolean;
  ask: (done: Done<EntityAnswer>) => RequestHandle;
}

/** Fetches the tasks that its host shows. The host is drawn at each change of state; a failed load is repeated once back online. */
export class TaskLoad {
  #state: 'loading' | 'loaded' | 'offline' | 'failed' = 'loaded';
  #request: RequestHandle | undefined;

  constructor(
    private readonly host: Pick<View, 'own' | 'listenTo' | 'requestRender' | 'isRemoved'>,
    private readonly options: TaskLoadOptions,
  ) {
    host.own(() => this.#request?.abort());
    host.listenTo(Events, 'app:reloaded', () => this.start());
    host.listenTo(Events, 'app:network', (state) => state === 'online' && this.#hasFailed && this.start());
  }

  get hasTasks(): boolean {
    return this.options.isOwn || this.#state === 'loaded';
  }

  get #hasFailed(): boolean {
    return this.#state === 'offline' || this.#state === 'failed';
  }

  start(): void {
    const { entityManager, what, ask } = this.options;
    this.#request?.abort();
    this.#state = 'loading';
    this.host.requestRender();
    this.#request = ask(({ status, body, aborted }) => {
      if (aborted || this.host.isRemoved) return;
      this.host.requestRender();
      if (status === 200 && body) {
        this.#state = 'loaded';
        return entityManager.loadEntities({ data: body });
      }
      this.#state = status ? 'failed' : 'offline';
      if (status) console.error(`API Error: unable to load ${what} tasks`, status);
    });
  }

  /** The spinner or the failure, in the place of the tasks; above one's own only what went wrong. */
  drawState(): unknown {
    const { isOwn } = this.options;
    if (isOwn) {
      if (this.#state !== 'failed') return nothing;
      return html`<div class="banner warning load-failed" role="alert">
        ${i18n.getSingular('The latest tasks could not be loaded.')} ${drawRetry(() => this.start(), 'btn small')}
      </div>`;
    }
    if (this.#state === 'loading') {
      return html`<div class="empty task-load" role="status">${drawSpinner()}</div>`;
    }
    if (!this.#hasFailed) return nothing;
    const text =
      this.#state === 'offline'
        ? i18n.getSingular("You are offline. Other people's tasks show once you are back online.")
        : i18n.getSingular('The tasks could not be loaded.');
    return drawLoadFailure(text, () => this.start(), 'task-load load-failed');
  }
}
