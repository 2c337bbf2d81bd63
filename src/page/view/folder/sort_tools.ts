/*
 * Offers the sorting, its order and, where wanted, the filter of the lists, each as a button with
 * a menu. A choice of sorting is not applied directly: it is written to the user's settings, and
 * the 'change:settings' event that follows updates the fields here and tells the lists through
 * Events. A choice made on another device can thus take the same path. The filter is not stored;
 * it travels as the 'folders:change:view' event, which this view also hears itself.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { UserSettings } from '../../../shared/protocol/fields/user';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import { openMenu } from '../../kit/menu';
import { updateUser } from '../../model/user_state';
import { directionOf, kindOfFilter, type Sort, type SortDirection, sortOf } from './util';

/**
 * A function rather than a constant, so the labels are looked up at each drawing and not once when
 * the module loads.
 */
const sorts = (): [Sort, string][] => [
  ['RECENTLY_OPENED', i18n.getSingular('Last opened')],
  ['RECENTLY_UPDATED', i18n.getSingular('Last updated')],
  ['RECENTLY_CREATED', i18n.getSingular('Date created')],
  ['ALPHABETICAL', i18n.getSingular('Name')],
];

const views = (): [string, string][] => [
  ['PARENT', i18n.getSingular('All')],
  ['FOLDERS', i18n.getSingular('Folders')],
  ['TASK_BOARDS', i18n.getSingular('Task Boards')],
  ['MIND_MAPS', i18n.getSingular('Mind Maps')],
  ['PROJECT_BOARDS', i18n.getSingular('Whiteboards')],
  ['ARCHIVED', i18n.getSingular('Archived')],
  ['TEMPLATE', i18n.getSingular('Templates')],
];

/** How the lists are ordered, which follows the person to every device, and what they show. */
export class SortTools extends View {
  #sortBy: Sort;
  #direction: SortDirection;
  /**
   * Must be one of the ids in `views`, or the button would show its label instead of a choice.
   */
  #view = 'PARENT';

  constructor(
    private readonly entityManager: EntityStore,
    private readonly hasViewOptions: boolean,
  ) {
    super();
    this.el.className = 'folder-sort-tools';
    this.#sortBy = sortOf(entityManager);
    this.#direction = directionOf(entityManager);
    // Without a user there are no settings to follow, and the values read above stay.
    if (entityManager.user) this.listenTo(entityManager.user, 'change:settings', () => this.userSettingsChanged());
    this.listenTo(Events, 'folders:change:view', (view) => {
      const kind = kindOfFilter(view);
      // A view matches by its id or by standing for the same kind of board. The test of `kind`
      // comes first, since two filters without a kind would otherwise count as equal and the first
      // of the list would win. A view that matches nothing falls back to 'PARENT'.
      this.#view = views().find(([id]) => id === view || (kind && kindOfFilter(id) === kind))?.[0] ?? 'PARENT';
      this.requestRender();
    });
  }

  userSettingsChanged(): void {
    const [sortBy, direction] = [sortOf(this.entityManager), directionOf(this.entityManager)];
    // Settings also change for other reasons, so an event goes out just for a value that differs.
    // The field is assigned while the argument is evaluated, before any listener runs.
    if (sortBy !== this.#sortBy) Events.trigger('folders:change:sort-by', (this.#sortBy = sortBy));
    if (direction !== this.#direction) Events.trigger('folders:change:sort-direction', (this.#direction = direction));
    this.requestRender();
  }

  protected override template(): TemplateResult {
    // The stored word is the same for every sorting, but it reads differently: 'ASC' is "A to Z"
    // for names and "Newest first" for times.
    const directions: [SortDirection, string][] =
      this.#sortBy === 'ALPHABETICAL'
        ? [
            ['ASC', i18n.getSingular('A to Z')],
            ['DESC', i18n.getSingular('Z to A')],
          ]
        : [
            ['ASC', i18n.getSingular('Newest first')],
            ['DESC', i18n.getSingular('Oldest first')],
          ];
    // Takes the key first and returns the function for the menu. K ties both together, so a
    // direction cannot be stored as a sorting.
    const store =
      <K extends 'folderSortBy' | 'folderSortDirection'>(key: K) =>
      (value: UserSettings[K]) =>
        updateUser(this.entityManager, new PatchBuilder().updateObject('settings', key, value).getPatches());
    const show = (view: string): void => void Events.trigger('folders:change:view', view);
    return html`${this.hasViewOptions ? drawChoice(i18n.getSingular('Show'), views(), this.#view, show, 'filter') : nothing}
    ${drawChoice(i18n.getSingular('Sort by'), sorts(), this.#sortBy, store('folderSortBy'))}
    ${drawChoice(i18n.getSingular('Order'), directions, this.#direction, store('folderSortDirection'), 'sort')}`;
  }
}

/** A button that shows what is chosen and opens the others. One with an icon may lose its words where room is short. */
export function drawChoice<K extends string>(
  label: string,
  choices: readonly (readonly [id: K, label: string])[],
  chosen: K,
  choose: (id: K) => void,
  icon?: string,
): TemplateResult {
  // A chosen id that is not among the choices shows the label instead.
  const text = choices.find(([id]) => id === chosen)?.[1] ?? label;
  const open = ({ currentTarget: button }: Event): void => {
    if (!(button instanceof Element)) return;
    const entries = choices.map(([id, name]) => ({
      label: name,
      isActive: id === chosen,
      // Pressing the active entry stops at the comparison, so nothing is written or triggered
      // again.
      run: () => id === chosen || choose(id),
    }));
    openMenu(button, entries, { label, placement: 'bottom-end' });
  };
  return html`<button
    type="button"
    class="btn btn-quiet small"
    title=${label}
    aria-label="${label}: ${text}"
    aria-haspopup="menu"
    @click=${open}
  >
    ${icon ? html`<i class="icon-${icon}"></i><span class="optional">${text}</span>` : html`${text}<i class="icon-chevron-down"></i>`}
  </button>`;
}
