import type { EntityStore } from '../../collection/entities';

type Field = 'subtask' | 'tag' | 'note' | 'comment' | 'taskName';

/** All drafts of one entity manager, by person: nobody finds those of another who signs in after them. */
const drafts = new WeakMap<object, Map<string, string>>();

/** Texts that were typed into an input and not yet sent. All instances for one person hold the same ones. */
export class Cache {
  readonly #entityManager: Pick<EntityStore, 'user'>;
  readonly #texts: Map<string, string>;

  constructor({ entityManager }: { entityManager: Pick<EntityStore, 'user'> }) {
    this.#entityManager = entityManager;
    this.#texts = drafts.get(entityManager) ?? new Map();
    drafts.set(entityManager, this.#texts);
  }

  /** The draft of a field, "" when there is none. */
  readonly getTaskAddSubtaskCache = (taskId: string): string => this.#get('subtask', taskId);
  readonly getTaskAddTagCache = (taskId: string): string => this.#get('tag', taskId);
  readonly getTaskAddNoteCache = (taskId: string): string => this.#get('note', taskId);
  readonly getTaskAddCommentCache = (entityId: string): string => this.#get('comment', entityId);
  readonly getAddTaskNameCache = (): string => this.#get('taskName');

  /** Without a text the draft is forgotten. */
  readonly updateTaskAddSubtaskCache = (taskId: string, text?: string): void => this.#put(text, 'subtask', taskId);
  readonly updateTaskAddTagCache = (taskId: string, text?: string): void => this.#put(text, 'tag', taskId);
  readonly updateTaskAddNoteCache = (taskId: string, text?: string): void => this.#put(text, 'note', taskId);
  readonly updateTaskAddCommentCache = (entityId: string, text?: string): void => this.#put(text, 'comment', entityId);
  readonly updateAddTaskNameCache = (text?: string): void => this.#put(text, 'taskName');

  #get(field: Field, id = ''): string {
    return this.#texts.get(this.#key(field, id)) ?? '';
  }

  #put(text: string | undefined, field: Field, id = ''): void {
    if (text) this.#texts.set(this.#key(field, id), text);
    else this.#texts.delete(this.#key(field, id));
  }

  #key(field: Field, id: string): string {
    return `${field} ${id} ${this.#entityManager.user?.id ?? ''}`;
  }
}
