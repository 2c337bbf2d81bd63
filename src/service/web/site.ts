import { achievementPictureUrl } from '../../shared/achievement_picture';
import { servicePrefixes } from '../../shared/protocol/routes';
import type { Core } from '../core/core';
import { Page } from '../http/answers';
import { pageHtml } from '../http/html';

const roles =
  'An Admin may change everything, also the settings and what others may do. A Member adds and changes what is on the board; ' +
  'its settings say whether Members may delete things and add people. With Read Only one sees the board and changes nothing on it.';
const noReviews = 'This service collects no ratings and passes none on.';

/** What a product's web site has to say, and a service of one's own has not. */
const sitePages: readonly (readonly [path: string, title: string, text: string])[] = [
  [
    '/terms-and-conditions/',
    'Terms & Conditions',
    'This service is run by you or by somebody you know. There is nobody else to agree with.',
  ],
  [
    '/software-license-agreement/',
    'License Agreement',
    'This service is run by you or by somebody you know. There is nobody else to agree with.',
  ],
  [
    '/privacy-policy/',
    'Privacy Policy',
    'All that you write stays with this service, on your own computer or that of whoever runs it.',
  ],
  ['/jump/account/', 'Email preferences', 'This service sends no mail.'],
  ['/zuvo-video-meeting/', 'Video meeting', 'Built-in video meetings are not available on this service.'],
  ['/help/mind-map-permissions', 'Permissions on a Mind Map', roles],
  [
    '/help/task-board-permissions',
    'Permissions on a Task Board or Whiteboard',
    `${roles} On a Task Board, somebody with Assigned Tasks sees and works on only the tasks that are assigned to them.`,
  ],
  [
    '/jump/web-app/assigning-tasks/',
    'Assigning tasks',
    'Open a task and add a person to its assignees, or drag their face from the list of members onto it. The task then appears in their planner.',
  ],
  ['/provide-feedback/', 'Thank you', noReviews],
  ['/leave-review/', 'Thank you', noReviews],
  ['/jump/social/', 'Thank you', noReviews],
];

/** The addresses of boards and of what stands on them. */
const content = /^\/(?:projects|mindmaps|whiteboards|tasks|branches|whiteboard-elements)\/[\w-]+(?:\/\w*)?$/;

/** What links into the web application lead to. */
export function webappPage(core: Core, { pathname }: URL): Page {
  const path = pathname.slice(servicePrefixes.webapp.length);
  // The page knows its addresses from the root.
  if (content.test(path)) return new Page('', { status: 302, headers: { Location: path } });
  const token = /^\/achievements\/([^/]*)\/?$/.exec(path)?.[1];
  if (token !== undefined) return achievementPage(findAchievementCount(core, token));
  const [, title, text] = sitePages.find(([part]) => path.includes(part)) ?? [
    '',
    'Zuvo',
    'Please open this link in Zuvo on your computer.',
  ];
  return new Page(pageHtml(title, `<p>${text}</p>`));
}

/** The number of completed tasks that the share token was made for. */
function findAchievementCount(core: Core, token: string): number | undefined {
  const [user] = core.work({ userId: '' }).linked('USER.shareToken', token);
  return user?.completedTasksAchievementShareTokens?.find((entry) => entry.token === token)?.count;
}

function achievementPage(count: number | undefined): Page {
  if (count === undefined) {
    return new Page(pageHtml('Nothing here', '<p>This link leads to no achievement.</p>'), { status: 404 });
  }
  const tasks = count === 1 ? '1 task' : `${count} tasks`;
  const body = `<style>main { text-align: center } img { width: 400px; max-width: 100%; margin: 0 auto }</style>
    <img src="${achievementPictureUrl(count)}" alt="">
    <p>I'm on a productivity streak! I just completed ${tasks} in Zuvo.</p>`;
  return new Page(pageHtml(`${tasks} completed!`, body));
}
