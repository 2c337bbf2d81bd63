/*
 * Shows the present choice as a button and opens an EntityList under it on a click. Rows are built
 * from the host's callbacks at each opening, and again on update while the list is open. A chosen
 * row comes back through onEntitySelect, which sets the choice, asks the host and takes it back if
 * the host answers false. The choice is held here as well as in the props, so the button can
 * change before the host updates it.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../shared/i18n/current';
import { ViewComponent } from '../../base/halvoran/component';
import { closePopupOf, openPopup, type Popup } from '../../kit/popover';
import type { Group } from '../../model/group';
import type { Project } from '../../model/project';
import { User } from '../../model/user';
import { UserGroup } from '../../model/user_group';
import { drawFace } from '../avatar/face_template';
import { drawTeamFace } from '../avatar/team_face_template';
import { drawStems } from '../widgets/task/common/group_tree';
import { EntityList, type EntityRow } from './entity_list';

type Pickable = Project | Group | User | UserGroup;

export interface EntityEntry<E> {
  entity: E;
  /** Shown as such and not taken, but reported: the host says why. */
  disabled?: boolean;
  /** One element for each category above it. */
  nestedLevel?: readonly unknown[];
  nestedLevelColor?: string;
}

interface Texts {
  searchPlaceholder: string;
  recentEntitiesLabel: string;
  allEntitiesLabel: string;
  noEntitiesFoundLabel: string;
  notSetLabel: string;
}

export interface EntityPickerProps<E extends Pickable> extends Partial<Texts> {
  entityType: 'PROJECT' | 'GROUP' | 'USER';
  activeEntity?: E | null | undefined;
  /** Asked at each opening; the order is kept. */
  getEntities: () => readonly EntityEntry<E>[];
  getRecentEntities?: () => readonly EntityEntry<E>[];
  /** Asked with them: more are on their way, and the host updates the picker when they are here. */
  areMoreComing?: () => boolean;
  showRecents?: boolean;
  /** What they are called here, where that is not their name. */
  nameOf?: (entity: E) => string;
  /** Offers to choose nothing. */
  showBlankOption?: boolean;
  /** This board counts as none, and choosing none is the way to it. */
  inboxId?: string | undefined;
  hideSectionHeaders?: boolean;
  /** Shown as a link with this text, not as a field with the present choice. */
  textPicker?: boolean;
  textPickerLinkLabel?: string;
  /** What is chosen here, for those who can't see it. */
  label?: string;
  /** Answers false to keep the former choice. */
  onEntitySelect: (entity: E | undefined) => boolean | void;
}

/**
 * Functions rather than strings, so the texts are translated when they are asked for and not when
 * the module loads.
 */
const usualTexts: Record<EntityPickerProps<Pickable>['entityType'], () => Texts> = {
  PROJECT: () => ({
    searchPlaceholder: i18n.getSingular('Type to find a Task Board'),
    recentEntitiesLabel: i18n.getSingular('Recent Task Boards'),
    allEntitiesLabel: i18n.getSingular('All Task Boards'),
    noEntitiesFoundLabel: i18n.getSingular('No Task Boards found'),
    notSetLabel: i18n.getSingular('Not set'),
  }),
  GROUP: () => ({
    searchPlaceholder: i18n.getSingular('Type to find a Category'),
    recentEntitiesLabel: i18n.getSingular('Recent Categories'),
    allEntitiesLabel: i18n.getSingular('All Categories'),
    noEntitiesFoundLabel: i18n.getSingular('No Categories found'),
    notSetLabel: i18n.getSingular('No category'),
  }),
  USER: () => ({
    searchPlaceholder: i18n.getSingular('Type to find a person'),
    recentEntitiesLabel: i18n.getSingular('Recent people'),
    allEntitiesLabel: i18n.getSingular('All people'),
    noEntitiesFoundLabel: i18n.getSingular('Nobody found'),
    notSetLabel: i18n.getSingular('Not set'),
  }),
};

function nameOf(entity: Pickable): string {
  if (entity instanceof UserGroup) return entity.get('name');
  return entity instanceof User ? entity.getDisplayName() : entity.getName();
}

/** A button that opens a searchable list of boards, categories or people. */
export class EntityPicker<E extends Pickable> extends ViewComponent<EntityPickerProps<E>> {
  #active: E | undefined;
  /**
   * Set only while the list is on screen; updateEntities does nothing without it.
   */
  #open: { popup: Popup; list: EntityList } | undefined;

  protected override start(): void {
    this.el.className = 'entity-picker';
    this.#active = this.props.activeEntity ?? undefined;
    this.own(() => this.#open?.popup.close());
  }

  override update(props: EntityPickerProps<E>): void {
    // The choice follows the new props entirely: an update that leaves out activeEntity clears it.
    // It is set before super.update, so a redraw from there shows the new choice, and the open
    // list is filled last because #fill reads this.props.
    this.#active = props.activeEntity ?? undefined;
    super.update(props);
    this.updateEntities();
  }

  /** Asks for the entries again, if they are on screen. */
  updateEntities(): void {
    if (this.#open) this.#fill(this.#open.list);
  }

  #fill(list: EntityList): void {
    list.setRows(this.#rows(), this.props.areMoreComing?.());
  }

  /** Chooses as a person does, and reports it. */
  onEntitySelect(entity: E | null | undefined): void {
    // Only a plain false brings the former choice back; a host that returns nothing has accepted.
    // The button is drawn again in both cases.
    const former = this.#active;
    this.#active = entity ?? undefined;
    if (this.props.onEntitySelect(entity ?? undefined) === false) this.#active = former;
    this.requestRender();
  }

  protected override template(): TemplateResult {
    const { textPicker, textPickerLinkLabel, label } = this.props;
    const chosen = this.#chosen;
    // An empty link text falls through to the name of the choice, or to the text for none.
    const text = (textPicker && textPickerLinkLabel) || (chosen ? this.#nameOf(chosen) : this.#texts.notSetLabel);
    return html`<button
      type="button"
      class=${textPicker ? 'entity-picker-link' : 'input entity-picker-button'}
      aria-haspopup="dialog"
      aria-label=${label ? `${label}: ${text}` : nothing}
      @click=${this.#onClick}
    >
      <span class="clip" dir="auto">${text}</span>${textPicker ? nothing : html`<i class="icon-chevron-down"></i>`}
    </button>`;
  }

  get #chosen(): E | undefined {
    // With the inbox chosen, the button reads as not set and no row is ticked, though #active
    // still holds that board.
    return this.#active?.id === this.props.inboxId ? undefined : this.#active;
  }

  #nameOf(entity: E): string {
    return this.props.nameOf?.(entity) ?? nameOf(entity);
  }

  get #texts(): Texts {
    // Props are spread last, so a text from the host replaces the usual one. Only a text that is
    // left out altogether falls back.
    return { ...usualTexts[this.props.entityType](), ...this.props };
  }

  #rows(): EntityRow[] {
    const { getEntities, getRecentEntities, showRecents, showBlankOption, inboxId, hideSectionHeaders } = this.props;
    const { recentEntitiesLabel, allEntitiesLabel, notSetLabel } = this.#texts;
    const chosen = this.#chosen;
    const recent = (showRecents && getRecentEntities?.()) || [];
    // Recent entries are marked as repeated, so a search, which goes through the full list too,
    // shows them once. Headings are needed only to part the two groups, and are left out when
    // there are no recent entries.
    const rowsOf = (entries: readonly EntityEntry<E>[], heading: string, isRepeated: boolean): EntityRow[] =>
      entries.map((entry) => ({
        name: this.#nameOf(entry.entity),
        mark: markOf(entry),
        heading: recent.length && !hideSectionHeaders ? heading : undefined,
        isRepeated,
        isChosen: entry.entity.id === chosen?.id,
        isDisabled: entry.disabled ?? false,
        // A disabled entry goes straight to the host and not through this.onEntitySelect: the
        // choice stays as it was, and the answer is not looked at.
        run: () => (entry.disabled ? this.props.onEntitySelect(entry.entity) : this.onEntitySelect(entry.entity)),
      }));
    // It is searched by its name like other rows, so "Not set" goes away once the typed words
    // don't fit it. Choosing it reports undefined to the host.
    const blank: EntityRow = {
      name: notSetLabel,
      mark: this.props.entityType === 'GROUP' ? drawStems(0) : nothing,
      isChosen: !chosen,
      run: () => this.onEntitySelect(null),
    };
    // A showBlankOption of true or false decides alone. Left out, the row is offered only if there
    // is an inbox and another board is chosen: with the inbox itself chosen, #chosen is undefined
    // and there is nothing to undo.
    return [
      ...((showBlankOption ?? (inboxId && chosen)) ? [blank] : []),
      ...rowsOf(recent, recentEntitiesLabel, true),
      ...rowsOf(getEntities(), allEntitiesLabel, false),
    ];
  }

  readonly #onClick = ({ currentTarget: anchor }: Event): void => {
    // A truthy answer from closePopupOf ends the click here, so a press on the button of an open
    // list does not open it anew.
    if (!(anchor instanceof Element) || closePopupOf(anchor)) return;
    const { searchPlaceholder, noEntitiesFoundLabel } = this.#texts;
    const list = this.replaceView('list', new EntityList(searchPlaceholder, noEntitiesFoundLabel));
    // Filled before the popup opens, so the list has its rows when it is placed. Scrolling to the
    // marked row comes after, as it takes an element that is laid out.
    this.#fill(list);
    // Runs when the popup closes. Forgetting #open stops later updates from filling a list that is
    // gone.
    const onClose = (): void => {
      this.#open = undefined;
      this.removeView('list');
    };
    const popup = openPopup(list.el, { anchor, placement: 'bottom-start', hasAnchorWidth: true, onClose });
    list.on('view:closed', popup.close);
    list.showActive();
    this.#open = { popup, list };
  };
}

function markOf({ entity, nestedLevel, nestedLevelColor }: EntityEntry<Pickable>): unknown {
  if (entity instanceof User) return drawFace(entity, { size: 22, isDecorative: true });
  // The wrapper makes no box of its own (display: contents) but still hands the size down to the
  // face as a custom property.
  if (entity instanceof UserGroup)
    return html`<span style=${styleMap({ display: 'contents', '--avatar-size': '22px' })}
      >${drawTeamFace(entity)}</span
    >`;
  // No nestedLevel means no mark, while an empty one still gets drawStems(1). Two categories above
  // give drawStems(3); the blank row of a category picker has drawStems(0).
  if (!nestedLevel) return nothing;
  return html`<span style=${styleMap({ '--hue': nestedLevelColor })}>${drawStems(nestedLevel.length + 1)}</span>`;
}
