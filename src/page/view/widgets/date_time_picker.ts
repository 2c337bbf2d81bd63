import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { TaskFields } from '../../../shared/protocol/fields/task';
import { formatUserDate, getMomentDateFromUserDate } from '../../base/date/util';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { rememberFocus } from '../../base/overlay/focus';
import { addLayer, attachTo, isInside } from '../../base/overlay/layers';
import { openPopup, type PopupOptions } from '../../kit/popover';
import { GetRecursionText } from '../../model/task_labels';
import type { DateAttribute } from '../../model/task_reader';
import type { DateTimeChoice } from './date_time_choice';
import { DateTimePanel, type DateTimePanelOptions } from './date_time_picker_panel';

export type { DateTimeChoice };

export interface DateTimePickerOptions extends DateTimePanelOptions {
  /** What the date is: it names a field to those who can't see it, and is the text of a chip or toolbar link. */
  label?: string;
  /** The label stands before the field. */
  showLabel?: boolean;
  /** Stands in place of that label. */
  reminderCount?: number;
  placeholder?: string;
  /** Not a field but a button that adds a date: with its label as tooltip, or as text with `showLabel`. */
  button?: { class?: string; label?: string } | undefined;
  /** Not a field but a link in a toolbar. */
  toolbar?: boolean;
  /** Not a field but a chip in a form. */
  chip?: boolean;
  /** The whole class, such as "icon-due". */
  icon?: string;
  showDeleteCross?: boolean;
  editable?: boolean;
  /** A click beside the panel or on the field keeps what was changed, as the panel's button does. Escape discards it. */
  keepsChanges?: boolean;
  /** The panel stands in this element; without it the panel floats beside the trigger. */
  containerEl?: HTMLElement | undefined;
}

export interface DateTimePickerEvents {
  'event:datetimepicker-change': [choice: DateTimeChoice];
  /** Also when it is not editable, so that the owner can say why. */
  'event:trigger-click': [];
}

/** Stands for one date on a screen and opens the panel to choose it. The owner keeps the value and hands it back by `update`. */
export class DateTimePicker extends View<DateTimePickerEvents> {
  #options: DateTimePickerOptions;
  #closePanel: (() => void) | undefined;
  #leavePanel: (() => void) | undefined;

  constructor(options: DateTimePickerOptions) {
    super();
    this.#options = options;
    this.el.className = 'date-time-picker-view';
    this.listenTo(Events, 'day:changed', () => this.requestRender());
    this.own(() => this.close());
  }

  get isOpen(): boolean {
    return this.#closePanel !== undefined;
  }

  /** What was written in the open panel and not saved yet. */
  get unsavedNote(): string {
    const panel = this.getView('panel');
    return panel instanceof DateTimePanel ? panel.unsavedNote : '';
  }

  /** An open panel keeps what the person has chosen in it. */
  update(changes: Partial<DateTimePickerOptions>): this {
    this.#options = { ...this.#options, ...changes };
    if (this.#options.editable === false) this.close();
    return this.render();
  }

  setEditable(editable: boolean): void {
    this.update({ editable });
  }

  showDateTimePickerPopover({ focusNotes = false } = {}): void {
    this.close();
    const { editable = true, containerEl } = this.#options;
    const trigger = this.el.querySelector<HTMLElement>('.date-time-picker-trigger');
    if (!editable || !trigger) return;
    const panel = this.addView('panel', new DateTimePanel(this.#options)).render();
    panel.on('event:datetimepicker-set', (choice) => {
      // Closed first: the owner may open another picker in answer.
      this.close();
      this.trigger('event:datetimepicker-change', choice);
    });
    const onLeave = (): void => {
      if (this.#options.keepsChanges) panel.saveChanges();
    };
    const onClose = (): void => {
      this.#closePanel = undefined;
      this.removeView('panel');
      this.trigger('view:closed');
    };
    this.#closePanel = containerEl
      ? standIn(containerEl, panel, trigger, { onLeave, onClose })
      : float(panel, trigger, { onLeave, onClose });
    this.#leavePanel = onLeave;
    panel.focus(focusNotes);
  }

  close(): void {
    this.#closePanel?.();
  }

  protected override template(): TemplateResult {
    const { button, toolbar, chip, icon, label = '', showLabel, reminderCount, date, placeholder } = this.#options;
    const drawIcon = (name: string | undefined): unknown => (name ? html`<i class=${name}></i>` : nothing);
    if (toolbar) {
      const name = `add-${label.replaceAll(/\s+/g, '-').toLowerCase()}`;
      return this.#drawTrigger(
        `btn btn-quiet ${name} ${icon ? 'toolbar-link btn-icon' : ''}`,
        icon ? drawIcon(icon) : label,
        icon && label,
      );
    }
    if (button) {
      const content = html`${drawIcon(icon ?? 'icon-plus')}${showLabel ? button.label : nothing}`;
      const classes = `btn btn-quiet small ${showLabel ? '' : 'btn-icon'} ${button.class ?? ''}`;
      return this.#drawTrigger(classes, content, showLabel ? undefined : button.label);
    }
    const { hasTime = false, hideTime = false } = this.#options;
    const text = date ? formatUserDate({ date, hasTime, hideTime }) : undefined;
    const repeats = date ? GetRecursionText(this.#options.repeats) : '';
    if (chip) {
      const content = html`${drawIcon(icon)}${label} ${text}${drawIcon(repeats && 'icon-repeat')}`;
      return html`<span class="date-chip">${this.#drawTrigger('chip filter', content)}${this.#drawRemove()}</span>`;
    }
    const shown = text ?? placeholder ?? i18n.getSingular('No date');
    const name = showLabel || !label ? nothing : html`<span class="unseen-label">${label}: </span>`;
    return html`${showLabel ? html`<span class="details-label">${reminderCount ? `${reminderCount}.` : label}</span>` : nothing}
      <span class="date-time-picker-input-container">
        ${this.#drawTrigger(`date-field ${date ? '' : 'placeholder'}`, html`${name}${shown}`)}${this.#drawRemove()}
      </span>
      ${repeats ? html`<span class="repeats" @click=${this.#onClick}>${repeats}</span>` : nothing}`;
  }

  #drawTrigger(classes: string, content: unknown, title?: string): TemplateResult {
    const isDisabled = this.#options.editable === false;
    return html`<button
      type="button"
      class="date-time-picker-trigger ${classes} ${isDisabled ? 'disabled' : ''}"
      title=${title || nothing}
      aria-label=${title || nothing}
      aria-haspopup="dialog"
      aria-disabled=${isDisabled || nothing}
      @click=${this.#onClick}
    >
      ${content}
    </button>`;
  }

  #drawRemove(): TemplateResult | typeof nothing {
    const { showDeleteCross, date, editable = true, deletable = true, reminderCount } = this.#options;
    if (!showDeleteCross || !date || !editable || !deletable) return nothing;
    const label = i18n.getSingular('Remove');
    return html`<button
      type="button"
      class="task-edit-remove-date"
      data-removes=${reminderCount ? 'reminder' : nothing}
      title=${label}
      aria-label=${label}
      @click=${this.#onRemove}
    >
      <i class="icon-close"></i>
    </button>`;
  }

  readonly #onClick = (): void => {
    this.trigger('event:trigger-click');
    if (!this.isOpen) return this.showDateTimePickerPopover();
    this.#leavePanel?.();
    this.close();
  };

  readonly #onRemove = (event: Event): void => {
    this.closeTooltip(event);
    this.close();
    // The cross is about to go, and the focus would go with it.
    this.el.querySelector<HTMLElement>('.date-time-picker-trigger')?.focus();
    this.trigger('event:datetimepicker-change', { date: null, hasTime: false, repeats: null });
  };
}

type PanelEnds = Required<Pick<PopupOptions, 'onLeave' | 'onClose'>>;

function float(panel: DateTimePanel, trigger: HTMLElement, ends: PanelEnds): () => void {
  panel.el.classList.add('popover');
  return openPopup(panel.el, { anchor: trigger, placement: 'bottom-start', hasBackdrop: true, ...ends }).close;
}

function standIn(container: HTMLElement, panel: DateTimePanel, trigger: HTMLElement, ends: PanelEnds): () => void {
  const giveFocusBack = rememberFocus(panel.el);
  const close = (): void => {
    trigger.ariaExpanded = 'false';
    takeAway();
    giveFocusBack();
    ends.onClose();
  };
  const takeAway = addLayer({ el: panel.el, dismiss: close });
  // On the click, not the press: what lies below moves up when the panel goes.
  const onClick = (event: Event): void => {
    if (isInside(event, panel) || isInside(event, trigger)) return;
    ends.onLeave();
    close();
  };
  panel.listenToDom(document, 'click', onClick, { capture: true });
  attachTo(trigger, panel.el);
  trigger.ariaExpanded = 'true';
  container.append(panel.el);
  panel.el.scrollIntoView({ block: 'nearest' });
  return close;
}

/** What a picker must know of a task's start or due date. */
export function taskDateOptions(
  task: Readonly<Pick<TaskFields, DateAttribute>> & { readonly repeats: DateTimeChoice['repeats'] },
  attribute: DateAttribute,
): Partial<DateTimePickerOptions> {
  const own = task[attribute];
  const other = task[attribute === 'startAt' ? 'dueAt' : 'startAt'];
  const related = getMomentDateFromUserDate(other);
  return {
    date: getMomentDateFromUserDate(own),
    hasTime: own?.hasTime,
    hideTime: own?.hideTime,
    forceTime: other?.hasTime,
    timePicker: true,
    keepsChanges: true,
    ...(attribute === 'startAt'
      ? { maxDateChange: related, dateChangeLabel: 'due' }
      : { minDateChange: related, dateChangeLabel: 'start', recurringPicker: true, repeats: task.repeats }),
  };
}
