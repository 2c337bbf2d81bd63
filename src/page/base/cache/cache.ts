import type { EntityStore } from '../../collection/entities';
import { readDraft, writeDraft } from './drafts';

type Field = 'subtask' | 'tag' | 'note' | 'noteBase' | 'comment' | 'files' | 'taskName';

/** What was typed or put into an input and not yet sent. All instances for one person hold the same ones. */
export class Cache {
  readonly #entityManager: Pick<EntityStore, 'user'>;

  constructor({ entityManager }: { entityManager: Pick<EntityStore, 'user'> }) {
    this.#entityManager = entityManager;
  }

  /** The draft of a field, "" when there is none. */
  readonly getTaskAddSubtaskCache = (taskId: string): string => this.#get('subtask', taskId);
  readonly getTaskAddTagCache = (taskId: string): string => this.#get('tag', taskId);
  readonly getTaskAddNoteCache = (taskId: string): string => this.#get('note', taskId);
  /** What the draft of a note began from. */
  readonly getTaskNoteBaseCache = (taskId: string): string => this.#get('noteBase', taskId);
  readonly getTaskAddCommentCache = (entityId: string): string => this.#get('comment', entityId);
  /** The attachments that wait beside a comment, as JSON. */
  readonly getCommentFilesCache = (entityId: string): string => this.#get('files', entityId);
  readonly getAddTaskNameCache = (): string => this.#get('taskName');

  /** Without a text the draft is forgotten. */
  readonly updateTaskAddSubtaskCache = (taskId: string, text?: string): void => this.#put(text, 'subtask', taskId);
  readonly updateTaskAddTagCache = (taskId: string, text?: string): void => this.#put(text, 'tag', taskId);
  readonly updateTaskAddNoteCache = (taskId: string, text?: string, base?: string): void => {
    this.#put(text, 'note', taskId);
    this.#put(text && base, 'noteBase', taskId);
  };
  readonly updateTaskAddCommentCache = (entityId: string, text?: string): void => this.#put(text, 'comment', entityId);
  readonly updateCommentFilesCache = (entityId: string, files?: string): void => this.#put(files, 'files', entityId);
  readonly updateAddTaskNameCache = (text?: string): void => this.#put(text, 'taskName');

  #get(field: Field, id = ''): string {
    return readDraft(this.#entityManager.user?.id, `${field} ${id}`);
  }

  #put(text: string | undefined, field: Field, id = ''): void {
    writeDraft(this.#entityManager.user?.id, `${field} ${id}`, text);
  }
}
