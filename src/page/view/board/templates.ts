import type { BoardKind } from '../../../shared/derive/permissions';
import type { EntityStore } from '../../collection/entities';
import { getPermissionReason } from '../../model/permissions/permissions';
import { type AnyBoard, boardNames, kindOf, mayOnBoard, pathOn } from './kinds';

export const mayUseTemplate = (template: AnyBoard): boolean =>
  mayOnBoard(template, boardNames[kindOf(template)].useTemplate);

/** The person's own templates first, then ours; without those that are refused for what they are. */
export function findTemplates(store: EntityStore, kind: BoardKind): AnyBoard[] {
  return templatesOf(store, kind).filter((template) => {
    const path = pathOn(template, boardNames[kind].useTemplate);
    return getPermissionReason(path, template.attributes.permissions) !== `${kind}_TYPE`;
  });
}

function templatesOf(store: EntityStore, kind: BoardKind): readonly AnyBoard[] {
  if (kind === 'PAPER') return store.getCollection(kind).getTemplatePapers(store).models;
  if (kind === 'PROJECT') return store.getCollection(kind).getTemplateProjects(store).models;
  return store.getCollection(kind).getTemplateProjectBoards(store).models;
}
