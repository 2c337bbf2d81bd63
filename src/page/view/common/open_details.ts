import { Events } from '../../base/halvoran/events';
import type { AnyEntity } from '../../collection/entities';

/** A key leads into the details that it opens; after a press of the mouse the keys, such as Delete, mean what was pressed. */
export function openDetails(entity: AnyEntity, isByKey: boolean): void {
  if (isByKey) Events.trigger('entity/details/view', entity, { takesFocus: true });
  else Events.trigger('entity/details/view', entity);
}
