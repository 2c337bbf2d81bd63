import type { InitRequest } from '../../shared/protocol/routes';
import type { EntityStore } from '../collection/entities';
import type { API } from '../sync/api/api';
import type { Service } from '../sync/api/service';
import { addAllCollections } from '../sync/entity_kinds';
import { EntityManager, type RefusedEdit } from '../sync/entity_manager';
import { InboundMessageManager } from '../sync/inbound_message_manager';
import { OutboundMessageManager } from '../sync/outbound_message_manager';
import type { SyncApi } from '../sync/service_types';
import { DocStore } from '../sync/storage/doc_store';
import type { LocalStorage } from '../sync/storage/local_storage';
import { endUploads } from '../sync/upload/on_the_way';
import { Inbound } from './inbound';
import { Lifetime } from './lifetime';
import { Network } from './network';
import { Recovery } from './recovery';
import { watchEntities } from './rules/rules';

/** What a signed-in run tells and asks the window around it. */
export interface SessionWindow {
  updateSyncIndicator(isSyncing?: boolean): void;
  /** What a reload must bring in full, whether it is held already or not. */
  contentOnScreen(): InitRequest;
  /** Everything has been loaded anew, in one turn: what is on screen has followed by itself. */
  reloadEnded(): void;
  /** The service did not take these edits: what they did is gone from the screen. */
  editsRefused(edits: readonly RefusedEdit[], store: EntityStore): void;
  /** The service was put back to an earlier state. Answers whether the local stores have been copied to a safe place. */
  setAside(): Promise<boolean>;
  /** Changes that the service has not got may be lost; a damaged file was kept under this name. */
  unsentLost(keptFile: string | undefined): void;
  /** Some of what was stored here can't be read, and the service can't be asked for it at present. */
  recordsMissing(): void;
  /** The service takes no clients of this version any more. */
  clientTooOld(): void;
}

export interface SessionOptions {
  service: Service;
  storage: LocalStorage;
  window: SessionWindow;
}

const quietMomentMs = 10_000;

/** All that belongs to one signed-in run, and ends with it. Knows no page: a simulation runs it, too. */
export class Session extends Lifetime {
  readonly service: Service;
  readonly storage: LocalStorage;
  readonly window: SessionWindow;
  readonly outboundMessageManager: OutboundMessageManager;
  readonly inboundMessageManager: InboundMessageManager;
  readonly entityManager: EntityManager<Service>;
  readonly network: Network;
  readonly inbound: Inbound;
  readonly recovery: Recovery;
  /** While everything comes anew from the service. */
  isLoadingAll = false;
  /** While the window is closing. */
  isResting = false;
  #cancelReInit: (() => void) | undefined;

  constructor({ service, storage, window }: SessionOptions) {
    super();
    this.service = service;
    this.storage = storage;
    this.window = window;
    const { api } = service;
    this.outboundMessageManager = new OutboundMessageManager({ api: this.#watched(api) });
    // The number is known once the client has registered; until then nothing arrives.
    this.inboundMessageManager = new InboundMessageManager({ sequenceNumber: 0, api });
    this.entityManager = new EntityManager({
      service,
      storage,
      outboundMessageManager: this.outboundMessageManager,
    });
    addAllCollections(this.entityManager);
    this.network = new Network(this);
    this.inbound = new Inbound(this);
    this.recovery = new Recovery(this);
    this.entityManager.answeredUpTo = (sequenceNumber) => this.inbound.answeredUpTo(sequenceNumber);
    this.entityManager.onLoss = () => this.recovery.request({ reason: 'STORE_DAMAGED' });
    this.entityManager.onRefused = (edits) => window.editsRefused(edits, this.entityManager);
    this.own(() => {
      this.outboundMessageManager.destroy();
      this.inboundMessageManager.destroy();
      this.entityManager.undoManager.destroy();
      this.entityManager.endRetrievals();
      endUploads();
    });
    this.entityManager.getCollection('NOTIFICATION').on('change:undismissedNotificationCount', (count) => {
      // The next start from the local stores begins with it.
      if (!this.hasEnded) void DocStore.set('undismissedNotificationCount', count);
    });
    watchEntities(this);
  }

  /** The window is closing: nothing new is taken or sent. */
  rest(): void {
    this.isResting = true;
    this.inbound.hold();
    this.outboundMessageManager.stop();
  }

  goOn(): void {
    this.isResting = false;
    this.inbound.goOn();
    if (this.network.isOnline) this.outboundMessageManager.start();
  }

  /** Loads everything anew, once however often it is asked for. */
  reInit(): void {
    this.recovery.request({ reason: 'RELOAD' });
  }

  /** The same after a quiet moment. */
  longDebouncedReInit(): void {
    this.#cancelReInit?.();
    this.#cancelReInit = this.after(quietMomentMs, () => this.reInit());
  }

  /** The queue tries again by itself; that nothing answers is news for the whole program. */
  #watched(api: API): SyncApi {
    return {
      status: (done) => api.status(done),
      getMessages: (range, done) => api.getMessages(range, done),
      getEntity: (entity, done) => api.getEntity(entity, done),
      sync: (body, done) =>
        api.sync(body, (result) => {
          done(result);
          this.network.noteAnswer(result);
        }),
    };
  }
}
