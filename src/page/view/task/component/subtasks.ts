/*
 * Draws a task's checklist as sortable rows with a text field for new items, and sends each change
 * as a patch through context.edit. After a tick the rows are held in their places until an item is
 * added or deleted here, so nothing jumps under the pointer. One row at a time can be renamed; its
 * editor is submitted when another row is opened, when the app closes and when this view goes. A
 * new item that is typed but not added is cached for the task.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../../shared/i18n/current';
import type { Subtask } from '../../../../shared/protocol/fields/task';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { drawAnimation } from '../../../base/animation_data/animation_data';
import { Cache } from '../../../base/cache/cache';
import { Events } from '../../../base/halvoran/events';
import { slot } from '../../../base/halvoran/slot';
import { serverNow } from '../../../base/server_time/server_time';
import { increment, track } from '../../../base/tracking/tracking';
import { findNeighbour } from '../../../kit/drag/row_move';
import { makeSortable } from '../../../kit/drag/sortable';
import { InlineEdit } from '../../../kit/inline_edit';
import { RowList } from '../../../kit/row_list';
import { areRowsStill, keepRowsStill, letRowsMove } from '../../../kit/still_rows';
import {
  calculateNextSubtaskListPosition,
  calculateSubtaskListPosition,
} from '../../../model/list_positions/list_positions';
import { tellDeletedWhileWriting } from '../../common/lost_words';
import { drawTool } from '../../common/tool_button';
import type { Layout, TaskContext } from '../context';
import { oneLine, TaskField } from './field';

/**
 * The end of a right's path; #may puts the common beginning before it.
 */
type Change = 'add' | 'remove' | 'update/status' | 'update/name' | 'update/listPosition';

/** The checklist: items are added, ticked, renamed where they stand, deleted and dragged into order. */
export class Checklist extends TaskField<{ 'event:add-subtask-blur': [] }> {
  /**
   * Rows are matched by _id, so a redraw keeps the element of an item that has moved. The last
   * function sets classes on the row itself, which the row's template does not reach.
   */
  readonly #rows = new RowList<Subtask>(
    ({ _id }) => _id,
    (item) => this.#drawRow(item),
    (row, { status }) => {
      row.classList.add('checklist-item');
      row.classList.toggle('completed', status === 'COMPLETED');
    },
  );
  /**
   * The items in the order last shown, which the template falls back on while the rows are held
   * still.
   */
  #items: readonly Subtask[] = [];
  /**
   * Made once and slotted into each drawing, so its text and the listeners set on it outlast
   * redraws.
   */
  readonly #field = document.createElement('textarea');
  readonly #cache: Cache;
  /**
   * The one open editor. Its id decides which row shows the editor in place of the name, and that
   * row cannot be dragged.
   */
  #editing: { id: string; editor: InlineEdit } | undefined;

  constructor(
    context: TaskContext,
    private readonly layout: Layout,
  ) {
    super(context, 'task-checklist');
    const { entityManager, task } = context;
    const field = this.#field;
    const label = i18n.getSingular('Add Checklist Item');
    this.#cache = new Cache({ entityManager });
    Object.assign(field, {
      rows: 1,
      dir: 'auto',
      placeholder: label,
      ariaLabel: label,
      value: this.#cache.getTaskAddSubtaskCache(task.id),
    });
    this.listenToDom(field, 'input', () => {
      this.#cache.updateTaskAddSubtaskCache(task.id, field.value);
      this.requestRender();
    });
    this.listenToDom(field, 'keydown', (event) => {
      // An Enter that only confirms a composed character, as in Japanese input, must not add the
      // item.
      if (event.key !== 'Enter' || event.isComposing) return;
      // Keeps the line break out of the textarea.
      event.preventDefault();
      this.#add();
    });
    this.listenToDom(field, 'blur', () => this.trigger('event:add-subtask-blur'));
    this.own(
      makeSortable(this.#rows.el, {
        isBound: true,
        findScreen: () => this.el,
        // The item may be deleted elsewhere while its row is being dragged.
        isThere: (row) => task.getSubtask(row.dataset['id'] ?? '') !== undefined,
        canDrag: (row) => this.#may('update/listPosition') && row.dataset['id'] !== this.#editing?.id,
        onUpdate: ({ item }) => this.#storePlace(item),
        onEnd: () => this.requestRender(),
      }),
    );
    context.follow(this, () => this.#leaveDeleted());
    this.listenTo(Events, 'app:closing', () => this.#editing?.editor.submit());
    this.own(() => this.#editing?.editor.submit());
  }

  /** Whether there is an item, or one on its way. */
  get isInUse(): boolean {
    // Focus counts as well as text, so a field that was just opened is not hidden before anything
    // is typed. Neither counts without the right to add, because the field is then not drawn.
    const isTyped = this.#field.value.trim() !== '' || this.#field === document.activeElement;
    return this.context.task.hasSubtasks() || (isTyped && this.#may('add'));
  }

  focus(): void {
    this.focusSoon(() => this.#field);
  }

  protected override template(): TemplateResult {
    const { task } = this.context;
    const items = task.getOrderedSubtasks();
    const count = items.filter(({ status }) => status === 'COMPLETED').length;
    const isTab = this.layout === 'sidebar';
    // While rows are still, the old order stays and only the data of each item is refreshed. An
    // item added elsewhere is not shown yet, and a deleted one stays as it last was. The count
    // above comes from items and not from here, so it is up to date even then.
    this.#items = areRowsStill(this.el) ? this.#items.map((item) => task.getSubtask(item._id) ?? item) : items;
    this.#rows.show(this.#items);
    const done = i18n.getSingular('{{count}} of {{totalCount}} done', { count, totalCount: items.length });
    // With 3 of 4 items completed the value is 75%. An empty list would give NaN%, but the summary
    // is then not put into the result.
    const summary = html`<div class="checklist-summary">
      <span class="progress" style=${styleMap({ '--value': `${(100 * count) / items.length}%` })}><i></i></span>
      <span class="label numbers">${done}</span>
    </div>`;
    const adder = html`<div class="checklist-item add">
      <i class="icon-plus"></i>${slot(this.#field)}
      ${this.#field.value.trim() ? drawTool('check', i18n.getSingular('Add'), () => this.#add()) : nothing}
    </div>`;
    const empty = html`<div class="empty">
      ${drawAnimation('sidebarChecklistPlaceholder')}
      <h3>${i18n.getSingular('No checklist items')}</h3>
      ${this.#may('add') ? html`<p>${i18n.getSingular('Break this task into small steps and tick them off.')}</p>` : nothing}
    </div>`;
    // The summary and the placeholder belong to the sidebar; the panel gets the rows and the adder
    // alone.
    return html`${isTab && items.length ? summary : nothing}${slot(this.#rows.el)}${this.#may('add') ? adder : nothing}
    ${isTab && !items.length ? empty : nothing}`;
  }

  #may(change: Change): boolean {
    return this.context.can(`task/update/subtasks/${change}`);
  }

  #drawRow({ _id, name, status }: Subtask): TemplateResult {
    const isDone = status === 'COMPLETED';
    const mayRename = this.#may('update/name');
    const tick = (): void => {
      // Comes before the update, so that a redraw caused by the change already finds the rows
      // held.
      keepRowsStill(this.el);
      this.#update(_id, 'status', isDone ? 'NOT_STARTED' : 'COMPLETED', isDone ? 'Uncomplete' : 'Complete');
      // The browser has already flipped the box. live() compares with the box itself and not with
      // the last drawn value, so a tick that #update turned down is undone here.
      this.render();
      // Only completing is counted, and not on a template; taking a tick back is not.
      if (isDone || this.context.isTemplate) return;
      track('subtask completed');
      increment('#subtasks completed');
    };
    return html`${this.#may('update/listPosition') ? html`<i class="icon-grip"></i>` : nothing}
      <input
        type="checkbox"
        class="complete"
        title=${isDone ? i18n.getSingular('Click to Uncomplete') : i18n.getSingular('Click to Complete')}
        aria-label=${name}
        .checked=${live(isDone)}
        ?disabled=${!this.#may('update/status')}
        @change=${tick}
      />
      ${
        this.#editing?.id === _id
          ? slot(this.#editing.editor.el)
          : html`<button
              type="button"
              class="name ${mayRename ? '' : 'disabled'}"
              dir="auto"
              aria-description=${mayRename ? i18n.getSingular('Edit Checklist Item') : nothing}
              @click=${() => this.#edit(_id, name)}
            >
              ${name}
            </button>`
      }
      ${this.#may('remove') ? drawTool('close', i18n.getSingular('Delete'), () => this.#delete(_id), { removes: 'item' }) : nothing}`;
  }

  #add(): void {
    const { task, entityManager, userId: addedBy } = this.context;
    const name = oneLine(this.#field.value);
    // Text that comes to nothing is cleared away, together with its cached draft.
    if (!name) return this.#clearField();
    // Without the right the text stays in the field, so nothing typed is lost.
    if (!this.#may('add')) return;
    // Held rows would keep the new item out of the list, since the template would go on showing
    // the old ones.
    letRowsMove();
    const listPosition = calculateNextSubtaskListPosition({ taskId: task.id, entityManager });
    const item: Subtask = {
      _id: crypto.randomUUID(),
      addedBy,
      addedAt: serverNow(),
      name,
      status: 'NOT_STARTED',
      listPosition,
    };
    this.context.edit(new PatchBuilder().add('subtasks', item), 'Checklist Item - Add');
    track('subtask created');
    increment('#subtasks created');
    this.#clearField();
    // The focus stays in the field so that items can be typed one after another.
    this.focus();
    this.#field.scrollIntoView({ block: 'nearest' });
  }

  #clearField(): void {
    this.#field.value = '';
    // Called without a text, so that an item just added does not come back as a draft when the
    // field is next built.
    this.#cache.updateTaskAddSubtaskCache(this.context.task.id);
    this.render();
  }

  /** Nothing is written to an item that has gone or has this value. */
  #update<K extends 'name' | 'status' | 'listPosition'>(_id: string, key: K, value: Subtask[K], action?: string): void {
    const item = this.context.task.getSubtask(_id);
    // The key also names the right: 'name' asks for update/name. Checking the item here also
    // covers an editor that saves after its item was deleted.
    if (!item || item[key] === value || !this.#may(`update/${key}`)) return;
    this.context.edit(
      new PatchBuilder().updateByObject('subtasks', { _id }, key, value),
      action && `Checklist Item - ${action}`,
    );
  }

  #delete(_id: string): void {
    // Looked up while the row is still there. The next row's button takes the focus, so several
    // items can be deleted in turn; after the last row the focus goes to the field for new items.
    const next = this.#findRow(_id)?.nextElementSibling?.querySelector<HTMLElement>('.btn');
    // Left on the page's body, the focus would give the Delete key to the task.
    (next ?? this.#field).focus({ preventScroll: true });
    // In held rows the deleted item would go on being shown.
    letRowsMove();
    this.context.edit(new PatchBuilder().removeByObject('subtasks', { _id }), 'Checklist Item - Delete');
  }

  /** Somebody else has deleted the item that one is at, or has just written in. */
  #leaveDeleted(): void {
    const { task } = this.context;
    const isGone = (id: string | undefined): boolean => id !== undefined && !task.getSubtask(id);
    const { id, editor } = this.#editing ?? {};
    const row = document.activeElement?.closest<HTMLElement>('.checklist-item');
    // True when the focus is inside a row of this list whose item no longer exists, whether or not
    // that row is being edited.
    const isThere = row && this.#rows.el.contains(row) && isGone(row.dataset['id']);
    // Read before cancel is called below, while the editor still has its input.
    const typed = editor?.input?.value.trim() ?? '';
    if (isGone(id)) {
      // Cleared before cancel, so that the editor's hidden handler finds it is no longer the
      // current one and does nothing.
      this.#editing = undefined;
      editor?.cancel();
    }
    if (isThere) this.#field.focus();
    // Only altered words are passed on: for an item "Milk", "Milk and eggs" is handed over, but an
    // untouched "Milk" becomes an empty string.
    if (isGone(id)) tellDeletedWhileWriting(typed === editor?.value ? '' : typed);
  }

  #findRow(id: string): Element | null {
    // The id is escaped because it goes into a quoted selector, where a quote or backslash would
    // break the query.
    return this.#rows.el.querySelector(`[data-id="${CSS.escape(id)}"]`);
  }

  #edit(id: string, value: string): void {
    if (!this.#may('update/name')) return;
    // The former row is saved under its own id before #editing changes. Its hidden handler runs in
    // a later microtask, sees the new editor and leaves it alone.
    this.#editing?.editor.submit();
    const editor = new InlineEdit(document.createElement('div'), {
      value,
      isMultiline: true,
      label: i18n.getSingular('Edit Checklist Item'),
    });
    // Emptying the text does not erase the name: an empty result is not stored.
    editor.on('save', (text) => text && this.#update(id, 'name', oneLine(text), 'Edit Name'));
    editor.on('shown', (input) => input.setSelectionRange(value.length, value.length));
    // After the saving that follows, and not in the middle of a drawing that took the row away.
    editor.on('hidden', () =>
      queueMicrotask(() => {
        // By now another row may have been opened, the item deleted or the whole view removed.
        if (this.#editing?.editor !== editor || this.isRemoved) return;
        this.#editing = undefined;
        this.render();
        if (isByKey) this.#findRow(id)?.querySelector<HTMLElement>('.name')?.focus();
      }),
    );
    // After Enter or Escape the focus returns to the name, so the keyboard user keeps the place.
    // After a click elsewhere it stays where the click put it.
    let isByKey = false;
    // Listens in the capture phase, so the key is noted before the editor's own handlers for it
    // can close the editor.
    editor.el.addEventListener('keydown', ({ key }) => (isByKey = key === 'Enter' || key === 'Escape'), {
      capture: true,
    });
    this.#editing = { id, editor };
    // Puts the editor's element into its row first, so that it is in the document when it opens.
    this.render();
    editor.open();
  }

  #storePlace(row: HTMLElement): void {
    const { task, entityManager } = this.context;
    // Gives no id for a row whose item has gone, so such a row cannot serve as a neighbour.
    const idOf = (other: Element): string | undefined => task.getSubtask(other.getAttribute('data-id') ?? '')?._id;
    const id = idOf(row);
    if (!id) return;
    // The neighbours are read from the rows as dropped: C dropped between A and B gets A as
    // previous and B as next, and its new position is calculated from these two.
    const place = {
      previousSubtaskId: findNeighbour(row, 'previous', idOf),
      nextSubtaskId: findNeighbour(row, 'next', idOf),
    };
    this.#update(
      id,
      'listPosition',
      calculateSubtaskListPosition({ ...place, taskId: task.id, ignoreSubtaskId: id, entityManager }),
    );
  }
}
