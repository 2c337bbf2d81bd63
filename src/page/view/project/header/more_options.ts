/*
 * Builds the menu entries that a task board puts among its options: those for meetings and one
 * that opens navigation mode by an event.
 */
import { i18n } from '../../../../shared/i18n/current';
import { Events } from '../../../base/halvoran/events';
import type { MenuEntry } from '../../../kit/menu';
import type { Project } from '../../../model/project';
import type { ShellEntityManager } from '../../app/contracts';
import { meetingEntries } from '../../video_meeting/video_meeting_start_meeting';

/** What a task board adds to the menu of board options. */
export function moreOptions(store: ShellEntityManager, project: Project): MenuEntry[] {
  // The meeting entries come first, as many as meetingEntries gives.
  return [
    ...meetingEntries(store, project),
    { icon: 'computer', label: i18n.getSingular('Navigation mode'), run: () => Events.trigger('navigation-mode:show') },
  ];
}
