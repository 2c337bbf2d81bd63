import { Events } from '../../../base/halvoran/events';
import type { View } from '../../../base/halvoran/view';
import { closePopupOf, openPopover, type PopoverOptions } from '../../../kit/popover';
import type { PaperView } from '../paper';

/** Shows a view under a button as the map's sub-view `name`, for as long as the popover is open. A second press closes it. */
export function showPopover(map: PaperView, name: string, options: PopoverOptions, make: () => View): void {
  if (closePopupOf(options.anchor)) return;
  map.commands.stopEditing?.();
  Events.trigger('paperDisplayOptions:shown');
  const view = map.replaceView(name, make()).render();
  const popup = openPopover(view.el, {
    className: `map-popover ${name}-popover`,
    placement: 'bottom-end',
    hasArrow: false,
    ...options,
    onClose: () => map.removeView(name),
  });
  view.own(() => popup?.close());
}
