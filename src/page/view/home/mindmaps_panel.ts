// In no screen of the program.
import { i18n } from '../../../shared/i18n/current';
import type { ShellEntityManager } from '../app/contracts';
import { RecentEntitiesPanel } from './recent_entities_panel';

export class MindmapsPanel extends RecentEntitiesPanel {
  constructor({ entityManager }: { entityManager: ShellEntityManager }) {
    const offer = (style: 'speed' | 'organic' | 'radial', label: string, description: string) => ({
      look: style,
      label,
      description,
      options: { style },
    });
    super(entityManager, {
      documentType: 'PAPER',
      title: i18n.getSingular('Mind Maps'),
      subtitle: i18n.getSingular('Select a view to create a Mind Map.'),
      noEntitiesText: i18n.getSingular(
        'Create Mind Maps just like you know how. But now, power-up your Mind Mapping with instant messaging, real-time collaboration, task management and much more.',
      ),
      videoIndex: 'mindMaps',
      videoKey: 'VIDEO_PROMPT_MINDMAPS',
      offers: [
        offer(
          'speed',
          i18n.getSingular('SPEED MAP'),
          i18n.getSingular('Get your ideas down FAST with an auto-layout SPEED Map.'),
        ),
        offer(
          'organic',
          i18n.getSingular('ORGANIC MAP'),
          i18n.getSingular('Get creative and draw traditional freestyle ORGANIC Mind Maps.'),
        ),
        offer(
          'radial',
          i18n.getSingular('RADIAL MAP'),
          i18n.getSingular('Structure your goals in this ultra-visual 360° RADIAL Map view.'),
        ),
      ],
    });
  }
}
