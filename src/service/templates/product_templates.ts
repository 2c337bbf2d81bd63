/*
 * Fills a service with ready-made boards, one at each call: task boards come first, then maps,
 * then whiteboards. A record under the template's key marks what has been made, so repeated calls
 * walk through the catalogue and end with undefined. Each maker puts the board first, because the
 * parts it puts afterwards need that board's id.
 */
import { boardDefaults } from '../../shared/protocol/fields/entries';
import { groupDefaults, GroupStyles } from '../../shared/protocol/fields/group';
import { taskDefaults } from '../../shared/protocol/fields/task';
import type { BoardKind } from '../core/entity';
import type { Work } from '../core/work';
import {
  type MapTemplate,
  mapTemplates,
  type TaskBoardTemplate,
  taskBoardTemplates,
  type WhiteboardTemplate,
  whiteboardTemplates,
} from './catalogue';
import { documentOf, mapFields, place, put, putIdeas } from './making';

/** Makes one of the templates that the data have never had; none when they have had all. */
export function addProductTemplate(work: Work): { type: BoardKind; id: string } | undefined {
  const addFirst = <T extends { key: string }>(
    type: BoardKind,
    templates: readonly T[],
    make: (work: Work, template: T) => string,
  ): { type: BoardKind; id: string } | undefined => {
    // Asks for the record and not for the board itself. The three catalogues share this kind of
    // record, so a key must not occur in two of them, or the second template would count as made.
    const template = templates.find(({ key }) => work.readRecord('product-template', key) === undefined);
    if (!template) return undefined;
    const id = make(work, template);
    // Written after the making, so that a maker which throws leaves the template to be tried
    // again.
    work.storage.writeRecord('product-template', template.key, id);
    return { type, id };
  };
  return (
    addFirst('PROJECT', taskBoardTemplates, makeTaskBoard) ??
    addFirst('PAPER', mapTemplates, makeMap) ??
    addFirst('PROJECT_BOARD', whiteboardTemplates, makeWhiteboard)
  );
}

const boardFields = ({ name, description }: { name: string; description: string }): Record<string, unknown> => ({
  ...boardDefaults(),
  type: 'ZUVO_TEMPLATE',
  language: 'en',
  name,
  description,
});

function makeTaskBoard(work: Work, template: TaskBoardTemplate): string {
  const projectId = put(work, 'PROJECT', { ...boardFields(template), defaultView: template.view });
  const styles = Object.keys(GroupStyles);
  // Runs on across the categories: after one with two tasks, the next one's first task gets
  // place(2), while each checklist starts again at place(0).
  let count = 0;
  for (const [index, [title, tasks]] of Object.entries(template.categories).entries()) {
    const category = { name: title, projectId, style: styles[index], listPosition: place(index) };
    const groupId = put(work, 'GROUP', { ...groupDefaults(), ...category });
    for (const [name, ...checklist] of tasks) {
      const subtasks = checklist.map((item, row) => ({
        _id: work.environment.newId(),
        name: item,
        status: 'NOT_STARTED',
        listPosition: place(row),
        addedAt: work.actor.now,
      }));
      const at = place(count++);
      const task = { name, projectId, groupId, subtasks, projectListPosition: at, urgencyListPosition: at };
      put(work, 'TASK', { ...taskDefaults(), ...task });
    }
  }
  return projectId;
}

function makeMap(work: Work, template: MapTemplate): string {
  const paperId = put(work, 'PAPER', { ...boardFields(template), ...mapFields(template.style) });
  const below = Object.entries(template.branches).map(([title, texts]) => ({
    text: title,
    below: texts.map((text) => ({ text })),
  }));
  putIdeas(work, paperId, { text: template.name, below });
  return paperId;
}

const section = { width: 480, height: 520, gap: 40 };
/**
 * Notes stand in two columns, at x 35 and 255; the second ends at 445, 35 short of the section's
 * 480. Two rows end at 290 + 190 = 480 of 520, so a fifth note would begin at 510 and reach out
 * below.
 */
const note = { size: 190, left: 35, top: 70, step: 220 };
const noteFills = ['#d2eeb8', '#ffe08a', '#cfe0ff', '#ffc4ba'];

function makeWhiteboard(work: Work, template: WhiteboardTemplate): string {
  const projectBoardId = put(work, 'PROJECT_BOARD', boardFields(template));
  const { columns } = template;
  const words = (text: string): object => ({ projectBoardId, text: documentOf(text), plainText: text });
  for (const [index, [name, notes]] of Object.entries(template.sections).entries()) {
    const { width, height, gap } = section;
    // Sections fill row by row: with 3 columns, index 4 gives column 1 and row 1, so x is 520 and
    // y is 560.
    const position = { x: (index % columns) * (width + gap), y: Math.floor(index / columns) * (height + gap) };
    const parentId = put(work, 'PROJECT_BOARD_ITEM', {
      type: 'section',
      ...words(name),
      name,
      position,
      width,
      height,
    });
    for (const [at, text] of notes.entries()) {
      // The place is given without the section's own position added, and the colour goes by the
      // section, the fifth taking the first colour again.
      put(work, 'PROJECT_BOARD_ITEM', {
        type: 'note',
        ...words(text),
        parentId,
        position: { x: note.left + (at % 2) * note.step, y: note.top + Math.floor(at / 2) * note.step },
        width: note.size,
        height: note.size,
        fill: noteFills[index % noteFills.length],
        boxShape: 'folded',
        zIndex: at + 1,
      });
    }
  }
  return projectBoardId;
}
