import { html, render } from 'lit-html';
import { achievementPictureUrl } from '../../../shared/achievement_picture';
import { taskPermissions } from '../../../shared/derive/permissions';
import { MemoryStore } from '../../collection/memory_store';
import { specimen, specimens } from '../../kit/show/specimen';
import { User } from '../../model/user';
import { MyPlannerPanel } from '../home/my_planner_panel';

const plan = [
  ['NOW', { name: 'Send the site plan to the council', percentComplete: 40 }],
  ['NOW', { name: 'Water the seedlings', status: 'COMPLETED', percentComplete: 100 }],
  ['NEXT', { name: 'Apply for the neighbourhood fund', status: 'ON_HOLD' }],
  ['NEXT', { name: 'Book the train to Lund' }],
  ['LATER', { name: 'Learn to sharpen the good knives' }],
] as const;

/** The planner's panel for the home, which no screen shows at present, and the pictures of the praise. */
export function show(place: HTMLElement): () => void {
  const entityManager = new MemoryStore({ _id: 'maya', fullname: 'Maya', seenInfoMessages: ['WEBAPP_COMPLETED'] });
  const assigned = [{ userId: 'maya', byUserId: 'maya' }];
  const mine = { assigned, createdBy: 'maya', permissions: taskPermissions(assigned, 'maya') };
  for (const [listPosition, [zone, task]] of plan.entries()) {
    entityManager.put('TASK', { ...task, ...mine, zones: { maya: { zone, listPosition } } });
  }
  const panel = new MyPlannerPanel({ entityManager }).render();
  const pictures = User.CompletedTasksAchievementCounts.map(
    (count) => html`<img src=${achievementPictureUrl(count)} alt=${count} width="130" />`,
  );
  render(
    specimens(
      specimen('My Planner on the home', 4, html`<div style="height: 380px">${panel.el}</div>`),
      specimen('Praise for completed tasks', 8, html`<div>${pictures}</div>`),
    ),
    place,
  );
  return () => panel.remove();
}
