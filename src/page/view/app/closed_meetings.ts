import type { ShellEntityManager } from './contracts';

const key = 'closedVideoMeetingChatInfos';

/** The chat remembers which notices of meetings were closed for good; those of past meetings are forgotten. */
export function forgetClosedMeetings(entityManager: Pick<ShellEntityManager, 'getStorage' | 'getCollection'>): void {
  const storage = entityManager.getStorage();
  const stored = storage.getObj(key);
  if (typeof stored !== 'object' || !stored) return;
  const running = new Set(
    entityManager
      .getCollection('VIDEO_MEETING')
      .filterByInProgress()
      .models.map(({ id }) => id),
  );
  const kept = Object.entries(stored).filter(([id]) => running.has(id));
  if (kept.length) storage.setObj(key, Object.fromEntries(kept));
  else storage.remove(key);
}
