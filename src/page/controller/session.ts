import type { EntityManager } from '../sync/entity_manager';
import type { InboundMessageManager } from '../sync/inbound_message_manager';
import type { OutboundMessageManager } from '../sync/outbound_message_manager';
import type { PubnubClient } from '../sync/pubnub_client';
import type { Service } from '../sync/api/service';
import { Lifetime } from './lifetime';

/** All that belongs to one signed-in run, and ends with it. Knows no page: a simulation runs it, too. */
export class Session extends Lifetime {
  pubnubClient: PubnubClient | undefined;

  constructor(
    readonly service: Service,
    readonly entityManager: EntityManager<Service>,
    readonly outboundMessageManager: OutboundMessageManager,
    readonly inboundMessageManager: InboundMessageManager,
  ) {
    super();
  }

  /** Loads everything anew, once however often it is asked for. */
  reInit(): void {}

  /** The same after a quiet moment. */
  longDebouncedReInit(): void {}
}
