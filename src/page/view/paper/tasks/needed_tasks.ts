import type { PaperView } from '../paper';

/** Nobody notices such a wait, and boxes that grow around their tasks move all others. */
const longestWaitMs = 100;

/**
 * Names the tasks that stand on the map, for as long as it is open: they may be on boards that aren't held here. What comes back is to be
 * waited for before the map is first drawn.
 */
export function needTasks(map: PaperView): Promise<void> | undefined {
  const { entityManager, paperItems, model } = map;
  const { needs, user } = entityManager;
  const needAll = (): boolean => needs.tasksOn(model.id);
  map.listenTo(paperItems, 'settled', (news) => {
    const linked = news.changed.filter((item) => news.hasChanged(item, 'linkedEntities'));
    const onMap = [...news.added, ...linked].filter((item) => item.getPaperId() === model.id);
    needs.tasks(onMap.flatMap((item) => item.getTaskIds()));
  });
  // A picture without them would be wrong.
  const waits = user?.isRenderer() === true;
  if (needAll() || (needs.isCutOff && !waits)) return void map.listenTo(needs, 'changed', needAll);
  return new Promise((resolve) => {
    map.listenTo(needs, 'changed', () => (needAll() || (needs.isCutOff && !waits)) && resolve());
    if (!waits) map.after(longestWaitMs, resolve);
  });
}
