import { isRecord } from '../../shared/json';
import type { EntityKind } from '../../shared/protocol/kinds';
import type { ServerMessageRecord } from '../../shared/protocol/message';

export interface Reference {
  type: EntityKind;
  id: string;
}

/** Which kind a changed value points to, by the kind of the changed entity, the operation and the path. */
const references: Readonly<Record<string, { type: EntityKind; idsOf: (value: unknown) => unknown[] }>> = {
  'GROUP UPDATE /parentId': { type: 'GROUP', idsOf: (value) => [value] },
  'TASK UPDATE /groupId': { type: 'GROUP', idsOf: (value) => [value] },
  'PROJECT ADD /members/_p0': { type: 'USER', idsOf: (value) => [field(value, 'userId')] },
  'PAPER ADD /members/_p0': { type: 'USER', idsOf: (value) => [field(value, 'userId')] },
  'PROJECT_BOARD ADD /members/_p0': { type: 'USER', idsOf: (value) => [field(value, 'userId')] },
  'USER ADD /contacts/_p0': { type: 'USER', idsOf: (value) => [field(value, 'userId')] },
  'IMPORT_JOB UPDATE /items/_p0/result': {
    type: 'PAPER',
    idsOf: (value) => {
      const ids = field(value, 'paperIds');
      return Array.isArray(ids) ? ids : [];
    },
  },
};

/** What a new entity stands in. Of a board that was never opened here, only these categories are held. */
const categoryFields: Partial<Record<EntityKind, string>> = { GROUP: 'parentId', TASK: 'groupId' };

/** A whiteboard element can show another board. */
const shownBoards: Readonly<Record<string, EntityKind>> = {
  project: 'PROJECT',
  paper: 'PAPER',
  project_board: 'PROJECT_BOARD',
};

const field = (value: unknown, name: string): unknown => (isRecord(value) ? value[name] : undefined);

/** The other entities that must be held to show what the message brings. */
export function referencesOf(message: ServerMessageRecord): Reference[] {
  if (message.type === 'CREATE_ENTITY') {
    const { type, attributes } = message.data;
    const categoryId = attributes[categoryFields[type] ?? ''];
    if (typeof categoryId === 'string' && categoryId) return [{ type: 'GROUP', id: categoryId }];
    const { type: shown, referencedEntityId: id } = attributes;
    const board = type === 'PROJECT_BOARD_ITEM' && typeof shown === 'string' ? shownBoards[shown] : undefined;
    return board && typeof id === 'string' ? [{ type: board, id }] : [];
  }
  if (message.type !== 'UPDATE_ENTITY') return [];
  return message.data.patches.flatMap(({ op, path, value }) => {
    const rule = references[`${message.data.type} ${op} ${path}`];
    const ids = rule?.idsOf(value).filter((id) => typeof id === 'string' && id !== '') ?? [];
    return rule ? ids.map((id) => ({ type: rule.type, id: String(id) })) : [];
  });
}
