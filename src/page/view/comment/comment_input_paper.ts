// In no screen of the program.
import { escapeHtml } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import { Task } from '../../model/task';
import type { User } from '../../model/user';
import type { Composed } from '../input/composer';
import type { Submission } from '../input/input';
import { findMentionable } from '../input/mentionable';
import { hueClassOf } from '../list/task_look';
import { type CommentInputOptions, CommentInputView as RichCommentInput } from './comment_input';
import { checkMayComment, placeholderOf } from './comments';

export interface PlainCommentInputOptions extends Omit<CommentInputOptions, 'sidebar'> {
  initialText?: string;
  placeholder?: string;
  /** Takes the escaped text in place of the entity: nothing is written, and all stays in the field. */
  submitCallback?: (text: string) => void;
}

const longestFirst = (people: readonly User[]): User[] =>
  people.toSorted((a, b) => b.getDisplayName().length - a.getDisplayName().length);

/** Makes mentions of the names behind "@" in an escaped text. In one pass: "@Ann" is not found again inside "@Ann Lee". */
export function writeMentions(escaped: string, people: readonly User[]): Submission {
  const names = longestFirst(people).map((user) => ({
    userId: user.id,
    written: `@${escapeHtml(user.getDisplayName())}`,
  }));
  const found = new Set<string>();
  let text = '';
  let from = 0;
  for (let at = escaped.indexOf('@'); at >= 0; at = escaped.indexOf('@', Math.max(from, at + 1))) {
    const name = names.find(({ written }) => escaped.startsWith(written, at));
    if (!name) continue;
    found.add(name.userId);
    text += `${escaped.slice(from, at)}<entity type="USER" id="${escapeHtml(name.userId)}" mention="true">${name.written}</entity>`;
    from = at + name.written.length;
  }
  return { text: text + escaped.slice(from), notifiedUsers: [...found].map((userId) => ({ userId })) };
}

/** A comment field of plain text, in which whoever is named behind "@" is mentioned. Ctrl or Cmd with Enter sends. */
export class CommentInputView extends RichCommentInput {
  readonly #submitCallback: ((text: string) => void) | undefined;

  constructor(options: PlainCommentInputOptions) {
    const { entityManager, model, initialText, placeholder } = options;
    super(options, {
      format: 'plainText',
      initialText,
      placeholder,
      withoutKinds: ['link', 'sketch'],
      onEditPreviousMessage: undefined,
      findPeople: () => longestFirst(findMentionable(entityManager, model)),
    });
    this.#submitCallback = options.submitCallback;
    this.el.classList.add('plain');
    if (model instanceof Task) this.#followCategory(model);
  }

  /** The send button has the colour of the task's category. */
  #followCategory(task: Task): void {
    const paint = (): void => {
      this.el.className = `comment-input plain ${hueClassOf(this.entityManager, task.get('groupId'))}`;
    };
    paint();
    this.listenTo(task, 'change:groupId', paint).listenTo(this.entityManager.getCollection('GROUP'), 'settled', paint);
  }

  protected override checkRight(): boolean {
    const onTemplate = i18n.getSingular('You cannot add discussion messages on template tasks');
    return checkMayComment(this.entityManager, this.model, onTemplate);
  }

  protected override send(composed: Composed): boolean {
    const text = escapeHtml(composed.text);
    if (this.#submitCallback) {
      this.#submitCallback(text);
      return false;
    }
    const mentioned = writeMentions(text, findMentionable(this.entityManager, this.model));
    super.send({ ...composed, ...mentioned }, placeholderOf({ ...composed, text }));
    this.trigger('feed:toggleNoFeedItems');
    return true;
  }
}
