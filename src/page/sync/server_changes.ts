import {
  type ForwardedMessage,
  forwardedChanges,
  isForwarded,
  type MapItems,
} from '../../shared/derive/forwarded_changes';
import type { EntityKind, EntityRecord } from '../../shared/protocol/kinds';
import type { ServerMessageRecord } from '../../shared/protocol/message';
import type { Attributes, Patch } from '../../shared/protocol/patch';
import { settle } from '../base/halvoran/settle';
import { standingOf } from './confirmed';
import type { EntityCore } from './entity_core';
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

const applied: Outcome = { kind: 'applied' };
const ignored: Outcome = { kind: 'ignored' };
const deletion: readonly Patch[] = [{ op: 'UPDATE', path: '/deleted', value: true }];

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
    return this.core.context.withinServerMessage(() => settle(() => this.#apply(message)));
  }

  #apply(message: Exclude<ServerMessageRecord, { type: 'SYNC_RESULTS' }>): Outcome {
    const { records, databases } = this.core;
    switch (message.type) {
      case 'CREATE_ENTITY': {
        const { type, attributes } = message.data;
        const taken = records.addConfirmed(type, [attributes], { origin: 'live' });
        databases.write(type, taken);
        return taken.length ? applied : ignored;
      }
      case 'UPDATE_ENTITY':
        return this.#update(message);
      case 'DELETE_ENTITY': {
        const { type, id, version } = message.data;
        this.#tellUndo(message, id, version);
        records.changeConfirmed(type, id, deletion, { version, origin: 'live' });
        databases.write(type, [id]);
        return applied;
      }
      case 'RELOAD_ENTITY':
        return { kind: 'reload', type: message.data.type, id: message.data.id };
      case 'SYNC_POSITIONS':
      case 'UPDATE_LAYOUT':
      case 'UPDATE_IMPORTANCE':
      case 'CASCADE_STYLES':
        return this.#applyForwarded(message, message.data.versions);
    }
  }

  #update(message: Update): Outcome {
    const { type, id, patches, version } = message.data;
    const { records, databases } = this.core;
    const isDeletion = patches.some(({ path, value }) => path === '/deleted' && value === true);
    if (isDeletion) this.#tellUndo(message, id, version);
    const confirmed = records.confirmedOf(type, id);
    if (!confirmed) return isDeletion ? ignored : { kind: 'missing', type, id };
    const standing = standingOf(confirmed, version);
    if (standing === 'older') return ignored;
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

  /** Each item takes the message only when it stands just before the version that the service gave it. */
  #applyForwarded(message: ForwardedMessage, versions: Readonly<Record<string, number>>): Outcome {
    const { records, databases } = this.core;
    const changed = Object.keys(versions)
      .map((id) => records.confirmedOf('PAPER_ITEM', id))
      .filter((record) => record !== undefined);
    const root =
      message.type === 'CASCADE_STYLES' ? records.confirmedOf('PAPER_ITEM', message.data.paperItemId) : undefined;
    const items = root ? allBelow(root, changed) : mapItemsOf(changed);
    const changes = new Map(forwardedChanges(message, items).map(({ id, patches }) => [id, patches]));
    for (const [id, version] of Object.entries(versions)) {
      const confirmed = records.confirmedOf('PAPER_ITEM', id);
      if (!confirmed) continue;
      const standing = standingOf(confirmed, version);
      if (standing === 'ahead') return { kind: 'gap', type: 'PAPER_ITEM', id };
      if (standing === 'next') records.changeConfirmed('PAPER_ITEM', id, changes.get(id) ?? [], { version });
    }
    databases.write('PAPER_ITEM', Object.keys(versions));
    return applied;
  }

  #tellUndo({ clientId }: { clientId?: string }, id: string, version: number | undefined): void {
    this.options.undo().maybeUpdateUndoEntities(id, version, clientId !== this.options.clientId());
  }
}

type Item = Readonly<EntityRecord<'PAPER_ITEM'>>;

/** The tree of these items alone, by their own fields. */
export function mapItemsOf(records: readonly Attributes[]): MapItems {
  // Records of this kind come from its collection or were taken in by its class.
  const items = records as readonly Item[];
  const byId = new Map(items.map((item) => [item._id, item]));
  const children = new Map<unknown, Item[]>();
  for (const item of items) {
    const siblings = children.get(item.parentId);
    if (siblings) siblings.push(item);
    else children.set(item.parentId, [item]);
  }
  return {
    get: (id) => byId.get(id),
    childrenOf: (id) => children.get(id) ?? [],
    relationshipsOf: () => [],
    categoriesOf: () => [],
  };
}

/** What changes takes over the root's own style, wherever below it stands: items in between may have had it before. */
function allBelow(root: Attributes, records: readonly Attributes[]): MapItems {
  const items = mapItemsOf([root, ...records]);
  return { ...items, childrenOf: (id) => (id === root['_id'] ? (records as readonly Item[]) : []) };
}
