/*
 * Draws one button for each way in which an empty board of a kind can begin, and tells the caller
 * which was pressed. The kind is first turned into a list of tiles, and each tile pairs what is
 * shown with the choice that is handed on, so the drawing code needs no knowledge of the kinds.
 * Nothing is created here and no state is kept: what the choice leads to is up to the callback.
 */
import { html, type TemplateResult } from 'lit-html';
import type { BoardKind } from '../../../shared/derive/permissions';
import { i18n } from '../../../shared/i18n/current';
import { hasAbility } from '../../base/abilities';
import { boardArt } from './board_art';
import type { CreateOptions } from './create_options';

export type BlankChoice = Pick<CreateOptions, 'style' | 'defaultView'> & { ai?: true };
/**
 * The first entry must be a key of boardArt, so a tile without a drawing does not compile.
 */
type Tile = readonly [art: keyof typeof boardArt, name: string, note: string, choice: BlankChoice];

/**
 * The labels are asked for at each call, not once when the module loads.
 */
function tilesOf(kind: BoardKind): Tile[] {
  switch (kind) {
    case 'PAPER': {
      // Carries only the ai flag, with no style and no view, and is listed last, for people with
      // that ability.
      const ai: Tile = [
        'ai',
        i18n.getSingular('AI map'),
        i18n.getSingular('You give a topic, a map grows'),
        { ai: true },
      ];
      return [
        [
          'organic',
          i18n.getSingular('Organic'),
          i18n.getSingular('Branches that bend as they like'),
          { style: 'organic' },
        ],
        ['speed', i18n.getSingular('Speed'), i18n.getSingular('Boxes, made for fast typing'), { style: 'speed' }],
        ['radial', i18n.getSingular('Radial'), i18n.getSingular('Rings around one idea'), { style: 'radial' }],
        ...(hasAbility('AI') ? [ai] : []),
      ];
    }
    case 'PROJECT':
      return [
        [
          'WORKFLOW',
          i18n.getSingular('Workflow'),
          i18n.getSingular('Tasks move from column to column'),
          { defaultView: 'WORKFLOW' },
        ],
        ['CANVAS', i18n.getSingular('Canvas'), i18n.getSingular('Tasks gather in circles'), { defaultView: 'CANVAS' }],
        ['GANTT', i18n.getSingular('Gantt'), i18n.getSingular('Tasks along a line of time'), { defaultView: 'GANTT' }],
      ];
    case 'PROJECT_BOARD':
      // The choice is empty because a whiteboard has neither a style nor a view to pick.
      return [['whiteboard', i18n.getSingular('Blank whiteboard'), i18n.getSingular('Notes, images and sketches'), {}]];
  }
}

/** The ways in which an empty board of a kind can begin. */
export const drawBlankBoards = (kind: BoardKind, onSelect: (choice: BlankChoice) => void): TemplateResult =>
  html`<section class="blank-boards">
    ${tilesOf(kind).map(
      ([art, name, note, choice]) =>
        html`<button type="button" class="card link blank-board" @click=${() => onSelect(choice)}>
          <img src=${boardArt[art]} alt="" draggable="false" />
          <strong>${name}</strong>
          <span class="small muted">${note}</span>
        </button>`,
    )}
  </section>`;
