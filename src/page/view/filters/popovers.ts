/*
 * Draws the contents of the popovers in which filter values are chosen: switches for fixed values,
 * a calendar for a day, and a token input for tags, keywords, projects and people. Data goes in a
 * circle: a click or widget event changes the shared `FilterSelection`, its `change` event renders
 * the popover, and the template reads the selection anew. The calendar and the token input have
 * state of their own, so the templates bring them in line with the selection on each render. A
 * popover asks to be closed by triggering `view:closed`.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import { Calendar } from '../../kit/calendar';
import { TokenInput, type TokenOption } from '../../kit/token_input';
import { writeSetting } from '../common/write_setting';
import { choices, drawAssignee } from './kinds';
import {
  type ChoiceKind,
  type DateKind,
  type FilterKind,
  type FilterSelection,
  matchAllKeys,
  notSet,
  type TokenKind,
} from './selection';

/** What is in the popover of one control. It holds no choice of its own, and lives for one opening. */
export abstract class FilterPopover<K extends FilterKind = FilterKind> extends View {
  /**
   * Nothing may render while this constructor runs: the private fields of the subclasses, which
   * their templates read, are set only after it returns.
   */
  constructor(
    protected readonly selection: FilterSelection,
    readonly kind: K,
  ) {
    super();
    this.listenTo(selection, 'change', () => this.render());
  }

  /**
   * Clear removes all values of the kind and then closes, even when there was nothing to remove.
   * `start` is placed before the two buttons.
   */
  protected drawFooter(start: unknown = nothing): TemplateResult {
    const clear = (): void => {
      this.selection.remove(this.kind);
      this.trigger('view:closed');
    };
    return html`<footer>
      ${start}
      <button type="button" class="btn btn-quiet small clear" @click=${clear}>${i18n.getSingular('Clear')}</button>
      <button type="button" class="btn btn-quiet small close" @click=${() => this.trigger('view:closed')}>
        ${i18n.getSingular('Close')}
      </button>
    </footer>`;
  }
}

/** A few fixed values, each a switch. */
export class ChoiceFilter extends FilterPopover<ChoiceKind> {
  /**
   * A click leaves the popover open. Whether values add up is decided by the selection: with
   * IN_PROGRESS on, a click on ON_HOLD switches the first off, while two efforts can both stay on.
   */
  protected override template(): TemplateResult {
    const { selection, kind } = this;
    return html`<div class="filter-choices">
        ${choices[kind]().map(({ value, label, mark }) => {
          const isOn = selection.has(kind, value);
          return html`<button
            type="button"
            class="menu-item ${isOn ? 'active' : ''}"
            value=${value}
            aria-pressed=${isOn}
            @click=${() => selection.toggle(kind, value)}
          >
            ${mark}${label}${isOn ? html`<i class="icon-check end"></i>` : nothing}
          </button>`;
        })}
      </div>
      ${this.drawFooter()}`;
  }
}

/** One day, or the tasks without the date. */
export class DateFilter extends FilterPopover<DateKind> {
  readonly #calendar = new Calendar({ canClear: true });

  constructor(selection: FilterSelection, kind: DateKind) {
    super(selection, kind);
    // A pick without a day takes the filter away. A new day needs no removal of the old one, since
    // `add` keeps a single value for date kinds.
    this.listenTo(this.#calendar, 'pick', (day) => (day ? selection.add(kind, day) : selection.remove(kind)));
  }

  protected override template(): TemplateResult {
    const { selection, kind } = this;
    // Date kinds hold at most one value, so the first is all there is; it is undefined when
    // nothing is chosen.
    const [value] = selection.valuesOf(kind);
    const isNotSet = value === notSet;
    const day = isNotSet ? undefined : value;
    // The calendar knows only days, so "Not set" reaches it as no day. The comparison spares it a
    // call on renders that leave the day as it was.
    if (day !== this.#calendar.selected) this.#calendar.setSelected(day);
    return html`${this.#calendar.el}${this.drawFooter(
      html`<button
        type="button"
        class="chip filter start ${isNotSet ? 'active' : ''}"
        aria-pressed=${isNotSet}
        @click=${() => selection.toggle(kind, notSet)}
      >
        ${i18n.getSingular('Not set')}
      </button>`,
    )}`;
  }
}

/**
 * `none` replaces the whole input when there are no options. Keywords always count as having
 * options, so theirs goes to the input as its text for an empty list.
 */
const tokenTexts: Readonly<Record<TokenKind, () => { placeholder: string; none: string }>> = {
  tags: () => ({ placeholder: i18n.getSingular('Find a tag'), none: i18n.getSingular('No task has a tag yet') }),
  keywords: () => ({
    placeholder: i18n.getSingular('Type a keyword'),
    none: i18n.getSingular('Looks in names and notes. Press Enter to add a word.'),
  }),
  projects: () => ({
    placeholder: i18n.getSingular('Find a Task Board'),
    none: i18n.getSingular('You have no Task Boards yet'),
  }),
  assignees: () => ({
    placeholder: i18n.getSingular('Find a person'),
    none: i18n.getSingular('There is nobody to choose'),
  }),
};

/** Several values out of many, or freely typed ones. */
export class TokenFilter extends FilterPopover<TokenKind> {
  readonly #list = document.createElement('div');
  readonly #input: TokenInput;
  #hasOptions = false;

  constructor(
    selection: FilterSelection,
    kind: TokenKind,
    private readonly entityManager: EntityStore,
    private readonly getOptions: () => readonly TokenOption[],
  ) {
    super(selection, kind);
    const { placeholder, none } = tokenTexts[kind]();
    const draw = ({ id, name }: TokenOption): TemplateResult =>
      html`${kind === 'assignees' ? drawAssignee(entityManager, id) : nothing}<span class="clip" dir="auto"
          >${name}</span
        >`;
    // Used for keywords only. The typed text is both id and name, so the word itself becomes the
    // value in the selection.
    const create = {
      make: (text: string) => ({ id: text, name: text }),
      row: (option: string) => i18n.getSingular('Add {{option}}…', { option }),
    };
    const nothingText = (typed: string): string => {
      if (kind === 'keywords') return none;
      return typed ? i18n.getSingular('Nothing found') : i18n.getSingular('All are chosen');
    };
    this.#input = new TokenInput({
      options: [],
      placeholder,
      listPlace: this.#list,
      choosesOnTab: true,
      row: draw,
      token: draw,
      nothingText,
      ...(kind === 'keywords' && { create }),
    });
    // `add` and `remove` trigger no change when the value is already in or already gone, so a
    // repeated event causes no further render.
    this.listenTo(this.#input, 'add', (value) => selection.add(kind, value));
    this.listenTo(this.#input, 'remove', (value) => selection.remove(kind, value));
    this.own(() => this.#input.destroy());
    // "Must match all" is stored in the user's settings and not in the selection, so its change
    // has to be listened for separately.
    if (entityManager.user) this.listenTo(entityManager.user, 'change:settings', () => this.render());
    // Must come after the input is made, because the options are handed to it.
    this.#takeOptions();
  }

  /**
   * For when the options have changed outside. Focus moves only if the input has just taken the
   * place of the "none" text, and the render comes first to put it there. A popover that already
   * had options keeps the focus where it is.
   */
  updateOptions(): void {
    const hadOptions = this.#hasOptions;
    this.#takeOptions();
    this.render();
    if (this.#hasOptions && !hadOptions) this.#input.focus();
  }

  protected override template(): TemplateResult {
    const { selection, kind } = this;
    if (!this.#hasOptions) return html`<p class="muted no-options">${tokenTexts[kind]().none}</p>`;
    // Keyword options are fetched again at each render; the other kinds wait for `updateOptions`.
    if (kind === 'keywords') this.#takeOptions();
    this.#input.setItems(selection.valuesOf(kind));
    // Projects have no entry in `matchAllKeys`, so they get the footer without the checkbox.
    return html`${this.#input.el}${this.#list}${this.drawFooter(kind === 'projects' ? nothing : this.#drawMatchAll(kind))}`;
  }

  #takeOptions(): void {
    const options = this.getOptions();
    this.#hasOptions = this.kind === 'keywords' || options.length > 0;
    this.#input.setOptions(options);
  }

  /**
   * A click ticks the box in the DOM before the setting is written. `live` compares with that real
   * state and not with the last rendered value, so the box cannot drift from the setting. While
   * `nobody` is chosen the box is disabled and unticked, but the stored setting stays.
   */
  #drawMatchAll(kind: keyof typeof matchAllKeys): TemplateResult {
    const { selection, entityManager } = this;
    const isOn = selection.operatorOf(kind, entityManager.user) === 'AND';
    return html`<label class="choice start">
      <input
        type="checkbox"
        class="check"
        id="must-match-all"
        .checked=${live(isOn)}
        ?disabled=${!selection.canMatchAll(kind)}
        @change=${() => writeSetting(entityManager, matchAllKeys[kind], !isOn)}
      />${i18n.getSingular('Must match all')}
    </label>`;
  }
}
