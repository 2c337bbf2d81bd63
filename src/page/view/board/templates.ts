/*
 * Finds the templates of a kind in the store and tells whether the user may use one, judged by the
 * permissions held on the template.
 */
import type { BoardKind } from '../../../shared/derive/permissions';
import type { EntityStore } from '../../collection/entities';
import { getPermissionReason, hasPermission } from '../../model/permissions/permissions';
import { type AnyBoard, boardNames, kindOf } from './kinds';

export const mayUseTemplate = (template: AnyBoard): boolean =>
  hasPermission(boardNames[kindOf(template)].useTemplate, template.attributes.permissions);

/** The person's own templates first, then ours; without those that are refused for what they are. */
export function findTemplates(store: EntityStore, kind: BoardKind): AnyBoard[] {
  const { useTemplate } = boardNames[kind];
  return templatesOf(store, kind).filter(
    ({ attributes }) => getPermissionReason(useTemplate, attributes.permissions) !== `${kind}_TYPE`,
  );
}

/**
 * Comparing with each literal narrows the kind, so that every collection is typed with its own
 * method.
 */
function templatesOf(store: EntityStore, kind: BoardKind): readonly AnyBoard[] {
  if (kind === 'PAPER') return store.getCollection(kind).getTemplatePapers(store).models;
  if (kind === 'PROJECT') return store.getCollection(kind).getTemplateProjects(store).models;
  return store.getCollection(kind).getTemplateProjectBoards(store).models;
}
