import { forwardedChanges, isForwarded } from '../../shared/derive/forwarded_changes';
import type { EntityKind } from '../../shared/protocol/kinds';
import type { ClientMessageRecord } from '../../shared/protocol/message';
import { settle } from '../base/halvoran/settle';
import type { OwnChange } from './confirmed';
import type { EntityCore } from './entity_core';
import { type HeldEntities, markLoaded } from './held_entities';
import type { QueuedMessage } from './queued_message';

/** Shows what messages of this client change, beyond the edits that put their own changes on top. */
export class OwnMessages {
  constructor(
    private readonly core: EntityCore,
    private readonly entities: HeldEntities,
  ) {}

  /** After a restart, or a load that took everything anew. What followed from the edits was stored with them. */
  showAll(messages: readonly QueuedMessage[]): void {
    this.core.context.withinResult(() =>
      settle(() => {
        for (const message of messages) if (!this.core.records.knowsMessage(message._id)) this.#show(message);
      }),
    );
  }

  /** What a message about a whole map changes on its items. */
  showForwarded(message: ClientMessageRecord, isStored: boolean): void {
    if (!isForwarded(message) || !this.entities.hasCollection('PAPER_ITEM')) return;
    const items = this.entities.getCollection('PAPER_ITEM');
    const paperId =
      message.type === 'CASCADE_STYLES' ? items.get(message.data.paperItemId)?.get('paperId') : message.data.paperId;
    for (const { type, id, patches } of forwardedChanges(message, items.sourceOf(paperId))) {
      this.core.records.addOwn(type, id, { messageId: message._id, patches }, { isSilent: isStored });
    }
  }

  #show(message: QueuedMessage): void {
    const { _id: messageId } = message;
    if (message.type === 'CREATE_ENTITY') {
      const { type, attributes } = message.data;
      const id = String(attributes['_id']);
      const isOnlyHere = !this.core.records.confirmedOf(type, id);
      this.#showOwn(type, id, { messageId, created: attributes, patches: [] });
      // All that stands on such a board is here too. Of one that the service has, a load may have left the contents out.
      if (isOnlyHere) markLoaded(this.entities.getCollection(type)?.get(id));
    } else if (message.type === 'UPDATE_ENTITY') {
      this.#showOwn(message.data.type, message.data.id, { messageId, patches: message.data.patches });
    }
    this.showForwarded(message, true);
    for (const { type, id, ...change } of message.followUps ?? []) {
      this.#showOwn(type, id, { ...change, messageId, isFollowUp: true });
    }
  }

  #showOwn(kind: EntityKind, id: string, { created, ...change }: OwnChange): void {
    if (!this.entities.hasCollection(kind)) return;
    const whole = created && {
      ...this.entities.attributesToModel({ entityType: kind, attributes: created }).attributes,
    };
    const options = { isSilent: true, origin: 'load' } as const;
    this.core.records.addOwn(kind, id, { ...change, ...(whole && { created: whole }) }, options);
  }
}
