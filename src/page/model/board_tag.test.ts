/*
 * Checks the name and the CSS classes that `getViewTag` gives for each kind of board.
 */
import { expect, it } from 'vitest';
import { getViewTag } from '../base/board/util';
import { Paper } from './paper';
import { Project } from './project';
import { ProjectBoard } from './project_board';

// The rows cover the fallbacks too: an unknown theme counts as 'Mind Map', a null view as
// 'Workflow', and a template adds `template-tag` at the end.
it.each([
  [new Paper({ themeId: 'freehand' }), 'Organic', 'paper-tag organic'],
  [new Paper({ themeId: 'anything' }), 'Mind Map', 'paper-tag icon-sidebar---mind-maps'],
  [new Project({ defaultView: 'GANTT', type: 'TEMPLATE' }), 'Gantt', 'project-tag icon-view---gantt-font template-tag'],
  [new Project({ defaultView: null }), 'Workflow', 'project-tag icon-sidebar---task-board'],
  [new ProjectBoard({}), 'Whiteboard', 'project-board-tag icon-whiteboard-icon'],
])('a board has the tag of its kind', (board, name, className) => {
  expect(getViewTag(board)).toEqual({ name, class: className });
});
