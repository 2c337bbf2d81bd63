import type { EntityKind } from '../../shared/protocol/kinds';
import { Types } from '../../shared/protocol/kinds';
import { i18n } from '../../shared/i18n/current';
import { conf } from '../base/conf';
import type { AnyEntity, ModelOf } from '../collection/entities';
import { isBoardKind } from '../model/user_boards';
import { HeldEntities } from './held_entities';
import { Needs } from './needs';
import type { OutboundMessageManager } from './outbound_message_manager';
import { type AnsweredUpTo, type EntityAnswerResult, EntityRetrieval } from './retrieval';
import type { RequestHandle, SyncService } from './service_types';
import type { LocalStorage } from './storage/local_storage';
import type { LocalStore } from './storage/local_store';

export interface RetrieveEntityOptions<K extends EntityKind> {
  type: K;
  id: string;
  success: (entity: ModelOf<K>) => void;
  error?: (result: EntityAnswerResult) => void;
  /** Asks the service although the entity is held. */
  force?: boolean;
  skipDefaultErrorHandling?: boolean;
  persistToDbCallback?: () => void;
}

export interface EntityManagerOptions<S extends SyncService> {
  service: S;
  storage: LocalStorage;
  outboundMessageManager: OutboundMessageManager;
  storeOf?: (kind: EntityKind) => LocalStore;
}

/** The entities that are held, and the way to those that only the service has. */
export class ServedEntities<S extends SyncService> extends HeldEntities {
  static readonly Types = Types;

  protected readonly service: S;
  readonly #storage: LocalStorage;
  readonly #retrieval: EntityRetrieval;
  /** What screens show besides what is held. */
  readonly needs = new Needs(
    this,
    () => this.service.api,
    () => this.find('USER', this.core.outbound.user?.id ?? ''),
  );
  readonly #startedExportJobIds = new Set<string>();

  constructor({ service, storage, outboundMessageManager, storeOf }: EntityManagerOptions<S>) {
    super(outboundMessageManager, storeOf);
    this.service = service;
    this.#storage = storage;
    this.#retrieval = new EntityRetrieval(this.core, this.loading, () => service.api);
  }

  /** How people call the kinds of boards. */
  static get TypesLabel(): { PROJECT: string; PAPER: string; PROJECT_BOARD: string } {
    return {
      PROJECT: i18n.getSingular('Task Board'),
      PAPER: i18n.getSingular('Mind Map'),
      PROJECT_BOARD: i18n.getSingular('Whiteboard'),
    };
  }

  /** Answers nothing when the entity was held, and else a handle that ends the request. */
  retrieveEntity<K extends EntityKind>(options: RetrieveEntityOptions<K>): RequestHandle | null {
    const { type, id, success, error, force = false, ...others } = options;
    if (!type) throw new Error('type is required');
    if (!id) throw new Error('id is required');
    if (!success) throw new Error('success is required');
    const held = force ? undefined : this.find(type, id);
    if (held && !isDirty(held)) {
      success(held);
      return null;
    }
    return this.#retrieval.fetch({
      ...others,
      type,
      id,
      error,
      success: () => {
        const entity = this.find(type, id);
        if (!entity) {
          // Deleted here, and the service does not know yet.
          error?.({ status: 404 });
          return;
        }
        success(entity);
      },
    });
  }

  /** Takes the service's present state in place of what is held. Answers false when the service could not be asked. */
  async reloadEntity(type: EntityKind, id: string): Promise<boolean> {
    const hasAnswered = await this.#retrieval.reload(type, id);
    if (hasAnswered && isBoardKind(type)) {
      const board = this.find(type, id);
      if (board) this.setBoardLoaded(type, board, conf.supportOffline);
    }
    return hasAnswered;
  }

  protected removeContents(type: EntityKind, id: string): void {
    this.#retrieval.removeContents(type, id);
  }

  protected removeBesideTask(id: string): void {
    this.#retrieval.removeBesideTask(id);
  }

  protected removeHomeless(type: EntityKind, id: string): void {
    this.#retrieval.removeHomeless(type, id);
  }

  /** Takes nothing more from the service; what is held here stays. */
  endRetrievals(): void {
    this.#retrieval.end();
    this.needs.end();
  }

  /** Says which own messages an answer of the service contains; the controller reads their results. */
  set answeredUpTo(answeredUpTo: AnsweredUpTo) {
    this.#retrieval.answeredUpTo = answeredUpTo;
  }

  markExportJobAsStartedLocally(exportJobId: string): void {
    this.#startedExportJobIds.add(exportJobId);
  }

  wasExportJobStartedLocally(exportJobId: string): boolean {
    return this.#startedExportJobIds.has(exportJobId);
  }

  getAPI(): S['api'] {
    return this.service.api;
  }

  getGoogle(): S['google'] {
    return this.service.google;
  }

  getAuth(): S['auth'] {
    return this.service.auth;
  }

  getEvernote(): S['evernote'] {
    return this.service.evernote;
  }

  getStorage(): LocalStorage {
    return this.#storage;
  }

  getOutboundMessageManager(): OutboundMessageManager {
    return this.core.outbound;
  }
}

const isDirty = ({ attributes }: AnyEntity): boolean => 'dirty' in attributes && attributes.dirty === true;
