/*
 * Templates for the rows of an options popover: switches, actions, the font choice and titled
 * sections of them. The row functions hold no state; a row shows what it is given and calls run,
 * and the caller must draw again to show the outcome. The font row differs in that it mounts a
 * FontFamilyControl through the host view and writes the choice to the board.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { ref } from 'lit-html/directives/ref.js';
import { i18n } from '../../../shared/i18n/current';
import { updatePatch } from '../../../shared/derive/change';
import type { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import type { Paper } from '../../model/paper';
import type { ProjectBoard } from '../../model/project_board';
import { FontFamilyControl } from './font_family_control';

// The rows of a board's options popover. They stand in an element of the class "option-rows".

export interface OptionRow {
  id?: string;
  /** What follows "icon-". */
  icon: string;
  label: string;
  /** A quiet line under the label. */
  note?: string | undefined;
  isDisabled?: boolean;
  run: () => unknown;
}

const drawWords = ({ icon, label, note }: Omit<OptionRow, 'run'>): TemplateResult =>
  html`<i class="icon-${icon}"></i><span class="words">${label}${note ? html`<small>${note}</small>` : nothing}</span>`;

/**
 * A click flips the checkbox in the browser before run is called. With live, lit compares isOn
 * with the box as it stands and not with the last drawn value, so if isOn stayed false the next
 * draw switches it back.
 */
export const drawSwitchRow = (row: OptionRow & { isOn: boolean }): TemplateResult =>
  html`<label id=${row.id ?? nothing} class="menu-item ${row.isDisabled ? 'disabled' : ''}">
    ${drawWords(row)}
    <input
      type="checkbox"
      role="switch"
      class="switch end"
      .checked=${live(row.isOn)}
      ?disabled=${row.isDisabled}
      @change=${() => row.run()}
    />
  </label>`;

/** `end` shows the present value, or that the row leads on. */
export const drawActionRow = (row: OptionRow & { end?: string | TemplateResult }): TemplateResult =>
  html`<button
    type="button"
    id=${row.id ?? nothing}
    class="menu-item ${row.isDisabled ? 'disabled' : ''}"
    ?disabled=${row.isDisabled}
    @click=${() => row.run()}
  >
    ${drawWords(row)}${row.end ? html`<span class="end">${row.end}</span>` : nothing}
  </button>`;

export function drawFontRow(
  host: Pick<View, 'renderComponent'>,
  board: Paper | ProjectBoard,
  entityManager: EntityStore,
): TemplateResult {
  const onChange = (family: string): void => {
    // Compares with the board's own font only. If the board has none and the default is shown,
    // choosing that same font still writes it to the board.
    if (family === board.getBoardFont()) return;
    entityManager.updateEntity({ entity: board, patches: [updatePatch('boardFontFamily', family)] });
  };
  // Lit calls a ref with undefined when it lets go of the element, which the check below skips. As
  // the function is new at each draw, lit also calls it again each time, and so the control gets
  // fresh props.
  const mount = (container: Element | undefined): void => {
    if (!(container instanceof HTMLElement)) return;
    const boardFontFamily = board.getBoardFont() ?? entityManager.user?.getSetting('defaultFontFamily');
    const props = { onChange, boardFontFamily, configType: 'boardFontFamily' } as const;
    host.renderComponent({ container, component: FontFamilyControl, props });
  };
  return html`<div class="menu-item font-row">
    ${drawWords({ icon: 'font', label: i18n.getSingular('Board font') })}
    <div id="toggle-board-font" class="end" ${ref(mount)}></div>
  </div>`;
}

/**
 * Lets a caller write a condition before a row: false and undefined draw nothing, and a section of
 * only those loses its title too.
 */
export type OptionRows = readonly (TemplateResult | false | undefined)[];

/** The rows that are offered, under a title; nothing when there are none. */
export const drawOptionSection = (title: string, rows: OptionRows): unknown =>
  rows.some(Boolean)
    ? html`<p class="menu-title">${title}</p>
        ${rows.map((row) => row || nothing)}`
    : nothing;
