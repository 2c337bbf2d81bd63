import { i18n } from '../../../../shared/i18n/current';
import { Events } from '../../../base/halvoran/events';
import type { MenuEntry } from '../../../kit/menu';

/** What a task board adds to the menu of board options. */
export function moreOptions(): MenuEntry[] {
  return [
    { icon: 'computer', label: i18n.getSingular('Navigation mode'), run: () => Events.trigger('navigation-mode:show') },
  ];
}
