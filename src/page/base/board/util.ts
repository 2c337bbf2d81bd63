/*
 * Turns a board of one of three kinds into a translated label and the class names that go with it.
 * The kind is told by which method the object has, then a theme id or a default view picks the
 * exact pair. Templates get one more class at the end, whatever their kind. Values that are
 * missing or not listed still end in a label, so callers need no fallback.
 */
import { i18n } from '../../../shared/i18n/current';
import type { DefaultView } from '../../../shared/protocol/fields/project';
import type { Paper } from '../../model/paper';
import type { Project } from '../../model/project';
import type { ProjectBoard } from '../../model/project_board';

export interface ViewTag {
  /** Translated. */
  name: string;
  /** Class names, with that of the icon. */
  class: string;
}

/** The label and icon that tell of what kind a board is. */
export function getViewTag(board: Paper | Project | ProjectBoard): ViewTag {
  // A template with the theme 'radial' gets the class "paper-tag radial template-tag"; without
  // being a template, "paper-tag radial".
  const [name, className] = findTag(board);
  return { name, class: board.isTypeTemplate() ? `${className} template-tag` : className };
}

function findTag(board: Paper | Project | ProjectBoard): [name: string, className: string] {
  // A paper without a theme id passes '' and so reaches the default case, Mind Map.
  if ('getThemeId' in board) return tagPaper(board.getThemeId() ?? '');
  if ('getDefaultView' in board) return tagProject(board.get('defaultView') ?? 'WORKFLOW');
  // What has neither method is taken for a whiteboard, so a new kind of board needs its own check
  // above.
  return [i18n.getSingular('Whiteboard'), 'project-board-tag icon-whiteboard-icon'];
}

function tagPaper(themeId: string): [name: string, className: string] {
  switch (themeId) {
    case 'organic':
    case 'freehand':
    case 'organic_vey':
      return [i18n.getSingular('Organic'), 'paper-tag organic'];
    case 'radial':
      return [i18n.getSingular('Radial'), 'paper-tag radial'];
    case 'capture':
      return [i18n.getSingular('Capture'), 'paper-tag capture'];
    case 'box':
      return [i18n.getSingular('Speed'), 'paper-tag icon-sidebar---mind-maps'];
    // Shares its icon with 'box'; only the label differs.
    default:
      return [i18n.getSingular('Mind Map'), 'paper-tag icon-sidebar---mind-maps'];
  }
}

function tagProject(view: DefaultView): [name: string, className: string] {
  switch (view) {
    case 'CANVAS':
      return [i18n.getSingular('Canvas'), 'project-tag icon-hv_classic'];
    case 'GANTT':
      return [i18n.getSingular('Gantt'), 'project-tag icon-view---gantt-font'];
    case 'WORKFLOW':
    // Stands beside 'WORKFLOW' so that a view that is not listed here also gets a label.
    default:
      return [i18n.getSingular('Workflow'), 'project-tag icon-sidebar---task-board'];
  }
}
