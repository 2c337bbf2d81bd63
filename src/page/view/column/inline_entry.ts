/*
 * Lets a user write a new task at the spot in the list where it is to stand. Moving the pointer,
 * or dragging a new task, puts a hint into a gap between cards; a double-click or a drop there
 * opens the form. Hint and form are plain state, and `insertRows` works them in among the cards it
 * is given, so a change shows once the group draws again. A gap is named by the task above it.
 * Opening a form tells the other lists over `Events` to finish theirs, and a submitted task leads
 * straight to the next form.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import { currentDrag, drags } from '../../kit/drag/drag';
import { makeDropTarget } from '../../kit/drag/drop_target';
import { motionMs } from '../../kit/slide';
import { letRowsMove, whenRowsMove } from '../../kit/still_rows';
import type { Task } from '../../model/task';
import { maybeShowPublicTemplateAlert } from '../common/permission_alerts';
import { cardSelector } from '../list/task_drops';
import { AddTask } from './add_task';
import { markingOver } from './column_drag';
import type { ColumnGroup } from './column_group';
import { createTaskDrag, type NewTask, taskDrag } from './drag_kinds';

export type EntryRow = 'hint' | 'form';

/** Behind the task of this id; null is the top. */
type Gap = string | null;

/**
 * How long after the pointer enters a gap its hint appears. A drag does not wait for it.
 */
const restMs = 300;
const slideMs = 200;

/** Making tasks in place in one list: the hint in the gap where the pointer rests, and the form. */
export class InlineEntry {
  /**
   * Showing a hint always makes a new object, so `#hideHint` can tell by identity whether its hint
   * is still the current one.
   */
  #hint: { gap: Gap; isDrop: boolean; isLeaving: boolean } | undefined;
  /**
   * `at` is the row index from the last `insertRows`; it gives the place when the card named by
   * `gap` has gone.
   */
  #form: { gap: Gap; view: AddTask; at: number } | undefined;
  /**
   * A hint that still waits for `restMs` to pass.
   */
  #coming: { gap: Gap; cancel: () => void } | undefined;

  constructor(private readonly group: ColumnGroup) {
    const { area } = group;
    group.listenToDom(area, 'pointermove', (event) => this.#onMove(event));
    group.listenToDom(area, 'pointerleave', () => this.#hideHint());
    group.listenToDom(area, 'dblclick', ({ target, clientY }) => {
      if (this.#isFree(target) && this.askToCreate()) this.open(this.#gapAt(clientY, target));
    });
    const end = makeDropTarget(area, {
      accept: createTaskDrag,
      canDrop: () => group.canCreateTask() && !group.collapsedInView,
      onMove: ({ point, hit }) => this.#showHint(this.#gapAt(point.y, hit), true),
      onOver: () => this.#tint(area),
      onOut: () => {
        this.#hideHint();
        this.#tint();
      },
      // The gap is worked out before `open` clears the hint, because over the hint's own row
      // `#gapAt` reads it from there.
      onDrop: (drag) => this.open(this.#gapAt(drag.point.y, drag.hit), createTaskDrag.of(drag)),
    });
    group.own(end);
    // The list that opens a form hears its own id too and must not finish; it has already done so
    // in `open`.
    group.listenTo(Events, 'columnGroup:renderInlineAddTask', (id) => id === group.identifier || this.#finish());
    group.listenTo(drags, 'start', (drag) => taskDrag.of(drag) && this.#finish());
  }

  get isOpen(): boolean {
    return this.#form !== undefined;
  }

  /** The task that the form stands behind: it must be drawn. */
  get anchorId(): Gap | undefined {
    return this.#form?.gap;
  }

  /** Says why when no task may be made on the board. */
  askToCreate(): boolean {
    const { project: entity, entityManager } = this.group;
    if (maybeShowPublicTemplateAlert({ entity, entityManager })) return false;
    if (this.group.canCreateTask()) return true;
    // Without a project the refusal stays silent.
    if (entity) Alert.warn(i18n.getSingular("This Task Board is read only and tasks can't be edited"));
    return false;
  }

  takeHeader(header: HTMLElement): void {
    const { group } = this;
    group.listenToDom(header, 'dblclick', ({ target }) => {
      if (!(target instanceof Element && target.closest('button')) && this.askToCreate()) this.openAtStart();
    });
    const end = makeDropTarget(header, {
      accept: createTaskDrag,
      // Unlike the area, the header does not ask whether the list is collapsed.
      canDrop: () => group.canCreateTask(),
      onOver: (drag) => {
        markingOver.onOver(drag, header);
        this.#tint(header);
      },
      onOut: (drag) => {
        markingOver.onOut(drag, header);
        this.#tint();
      },
      onDrop: (drag) => this.openAtStart(createTaskDrag.of(drag)),
    });
    group.own(end);
  }

  /** On a board with sub-categories, the picture of a new task takes the colour of the column that it is over. */
  #tint(over?: Element): void {
    const { project, entityManager } = this.group;
    if (!project?.get('allowWorkflowSubCategories')) return;
    const category = entityManager
      .getCollection('GROUP')
      .get(over?.closest('[data-group-id]')?.getAttribute('data-group-id'));
    // Null stands for no colour of a column, also when the element lies in no category.
    Events.trigger('task:create:updateStyle', category?.getTopLevelParent(entityManager).get('style') ?? null);
  }

  openAtStart(given?: NewTask): void {
    this.open(null, given);
  }

  /** `behind` is a task that gives the place although the list does not show it. */
  open(gap: Gap, given: NewTask = {}, behind?: Task): void {
    const { group } = this;
    if (!group.canCreateTask()) return;
    letRowsMove();
    this.#finish();
    this.#cancelComing();
    this.#hint = undefined;
    // Makes the other lists finish their forms, so it goes out before this list is drawn with the
    // new one.
    Events.trigger('columnGroup:renderInlineAddTask', group.identifier);
    const { entityManager, tasks } = group.render();
    // Not found gives -1 and so 0, the top, which also serves a null gap. With tasks a, b, c and
    // gap b, `at` is 2: b is the previous task and c the next.
    const at = tasks.findIndex(({ id }) => id === gap) + 1;
    const place = { previousTaskId: behind?.id ?? tasks[at - 1]?.id, nextTaskId: tasks[at]?.id };
    const view = new AddTask({ ...group.getInlineAddTaskOpts(place), ...given, entityManager });
    const form = (this.#form = { gap, at, view: group.addView('inline-add-task', view) });
    // By the time rows may move, this form may have been replaced; the comparison keeps a late
    // call from closing its successor.
    view.on('view:closed', () => whenRowsMove(group.el, () => this.#form === form && this.close()));
    view.on('event:submit', (task) => this.#goOn(task, form.gap));
    view.render();
    // Puts the form into the page, which has to come before `focus`, as an element outside the
    // document cannot take it.
    group.render();
    view.focus();
  }

  close(): void {
    const { group } = this;
    const form = this.#form;
    if (!form) return;
    // Asked before the view is removed, since focus is lost along with the element.
    const hadFocus = form.view.el.contains(document.activeElement);
    this.#form = undefined;
    group.removeView('inline-add-task');
    if (hadFocus) group.cards.findCard(form.gap ?? group.tasks[0]?.id ?? null)?.focus({ preventScroll: true });
    group.requestRender();
  }

  /** What was typed becomes a task. */
  #finish(): void {
    this.#form?.view.finish();
  }

  /** In the same turn, so that no key of the next name is lost. */
  #goOn(task: Task, gap: Gap): void {
    letRowsMove();
    this.close();
    const { group } = this;
    group.renderTasks();
    // If the list shows the new task, the next form goes behind it, so names typed in a row keep
    // their order. Otherwise, for example under a filter, the form stays in its gap and the task
    // is passed on as the one to follow, if the group allows that.
    if (group.render().tasks.includes(task)) this.open(task.id);
    else this.open(gap, {}, group.canFollow(task) ? task : undefined);
  }

  // Its rows among the cards

  insertRows(cards: readonly (Task | EntryRow)[]): (Task | EntryRow)[] {
    const rows = [...cards];
    // Looks in `rows` as it is at the time of the call, so the hint's index already counts the
    // form.
    const behind = (gap: Gap): number => rows.findIndex((row) => typeof row !== 'string' && row.id === gap) + 1;
    const [form, hint] = [this.#form, this.#hint];
    if (form) {
      const at = behind(form.gap);
      // The card before it may have gone: then it keeps its place.
      form.at = at || form.gap === null ? at : Math.min(Math.max(form.at - 1, 0), rows.length);
      // Takes the gap from the card that is now above. If c goes from a, b, c while the form is
      // behind it at 3, `at` becomes 2 and the gap becomes b.
      const before = rows[form.at - 1];
      form.gap = typeof before === 'object' ? before.id : null;
      rows.splice(form.at, 0, 'form');
    }
    // A hint in the gap of the form is left out.
    if (hint && hint.gap !== form?.gap) rows.splice(behind(hint.gap), 0, 'hint');
    return rows;
  }

  template(row: EntryRow): TemplateResult {
    // The view's own element is handed over, not a copy, so what is typed lives on through a
    // redraw.
    if (row === 'form') return html`${this.#form?.view.el}`;
    const text = this.#hint?.isDrop
      ? i18n.getSingular('Drop to add a task here')
      : i18n.getSingular('Double-click to add a task here');
    return html`<div><i class="icon-plus"></i><span class="clip">${text}</span></div>`;
  }

  dress(el: HTMLElement, row: EntryRow): void {
    el.className = row === 'form' ? 'unsortable' : 'add-task-placeholder';
    el.ariaHidden = row === 'hint' ? 'true' : null;
    if (row === 'form') return;
    el.classList.toggle('sliding-up', this.#hint?.isLeaving === true);
    // Between lists a gap would push the headers below away, from under a drag that is on its way to them.
    el.classList.toggle('without-gap', this.#hint?.isDrop === true && this.group.isFollowed);
  }

  // The hint

  /** Neither a card nor the form. */
  #isFree(target: EventTarget | null): boolean {
    return target instanceof Element && !target.closest(`${cardSelector}, .add-task-wrapper`);
  }

  #gapAt(y: number, target: EventTarget | null): Gap {
    // Over the hint itself the gap stays as it is; measuring the cards that the hint has pushed
    // aside could give another one.
    if (this.#hint && target instanceof Element && target.closest('.add-task-placeholder')) return this.#hint.gap;
    const cards = [...this.group.list.querySelectorAll<HTMLElement>(`:scope > ${cardSelector}:not(.fade-out)`)];
    // The last card that starts at or above the pointer. With tops at 100 and 180, a pointer at
    // 150 is behind the first card, and one at 90 is at the top.
    return cards.findLast((card) => card.getBoundingClientRect().top <= y)?.dataset['id'] ?? null;
  }

  #onMove({ target, clientY, buttons, pointerType }: PointerEvent): void {
    if (currentDrag() || pointerType === 'touch') return;
    const { group } = this;
    if (buttons || this.isOpen || !this.#isFree(target) || group.collapsedInView || !group.canCreateTask()) {
      return this.#hideHint();
    }
    const gap = this.#gapAt(clientY, target);
    // Moves within one gap do not start the wait again. A hint that is leaving does not count as
    // shown, so it can be asked for anew.
    if (this.#coming?.gap === gap || (this.#hint?.gap === gap && !this.#hint.isLeaving)) return;
    this.#hideHint();
    this.#coming = { gap, cancel: group.after(restMs, () => this.#showHint(gap, false)) };
  }

  #showHint(gap: Gap, isDrop: boolean): void {
    this.#cancelComing();
    const shown = this.#hint;
    if (shown?.gap === gap && shown.isDrop === isDrop && !shown.isLeaving) return;
    this.#hint = { gap, isDrop, isLeaving: false };
    this.group.requestRender();
  }

  #hideHint(): void {
    this.#cancelComing();
    const hint = this.#hint;
    if (!hint || hint.isLeaving) return;
    hint.isLeaving = true;
    this.group.requestRender();
    // The hint keeps its row while it slides away. If another has been shown meanwhile, that one
    // stays.
    this.group.after(motionMs(slideMs), () => {
      if (this.#hint === hint) this.#hint = undefined;
      this.group.requestRender();
    });
  }

  #cancelComing(): void {
    this.#coming?.cancel();
    this.#coming = undefined;
  }
}
