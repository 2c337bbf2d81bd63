import { html } from 'lit-html';
import { splitBlock } from 'prosemirror-commands';
import { keymap } from 'prosemirror-keymap';
import type { Node } from 'prosemirror-model';
import { searchable } from '../../../shared/search_text';
import type { User } from '../../model/user';
import { drawFace } from '../avatar/face_template';
import { type EditorOptions, TextEditor } from './core';
import {
  documentOf,
  findMentionedUserIds,
  mentionOf,
  type NameOf,
  readMarkup,
  readPlainText,
  writeMarkup,
} from './markup_document';
import { emojiSuggestions, Suggestions, type SuggestionSource } from './suggestions';

export type TextFormat = 'xml' | 'plainText';

export interface MarkupEditorOptions extends EditorOptions {
  format: TextFormat;
  text: string;
  /** Stands at the beginning of a text that is otherwise empty. */
  mention?: User | undefined;
  isSingleLine?: boolean | undefined;
  hasEmoji?: boolean | undefined;
  /** Who is offered behind "@"; asked at each key. */
  findPeople?: (() => readonly User[]) | undefined;
  /** For mentions that the text holds already. */
  nameOf?: NameOf | undefined;
  /** Begins with the caret on a new line, below that of this place. */
  goesOnAt?: number | undefined;
}

/** Found by the beginning of any word of their name, and first by that of the name itself. */
const peopleSuggestions = (findPeople: () => readonly User[]): SuggestionSource => ({
  pattern: /(?<!\S)@((?:[^\s@\uFFFC][^@\uFFFC]*)?)$/u,
  find: (typed) => {
    const start = searchable(` ${typed}`);
    const people = findPeople().map((user) => ({
      user,
      place: searchable(` ${user.getDisplayName()}`).indexOf(start),
    }));
    const found = [...people.filter(({ place }) => place === 0), ...people.filter(({ place }) => place > 0)];
    return found.map(({ user }) => ({
      draw: () =>
        html`${drawFace(user, { size: 24, isDecorative: true })}<bdi class="clip">${user.getDisplayName()}</bdi>`,
      make: (schema) => [mentionOf(user.id, user.getDisplayName()), schema.text(' ')],
    }));
  },
});

const read = (text: string, format: TextFormat, nameOf?: NameOf): Node =>
  format === 'xml' ? readMarkup(text, nameOf) : readPlainText(text);

/** The text of comments, messages and plain notes: lines with mentions and emoji. */
export class MarkupEditor extends TextEditor {
  readonly #format: TextFormat;
  readonly #nameOf: NameOf | undefined;

  constructor(options: MarkupEditorOptions) {
    const { text, format, mention, isSingleLine = false, hasEmoji, findPeople, nameOf } = options;
    const { plugin, takeKey } = new Suggestions([
      ...(hasEmoji ? [emojiSuggestions] : []),
      ...(findPeople ? [peopleSuggestions(findPeople)] : []),
    ]);
    const doc =
      mention && !text
        ? documentOf([mentionOf(mention.id, mention.getDisplayName()), ' '])
        : read(text, format, nameOf);
    const plugins = [plugin, keymap({ 'Shift-Enter': splitBlock })];
    // Where nobody can be mentioned, such as in notes, nothing reads mentions.
    const pasted = { isPlain: true, isOnlyText: !findPeople };
    const form = { doc, className: 'markup-editor', plugins, takeKey, ...pasted, isSingleLine };
    super(format === 'xml' ? { ...form, write: writeMarkup } : form, options);
    this.#format = format;
    this.#nameOf = nameOf;
    if (options.goesOnAt !== undefined && !this.isEmpty) this.beginLine(options.goesOnAt);
  }

  /** As it is stored, with the white space at its ends. */
  getValue(): string {
    return this.#format === 'xml' ? writeMarkup(this.view.state.doc) : this.getText();
  }

  setValue(text: string): void {
    this.reset(read(text, this.#format, this.#nameOf));
  }

  getNotifiedUsers(): { userId: string }[] {
    return findMentionedUserIds(this.view.state.doc).map((userId) => ({ userId }));
  }
}
