import type { BusEvents } from '../../base/halvoran/bus_events';
import { readEntityTab } from '../../base/entity_tab';
import { Events } from '../../base/halvoran/events';
import { type TextOption, textOption } from '../../base/router/content_options';

type Screen = BusEvents['controller/load/view'];
type Data = DOMStringMap;

const chat = (discussionId = '', isOnChatTab?: true): void => {
  if (isOnChatTab) Events.trigger('people/sidebar/chat/open', discussionId, true);
  else Events.trigger('people/sidebar/chat/open', discussionId);
};
const screen = (...view: Screen): void => void Events.trigger('controller/load/view', ...view);

/** The details of something on a board, which is loaded first where it isn't yet. */
const item = (contentId: Screen[0], idName: TextOption, { id, editorTabId }: Data, takesFocus = false): void =>
  screen(contentId, {
    ...(takesFocus && { takesFocus }),
    ...textOption(idName, id),
    editorTabId: readEntityTab(editorTabId),
    ensureEntityParentLoaded: true,
  });

/** What a click does, by the class of the link. */
const links = new Map<string, (data: Data, isByKey: boolean) => void>(
  Object.entries({
    'task-link': (data, isByKey) => item('task', 'taskId', data, isByKey),
    'paper-item-link': (data) => item('paperItem', 'paperItemId', data),
    'project-board-item-link': (data) => item('project-board-item', 'projectBoardItemId', data),
    'project-link': ({ id, view }) => screen('project', { projectId: id, projectView: view }),
    'paper-link': ({ id }) => screen('paper', { paperId: id }),
    'project-board-link': ({ id }) => screen('project-board', { projectBoardId: id }),
    'folder-link': ({ id }) => screen('folder', { folderId: id }),
    'user-group-link': ({ id }) => screen('user-groups', { userGroupId: id }),
    'pulse-answer-link': ({ id }) => screen('pulse', { discussionMessageId: id }),
    'pulse-link': () => screen('pulse'),
    'user-link': ({ id }) => chat(id),
    'discussion-link': ({ id }) => chat(id, true),
  } satisfies Record<string, (data: Data, isByKey: boolean) => void>),
);
export const anyLink = [...links.keys()].map((name) => `.${name}`).join();
/** Leads where the link does, to this tab if it names none. */
export function followLink({ classList, dataset }: HTMLElement, isByKey: boolean, editorTabId?: string): void {
  const data = Object.assign({ editorTabId }, dataset);
  for (const name of classList) links.get(name)?.(data, isByKey);
}

/** An element with links may stand inside another one. */
const answered = new WeakSet<Event>();

/** Lets the links to boards, tasks and people in an element open these in the program, also links that come later. */
export function attachEventHandlers(element: HTMLElement, _entityManager?: unknown): void {
  element.addEventListener('click', (event) => {
    const link = event.target instanceof Element ? event.target.closest<HTMLElement>(anyLink) : null;
    if (!link || !element.contains(link) || answered.has(event)) return;
    answered.add(event);
    event.preventDefault();
    followLink(link, event.detail === 0);
  });
}
