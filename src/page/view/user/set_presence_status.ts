/*
 * Lets the signed-in user edit a draft of their presence status. The type buttons, the text field,
 * the suggestions, the menu and the date picker all feed one method that replaces the draft and
 * renders again, so the template is drawn from the draft alone, apart from the raw text in the
 * field. Nothing reaches the store before saving, when the draft is compared with the stored
 * status and the differences go out as patches. Whether the draft counts as set decides if
 * suggestions or the clear time are shown.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../shared/i18n/current';
import type { PresenceClearType, PresenceStatusType } from '../../../shared/protocol/fields/user';
import { createMomentFast, getFormattedDateShort, localNow } from '../../base/date/util';
import { Dialog } from '../../base/overlay/dialog';
import { type SuggestedStatus, UserPresence } from '../../base/user/presence';
import type { EntityStore } from '../../collection/entities';
import { openMenu } from '../../kit/menu';
import { updateUser } from '../../model/user_state';
import { drawCancelButton, drawCloseButton, onSubmit, typedIn } from '../common/dialog_parts';
import { signedInUser } from '../common/signed_in';
import { drawTool } from '../common/tool_button';
import { DateTimePicker } from '../widgets/date_time_picker';
import {
  generateDefaultCustomStatusClearAt,
  noStatus,
  type PresenceDraft,
  presenceOf,
  presencePatches,
} from './presence_status';

const drawDot = (type: PresenceStatusType): TemplateResult =>
  html`<i class="status-dot" style=${styleMap({ background: UserPresence.getStatusTypeColor(type) })}></i>`;

/** Where the person says whether they are there, in their own words, and for how long that holds. */
export class SetPresenceStatus extends Dialog {
  readonly #picker: DateTimePicker;
  /**
   * Replaced as a whole on a change and not written into, because it may be the shared noStatus
   * object.
   */
  #draft: PresenceDraft;
  /** With the white space at its ends, which is not saved. */
  #typed: string;

  constructor(private readonly options: { entityManager: EntityStore }) {
    super();
    const { entityManager } = options;
    this.#draft = presenceOf(signedInUser(entityManager));
    this.#typed = this.#draft.text;
    // Made once and kept for the life of the dialog; the template shows its element only while the
    // clear type is CUSTOM.
    this.#picker = this.addView(
      'custom-clear-after-picker',
      new DateTimePicker({
        entityManager,
        label: i18n.getSingular('Date'),
        placeholder: i18n.getSingular('Set date'),
        hasTime: true,
        timePicker: true,
        timeRequired: true,
        allowInPast: false,
        deletable: false,
        editable: true,
      }),
    );
    this.#picker.on('event:datetimepicker-change', ({ date }) =>
      this.#change({ clearAt: date?.toISOString() ?? null }),
    );
  }

  /**
   * The clear type and the end do not count: online without a text is no status, whatever time was
   * chosen for it.
   */
  get #isSet(): boolean {
    return this.#draft.text !== '' || this.#draft.type !== 'ONLINE';
  }

  protected override template(): TemplateResult {
    const { type, text } = this.#draft;
    const label = i18n.getSingular("What's your status?");
    // The button that was clicked vanishes with the text, so the focus moves to the field.
    const clearText = (): void => {
      this.#type('');
      this.el.querySelector('input')?.focus();
    };
    return html`<form class="modal presence-dialog" @submit=${onSubmit(() => this.saveStatus(this.#draft))}>
      <header>
        <h2>${i18n.getSingular('Set a status')}</h2>
        ${drawCloseButton()}
      </header>
      <div class="body">
        <div class="status-types" role="group" aria-label=${i18n.getSingular('Status')}>
          ${Object.values(UserPresence.STATUS_TYPES).map(
            (each) =>
              html`<button
                type="button"
                class="btn ${each === type ? 'active' : ''}"
                aria-pressed=${each === type}
                @click=${() => this.#change({ type: each })}
              >
                ${drawDot(each)}${UserPresence.getStatusTypeLabel(each)}
              </button>`,
          )}
        </div>
        <div class="status-text">
          <input
            class="input"
            autofocus
            autocomplete="off"
            placeholder=${label}
            aria-label=${label}
            .value=${live(this.#typed)}
            @input=${(event: Event) => this.#type(typedIn(event))}
          />
          ${text ? drawTool('close', i18n.getSingular('Clear'), clearText) : nothing}
        </div>
        ${this.#isSet ? this.#drawClearAfter() : this.#drawSuggestions()}
      </div>
      <footer>
        ${this.#isSet ? html`<button type="button" class="btn btn-quiet start" @click=${() => this.saveStatus(noStatus)}>${i18n.getSingular('Clear status')}</button>` : nothing}
        ${drawCancelButton()}<button class="btn btn-primary">${i18n.getSingular('Save')}</button>
      </footer>
    </form>`;
  }

  /**
   * Reads the stored status anew, so the patches are measured against what the store holds now and
   * not when the dialog opened. A draft without an end gets one counted from this moment: half an
   * hour chosen at 10:00 and saved at 10:05 ends at 10:35. Clearing the status takes the same way,
   * with noStatus as the wanted one.
   */
  saveStatus(wanted: PresenceDraft): void {
    const { entityManager } = this.options;
    updateUser(entityManager, presencePatches(presenceOf(signedInUser(entityManager)), wanted, localNow()));
    this.close();
  }

  #drawSuggestions(): TemplateResult {
    // The end is set to null so that it is computed from the suggestion's clear type on saving.
    // The raw text has to be set before the draft changes, since that change renders the field
    // from it. The focus moves because the suggestions, and the clicked button with them, give way
    // to the clear time once a status is set.
    const take = (status: SuggestedStatus): void => {
      this.#typed = status.text;
      this.#change({ ...status, clearAt: null });
      this.el.querySelector('input')?.focus();
    };
    return html`<div class="status-suggestions">
      <h3>${i18n.getSingular('Suggestions')}</h3>
      ${Object.values(UserPresence.SUGGESTED_STATUSES).map(
        (status) =>
          html`<button type="button" class="btn btn-quiet" @click=${() => take(status)}>
            ${drawDot(status.type)}${status.text} -<span class="muted"
              >${UserPresence.getStatusClearTypeLabel(status.clearType)}</span
            >
          </button>`,
      )}
    </div>`;
  }

  #drawClearAfter(): TemplateResult {
    const { clearType, clearAt } = this.#draft;
    // An end beside one of these two types comes from the stored status, as choosing them in the
    // menu resets it to null. A running status therefore shows the time at which it ends, and a
    // newly chosen one shows the label of its duration.
    const isCounting = clearAt && (clearType === 'HALF_HOUR' || clearType === 'ONE_HOUR');
    const entries = Object.values(UserPresence.STATUS_CLEAR_TYPES).map((each) => ({
      label: UserPresence.getStatusClearTypeLabel(each),
      isActive: each === clearType,
      run: () => this.#chooseClearType(each),
    }));
    const date = clearAt ? createMomentFast(clearAt) : null;
    const text = isCounting ? getFormattedDateShort(clearAt) : UserPresence.getStatusClearTypeLabel(clearType);
    return html`<div class="status-clear-after">
      <span id="status-clear-label">${i18n.getSingular('Clear after')}</span>
      <button
        type="button"
        class="btn"
        aria-haspopup="menu"
        aria-describedby="status-clear-label"
        title=${text}
        @click=${({ currentTarget }: Event) => currentTarget instanceof Element && openMenu(currentTarget, entries)}
      >
        ${text}<i class="icon-chevron-down"></i>
      </button>
      ${clearType === 'CUSTOM' ? this.#picker.update({ date }).el : nothing}
    </div>`;
  }

  /**
   * Only a custom time gets its end at once, as a proposal for the picker: at 10:02 that is 11:05,
   * an hour on and then up to the next five minutes. For the other types the end is dropped and
   * worked out on saving, so choosing the same duration again starts it afresh.
   */
  #chooseClearType(clearType: PresenceClearType): void {
    const isCustom = clearType === 'CUSTOM';
    this.#change({
      clearType,
      clearAt: isCustom ? generateDefaultCustomStatusClearAt(localNow()).toISOString() : null,
    });
    // Comes after the change, whose render puts the picker's element into the form.
    if (isCustom) this.#picker.showDateTimePickerPopover();
  }

  /**
   * Keeps the raw text for the field and the trimmed one for the draft. If the trimmed text went
   * back into the field, a space typed between two words would vanish before the second word
   * began.
   */
  #type(typed: string): void {
    this.#typed = typed;
    this.#change({ text: typed.trim() });
  }

  /**
   * A draft that no longer counts as set falls back to noStatus, which also forgets its clear
   * time: from away for an hour without a text, choosing online leads to NEVER and no end.
   * Emptying the text of an online status does the same.
   */
  #change(changes: Partial<PresenceDraft>): void {
    this.#draft = { ...this.#draft, ...changes };
    if (!this.#isSet) this.#draft = noStatus;
    this.render();
  }
}
