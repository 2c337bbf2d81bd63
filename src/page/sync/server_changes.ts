import { updatePatches } from '../../shared/derive/change';
import { deletion, isDeletion } from '../../shared/derive/deletion';
import { isForwarded } from '../../shared/derive/forwarded_changes';
import { handedDown, placePatches } from '../../shared/derive/paper_item';
import type { EntityKind } from '../../shared/protocol/kinds';
import type { BranchLayout, BranchPosition, ForwardedType, ServerMessageRecord } from '../../shared/protocol/message';
import type { Attributes, Patch } from '../../shared/protocol/patch';
import { hasAddress } from '../../shared/protocol/routes';
import { settle } from '../base/halvoran/settle';
import { isOfOthers, standsWithoutTask } from './board_followers';
import { standingOf } from './confirmed';
import type { EntityCore } from './entity_core';
import { hasContents } from './retrieval';
import type { UndoRecorder } from './service_types';

/** What became of a message of the service, and what must be done before the next one may be taken. */
export type Outcome =
  | { kind: 'applied' | 'ignored' }
  /** The entity is not held: fetch it, then apply the message again. */
  | { kind: 'missing'; type: EntityKind; id: string }
  /** The service asks to take its present state of the entity. */
  | { kind: 'reload'; type: EntityKind; id: string }
  /** Messages in between were lost: only loading everything anew helps. */
  | { kind: 'gap'; type: EntityKind; id: string };

type Update = Extract<ServerMessageRecord, { type: 'UPDATE_ENTITY' }>;
type Forwarded = Extract<ServerMessageRecord, { type: ForwardedType }>;
type Place = BranchPosition | BranchLayout;

const applied: Outcome = { kind: 'applied' };
const ignored: Outcome = { kind: 'ignored' };

/** Takes what the service tells into the confirmed records. Own echoes count like anybody's changes. */
export class ServerChanges {
  constructor(
    private readonly core: EntityCore,
    private readonly options: {
      hasKind: (kind: EntityKind) => boolean;
      clientId: () => string;
      userId: () => string | undefined;
      undo: () => UndoRecorder;
    },
  ) {}

  /** Throws for a malformed message, and then has changed nothing. Results are for `finishMessages`. */
  apply(message: Exclude<ServerMessageRecord, { type: 'SYNC_RESULTS' }>): Outcome {
    if (!isForwarded(message) && !this.options.hasKind(message.data.type)) return ignored;
    const { context, records } = this.core;
    return context.withinServerMessage(message.sequenceNumber, records.hasOwnChanges, () =>
      settle(() => this.#apply(message)),
    );
  }

  #apply(message: Exclude<ServerMessageRecord, { type: 'SYNC_RESULTS' }>): Outcome {
    const { records, databases, context } = this.core;
    switch (message.type) {
      case 'CREATE_ENTITY': {
        const { type, attributes } = message.data;
        if (type === 'TASK' && isOfOthers(records, this.options.userId() ?? '', attributes)) return ignored;
        if (standsWithoutTask(records, type, attributes)) return ignored;
        const taken = records.addConfirmed(type, [attributes], { origin: 'live' });
        databases.write(type, taken);
        return taken.length ? applied : ignored;
      }
      case 'UPDATE_ENTITY':
        return this.#update(message);
      case 'DELETE_ENTITY': {
        const { type, id, version } = message.data;
        const held = records.storedRecord(type, id);
        // Out of sight it went as it is: it may have been in sight again when a newer answer brought it.
        const isNewer = held !== undefined && (version === undefined || Number(held['version']) >= version);
        // An answer from before would bring it back as it was.
        if (isNewer || !held) context.passedOver.note(type, id, message.sequenceNumber);
        if (isNewer && message.sequenceNumber <= context.aheadUntil && hasAddress(type))
          return { kind: 'reload', type, id };
        this.#tellUndo(message, id, version);
        if (!records.confirmedOf(type, id)) return this.#afterUnknown(type, id, version);
        records.changeConfirmed(type, id, deletion, { version, origin: 'live' });
        databases.write(type, [id]);
        return applied;
      }
      case 'RELOAD_ENTITY':
        // It comes with what this client has just opened.
        if (message.clientId === this.options.clientId()) return ignored;
        return { kind: 'reload', type: message.data.type, id: message.data.id };
      case 'SYNC_POSITIONS':
      case 'UPDATE_LAYOUT':
      case 'UPDATE_IMPORTANCE':
      case 'CASCADE_STYLES':
        return this.#applyForwarded(message);
    }
  }

  #update(message: Update): Outcome {
    const { type, id, patches, version } = message.data;
    const { records, databases, context } = this.core;
    const isGone = isDeletion(patches);
    if (isGone) this.#tellUndo(message, id, version);
    const confirmed = records.confirmedOf(type, id);
    if (!confirmed && isGone) return this.#afterUnknown(type, id, version);
    if (!confirmed && isArchiving(patches)) {
      context.passedOver.note(type, id, message.sequenceNumber);
      return ignored;
    }
    // Of each such entity its person is told from the first: one that is not here is deleted in a later message.
    if (!confirmed) return hasAddress(type) ? { kind: 'missing', type, id } : ignored;
    const standing = standingOf(confirmed, version);
    if (standing === 'older') return ignored;
    // Nothing more is told of what is deleted: this one was only taken away here, and can be seen again.
    const isBack = confirmed['deleted'] === true && !patches.some(({ path }) => path === '/deleted');
    if (isBack) return { kind: 'missing', type, id };
    // Of a deleted entity nobody sees what was missed, unless it comes back.
    if (standing === 'ahead')
      return confirmed['deleted'] === true ? { kind: 'missing', type, id } : { kind: 'gap', type, id };
    const updatedBy = message.userId === this.options.userId() ? undefined : message.userId;
    const all: Patch[] = [...patches];
    if (confirmed['updatedBy'] !== updatedBy) all.push({ op: 'UPDATE', path: '/updatedBy', value: updatedBy });
    const isOwnEcho = version !== undefined && message.clientId === this.options.clientId();
    records.changeConfirmed(type, id, all, { version, isOwnEcho, origin: 'live' });
    databases.write(type, [id]);
    return applied;
  }

  /** Something that is not held was deleted. Contents of a board may be here all the same: asking for it clears them away. */
  #afterUnknown(type: EntityKind, id: string, version: number | undefined): Outcome {
    if (hasContents(type)) return { kind: 'missing', type, id };
    this.core.records.noteDeletion(type, id, version);
    return ignored;
  }

  /** Each item takes the message only when it stands just before the version that the service gave it. */
  #applyForwarded(message: Forwarded): Outcome {
    const { records, databases, context } = this.core;
    const { versions } = message.data;
    const places = 'paperItems' in message.data ? message.data.paperItems : [];
    const placeOf = new Map(places.map((place) => [place.paperItemId, place]));
    for (const [id, version] of Object.entries(versions)) {
      const confirmed = records.storedRecord('PAPER_ITEM', id);
      if (!confirmed) {
        context.passedOver.note('PAPER_ITEM', id, message.sequenceNumber);
        continue;
      }
      const standing = standingOf(confirmed, version);
      if (standing === 'ahead') return { kind: 'gap', type: 'PAPER_ITEM', id };
      if (standing === 'older') continue;
      records.changeConfirmed('PAPER_ITEM', id, patchesFor(message, id, confirmed, placeOf.get(id)), { version });
    }
    databases.write('PAPER_ITEM', Object.keys(versions));
    return applied;
  }

  #tellUndo({ clientId }: { clientId?: string }, id: string, version: number | undefined): void {
    this.options.undo().maybeUpdateUndoEntities(id, version, clientId !== this.options.clientId());
  }
}

/** A task on its way to the archive. The lists there ask for what is not here, and a category can take thousands along. */
const isArchiving = (patches: readonly Patch[]): boolean =>
  patches.some((patch) => patch.path === '/status' && 'value' in patch && patch.value === 'ARCHIVED');

function patchesFor(message: Forwarded, id: string, item: Attributes, place: Place | undefined): Patch[] {
  switch (message.type) {
    case 'SYNC_POSITIONS':
    case 'UPDATE_LAYOUT':
      return place ? placePatches(place, Boolean(item['coverImage'])) : [];
    case 'UPDATE_IMPORTANCE':
      return updatePatches({ importance: message.data.importances[id] });
    case 'CASCADE_STYLES':
      return handedDown(message.data.style, item);
  }
}
