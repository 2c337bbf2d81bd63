import { updatePatch } from '../../shared/derive/change';
import type { EntityKind, Replaceable } from '../../shared/protocol/kinds';
import type { Patch } from '../../shared/protocol/patch';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { serverNow } from '../base/server_time/server_time';
import type { AnyEntity, ModelOf } from '../collection/entities';
import type { EntityManager } from '../sync/entity_manager';
import type { Picker } from './picker';

export interface EditContext {
  entityManager: EntityManager;
  pick: Picker;
}

/** Answers false when there was nothing to do it with. */
export type Edit = (context: EditContext) => unknown;

export const set = <N extends keyof Replaceable>(attribute: N, value: Replaceable[N]): Patch[] => [
  updatePatch(attribute, value),
];

/** Changes one of several entities; nothing when there is none, or no patches for it. */
export const onOneOf =
  <M extends AnyEntity>(
    all: (context: EditContext) => readonly M[],
    patchesFor: (entity: M, context: EditContext) => readonly Patch[] | undefined,
  ): Edit =>
  (context) => {
    const entity = context.pick.one(all(context));
    const patches = entity && patchesFor(entity, context);
    if (!entity || !patches?.length) return false;
    return context.entityManager.updateEntity({ entity, patches });
  };

/** As screens do it, the maker is named. */
export const create = <K extends EntityKind>(
  { entityManager }: EditContext,
  entityType: K,
  attributes: Partial<ModelOf<K>['attributes']>,
): unknown =>
  entityManager.addEntity({ entityType, attributes: { createdBy: entityManager.user?.id ?? '', ...attributes } });

/** As the signed-in person gives it. */
export const reaction = ({ entityManager, pick }: EditContext): Patch[] => {
  const given = { addedBy: entityManager.user?.id ?? '', emoji: pick.one(['👍', '🌱']) };
  return new PatchBuilder().add('reactions', { ...given, addedAt: serverNow() }, given).getPatches();
};

/** A new board has its maker as its one member. */
export const createBoard = (context: EditContext, kind: 'PROJECT' | 'PAPER' | 'PROJECT_BOARD'): unknown => {
  const userId = context.entityManager.user?.id ?? '';
  const member = { _id: crypto.randomUUID(), userId, addedBy: userId, addedAt: serverNow() };
  const members = [{ ...member, permissionGroup: 'ADMIN' as const }];
  return create(context, kind, { name: context.pick.text(), ownerUserId: userId, members });
};

/** A few that everybody knows: there people meet. */
export const oldest = <M extends AnyEntity>(entities: readonly M[]): M[] =>
  entities.toSorted((a, b) => (a.id < b.id ? -1 : 1)).slice(0, 4);
