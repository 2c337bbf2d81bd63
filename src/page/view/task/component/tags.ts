/*
 * Ties a task's tags to a token field: adding or removing a token sends a patch, and each redraw
 * gives the stored tags and the known ones back to the field. New tags come either from the
 * field's own add event or from the key handler, which takes a draft typed while no list is open.
 * Both ways meet in #add, which trims the text, drops the cached draft and refuses empty or
 * duplicate tags.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { searchable } from '../../../../shared/search_text';
import { Cache } from '../../../base/cache/cache';
import { slot } from '../../../base/halvoran/slot';
import { sortedByName } from '../../../base/halvoran/sorting';
import { singularMarkup } from '../../../base/i18n/markup';
import { track } from '../../../base/tracking/tracking';
import { TokenInput } from '../../../kit/token_input';
import type { TokenOption } from '../../../kit/token_matches';
import type { Layout, TaskContext } from '../context';
import { drawName, drawProperty, TaskField } from './field';

/**
 * Governs the whole field, removal included, since the field is disabled without it.
 */
const right = 'task/update/tags/add';
const maxNameLength = 100;

/**
 * A tag has no id but its own text, so equal texts are the same option.
 */
const optionOf = (tag: string): TokenOption => ({ id: tag, name: tag });

/** The task's tags in a field that offers the known ones. What is typed and not yet a tag is kept for the task. */
export class TaskTags extends TaskField<{ 'event:token-input-blur': [] }> {
  readonly #input: TokenInput;
  readonly #cache: Cache;
  readonly #placeholder: string;

  constructor(context: TaskContext, layout: Layout) {
    super(context, 'task-tags');
    this.#placeholder = layout === 'panel' ? i18n.getSingular('Add tags') : i18n.getSingular('Add a tag');
    const { entityManager, task } = context;
    this.#cache = new Cache({ entityManager });
    const input = new TokenInput<TokenOption>({
      options: [],
      placeholder: this.#placeholder,
      separator: /,/,
      row: ({ name }) => html`<span class="clip">${drawName(name, maxNameLength + 1)}</span>`,
      token: ({ name }) => html`<bdi class="clip">${name}</bdi>`,
      nothingText: () => i18n.getSingular('Type a tag and press Enter'),
      create: {
        isFirst: true,
        matchesCase: true,
        // The key handler below puts the text through searchable as well, so a tag comes out the
        // same whichever way it is entered.
        make: (text) => optionOf(searchable(text)),
        row: (text) =>
          html`<span class="clip"
            >${singularMarkup('Add {{option}}…', { option: html`<strong>${text}</strong>` })}</span
          >`,
      },
    });
    this.#input = input;
    input.input.value = this.#cache.getTaskAddTagCache(task.id);
    input.on('type', (text) => this.#cache.updateTaskAddTagCache(task.id, text.trim()));
    input.on('add', (tag) => this.#add(tag));
    // No right is asked here, as the template disables the field for those who lack it.
    input.on('remove', (tag) => {
      context.edit(new PatchBuilder().removeByValue('tags', tag), 'Remove Tag');
      track('tag removed');
    });
    input.on('blur', () => this.trigger('event:token-input-blur'));
    this.listenToDom(input.el, 'keydown', (event) => {
      // A draft that was put back has no open list to choose from.
      const isEnd = event.key === ',' || (event.key === 'Enter' && !input.isOpen);
      // If the default is already prevented, the key has been dealt with and the draft must not be
      // added a second time. Keys pressed while a character is being composed are left alone too.
      if (!isEnd || event.isComposing || event.defaultPrevented) return;
      event.preventDefault();
      const tag = searchable(input.input.value);
      input.input.value = '';
      input.close();
      this.#add(tag);
    });
    this.own(() => input.destroy());
  }

  /** Whether there is a tag, or one on its way. */
  get isInUse(): boolean {
    // The focus counts, so an empty field does not vanish while the user is in it.
    const { input } = this.#input;
    return this.context.task.hasTags() || input.value.trim() !== '' || input === document.activeElement;
  }

  focus(): void {
    this.#input.input.focus();
  }

  protected override template(): TemplateResult | typeof nothing {
    const { task, entityManager } = this.context;
    const input = this.#input;
    const canEdit = this.context.can(right);
    const tags = task.get('tags');
    // The task may carry tags the user's own list lacks, so both are merged: "home" on the task
    // and "home", "work" of the user give two options. Without a user only the task's tags are
    // offered.
    const known = new Set([...tags, ...(entityManager.user?.get('tags') ?? [])]);
    input.setOptions(sortedByName(known, String).map(optionOf));
    input.setItems(tags);
    input.setDisabled(!canEdit);
    // Only the visible text goes; the cached draft is not touched here.
    if (!canEdit) input.input.value = '';
    input.input.placeholder = canEdit ? this.#placeholder : '';
    // Without the right the field is shown only if there are tags to read.
    return canEdit || tags.length ? drawProperty('tag', i18n.getSingular('Tags'), slot(input.el)) : nothing;
  }

  #add(text: string): void {
    const { context } = this;
    const tag = text.trim();
    // Comes before the checks, so a duplicate or refused tag does not return later as a draft.
    this.#cache.updateTaskAddTagCache(context.task.id);
    if (!tag || context.task.hasAnyTag([tag]) || !context.can(right)) return;
    context.edit(new PatchBuilder().add('tags', tag), 'Add Tag');
    track('tag added');
  }
}
