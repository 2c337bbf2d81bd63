import type { EntityKind, EntityRecord, payloadKeys } from './kinds';

/** What changes in a record: a field, the entries of a list ("comments/add"), or a part of a field ("presentation/followers/add"). */
export type ChangeOf<R> = { [F in keyof R & string]: F | `${F}/${ChangeWithin<R[F]>}` }[keyof R & string];
type ChangeWithin<V> = V extends readonly (infer Entry)[]
  ? 'add' | 'remove' | 'update' | (Entry extends object ? `update/${keyof Entry & string}` : never)
  : V extends object
    ? string extends keyof V
      ? never
      : ChangeOf<V>
    : never;

/** What may be done with something of the kind, such as "create" or "update/name". */
export type Deed<K extends EntityKind> = 'create' | 'update' | `update/${ChangeOf<EntityRecord<K>>}`;
/** The same with the name of the kind, such as "group/update/name". */
export type RightTo<K extends EntityKind> = NameOf<K> | `${NameOf<K>}/${Deed<K>}`;
type NameOf<K extends EntityKind> = (typeof payloadKeys)[K]['one'];

export type OwnTaskRight = RightTo<'TASK'> | 'task/duplicate' | 'task/send-to-evernote';
type TaskPartRight = RightTo<'REMINDER'> | RightTo<'DATE_REMINDER'> | RightTo<'TASK_FEED_ITEM'> | 'taskFeedItem/read';
/** What is asked of a task, such as "task/update/name" or "reminder/create". */
export type TaskRight = OwnTaskRight | TaskPartRight;

interface Contents {
  PROJECT: TaskRight | RightTo<'GROUP'> | RightTo<'DEPENDENCY'> | 'importTemplateIntoProject';
  PAPER: RightTo<'PAPER_ITEM'> | 'importTemplateIntoPaper';
  /** Covers are asked after wherever there are files, though no element has one. */
  PROJECT_BOARD:
    | RightTo<'PROJECT_BOARD_ITEM'>
    | 'projectBoardItem/update/coverImage'
    | 'importTemplateIntoProjectBoard';
}
/** What is asked of any board, such as "update/name"; also the fields that only some kinds have. */
export type BoardRight = { [K in keyof Contents]: Deed<K> }[keyof Contents] | 'export' | RightTo<'DISCUSSION_MESSAGE'>;
/** What is asked of a board of this kind, such as "paperItem/create". */
export type RightOn<K extends keyof Contents> = BoardRight | Contents[K];

/** Rights as they stand in the map of a board, a folder or a task without a board. */
export type Right =
  | ProjectRight
  | PaperRight
  | ProjectBoardRight
  | RightTo<'FOLDER'>
  | OwnTaskRight
  | `task/${TaskPartRight}`;
export type ProjectRight = 'project' | `project/${RightOn<'PROJECT'>}`;
type PaperRight = 'paper' | `paper/${RightOn<'PAPER'>}`;
type ProjectBoardRight = 'projectBoard' | `projectBoard/${RightOn<'PROJECT_BOARD'>}`;
