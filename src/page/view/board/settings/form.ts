/*
 * Joins the controls of the settings to the board: a control hands its new value to a write
 * function, then the row of that name shows a mark until a timer takes it away. select and switch
 * are disabled where the right is missing, while set and rewrite check it themselves at the moment
 * of writing. The form keeps one mark, so a second change moves it from the first row to the next.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { i18n } from '../../../../shared/i18n/current';
import type { ProjectFields } from '../../../../shared/protocol/fields/project';
import type { Replaceable } from '../../../../shared/protocol/kinds';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import type { View } from '../../../base/halvoran/view';
import { writtenText } from '../../../base/text/entity_names';
import type { EntityStore } from '../../../collection/entities';
import { announce } from '../../../kit/announce';
import { isChecked } from '../../common/dialog_parts';
import { tellForbiddenWhileWriting } from '../../common/lost_words';
import { drawSelect } from '../../widgets/select_template';
import { changeBoard, setBoardField } from '../changes';
import { type AnyBoard, mayOnBoard } from '../kinds';
import type { Variant } from './variants';

const savedMarkMs = 2000;

/** An attribute of the board, or what everybody sets for themselves. */
type Setting = keyof ProjectFields | 'theme' | 'folder';

interface Row {
  name: Setting;
  label: string;
  note?: string | undefined;
}

interface Control<V> extends Row {
  value: V;
  /** Otherwise by the right to change the attribute. */
  isDisabled?: boolean;
  write: (value: V) => void;
}

/** Draws the rows of a board's settings. Each change is written at once, and its row says so for a moment. */
export class SettingsForm {
  /**
   * The one row that bears the mark, if any.
   */
  #saved: Setting | undefined;
  /**
   * Cancels the timer that would take the mark away.
   */
  #dropMark: (() => void) | undefined;

  constructor(
    private readonly host: Pick<View, 'after' | 'requestRender'>,
    readonly store: EntityStore,
    readonly board: AnyBoard,
    readonly variant: Variant,
  ) {}

  /**
   * Theme and folder are not attributes of the board, so no right on it is asked for.
   */
  may(name: Setting): boolean {
    return name === 'theme' || name === 'folder' || mayOnBoard(this.board, `update/${name}`);
  }

  /**
   * Marks the row only if setBoardField reports success.
   */
  set<N extends keyof Replaceable<ProjectFields>>(name: N, value: Replaceable[N]): void {
    if (this.may(name) && setBoardField(this.store, this.board, name, value)) this.markSaved(name);
  }

  /** The same for a text that somebody else may be writing, too. */
  rewrite(name: 'description' | 'caption', text: string | null, before: string): void {
    // The right may have been lost while the text was being typed, so the words are shown to their
    // writer instead of being dropped.
    if (!this.may(name)) return tellForbiddenWhileWriting(writtenText(this.store, text ?? ''), this.board);
    changeBoard(this.store, this.board, new PatchBuilder().rewrite(name, text, before).getPatches());
    this.markSaved(name);
  }

  /** Ties a row to the attribute that it shows. */
  field<N extends keyof Replaceable<ProjectFields>>(name: N): { name: N; write: (value: Replaceable[N]) => void } {
    // Does not check the right; select and switch do so by disabling the control.
    return { name, write: (value) => setBoardField(this.store, this.board, name, value) };
  }

  /**
   * The old timer must go before a new one starts. Otherwise, with changes at 0 and 1500 ms, the
   * first timer would take away the second mark after 500 ms. The timer itself calls this without
   * a name, which clears the mark and stops before the announcement.
   */
  markSaved(name: Setting | undefined): void {
    this.#saved = name;
    this.#dropMark?.();
    this.host.requestRender();
    if (!name) return;
    announce(i18n.getSingular('Saved'));
    this.#dropMark = this.host.after(savedMarkMs, () => this.markSaved(undefined));
  }

  mark(name: Setting): TemplateResult | typeof nothing {
    if (this.#saved !== name) return nothing;
    return html`<span class="saved"><i class="icon-check"></i>${i18n.getSingular('Saved')}</span>`;
  }

  row({ name, label, note }: Row, control: unknown): TemplateResult {
    return html`<div class="board-setting" data-name=${name}>
      <div class="words">
        <span>${label}</span>${this.mark(name)} ${note ? html`<p class="small muted">${note}</p>` : nothing}
      </div>
      ${control}
    </div>`;
  }

  select<V extends string>(
    control: Control<V> & { values: readonly V[]; textOf: (value: V) => string },
  ): TemplateResult {
    // A control that sets isDisabled replaces the check of the right, and so has to include it
    // where it matters.
    const { label, value, values, textOf, isDisabled = !this.may(control.name) } = control;
    const onChange = (chosen: V): void => this.#write(control, chosen);
    return this.row(control, drawSelect({ label, value, values, textOf, isDisabled, onChange }));
  }

  /**
   * What is given as before stands ahead of the switch in the same row. The live directive
   * compares with the real state of the checkbox, so a click whose change did not take effect is
   * undone by the next render.
   */
  switch(control: Control<boolean>, before: unknown = nothing): TemplateResult {
    const { label, value, isDisabled = !this.may(control.name) } = control;
    return this.row(
      control,
      html`${before}<input
          type="checkbox"
          role="switch"
          class="switch"
          aria-label=${label}
          ?disabled=${isDisabled}
          .checked=${live(value)}
          @change=${(event: Event) => this.#write(control, isChecked(event))}
        />`,
    );
  }

  #write<V>({ name, write }: Control<V>, value: V): void {
    write(value);
    this.markSaved(name);
  }
}
