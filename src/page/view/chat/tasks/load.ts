import { conf } from '../../../base/conf';
import type { Discussion } from '../../../model/discussion';
import type { RequestHandle } from '../../../sync/service_types';
import type { ShellEntityManager } from '../../app/contracts';

/**
 * Fetches the tasks between the user and the people of these chats, once for each chat. `done` comes after any answer; without
 * anything to fetch there is no request and no call.
 */
export function loadPeopleTasks(
  store: ShellEntityManager,
  chats: readonly Discussion[],
  done: () => void,
): RequestHandle | undefined {
  const wanted = chats.filter((chat) => chat.isOneToOneDiscussion() && !chat.tasksLoaded && chat.isPersisted());
  const userIds = wanted.flatMap((chat) => chat.getOtherMember(store)?.id ?? []);
  if (!userIds.length) return undefined;
  return store.getAPI().getPeopleTasks({ userIds }, ({ status, body }) => {
    if (status === 200 && body) {
      store.loadEntities({ data: body });
      for (const chat of wanted) store.setDiscussionTasksLoaded(chat, conf.supportOffline);
    }
    done();
  });
}
