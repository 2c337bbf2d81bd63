/*
 * Shows the categories of a board as a foldable tree in a popup and tells its host which one was
 * picked. The button makes a fresh list at each opening and passes the list's events on as its
 * own. The list reads the groups from the store at each drawing and flattens them into rows that
 * carry what the tree lines need; of its own it keeps just the folded ids. Hiding a column is left
 * to the column view in the options, and the redraw follows from the change in the user's
 * settings.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { groupBy } from '../../../shared/group_by';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import { nextIndex } from '../../kit/menu';
import { closePopupOf, openPopup, type Popup } from '../../kit/popover';
import type { Group } from '../../model/group';
import type { Project } from '../../model/project';
import { allThemes, themeClassOf } from '../list/task_look';
import { hueOf } from '../widgets/task/common/group_tree';

/** The columns of the workflow, which can be hidden. They store the choice. */
export interface HidingColumns {
  isGroupHidden(groupId: string): boolean;
  hideGroup(groupId: string): void;
  showGroup(groupId: string): void;
}

/**
 * The button and the list take the same options; the button hands them on unchanged.
 */
export interface ListOptions {
  entityManager: EntityStore;
  model: Project;
  /**
   * Without it the list has no checkboxes.
   */
  columnView?: HidingColumns | undefined;
  /** A click chooses the category and closes the list, in place of going there. */
  action?: 'select';
}

interface ListEvents {
  'action:pan-to-group': [category: { groupId: string }];
  'action:select-group': [groupId: string];
}

interface Row {
  group: Group;
  /** For each level below the top one, down to its own: whether that category is the last child of its parent. */
  lastOnes: readonly boolean[];
  /**
   * Stays true while the category is folded, or the button to unfold it would vanish.
   */
  hasChildren: boolean;
}

/** The categories of a board as a tree. */
export class List extends View<ListEvents> {
  /**
   * Holds ids, so folds outlast a redraw. They end with the list, and the next opening shows the
   * whole tree again.
   */
  readonly #folded = new Set<string>();

  constructor(private readonly options: ListOptions) {
    super();
    const { entityManager } = options;
    const redraw = (): void => this.requestRender();
    this.el.className = 'dropdown-menu group-list';
    this.el.role = 'dialog';
    this.el.ariaLabel = i18n.getSingular('Categories');
    this.listenTo(entityManager.getCollection('GROUP'), 'settled', redraw);
    const { user } = entityManager;
    // The hidden columns are kept in the user's project settings, so a click on a checkbox comes
    // back as this change. Without a user there is nothing to follow.
    if (user) this.listenTo(user, 'change:projectSettings2', redraw).listenTo(user, 'change:theme', redraw);
    this.listenToDom(this.el, 'keydown', (event) => this.#onKey(event));
    this.initTooltips();
  }

  protected override template(): TemplateResult {
    const { entityManager, model, columnView, action } = this.options;
    const rows = this.#rows();
    if (!rows.length)
      return html`<p class="muted">${i18n.getSingular('There are no categories yet in this Task Board.')}</p>`;
    return html`<p class="menu-title">
        <span>${action ? i18n.getSingular('Choose a category') : i18n.getSingular('Go to a category')}</span
        >${columnView ? i18n.getSingular('Show') : nothing}
      </p>
      <ul class=${themeClassOf(entityManager, model.id, columnView ? [] : allThemes)}>
        ${repeat(
          rows,
          ({ group }) => group.id,
          (row) => this.#drawRow(row),
        )}
      </ul>`;
  }

  /**
   * Walks the tree depth first, so a category is followed at once by what lies below it. For
   * Shelves > Oak > Boards, each an only child, the lastOnes are [], [true] and [true, true].
   */
  #rows(): Row[] {
    const { entityManager, model } = this.options;
    const groups = entityManager.getCollection('GROUP').filterByProjectId(model.id).orderByListPosition();
    // Archived categories go before the grouping. A living child of an archived one is then never
    // reached, because the walk starts at the top and follows living parents.
    const living = groups.models.filter((group) => !group.get('archived'));
    const childrenOf = groupBy(living, (group) => group.get('parentId'));
    const branch = (group: Group, lastOnes: readonly boolean[]): Row[] => {
      const children = childrenOf.get(group.id) ?? [];
      // A fold counts at the top level alone, where its button is drawn. A category that was
      // folded and then moved below another shows its children, as it could not be unfolded there.
      const shown = this.#folded.has(group.id) && !lastOnes.length ? [] : children;
      // The last child is judged among the living siblings, so an archived one at the end leaves
      // no open line.
      const below = shown.flatMap((child) => branch(child, [...lastOnes, child === children.at(-1)]));
      return [{ group, lastOnes, hasChildren: children.length > 0 }, ...below];
    };
    // Top-level categories have null as their parentId, which serves as the key to start from.
    return (childrenOf.get(null) ?? []).flatMap((group) => branch(group, []));
  }

  #drawRow({ group, lastOnes, hasChildren }: Row): TemplateResult {
    const { id: groupId } = group;
    // The two events differ in what they carry: choosing sends the bare id, going there an object
    // with groupId.
    const pick = (): unknown =>
      this.options.action
        ? this.trigger('action:select-group', groupId)
        : this.trigger('action:pan-to-group', { groupId });
    const isTop = !lastOnes.length;
    // Picks the piece of line for one level. The deepest level joins the row itself, with an elbow
    // for a last child and a tee otherwise; the levels before it run through or leave a gap. So
    // [false, true] draws 'through' and 'elbow', and [true, false] draws 'gap' and 'tee'.
    const lineAt = (isLast: boolean, level: number): string =>
      level === lastOnes.length - 1 ? (isLast ? 'elbow' : 'tee') : isLast ? 'gap' : 'through';
    return html`<li class="group-item ${hueOf(this.options.entityManager, groupId)}" data-id=${groupId}>
      <button type="button" class="menu-item group" @click=${pick}>
        <span class="tree">
          ${isTop ? html`<i class="dot"></i>` : lastOnes.map((isLast, level) => html`<i class=${lineAt(isLast, level)}></i>`)}
        </span>
        <bdi>${group.getName()}</bdi>
      </button>
      ${isTop && hasChildren ? this.#drawFold(group) : nothing}${this.#drawCheckbox(group, isTop)}
    </li>`;
  }

  #drawFold({ id }: Group): TemplateResult {
    const isOpen = !this.#folded.has(id);
    const toggle = (): void => {
      // Deleting from a Set tells whether the id was there, so one line both unfolds a folded
      // category and folds an open one.
      if (!this.#folded.delete(id)) this.#folded.add(id);
      this.render();
    };
    return html`<button
      type="button"
      class="btn btn-quiet btn-icon small expand-children"
      aria-label=${i18n.getSingular('Sub-categories')}
      aria-expanded=${isOpen}
      @click=${toggle}
    >
      <i class=${isOpen ? 'icon-hv_arrow_up' : 'icon-hv_arrow_down'}></i>
    </button>`;
  }

  /** Only a top-level category has a column to hide. */
  #drawCheckbox(group: Group, isTop: boolean): unknown {
    const { columnView: columns } = this.options;
    if (!columns || !isTop) return nothing;
    // The browser flips the box by itself at a click. live() compares with the box as it is now
    // and not with the value drawn last, so a redraw sets it right.
    const isShown = !columns.isGroupHidden(group.id);
    return html`<input
      type="checkbox"
      class="check"
      aria-label=${i18n.getSingular('Show {{name}}', { name: group.getName() })}
      .checked=${live(isShown)}
      @change=${() => (isShown ? columns.hideGroup(group.id) : columns.showGroup(group.id))}
    />`;
  }

  #onKey(event: KeyboardEvent): void {
    // These are the name buttons in the order of the rows; the rows' own class is group-item and
    // does not match.
    const names = [...this.el.querySelectorAll<HTMLElement>('.group')];
    // The whole row is asked for the focus, so the arrows also work from its fold button or
    // checkbox. With the focus outside the rows this is -1.
    const at = names.findIndex((name) => name.parentElement?.contains(document.activeElement));
    // Nor may the canvas below pan.
    if (event.key.startsWith('Arrow')) event.preventDefault();
    // When the key moves nothing, the index falls back to -1, where the array has no element, and
    // the focus stays.
    names[nextIndex(event.key, at, names.length) ?? -1]?.focus();
  }
}

/** "Categories" in the sub-header of a board: it opens the list. */
export class CategoriesButton extends View<ListEvents> {
  #popup: Popup | undefined;

  constructor(private readonly options: ListOptions) {
    super(Object.assign(document.createElement('button'), { type: 'button', className: 'btn btn-quiet' }));
    this.el.id = 'visual-category-selector-menu-button';
    this.el.ariaHasPopup = 'dialog';
    this.el.title = i18n.getSingular('Categories');
    // A second click closes the list: a truthy answer from closePopupOf stops the opening.
    this.listenToDom(this.el, 'click', () => closePopupOf(this.el) || this.#open());
    // The popup is not part of the button's element, so it has to be closed when the button goes.
    this.own(() => this.#popup?.close());
  }

  protected override template(): TemplateResult {
    return html`<i class="icon-bullets"></i><span class="tool-label">${i18n.getSingular('Categories')}</span>`;
  }

  /**
   * The list is drawn before the popup gets its element. Going to a category leaves the popup
   * open, as the checkboxes and other rows may still be wanted; choosing one closes it.
   */
  #open(): void {
    const list = new List(this.options).render();
    list.on('action:pan-to-group', (category) => this.trigger('action:pan-to-group', category));
    list.on('action:select-group', (groupId) => {
      this.trigger('action:select-group', groupId);
      this.#popup?.close();
    });
    this.#popup = openPopup(list.el, {
      anchor: this.el,
      placement: 'bottom-end',
      gap: 4,
      onClose: () => list.remove(),
    });
  }
}
