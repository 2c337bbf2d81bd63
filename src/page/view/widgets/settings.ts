/*
 * Draws up to four sections of settings and writes what is chosen to the signed-in user. A choice
 * goes into #pending first; #commit() turns it into patches, right away or, for a single setting,
 * when the dialog hides. Drawings read the stored settings with #pending laid over them, so a
 * waiting choice already shows. Job title and font go their own ways, by #setJobTitle() and the
 * font picker. Every way of writing ends in #markSaved(), which shows a short note in the section
 * concerned.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { live } from 'lit-html/directives/live.js';
import { defaultRemindBefore } from '../../../shared/derive/date_reminder';
import { i18n } from '../../../shared/i18n/current';
import { namesIn } from '../../../shared/json';
import type { UserSettings } from '../../../shared/protocol/fields/user';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { twoDigits } from '../../base/date/today';
import type { EntityStore } from '../../collection/entities';
import { DateReminder } from '../../model/date_reminder';
import { drawCloseButton } from '../common/dialog_parts';
import { FontPicker } from '../font/picker';
import { Popup } from './popups/popup';
import { drawReminderExample } from './settings_example';

export interface SettingsOptions {
  entityManager: EntityStore;
  /** Classes of the sections to show; all when not given. */
  settingsToShow?: readonly string[];
  /** Only one setting, written when the person saves or closes. */
  initSingleSetting?: boolean;
  /**
   * Adds a save button to the section. Without initSingleSetting it writes nothing and only
   * confirms.
   */
  useSaveButton?: boolean;
}

/**
 * These names serve as values of settingsToShow, as the start of each section's class and as the
 * key for the saved mark.
 */
type Section = 'auto-archive' | 'date-reminders' | 'default-font' | 'job-title';

/**
 * The settings that pass through #pending. The default font and the job title aren't among them,
 * as they are written elsewhere.
 */
type Setting =
  | 'autoArchiveTasks'
  | 'createDefaultDateReminders'
  | 'defaultRemindBeforeDuration'
  | 'defaultRemindBeforeType'
  | 'defaultRemindBeforeAllDayDuration'
  | 'defaultRemindBeforeAllDayType'
  | 'defaultRemindBeforeAllDayAtTime';

/**
 * Must stay in ascending order: the reminders for whole days offer only the first eight, 0 to 15.
 */
const durations = [0, 1, 2, 3, 4, 5, 10, 15, 20, 30, 45, 60, 90];
const hours = Array.from({ length: 24 }, (_, hour) => hour);
/**
 * Steps of five, from 0 to 55. Another stored minute still shows, because #drawNumbers() adds it.
 */
const minutes = Array.from({ length: 12 }, (_, part) => part * 5);

const savedForMs = 2500;

/** How the program behaves for the signed-in person. Each choice is written at once. */
export class Settings extends Popup {
  readonly #entityManager: EntityStore;
  readonly #shownSections: readonly string[] | undefined;
  readonly #isSingle: boolean;
  readonly #hasSaveButton: boolean;
  /** Choices that wait for the person to save. */
  #pending: Partial<UserSettings> = {};
  /** Until the field is left. */
  #typedJobTitle: string | undefined;
  /**
   * There is one mark for the whole dialog, so saving in one section takes it away from another.
   */
  #lastSaved: Section | undefined;
  /**
   * Cancels the timer that would remove the mark.
   */
  #dropSaved: (() => void) | undefined;

  constructor(options: SettingsOptions) {
    const { entityManager, settingsToShow, initSingleSetting = false, useSaveButton = false } = options;
    if (!entityManager) throw new Error('entityManager is required');
    if ((initSingleSetting || useSaveButton) && (settingsToShow?.length ?? 0) > 1) {
      throw new Error('If initSingleSetting is set, only 1 setting should be shown');
    }
    // While a single setting waits, a click beside the dialog doesn't close it.
    super({ isStatic: initSingleSetting, focus: '.segmented .active' });
    this.#entityManager = entityManager;
    this.#shownSections = settingsToShow;
    this.#isSingle = initSingleSetting;
    this.#hasSaveButton = useSaveButton;
    // Runs on every way of closing and catches what isn't written yet: the waiting choices and a
    // job title whose field was never left. If neither exists, nothing is sent.
    this.modal.on('hiding', () => {
      this.#commit();
      if (this.#typedJobTitle !== undefined) this.#setJobTitle(this.#typedJobTitle.trim());
    });
    const { user } = entityManager;
    // Without a user there is nothing to follow.
    if (!user) return;
    this.listenTo(user, 'change:settings', () => this.requestRender());
    this.listenTo(user, 'change:jobTitle', () => this.requestRender());
  }

  /**
   * Mounts the font picker after the drawing, since its place has to exist first. That happens
   * once: later drawings find the view, and the template leaves the contents of the empty place
   * alone. It is skipped if nobody is signed in or the font section isn't shown.
   */
  override render(): this {
    super.render();
    const entityManager = this.#entityManager;
    const elementId = 'default-font-picker';
    if (this.hasView(elementId) || !entityManager.user || !this.el.querySelector(`#${elementId}`)) return this;
    // The dialog itself doesn't write the font; it only shows the mark once the picker reports a
    // choice.
    const onSelect = (): void => this.#markSaved('default-font');
    this.addView(elementId, new FontPicker({ entityManager, elementId, onSelect }));
    return this;
  }

  protected override template(): TemplateResult {
    return html`<div id="modal-settings" class="modal settings">
      <header>
        <h2>${i18n.getSingular('Settings')}</h2>
        ${drawCloseButton()}
      </header>
      <div class="body">
        ${this.#drawSection('auto-archive', () => this.#drawAutoArchive())}
        ${this.#drawSection('date-reminders', () => this.#drawReminders())}
        ${this.#drawSection('default-font', () => this.#drawFont())}
        ${this.#drawSection('job-title', () => this.#drawJobTitle())}
      </div>
    </div>`;
  }

  /**
   * Takes a function, so the contents of a section that isn't shown are never worked out.
   */
  #drawSection(name: Section, draw: () => TemplateResult): TemplateResult | typeof nothing {
    if (this.#shownSections && !this.#shownSections.includes(name)) return nothing;
    return html`<section class="app-setting ${name}-setting">
      ${draw()}
      ${
        this.#hasSaveButton
          ? html`<div class="save">
              <button type="button" class="btn btn-primary save-btn" @click=${() => this.#save(name)}>
                ${i18n.getSingular('Save')}
              </button>
            </div>`
          : nothing
      }
    </section>`;
  }

  #drawAutoArchive(): TemplateResult {
    // Somebody who never chose keeps completed tasks on their board.
    const isOn = this.#settings().autoArchiveTasks ?? false;
    const explanation = isOn
      ? i18n.getSingular('It moves at once to the archive of its board.')
      : i18n.getSingular('It stays where it is, crossed out. You can archive it later with one click.');
    const title = i18n.getSingular('When you complete a task');
    return html`<div class="setting">
        <h3>${title}</h3>
        ${this.#drawSaved('auto-archive')}
        <div class="segmented" role="group" aria-label=${title}>
          ${this.#drawChoice('disable-auto-archive-tasks', 'autoArchiveTasks', false, !isOn, i18n.getSingular('Keep it on its board'))}
          ${this.#drawChoice('enable-auto-archive-tasks', 'autoArchiveTasks', true, isOn, i18n.getSingular('Archive it'))}
        </div>
      </div>
      <p class="small muted">${explanation}</p>`;
  }

  #drawReminders(): TemplateResult {
    // Here a missing choice means on, the reverse of archiving.
    const isOn = this.#settings().createDefaultDateReminders ?? true;
    const title = i18n.getSingular('Remind me of my dates');
    return html`<div class="setting">
        <h3>${title}</h3>
        ${this.#drawSaved('date-reminders')}
        <div class="segmented" role="group" aria-label=${title}>
          ${this.#drawChoice('enable-create-default-date-reminders', 'createDefaultDateReminders', true, isOn, i18n.getSingular('On'))}
          ${this.#drawChoice('disable-create-default-date-reminders', 'createDefaultDateReminders', false, !isOn, i18n.getSingular('Off'))}
        </div>
      </div>
      <p class="small muted">${i18n.getSingular('Each start or due date that you set gets its own reminder.')}</p>
      <div class="default-remind-settings" ?hidden=${!isOn}>${this.#drawWithTime()}${this.#drawAllDay()}</div>`;
  }

  #drawWithTime(): TemplateResult {
    // The flag asks for the values of dates with a time. Waiting choices are included, so the
    // example below the fields follows them too.
    const before = defaultRemindBefore(this.#settings(), true);
    const { remindBeforeDuration: duration, remindBeforeType: type } = before;
    // Pairs of the stored name and its text, in the order of RemindTypeStrings.
    const units = namesIn(DateReminder.RemindTypeStrings).map(
      (unit) => [unit, DateReminder.RemindTypeStrings[unit]] as const,
    );
    const title = i18n.getSingular('With a time');
    return html`<div role="group" aria-label=${title}>
      <h4>${title}</h4>
      <div class="when">
        ${this.#drawNumbers(
          'default-remind-before-duration',
          i18n.getSingular('Amount'),
          durations,
          duration,
          (value) => this.#choose('defaultRemindBeforeDuration', value),
        )}
        ${this.#drawSelect('default-remind-before-type', i18n.getSingular('Unit'), units, type, (value) =>
          this.#choose('defaultRemindBeforeType', value),
        )}
        <span>${i18n.getSingular('before')}</span>
      </div>
      ${drawReminderExample(before)}
    </div>`;
  }

  #drawAllDay(): TemplateResult {
    const before = defaultRemindBefore(this.#settings(), false);
    // The time is stored as one text: "07:05" becomes the numbers 7 and 5.
    const [hour = 9, minute = 0] = (before.remindBeforeAtTime ?? '').split(':').map(Number);
    // Whole days are the only unit offered here, yet choosing it goes through the same path as any
    // other setting.
    const units = [['DAYS', DateReminder.RemindTypeStrings.DAYS]] as const;
    // Hour and minute are two fields but one setting, so changing one writes the other along with
    // it. With 07:00 in force, choosing minute 5 calls setTime(7, 5) and stores "07:05".
    const setTime = (chosenHour: number, chosenMinute: number): void =>
      this.#choose('defaultRemindBeforeAllDayAtTime', `${twoDigits(chosenHour)}:${twoDigits(chosenMinute)}`);
    const title = i18n.getSingular('All day');
    return html`<div role="group" aria-label=${title}>
      <h4>${title}</h4>
      <div class="when">
        ${this.#drawNumbers('default-remind-before-all-day-duration', i18n.getSingular('Amount'), durations.slice(0, 8), before.remindBeforeDuration, (value) => this.#choose('defaultRemindBeforeAllDayDuration', value))}
        ${this.#drawSelect('default-remind-before-all-day-type', i18n.getSingular('Unit'), units, 'DAYS', (value) => this.#choose('defaultRemindBeforeAllDayType', value))}
        <span>${i18n.getSingular('before, at')}</span>
        ${this.#drawNumbers('default-remind-before-all-day-at-time-hour', i18n.getSingular('Hour'), hours, hour, (value) => setTime(value, minute), twoDigits)}
        <span>:</span>
        ${this.#drawNumbers('default-remind-before-all-day-at-time-minute', i18n.getSingular('Minute'), minutes, minute, (value) => setTime(hour, value), twoDigits)}
      </div>
      ${drawReminderExample(before)}
    </div>`;
  }

  #drawFont(): TemplateResult {
    return html`<div class="setting">
        <h3>${i18n.getSingular('Default font')}</h3>
        ${this.#drawSaved('default-font')}
        <div id="default-font-picker"></div>
      </div>
      <p class="small muted">${i18n.getSingular('Boards without a font of their own are written in it.')}</p>`;
  }

  #drawJobTitle(): TemplateResult {
    // Remembers the text while it is being typed, so a drawing for some other reason doesn't put
    // the stored title back into the field.
    const keep = ({ target }: Event): void => {
      if (target instanceof HTMLInputElement) this.#typedJobTitle = target.value;
    };
    const write = ({ target }: Event): void => {
      // Cleared before writing: from here on the field shows the stored title again, and closing
      // the dialog has nothing left to write.
      this.#typedJobTitle = undefined;
      if (target instanceof HTMLInputElement) this.#setJobTitle(target.value.trim());
      // Needed even if nothing was written. When only spaces were added, the title counts as
      // unchanged, but the field still has to lose them.
      this.requestRender();
    };
    return html`<div class="setting">
        <h3><label for="job-title">${i18n.getSingular('Job title')}</label></h3>
        ${this.#drawSaved('job-title')}
        <input
          id="job-title"
          class="input"
          autocomplete="organization-title"
          maxlength="127"
          dir="auto"
          placeholder=${i18n.getSingular('e.g. Gardener')}
          .value=${live(this.#typedJobTitle ?? this.#entityManager.user?.get('jobTitle') ?? '')}
          @input=${keep}
          @change=${write}
        />
      </div>
      <p class="small muted">${i18n.getSingular('Others see it beside your name in the team pulse.')}</p>`;
  }

  // Controls

  #drawChoice(
    id: string,
    setting: 'autoArchiveTasks' | 'createDefaultDateReminders',
    value: boolean,
    isActive: boolean,
    label: string,
  ): TemplateResult {
    // The value is fixed for each button, so pressing the active one chooses the same value again
    // instead of switching it.
    return html`<button
      type="button"
      id=${id}
      class=${classMap({ active: isActive })}
      aria-pressed=${isActive}
      @click=${() => this.#choose(setting, value)}
    >
      ${label}
    </button>`;
  }

  /**
   * Offers numbers in a select, whose values are texts, and turns the chosen one back into a
   * number. A chosen value that isn't offered is sorted in: 25 appears between 20 and 30. The
   * comparison by subtraction matters, as sorting without it would put 10 before 2.
   */
  #drawNumbers(
    id: string,
    label: string,
    offered: readonly number[],
    chosen: number,
    choose: (value: number) => void,
    write: (value: number) => string = String,
  ): TemplateResult {
    // What another client has chosen may not be among them.
    const all = [...new Set([...offered, chosen])].toSorted((a, b) => a - b);
    // The value stays the plain number while the text may differ: minute 5 has the value "5" and,
    // with twoDigits, reads "05".
    const options = all.map((number) => [String(number), write(number)] as const);
    return this.#drawSelect(id, label, options, String(chosen), (value) => choose(Number(value)));
  }

  #drawSelect<V extends string>(
    id: string,
    label: string,
    options: readonly (readonly [value: V, label: string])[],
    chosen: V,
    choose: (value: V) => void,
  ): TemplateResult {
    const change = ({ target }: Event): void => {
      // The index leads back to the typed option. If nothing is selected it is -1, which finds no
      // option, and nothing is chosen.
      const option = target instanceof HTMLSelectElement && options[target.selectedIndex];
      if (option) choose(option[0]);
    };
    return html`<select id=${id} class="input select" aria-label=${label} @change=${change}>
      ${options.map(([value, text]) => html`<option value=${value} .selected=${live(value === chosen)}>${text}</option>`)}
    </select>`;
  }

  /**
   * The element stays even when empty, because a status is announced when text appears in one that
   * is already there.
   */
  #drawSaved(section: Section): TemplateResult {
    const isSaved = this.#lastSaved === section;
    return html`<span class="saved" role="status"
      >${isSaved ? html`<i class="icon-check"></i>${i18n.getSingular('Saved')}` : nothing}</span
    >`;
  }

  // Choices

  /** Only a single setting has waited for it. */
  #save(section: Section): void {
    // Closing is what writes here: it fires "hiding", which commits the waiting choice.
    if (this.#isSingle) {
      this.close();
      return;
    }
    this.#markSaved(section);
    // Draws at once, so the mark is there by the end of the click.
    this.render();
  }

  /**
   * The order of the two counts: a waiting choice has to win over the stored one. Without a user
   * only the waiting ones remain, and the callers fall back to their defaults.
   */
  #settings(): Partial<UserSettings> {
    return { ...this.#entityManager.user?.get('settings'), ...this.#pending };
  }

  /**
   * The single way in for choices of the type Setting, with the value's type tied to the setting.
   * It draws at once and not on request, since the handlers hold the values of the last drawing:
   * an hour and a minute chosen in quick succession would otherwise lose the first.
   */
  #choose<K extends Setting>(setting: K, value: Required<UserSettings>[K]): void {
    this.#pending = { ...this.#pending, [setting]: value };
    if (!this.#isSingle) this.#commit();
    this.render();
  }

  #setJobTitle(jobTitle: string): void {
    const { user } = this.#entityManager;
    // An absent title and an empty one count as the same, so leaving an untouched field writes
    // nothing.
    if (!user || jobTitle === (user.get('jobTitle') ?? '')) return;
    // An emptied field is stored as null, not as an empty text.
    const patches = new PatchBuilder().update('jobTitle', jobTitle || null).getPatches();
    this.#entityManager.updateEntity({ entity: user, patches });
    this.#markSaved('job-title');
  }

  #commit(): void {
    const { user } = this.#entityManager;
    const pending = this.#pending;
    const chosen = namesIn(pending);
    // Emptied before the update goes out, so whatever draws or commits during it finds no choice
    // waiting twice. Without a user the choices are dropped here.
    this.#pending = {};
    if (!user || !chosen.length) return;
    const builder = new PatchBuilder();
    // One patch for each chosen setting, so the other settings stay untouched, even those that
    // were changed elsewhere meanwhile.
    for (const setting of chosen) builder.updateObject('settings', setting, pending[setting]);
    this.#entityManager.updateEntity({ entity: user, patches: builder.getPatches() });
    // Every setting but autoArchiveTasks belongs to the reminders, so a setting added for another
    // section needs a case of its own here.
    this.#markSaved(chosen.includes('autoArchiveTasks') ? 'auto-archive' : 'date-reminders');
  }

  #markSaved(section: Section): void {
    this.#lastSaved = section;
    this.requestRender();
    // Stops the earlier timer, which would cut the new mark short. With saves at 0 and 2000 ms the
    // mark goes at 4500 ms, not at 2500.
    this.#dropSaved?.();
    this.#dropSaved = this.after(savedForMs, () => {
      this.#lastSaved = undefined;
      this.requestRender();
    });
  }
}
