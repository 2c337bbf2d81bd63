import { presenceResetPatches } from '../../shared/derive/user';
import type { Core } from './core';
import type { Delivery } from './work';

/** What is due by now: presence statuses that end. */
export function afterTime(core: Core): Delivery[] {
  const now = core.environment.now();
  return core.storage.findEntities({ name: 'USER.due', value: 'all', to: now }).flatMap(({ id }) =>
    core.change({ userId: id }, (work) => {
      const user = work.find('USER', id);
      if (user) work.update('USER', id, presenceResetPatches(user));
    }),
  );
}
