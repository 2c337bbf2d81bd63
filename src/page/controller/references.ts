import { isRestoration } from '../../shared/derive/deletion';
import { isRecord } from '../../shared/json';
import type { EntityKind } from '../../shared/protocol/kinds';
import type { ServerMessageData, ServerMessageRecord } from '../../shared/protocol/message';

export interface Reference {
  type: EntityKind;
  id: string;
}

interface Rule {
  type: EntityKind;
  idsOf: (value: unknown) => unknown[];
}

const newMember: Rule = { type: 'USER', idsOf: (value) => [field(value, 'userId')] };
/** Which kind a changed value points to, by the kind of the changed entity, the operation and the path. */
const references: Readonly<Record<string, Rule>> = {
  'GROUP UPDATE /parentId': { type: 'GROUP', idsOf: (value) => [value] },
  'TASK UPDATE /groupId': { type: 'GROUP', idsOf: (value) => [value] },
  'PROJECT ADD /members/_p0': newMember,
  'PAPER ADD /members/_p0': newMember,
  'PROJECT_BOARD ADD /members/_p0': newMember,
  'DISCUSSION ADD /members/_p0': newMember,
  'USER_GROUP ADD /members/_p0': newMember,
  'USER ADD /contacts/_p0': newMember,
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

/** The other entities that must be held to show what the message brings. `attributesOf` knows what is on screen already. */
export function referencesOf(
  message: ServerMessageRecord,
  attributesOf: (type: EntityKind, id: string) => unknown,
): Reference[] {
  if (message.type === 'CREATE_ENTITY') return around(message.data);
  if (message.type !== 'UPDATE_ENTITY') return [];
  const { type, id, patches } = message.data;
  const changed = patches.flatMap(({ op, path, value }) => {
    const rule = references[`${type} ${op} ${path}`];
    return rule ? referencesTo(rule.type, rule.idsOf(value)) : [];
  });
  // While it was deleted, everything may have been loaded anew: without its category.
  return isRestoration(patches) ? [...changed, ...categoryOf(type, attributesOf(type, id))] : changed;
}

function around({ type, attributes }: ServerMessageData['CREATE_ENTITY']): Reference[] {
  const { type: shown, referencedEntityId, members } = attributes;
  const board = type === 'PROJECT_BOARD_ITEM' && typeof shown === 'string' ? shownBoards[shown] : undefined;
  return [
    ...(board ? referencesTo(board, [referencedEntityId]) : []),
    ...categoryOf(type, attributes),
    ...(Array.isArray(members) ? referencesTo('USER', members.flatMap(newMember.idsOf)) : []),
  ];
}

const categoryOf = (type: EntityKind, attributes: unknown): Reference[] =>
  referencesTo('GROUP', [field(attributes, categoryFields[type] ?? '')]);

const referencesTo = (type: EntityKind, ids: readonly unknown[]): Reference[] =>
  ids.flatMap((id) => (typeof id === 'string' && id !== '' ? { type, id } : []));
