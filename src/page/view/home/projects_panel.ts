// In no screen of the program.
import { i18n } from '../../../shared/i18n/current';
import type { ShellEntityManager } from '../app/contracts';
import { RecentEntitiesPanel } from './recent_entities_panel';

/**
 * Drawing, opening and creating are all inherited; this class supplies only the description of its
 * kind. A change to the layout belongs in the base class and then reaches its other subclasses
 * too.
 */
export class ProjectsPanel extends RecentEntitiesPanel {
  constructor({ entityManager }: { entityManager: ShellEntityManager }) {
    // The texts are looked up once, while the panel is constructed. In each offer, look picks the
    // picture and options is what createAndOpen receives: a click on the third tile creates a
    // board with defaultView 'GANTT'. Keep the two in step when adding a tile.
    super(entityManager, {
      documentType: 'PROJECT',
      title: i18n.getSingular('Task Boards'),
      subtitle: i18n.getSingular('Select a view to create a Task Board'),
      noEntitiesText: i18n.getSingular('Start a Task Board where you can create, share and organize your tasks'),
      videoIndex: 'taskBoards',
      videoKey: 'VIDEO_PROMPT_PROJECTS',
      offers: [
        {
          look: 'CANVAS',
          label: i18n.getSingular('CANVAS'),
          description: i18n.getSingular('Get organized using colorful circle tasks and categories'),
          options: { defaultView: 'CANVAS' },
        },
        {
          look: 'WORKFLOW',
          label: i18n.getSingular('WORKFLOW'),
          description: i18n.getSingular('Use lists to build a Task Board workflow'),
          options: { defaultView: 'WORKFLOW' },
        },
        {
          look: 'GANTT',
          label: i18n.getSingular('GANTT'),
          description: i18n.getSingular('Plan your project and stay on schedule with a gantt-style timeline'),
          options: { defaultView: 'GANTT' },
        },
      ],
    });
  }
}
