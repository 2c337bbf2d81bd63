import { Events } from '../../base/halvoran/events';
import type { AnyEntity } from '../../collection/entities';

/** A key that opens the details leads into them; a press of the mouse does so only where there is something to write. */
export function openDetails(entity: AnyEntity, isByKey: boolean): void {
  if (isByKey) Events.trigger('entity/details/view', entity, { takesFocus: true });
  else Events.trigger('entity/details/view', entity);
}
